// Times of day and clock times that people type.

#include <algorithm>
#include <cctype>
#include <cstring>

#include "engine/show/programmer/command_line.h"
#include "engine/foundation/time/time_of_day.h"

namespace
{

constexpr int hundredths_of_second = 100;
constexpr int hundredths_of_minute = 60 * hundredths_of_second;
constexpr int hundredths_of_hour = 60 * hundredths_of_minute;

bool is_digit(char c)
{
    // The cast is needed because isdigit isn't defined for negative char values.
    return isdigit(static_cast<unsigned char>(c));
}

int read_digits(const char *&at)
{
    constexpr int limit = 100'000'000; // more seconds than a time can hold
    int value = 0;
    // Capping at each step keeps the int from overflowing: the limit times ten plus 9 still fits.
    // Without digits the result is 0.
    for (; is_digit(*at); ++at)
        value = std::min(value * 10 + (*at - '0'), limit);
    return value;
}

int read_fraction(const char *at, bool decimal)
{
    if (!is_digit(at[0]))
        return 0;
    const int first = at[0] - '0';
    if (is_digit(at[1]))
        return first * 10 + (at[1] - '0');
    // A single digit means tenths when decimal is set, so ".5" is 50 hundredths, and otherwise 5.
    // Digits after the second are ignored.
    return decimal ? first * 10 : first;
}

} // namespace

int32_t parse_time_hundredths(const char *text, int decimal)
{
    int64_t hours = 0;
    int64_t minutes = 0;
    int64_t seconds = 0;
    const char *at = text;
    while (*at == ' ')
        ++at;
    for (;; ++at) {
        // Each separator moves the fields up by one, so the last number is the seconds: "1:30"
        // ends as 1 minute 30, or 9000. With more than three fields the earliest drop out.
        hours = minutes;
        minutes = seconds;
        seconds = read_digits(at);
        // The end is tested first because strchr also finds the terminating zero.
        if (!*at || !strchr(":/;", *at))
            break;
    }
    const int fraction = *at == '.' ? read_fraction(at + 1, decimal) : 0;
    const int64_t time = hours * hundredths_of_hour + minutes * hundredths_of_minute +
                         seconds * hundredths_of_second + fraction;
    return int32_t(std::min<int64_t>(time, INT32_MAX));
}

uint32_t parse_trigger_time(const char *text)
{
    while (*text == ' ')
        ++text;
    uint32_t word = 0;
    const char letter = char(toupper(static_cast<unsigned char>(*text)));
    if (letter == 'R' || letter == 'S') {
        // "Sunrise" and "Sunset", or the letter with an offset: "R+00/30/00"
        const bool at_sunset = letter == 'S' && strncasecmp(text, "sunrise", 7) != 0;
        // Both words begin with S, so only the full "sunrise" is told apart; a lone S means
        // sunset.
        word = TRIGGER_BY_SUN | (at_sunset ? TRIGGER_SUNSET : 0u);
        ++text;
        // An offset counts only directly after the letter. The words end here too, as their second
        // letter is no sign.
        if (*text != '+' && *text != '-')
            return word;
        word |= *text == '+' ? TRIGGER_AFTER_SUN : 0u;
        ++text;
    }

    constexpr struct {
        int hundredths;
        int last;
        uint32_t any;
    } fields[] = {
        {hundredths_of_hour, 23, TRIGGER_ANY_HOUR},
        {hundredths_of_minute, 59, TRIGGER_ANY_MINUTE},
        {hundredths_of_second, 59, TRIGGER_ANY_SECOND},
    };
    for (const auto &field : fields) {
        if (*text == '*') {
            word |= field.any;
            ++text;
        } else {
            // Fields run from the hour down, so "7" is seven o'clock, and values too high are
            // capped: 25 becomes 23. The time is added to the word that holds the flags and is at
            // most 8639900, for 23:59:59.
            word += uint32_t(std::min(read_digits(text), field.last) * field.hundredths);
        }
        if (!*text || !strchr("/:;", *text))
            break;
        ++text;
    }
    return word;
}
