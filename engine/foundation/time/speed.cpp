#include "engine/foundation/time/speed.h"

#include "engine/foundation/host/host.h"
#include "engine/programmer/command_line.h"

#include <QDateTime>
#include <algorithm>
#include <cstdlib>
#include <cstring>

uint32_t tap_period;

uint32_t speed_scale_value(uint32_t period, uint16_t rate)
{
    if (rate <= 1)
        return SPEED_STOPPED;
    // The lower the rate, the steeper the period grows, each stretch on top of the last.
    const int64_t base = period;
    int64_t scaled = base + ((256 - rate) * base >> 7);
    if (rate <= 127)
        scaled += (128 - rate) * scaled >> 6;
    if (rate <= 63)
        scaled += (64 - rate) * scaled >> 5;
    const int64_t slow = std::max<int64_t>(base, 5000);
    if (rate <= 31)
        scaled += (32 - rate) * slow >> 4;
    if (rate <= 15)
        scaled += (16 - rate) * slow >> 3;
    if (rate <= 7)
        scaled += (8 - rate) * 8192;
    return uint32_t(std::clamp<int64_t>(scaled, 0, SPEED_STOPPED - 1));
}

uint16_t speed_scale_find(uint32_t target, uint32_t period)
{
    if (target == period)
        return 256;
    const bool fast = target < 2 * uint64_t(period);
    const uint16_t first = fast ? 128 : 0, last = fast ? 256 : 127;
    for (uint16_t rate = first; rate <= last; ++rate)
        if (speed_scale_value(period, rate) <= target)
            return rate;
    return last + 1;
}

static uint32_t wall_clock()
{
    return uint32_t(QDateTime::currentMSecsSinceEpoch());
}

static void check_gap(TapBuffer &taps, uint32_t now)
{
    if (taps.count < 2)
        return;
    const uint32_t last = taps.times[taps.count - 1];
    const uint32_t interval = last - taps.times[taps.count - 2];
    if (interval == 0 || (now - last) / interval > 1) {
        taps.count = 0;
        std::fill_n(taps.times, 4, 0);
    }
}

int tap_tempo_check_gap(TapBuffer &taps)
{
    taps.count = std::min<uint16_t>(taps.count, TAP_SLOTS);
    check_gap(taps, wall_clock());
    return 1;
}

// The period of the beats per minute on the command line, or 0.
static uint32_t typed_period()
{
    const float beats = cmd_is_number() ? QByteArray(cmd_line).toFloat() : 0;
    return beats > 10 && beats < 1000 ? uint32_t(60000 / beats) : 0;
}

uint32_t tap_tempo_add(TapBuffer &taps, uint16_t capacity)
{
    const int limit = capacity == 0 ? TAP_SLOTS : std::min<int>(capacity, TAP_SLOTS);
    const uint32_t now = wall_clock();
    tap_tempo_check_gap(taps);
    if (taps.count == 0) {
        if (const uint32_t period = typed_period()) {
            cmd_clear_message();
            host_attribute_changed();
            return tap_period = period;
        }
    }

    // The oldest taps make room.
    const int kept = std::min<int>(taps.count, limit - 1);
    memmove(taps.times, taps.times + taps.count - kept, kept * sizeof taps.times[0]);
    taps.times[kept] = now;
    taps.count = uint16_t(kept + 1);

    const uint32_t oldest = taps.times[0];
    if (taps.count < 2 || now < oldest)
        return 0;
    const auto period = uint32_t(double(now - oldest) / (taps.count - 1) * 0.999999);
    if (period == 0 || period > 9999)
        return 0;
    return tap_period = period;
}
