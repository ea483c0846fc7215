/*
 * Turns written DMX addresses into universe and channel numbers, and those into channel indices.
 * The scanners share one cursor, passed by reference, which each moves past what it took. Typed
 * and listed addresses both go through scan_numbers, with different separators; the list forms
 * first strip a leading word or universe letter. Range checks wait until WrittenAddress::index, so
 * a successful read may still name a channel that doesn't exist.
 */
#include "engine/show/heads/address_text.h"

#include <algorithm>
#include <cctype>
#include <cstring>

#include "engine/show/heads/heads.h"

namespace
{

constexpr char typed_separators[] = "-.", listed_separators[] = "-./:\\";

bool is_letter(char c)
{
    // A negative char would be undefined behaviour in isalpha.
    return isalpha(uint8_t(c));
}

bool is_digit(char c)
{
    return isdigit(uint8_t(c));
}

int universe_of_letter(char letter)
{
    return toupper(letter) - 'A' + 1;
}

bool skip_separator(const char *&at, const char *separators)
{
    skip_blanks(at);
    // strchr also finds the terminating zero, so without the test of *at the cursor would run past
    // the end.
    const bool found = *at && strchr(separators, *at);
    at += found;
    skip_blanks(at);
    return found;
}

bool skip_letters(const char *&at)
{
    const char *start = at;
    while (is_letter(*at))
        ++at;
    const bool found = at > start;
    skip_blanks(at);
    return found;
}

// Reads "2.17" or "17". With `words`, a word may stand between the universe and the channel.
std::optional<WrittenAddress> scan_numbers(const char *&at, const char *separators, bool words = false)
{
    skip_blanks(at);
    if (!is_digit(*at))
        return {};
    const int first = scan_number(at);
    const bool separated = skip_separator(at, separators);
    // skip_letters comes first so that a word is passed over even after a separator. In "U2 A17"
    // it drops the "A" between 2 and 17.
    if (!(words && skip_letters(at)) && !separated)
        return WrittenAddress{{}, first};
    if (!is_digit(*at))
        return {};
    const WrittenAddress address = {first, scan_number(at)};
    skip_blanks(at);
    return address;
}

// Skips a word such as "Universe " or "DMX ", but no single letter.
void skip_word(const char *&at)
{
    const char *end = at;
    while (is_letter(*end))
        ++end;
    if (end - at > 1)
        at = end;
}

} // namespace

int WrittenAddress::index(int otherwise) const
{
    // Only a bare 0 means no address; "2.0" is invalid.
    if (!universe && !channel)
        return 0;
    if (channel < 1 || (universe && channel > CHANNELS_IN_UNIVERSE))
        return ADDRESS_INVALID;
    const int64_t index = address_index(universe.value_or(otherwise), channel);
    return chan_valid(index) ? int(index) : ADDRESS_INVALID;
}

int scan_number(const char *&at)
{
    constexpr int too_large = 99'999'999;
    int number = 0;
    // Clamping at each digit keeps the next product below 1,000,000,000, which fits an int.
    for (; is_digit(*at); ++at)
        number = std::min(number * 10 + (*at - '0'), too_large);
    return number;
}

void skip_blanks(const char *&at)
{
    while (*at == ' ')
        ++at;
}

std::optional<WrittenAddress> scan_address(const char *&at)
{
    return scan_numbers(at, typed_separators);
}

std::optional<std::vector<int>> read_address_list(const char *text)
{
    std::vector<int> indices;
    for (const char *at = text;; ++at) {
        const auto address = scan_address(at);
        if (!address || (*at && *at != '+'))
            return {};
        // "1-5+2.7+600" gives 5, 519 and 600. A nonexistent address goes in as ADDRESS_INVALID and
        // doesn't reject the list.
        indices.push_back(address->index());
        if (!*at)
            return indices;
    }
}

std::optional<WrittenAddress> read_listed_address(const char *text)
{
    const char *at = text;
    skip_blanks(at);
    skip_word(at);
    skip_blanks(at);
    const char letter = is_letter(*at) ? *at++ : 0;
    if (letter)
        skip_separator(at, listed_separators);
    auto address = scan_numbers(at, listed_separators, true);
    if (!address || *at)
        return {};
    // "B17" becomes universe 2, channel 17.
    if (letter && !address->universe) // no universe number follows, as in "U2.17"
        address->universe = universe_of_letter(letter);
    return address;
}

std::optional<int> read_listed_universe(const char *text)
{
    constexpr char digits[] = "0123456789";
    if (const char *at = strpbrk(text, digits)) {
        const int number = scan_number(at);
        // A second number makes the text ambiguous, so nothing is returned.
        return strpbrk(at, digits) ? std::nullopt : std::optional(number);
    }
    // Without digits only the last word counts: "Universe D" gives 4.
    const char *word = strrchr(text, ' ') ? strrchr(text, ' ') + 1 : text;
    return is_letter(word[0]) && !word[1] ? std::optional(universe_of_letter(word[0])) : std::nullopt;
}
