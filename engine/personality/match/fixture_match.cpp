/*
 * Maps the manufacturer, name, mode and channel count that another program uses to an entry of the
 * head index. A request is first looked up among the remembered answers; a new one becomes a
 * Question of normalised keys, for which find_makers narrows down the manufacturers, best_entry
 * scores their fixtures and decide turns down a result that is too weak. The scores are left in
 * the entries of the shared index, so a later search overwrites them. The table of manufacturer
 * exceptions has to be loaded before a question is made. headmap_mode_in_room stands apart: it
 * starts from an entry already found and looks for a sibling mode that suits the space.
 */
#include "engine/personality/match/fixture_match.h"

#include "engine/foundation/host/host.h"
#include "engine/foundation/text/name_keys.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/match/name_score.h"

#include <algorithm>
#include <strings.h>

std::deque<HeadMapCacheEntry> head_match_cache;
FILE *headmap_report_file;

// The second character is read only behind a 'G', so an empty mode is fine.
bool headmap_is_gdtf_mode(const char *mode)
{
    return mode[0] == 'G' && mode[1] == '-';
}

namespace
{

// A score of 17 is still reported as a poor match, 18 as resolved. This changes just the wording;
// the entry is returned in both cases.
constexpr int best_poor_score = 17;
constexpr size_t most_remembered = 4096; // the names can come from the network

// The three keys are its own, but the two pointers borrow the caller's text, so a question must
// not outlive the call that made it. The raw name is kept because numbers are compared in it, and
// because decide may have to build the name key afresh.
struct Question {
    const char *manufacturer;
    const char *name;
    int channels;
    std::string maker_key;
    std::string name_key;
    std::string mode_key;
};

// The manufacturers of the library that are searched; empty where there is none.
struct Makers {
    // These hold the spelling of the library, not keys, and are compared with the entries ignoring
    // case.
    std::string main;
    std::string alias;
    std::string second_alias;
};

// An empty beginning changes nothing. With "chauvet" as the beginning, "chauvetrogue" becomes
// "rogue".
void drop_beginning(std::string &key, std::string_view beginning)
{
    if (key.starts_with(beginning))
        key.erase(0, beginning.size());
}

// The table's text is compared with a normalised key, so apart from upper and lower case it has to
// be written in that form.
bool is_exception_for(const ManufacturerException &row, const Question &question)
{
    return !strcasecmp(row.outside, question.maker_key.c_str());
}

bool size_fits(const HeadIndexEntry &entry, const Question &question)
{
    return question.channels <= 1 || entry.channel_count == question.channels;
}

// Keeps make_question from splitting a name that the library knows as a whole. An entry's alias,
// where it has one, is compared instead of its name.
bool is_name_of_fixture(const Question &question)
{
    return std::ranges::any_of(headidx_entries(), [&](const HeadIndexEntry &entry) {
        char key[sizeof entry.alias];
        name_match_key(key, *entry.alias ? entry.alias : entry.name);
        return question.name_key == key && size_fits(entry, question) && !headmap_is_gdtf_mode(entry.mode);
    });
}

// The first word of the name may be the manufacturer when none is given.
Question make_question(const char *manufacturer, const char *name, const char *mode, int channels)
{
    Question question = {manufacturer,     name, channels, headmap_key(manufacturer), headmap_key(name),
                         headmap_key(mode)};
    // An underscore goes before a blank, even when the blank comes first: "Acme Spot_2" is split
    // behind "Spot".
    const char *gap = strchr(name, '_') ? strchr(name, '_') : strchr(name, ' ');
    // "Acme Spot 250" without a manufacturer gives the maker key of "Acme" and the name key of
    // "Spot 250". The raw name stays whole, so that decide can take the split back.
    if (question.maker_key.empty() && gap && !is_name_of_fixture(question)) {
        question.maker_key = headmap_key(std::string(name, gap).c_str());
        question.name_key = headmap_key(gap + 1);
    }
    // Has to follow the split, which may have set the maker key. Names often repeat their
    // manufacturer, in the outside spelling or in the library's, and that part would distort the
    // score.
    drop_beginning(question.name_key, question.maker_key);
    for (const ManufacturerException &row : manufacturer_exceptions)
        if (is_exception_for(row, question))
            drop_beginning(question.name_key, row.library);
    return question;
}

// ---- The manufacturer ----

struct Maker {
    int position; // of its first entry that can be offered
    std::string key;
};

// Each manufacturer is judged once, however many fixtures it has: headmap_plausible walks the whole index.
std::vector<Maker> library_makers()
{
    std::vector<Maker> makers;
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        // Compares with the last manufacturer listed, so entries of one manufacturer are expected
        // to stand together. If they don't, it is listed again and may be judged more than once.
        if (!makers.empty() && !strcmp(entry.manufacturer, head_index[makers.back().position].manufacturer))
            continue;
        // A manufacturer whose entries are all GDTF modes or lack a file stem doesn't get into the
        // list.
        if (!headmap_is_gdtf_mode(entry.mode) && *entry.file_stem)
            makers.push_back({i, headmap_key(entry.manufacturer)});
    }
    return makers;
}

