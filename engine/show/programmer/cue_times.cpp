#include "engine/show/programmer/cue_times.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "engine/show/programmer/selection.h"

// The texts are those that cue_times_text and its kin write: "1/4s", "0>4", "2>0>2", "10*", "3/1*".

namespace
{

constexpr int order_shift = 6;
constexpr int mode_shift = 10;
constexpr int group_fan_shift = 14;
enum { ORDER_OUTSIDE_IN = 2, ORDER_INSIDE_OUT = 3 };

// The signs for a fan order at the end of a text; the place is the order.
constexpr std::string_view order_signs[] = {
    "", "/", "+", "-", ".", "..", "//", "++", "--", "+-", "-+", "...", "///", "+++", "---",
};

// One time, or the two ends between which it spreads over the heads.
struct TypedTime {
    bool given = false;
    bool there_and_back = false; // "A>B>A"
    uint32_t from = 0;           // ms
    uint32_t to = 0;
};

bool starts_number(const char *at)
{
    const auto is_digit = [](char c) { return isdigit(static_cast<unsigned char>(c)) != 0; };
    return is_digit(at[0]) || (at[0] == '.' && is_digit(at[1]));
}

// Seconds as ms. A point belongs to the number only with digits behind it: it is also a sign.
bool read_seconds(const char *&at, uint32_t &ms)
{
    constexpr uint64_t limit = 4'000'000'000;
    while (*at == ' ')
        ++at;
    if (!starts_number(at))
        return false;
    uint64_t value = 0;
    for (; isdigit(static_cast<unsigned char>(*at)); ++at)
        value = std::min<uint64_t>(value * 10 + uint64_t(*at - '0') * 1000, limit);
    if (starts_number(at)) {
        ++at;
        for (int digit = 100; isdigit(static_cast<unsigned char>(*at)); ++at, digit /= 10)
            value += uint64_t(*at - '0') * uint64_t(digit);
    }
    ms = uint32_t(std::min(value, limit));
    if (*at == 's')
        ++at;
    return true;
}

TypedTime read_time(const char *&at)
{
    TypedTime time;
    time.given = read_seconds(at, time.from);
    time.to = time.from;
    if (!time.given || *at != '>')
        return time;
    ++at;
    if (read_seconds(at, time.to) && *at == '>') {
        uint32_t back;
        time.there_and_back = read_seconds(++at, back);
    }
    return time;
}

void set_order(CueTimes &times, uint32_t order)
{
    times.flags = (times.flags & ~CTF_ORDER) | order << order_shift;
}

void set_time(CueTimes &times, const TypedTime &typed, uint32_t CueTimes::*start, uint32_t CueTimes::*end,
              uint32_t given, uint32_t backwards)
{
    if (!typed.given)
        return;
    times.*start = std::min(typed.from, typed.to);
    times.*end = std::max(typed.from, typed.to);
    times.flags |= given;
    if (typed.from == typed.to)
        return;
    times.flags |= CTF_SPREAD;
    if (typed.there_and_back)
        set_order(times, typed.from < typed.to ? ORDER_OUTSIDE_IN : ORDER_INSIDE_OUT);
    else if (typed.from > typed.to)
        times.flags |= backwards;
}

// The time from the first head to the last, with a fade for each when two times were typed.
void set_total(CueTimes &times, const TypedTime &total, const TypedTime &fade)
{
    times.delay = total.to;
    times.fade = times.fade_start = fade.to;
    times.flags |= CTF_FADE | CTF_DELAY | CTF_SPREAD | CTF_TOTAL | (fade.given ? CTF_KEEP_FADE : 0u);
}

void take_order_sign(CueTimes &times, const char *at)
{
    while (*at == ' ')
        ++at;
    const char *end = at;
    while (*end == '/' || *end == '+' || *end == '-' || *end == '.')
        ++end;
    const auto sign =
        std::find(std::begin(order_signs), std::end(order_signs), std::string_view(at, size_t(end - at)));
    if (end != at && sign != std::end(order_signs))
        set_order(times, uint32_t(sign - std::begin(order_signs)));
}

void take_fan_settings(CueTimes &times)
{
    times.fan_repeat = fan_repeat;
    times.fan_grouping = fan_group_size;
    times.flags |= (uint32_t(fan_shape) << mode_shift & CTF_MODE) |
                   (uint32_t(fan_spread_mode) << group_fan_shift & CTF_GROUP_FAN) |
                   (fan_blocks ? CTF_STEPS : 0u);
}

} // namespace

void cmd_parse_fade_times_into(const char *text, CueTimes *times)
{
    *times = {};
    const char *at = text;
    const TypedTime first = read_time(at);
    if (!first.given)
        return;
    TypedTime second;
    if (*at == '/' && starts_number(at + 1))
        second = read_time(++at);

    if (*at == '*') {
        ++at;
        set_total(*times, first, second);
    } else {
        // A single time is the fade; of two the first is the delay.
        set_time(*times, second.given ? second : first, &CueTimes::fade_start, &CueTimes::fade, CTF_FADE,
                 CTF_FADE_BACKWARDS);
        if (second.given)
            set_time(*times, first, &CueTimes::delay_start, &CueTimes::delay, CTF_DELAY, CTF_DELAY_BACKWARDS);
    }
    take_order_sign(*times, at);
    if (times->flags & CTF_SPREAD)
        take_fan_settings(*times);
}

// Stored flags have CTF_STEPS in the top bit, which older programs drop. The flags above CTF_STEPS move down
// by one bit there.
constexpr uint32_t flags_below_steps = CTF_STEPS - 1;
constexpr uint32_t stored_steps = 0x80000000;

uint32_t cue_times_pack_flags(const CueTimes *times)
{
    return (times->flags & flags_below_steps) | (times->flags >> 1 & ~flags_below_steps) |
           (times->flags & CTF_STEPS ? stored_steps : 0);
}

void cue_times_unpack_flags(CueTimes *times, uint32_t stored)
{
    const uint32_t steps = stored & stored_steps ? CTF_STEPS : times->flags & CTF_STEPS;
    times->flags = (stored & flags_below_steps) | steps | ((stored & ~flags_below_steps) << 1);
}
