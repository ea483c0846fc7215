/*
 * Judges how alike an outside fixture name and a library name are. headmap_score adds up points
 * for contained text, shared numbers, common pieces and known exceptions, while headmap_plausible
 * uses the same tests for a yes or no on whether a manufacturer has a fixture that could be meant.
 * Both expect normalised keys, as headmap_key makes them, and the raw names beside them for the
 * numbers. The exception table is shared, and while it is empty it simply adds nothing.
 */
#include "engine/personality/match/name_score.h"

#include "engine/foundation/files/text_lines.h"
#include "engine/foundation/text/name_keys.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/match/csv_row.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>
#include <strings.h>

std::vector<ManufacturerException> manufacturer_exceptions;

void manufacturer_exceptions_load()
{
    constexpr size_t most_rows = 200;
    // A filled table is not read again. If the file gave no rows, the next call tries once more.
    if (!manufacturer_exceptions.empty())
        return;
    const TextLines file = text_lines_read(headidx_folder_file("manufacturer_exceptions.csv"));
    for (size_t i = 0; i < std::min(file.lines.size(), most_rows); ++i) {
        ManufacturerException &row = manufacturer_exceptions.emplace_back();
        CsvRow(file.lines[i]) >> row.outside >> row.library;
    }
}

std::string headmap_key(const char *text)
{
    std::string key = text ? text : "";
    // Reads and writes the same buffer, so name_match_key must work in place and must not lengthen
    // the text.
    name_match_key(key.data(), key.data());
    // Without this the string would keep its old length, and comparing keys with == would include
    // the remains behind the zero.
    key.resize(strlen(key.data()));
    return key;
}

namespace
{

using Key = std::string_view;

// Beats any sum of the other parts: 200 for containment, 200 for a number, 400 for 200 exception
// rows and twice 23 for pieces make 846.
constexpr int same_name_score = 1000;
constexpr int piece_score = 24; // for a common piece, less one for each character that is left out
constexpr int shortest_piece = 4;

bool holds(Key text, Key piece)
{
    return text.find(piece) != Key::npos;
}

// The pair counts in this order alone, with the outside name as `a` and the library's as `b`.
bool same_fixture_name(const char *a, const char *b)
{
    // The names "affinity7x7ww" and "nexusaw7x7" mean the same fixture.
    return !strcasecmp(a, b) || (!strcasecmp(a, "affinity7x7ww") && !strcasecmp(b, "nexusaw7x7"));
}

int containment_score(Key a, Key b)
{
    if (!holds(a, b) && !holds(b, a))
        return 0;
    const int shorter = int(std::min(a.size(), b.size()));
    const int difference = int(std::max(a.size(), b.size())) - shorter;
    // Keys of 8 and 11 characters give 200; 4 and 10 give 48 - 12 = 36. A difference above 24
    // turns the result negative.
    return shorter > 5 && difference <= 5 ? 200 : 48 - 2 * difference;
}

// Only the first place with these digits is looked at.
bool names_number(const char *name, long number)
{
    char digits[24];
    snprintf(digits, sizeof digits, "%ld", number);
    const char *found = strstr(name, digits);
    // The digit test in front and strtol behind make sure that the whole number agrees: 250 is
    // found neither in "1250" nor in "2500".
    return found && (found == name || !isdigit(uchar(found[-1]))) && strtol(found, nullptr, 0) == number;
}

// The higher a number is, the less likely do two names share it by chance.
int number_score(const char *raw_a, const char *raw_b)
{
    constexpr char digits[] = "0123456789";
    if (!raw_a || !raw_b)
        return 0;
    for (const char *run = raw_a; (run = strpbrk(run, digits)); run += strspn(run, digits)) {
        const long number = strtol(run, nullptr, 0);
        // Numbers up to 12 are passed over, and the first larger one that both names share
        // decides: 36 gives 20 points, 250 gives 60 and 575 gives 200.
        if (number > 12 && names_number(raw_b, number))
            return number < 80 ? 20 : number < 400 ? 60 : 200;
    }
    return 0;
}

// How many characters `a` has to lose at its end to be found in `b`.
std::optional<int> cut_for_prefix(Key a, Key b)
{
    // The uncut text is left to containment_score. "spotled" loses three characters until "spot"
    // is found in "ledspot", which is worth 24 - 3 = 21 points. Keys under five characters are not
    // cut.
    for (int cut = 1; cut <= int(a.size()) - shortest_piece; ++cut)
        if (holds(b, a.substr(0, a.size() - size_t(cut))))
            return cut;
    return {};
}

// How many characters `a` has to lose at its start to be found in `b`.
std::optional<int> cut_for_suffix(Key a, Key b)
{
    for (int cut = 1; cut <= int(a.size()) - shortest_piece; ++cut)
        if (holds(b, a.substr(size_t(cut))))
            return cut;
    return {};
}

int exceptions_between(Key a, Key b)
{
    return int(std::count_if(
        manufacturer_exceptions.begin(), manufacturer_exceptions.end(),
        [=](const ManufacturerException &row) { return holds(a, row.outside) && holds(b, row.library); }));
}

// No answer when this entry says nothing either way.
std::optional<bool> could_mean(const HeadIndexEntry &entry, const char *name_key, const char *raw_name)
{
    constexpr int longest_cut = 29;
    char key[sizeof entry.name];
    name_match_key(key, entry.name);
    // This is a definite no, which ends the walk in headmap_plausible, unlike the empty answer at
    // the end.
    if (!*name_key || !*key)
        return false;
    if (same_fixture_name(name_key, key) || holds(key, name_key) || holds(name_key, key) ||
        number_score(raw_name, entry.name) || cut_for_prefix(name_key, key))
        return true;
    if (const auto cut = cut_for_suffix(name_key, key))
        return *cut <= longest_cut;
    if (exceptions_between(name_key, key))
        return true;
    return {};
}

} // namespace

int headmap_score(const char *a, const char *b, const char *raw_a, const char *raw_b)
{
    if (same_fixture_name(a, b))
        return same_name_score;
    int score = containment_score(a, b) + number_score(raw_a, raw_b) + 2 * exceptions_between(a, b);
    // A cut of more than 24 characters takes points away, so the total can fall below 0.
    for (const auto cut : {cut_for_prefix(a, b), cut_for_suffix(a, b)})
        score += cut ? piece_score - *cut : 0;
    return score;
}

int headmap_plausible(int position, const char *manufacturer_key, const char *name_key, const char *raw_name,
                      int channels)
{
    for (const char *brand : {"chauvet", "chauvet pro", "chauvet dj"})
        if (!strcasecmp(manufacturer_key, brand))
            return 1;
    if (!headidx_entry(position))
        return 0;
    const char *manufacturer = head_index[position].manufacturer;
    for (const HeadIndexEntry &entry : headidx_entries()) {
        // Comparing the first character spares most entries the slower comparison of the whole
        // text.
        if (*entry.manufacturer != *manufacturer || strcasecmp(entry.manufacturer, manufacturer) ||
            (channels && entry.channel_count != channels))
            continue;
        // The first entry with a definite answer decides for the whole manufacturer, even with a
        // no; entries without an answer are passed over.
        if (const auto answer = could_mean(entry, name_key, raw_name))
            return *answer;
    }
    return 0;
}