std::string maker_by_capture_name(const Question &question)
{
    for (const HeadIndexEntry &entry : headidx_entries()) {
        char key[sizeof entry.capture_manufacturer];
        // The placeholder stands in for a missing name, so that such an entry has a key of its own
        // to compare.
        name_match_key(key, *entry.capture_manufacturer ? entry.capture_manufacturer : "NOCAPTURENAME");
        if (question.maker_key == key && *entry.file_stem)
            return entry.manufacturer;
    }
    return {};
}

// The main manufacturer is sought by equal key, then by similar key, then by capture name, and the
// first success ends the search. The alias is sought independently, so it may be set while main is
// empty. All three empty means that no manufacturer is known.
Makers find_makers(const Question &question)
{
    if (question.maker_key.empty())
        return {};
    const std::vector<Maker> library = library_makers();
    const auto first = [&](auto test) -> std::string {
        const auto found = std::find_if(library.begin(), library.end(), test);
        return found == library.end() ? "" : head_index[found->position].manufacturer;
    };
    const std::string &wanted = question.maker_key;
    // Walks the index, so the callers put it behind the cheap comparison of keys.
    const auto plausible = [&](const Maker &maker) {
        return headmap_plausible(maker.position, wanted.c_str(), question.name_key.c_str(), question.name,
                                 question.channels);
    };
    const auto is_alias = [&](const Maker &maker) {
        return std::any_of(manufacturer_exceptions.begin(), manufacturer_exceptions.end(),
                           [&](const ManufacturerException &row) {
                               return is_exception_for(row, question) &&
                                      !strcasecmp(row.library, maker.key.c_str());
                           });
    };
    // One key has to contain the other, as "acme" and "acmelighting" do. Library keys of one or
    // two characters are left out, as they would turn up inside many unrelated names.
    const auto is_similar = [&](const Maker &maker) {
        return maker.key.size() > 2 &&
               (wanted.find(maker.key) != wanted.npos || maker.key.find(wanted) != wanted.npos);
    };

    Makers makers;
    makers.main = first([&](const Maker &maker) { return maker.key == wanted; });
    // The one outside name stands for two manufacturers of the library. Both are searched, along
    // with an entry spelt exactly like the outside name.
    if (wanted == "chauvet") {
        makers.alias = "Chauvet Pro";
        makers.second_alias = "Chauvet DJ";
    } else {
        makers.alias = first([&](const Maker &maker) { return is_alias(maker) && plausible(maker); });
    }
    if (makers.main.empty())
        makers.main = first([&](const Maker &maker) { return is_similar(maker) && plausible(maker); });
    if (makers.main.empty())
        makers.main = maker_by_capture_name(question);
    return makers;
}

// ---- The fixture ----

bool takes_part(const HeadIndexEntry &entry, const Question &question, const Makers &makers)
{
    // The test for empty keeps an unset name from matching entries that have no manufacturer.
    const auto made_by = [&](const std::string &maker) {
        return !maker.empty() && !strcasecmp(entry.manufacturer, maker.c_str());
    };
    // second_alias needs no test, since it is set only together with alias.
    const bool any_maker = makers.main.empty() && makers.alias.empty();
    return (any_maker || made_by(makers.main) || made_by(makers.alias) || made_by(makers.second_alias)) &&
           size_fits(entry, question) && !headmap_is_gdtf_mode(entry.mode);
}

