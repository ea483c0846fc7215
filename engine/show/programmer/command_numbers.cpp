// The lists, numbers and addresses that people type into the command line.

#include <algorithm>
#include <cctype>

#include "engine/show/heads/address_text.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/command_line.h"

namespace
{

constexpr int number_limit = 1'000'000; // above every number that means something

// Skips blanks, then reads digits. Without a digit `value` stays untouched, but `at` has still
// moved past the blanks.
bool read_number(const char *&at, int &value)
{
    while (*at == ' ')
        ++at;
    if (!isdigit(static_cast<unsigned char>(*at)))
        return false;
    // The limit is applied after each digit, so the largest step is 1,000,000 * 10 + 9, which fits
    // an int however many digits follow.
    for (value = 0; isdigit(static_cast<unsigned char>(*at)); ++at)
        value = std::min(value * 10 + (*at - '0'), number_limit);
    return true;
}

// "/" makes the number before it relative, "/3" is a step.
void read_step(const char *&at, int *step, int *relative, int *has_step)
{
    *step = 0;
    *relative = 0;
    *has_step = 0;
    if (*at != '/')
        return;
    ++at;
    *has_step = read_number(at, *step);
    *relative = !*has_step;
}

} // namespace

int cmd_scan_selection(uint32_t *values, int capacity, int numbers)
{
    // With `numbers` the values are head numbers; otherwise they are channel indexes and must also
    // lie below channel_count.
    const int last_valid = numbers ? HEAD_NUMBER_MAX : std::min(HEAD_NUMBER_MAX, channel_count - 1);
    int count = 0;
    const char *at = cmd_line;
    int first;
    while (read_number(at, first)) {
        int last = first;
        // A ">" without a number behind it leaves a range of one, so "5>" is 5.
        if (*at == '>' && !read_number(++at, last))
            last = first;
        const int step = first <= last ? 1 : -1;
        // Ranges run both ways: "5>3" gives 5, 4, 3. Values out of range are skipped, not clamped,
        // so "0>2" gives 1 and 2. The end is tested after storing, which includes it. Repeated
        // numbers are stored again.
        for (int value = first; count < capacity; value += step) {
            if (value >= 1 && value <= last_valid)
                values[count++] = uint32_t(value);
            if (value == last)
                break;
        }
        while (*at == ',')
            ++at;
    }
    return count;
}

int cmd_parse_number_slash(int *number, int *step, int *relative, int *has_step)
{
    const char *at = cmd_line;
    const bool found = read_number(at, *number);
    // Runs even without a number, so the three step results are always set; `number` is not.
    read_step(at, step, relative, has_step);
    return found;
}

int cmd_parse_patch_address(int *start, int *step, int *relative, int *find_space, int *has_step,
                            int *no_universe)
{
    const char *at = cmd_line;
    *find_space = *at == '+';
    // Moves past the "+" by using the flag as 0 or 1.
    at += *find_space;
    const std::optional<WrittenAddress> address = scan_address(at);
    // A missing address and an unusable one end alike: `start` becomes 0 or more through the max
    // below, and the function returns 0.
    const int index = address ? address->index() : ADDRESS_INVALID;
    *start = std::max(index, 0);
    *no_universe = !address || !address->universe;
    read_step(at, step, relative, has_step);
    skip_blanks(at);
    // Text left over after the step makes the whole address invalid, though the results have been
    // written by then.
    return index != ADDRESS_INVALID && !*at;
}
