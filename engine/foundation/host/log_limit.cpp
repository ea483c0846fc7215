#include "engine/foundation/host/log_limit.h"

#include <algorithm>
#include <utility>

LogLimit::Verdict LogLimit::ask(const char *format, int64_t now_ms)
{
    Account &account = accounts[format];
    if (account.paid_until - now_ms > (AT_ONCE - 1) * MS_A_LINE) {
        ++account.left_out;
        return {false, 0};
    }
    if (account.paid_until <= now_ms) // the flood is over
        account.next_count = 0;
    // Each line that is written uses up some of its format's allowance. During a flood a line counts 15 times
    // as much, and so does every line once the program has run for a week: what still repeats then was seen
    // before.
    constexpr int64_t ms_a_late_line = 15 * MS_A_LINE, ms_a_week = 7 * 24 * 3600 * 1000;
    const bool is_late = account.next_count || now_ms > ms_a_week; // since the program's start
    account.paid_until = std::max(account.paid_until, now_ms) + (is_late ? ms_a_late_line : MS_A_LINE);
    if (!account.left_out || now_ms < account.next_count)
        return {true, 0};
    account.next_count = now_ms + MS_A_COUNT;
    return {true, std::exchange(account.left_out, 0)};
}

uint64_t LogLimit::left_out_untold() const
{
    uint64_t count = 0;
    for (const auto &[format, account] : accounts)
        count += account.left_out;
    return count;
}