int score_of_text(const std::string &wanted_key, const char *text, const char *raw_wanted, const char *raw)
{
    char key[sizeof HeadIndexEntry::alias];
    name_match_key(key, text);
    // An empty key counts as contained in any text and would earn points for that, so it gives 0
    // here.
    return wanted_key.empty() || !*key ? 0 : headmap_score(wanted_key.c_str(), key, raw_wanted, raw);
}

// Breaks a tie between equal scores. Both entries need a mode; otherwise the earlier one stays.
bool has_better_mode(const HeadIndexEntry &entry, const HeadIndexEntry &best, const Question &question)
{
    return *entry.mode && *best.mode &&
           score_of_text(question.mode_key, best.mode, question.name, entry.name) <
               score_of_text(question.mode_key, entry.mode, question.name, entry.name);
}

// Null when none scores above 0.
HeadIndexEntry *best_entry(const Question &question, const Makers &makers)
{
    HeadIndexEntry *best = nullptr;
    for (HeadIndexEntry &entry : headidx_entries()) {
        if (entry.match_score) // most are 0 already, and writing them all costs more than the search
            entry.match_score = 0;
        // The old score is cleared before this test, so an entry that is left out keeps no result
        // of an earlier search.
        if (!takes_part(entry, question, makers))
            continue;
        const char *name = *entry.alias ? entry.alias : entry.name;
        // A known channel count adds one point, so a fixture with nothing else in common gets 1,
        // and without a count 0.
        const int score =
            score_of_text(question.name_key, name, question.name, entry.name) + (question.channels > 0);
        entry.match_score = score;
        // Only a higher score or a better mode replaces the best so far, so otherwise the first in
        // index order wins a tie.
        if (score > (best ? best->match_score : 0) ||
            (best && score == best->match_score && has_better_mode(entry, *best, question)))
            best = &entry;
    }
    return best;
}

void report_decision(const char *verdict, const Question &question, const char *maker, const char *name,
                     int score)
{
    if (headmap_report_file)
        fprintf(headmap_report_file, "%s,%s,%s,%i,%s,%s,%i\n", verdict, question.manufacturer, question.name,
                question.channels, maker, name, score);
}

// Takes its own copy of the question, because the name key may change once the manufacturers are
// known.
HeadIndexEntry *decide(Question question)
{
    constexpr int nothing_in_common = 1; // the score that a fitting channel count alone gives
    const Makers makers = find_makers(question);
    const bool any_maker = makers.main.empty() && makers.alias.empty();
    // Taking "Blue Spot" apart gave the name key of "Spot"; when no manufacturer fits "Blue", the
    // whole name is searched among all manufacturers.
    if (any_maker && !*question.manufacturer)
        question.name_key = headmap_key(question.name); // the first word of the name was no manufacturer
    // A manufacturer that was given but not found ends the search. Going on would offer fixtures
    // of any other manufacturer.
    if (any_maker && *question.manufacturer) {
        host_log_debug("Patch map: Can't find external head: %s %s", question.manufacturer, question.name);
        report_decision("Man not matched", question, "-", "-", 0);
        return nullptr;
    }
    HeadIndexEntry *best = best_entry(question, makers);
    const int score = best ? best->match_score : 0;
    if (score <= nothing_in_common) {
        host_log_debug("Patch map: Manufacturer %s mapped to %s but no type or chan match %s %i",
                       question.manufacturer, makers.main.c_str(), question.name, question.channels);
        report_decision("Man ok but no type or chan match", question, makers.main.c_str(), "-", score);
        return nullptr;
    }
    const char *verdict = score > best_poor_score ? "Resolved" : "Poor match";
    host_log_debug("Patch map: %s %s %s %i chans to %s", verdict, question.manufacturer, question.name,
                   question.channels, best->file_stem);
    report_decision(verdict, question, best->manufacturer, best->name, score);
    return best;
}

HeadIndexEntry *recall_or_decide(const char *manufacturer, const char *name, const char *mode, int channels)
{
    // All four values have to agree exactly, as raw text and not as keys, so another spelling is
    // decided and remembered separately.
    const auto known =
        std::find_if(head_match_cache.begin(), head_match_cache.end(), [&](const HeadMapCacheEntry &entry) {
            return entry.channels == channels && entry.name == name && entry.manufacturer == manufacturer &&
                   entry.mode == mode;
        });
    if (known != head_match_cache.end()) {
        HeadIndexEntry *entry = headidx_find_by_file_name(known->file_stem);
        // An empty stem is a remembered failure and is returned as null without a new search.
        if (entry || known->file_stem.isEmpty())
            return entry;
        head_match_cache.erase(known); // the fixture has left the library
    }
    // Both make_question and find_makers read this table.
    manufacturer_exceptions_load();
    HeadIndexEntry *entry = decide(make_question(manufacturer, name, mode, channels));
    // Makes room by dropping the oldest answer first, so the cache doesn't grow beyond its limit
    // here.
    if (head_match_cache.size() == most_remembered)
        head_match_cache.pop_front();
    head_match_cache.push_back({entry ? entry->file_stem : "", manufacturer, name, mode, channels});
    return entry;
}

} // namespace

HeadIndexEntry *headmap_match(char *out, const char *manufacturer, const char *name, const char *mode,
                              int channels)
{
    // No real name is longer, and scoring takes the square of the length.
    const auto cut = [](const char *text) { return QByteArray(text).left(HEADMAP_STEM_SIZE - 1); };
    // The cut copies live until the call returns, which the pointers in the question rely on. A
    // null text becomes an empty one here, so the functions below don't have to test for it.
    HeadIndexEntry *entry = recall_or_decide(cut(manufacturer), cut(name), cut(mode), channels);
    headidx_set_text(out, HEADMAP_STEM_SIZE, entry ? entry->file_stem : "");
    return entry;
}

const HeadIndexEntry *headmap_mode_in_room(const HeadIndexEntry *entry, const char *name, int room)
{
    // What follows the fixture's name is taken as a hint at the mode: "LED Par RGB" for the
    // fixture "LED Par" leaves the key of "RGB". If the fixture's name isn't found, there is no
    // hint.
    const std::string wanted = headmap_key(name), fixture = headmap_key(entry->name);
    const size_t found = wanted.find(fixture);
    const std::string told = found == wanted.npos ? "" : wanted.substr(found + fixture.size());
    const auto is_told = [&told](const HeadIndexEntry &mode) {
        return !told.empty() && headmap_key(mode.mode).find(told) != told.npos;
    };
    const HeadIndexEntry *best = entry;
    for (const HeadIndexEntry &mode : headidx_entries()) {
        // The last test keeps a mode without the hint from replacing one that has it, however well
        // its channel count fits.
        if (strcasecmp(mode.manufacturer, entry->manufacturer) || strcasecmp(mode.name, entry->name) ||
            headmap_is_gdtf_mode(mode.mode) || is_told(mode) < is_told(*best))
            continue;
        // With room for 16 and modes of 20, 10, 14 and 16 channels, starting at 20: 10 replaces 20
        // because it fits, 14 does not replace 10, and 16 replaces it as the exact count.
        const bool fits_better =
            best->channel_count != room &&
            (mode.channel_count == room || (best->channel_count > room && mode.channel_count < room));
        if (is_told(mode) > is_told(*best) || fits_better)
            best = &mode;
    }
    return best;
}

QString headmap_match_qt(const ExternalFixture &fixture)
{
    char stem[HEADMAP_STEM_SIZE];
    headmap_match(stem, fixture.manufacturer.toUtf8(), fixture.name.toUtf8(), fixture.mode.toUtf8(),
                  fixture.channels);
    return QString::fromUtf8(stem);
}

// Needed when the library gains fixtures: a remembered failure or poor match would otherwise be
// given again without looking at them.
void headmap_cache_clear()
{
    head_match_cache.clear();
}
