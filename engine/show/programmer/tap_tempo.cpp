/*
 * Finds a period from the average distance of the taps in a caller's buffer, or from a number on
 * the command line when no taps are running. Each new tap first drops the old ones if the pause
 * was too long, and the last period found stays in tap_period.
 */
#include "engine/show/programmer/tap_tempo.h"

#include "engine/foundation/host/host.h"
#include "engine/show/programmer/command_line.h"

#include <QDateTime>
#include <algorithm>
#include <cstring>

uint32_t tap_period;

static uint32_t wall_clock()
{
    // Cut to 32 bits, the clock wraps about every 50 days; tap_tempo_add gives 0 while its taps
    // lie across a wrap.
    return uint32_t(QDateTime::currentMSecsSinceEpoch());
}

static void check_gap(TapBuffer &taps, uint32_t now)
{
    if (taps.count < 2)
        return;
    const uint32_t last = taps.times[taps.count - 1];
    const uint32_t interval = last - taps.times[taps.count - 2];
    // Whole-number division: after taps 500 ms apart, a pause of 999 ms still counts and 1000 ms
    // clears them.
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
    // 120 beats give 500 ms. The limits themselves, 10 and 1000, are refused.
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

    // The oldest taps are dropped to make room.
    const int kept = std::min<int>(taps.count, limit - 1);
    // With a limit of 4 and 4 taps stored, the last 3 move to the front; the areas overlap, hence
    // memmove.
    memmove(taps.times, taps.times + taps.count - kept, kept * sizeof taps.times[0]);
    taps.times[kept] = now;
    taps.count = uint16_t(kept + 1);

    const uint32_t oldest = taps.times[0];
    if (taps.count < 2 || now < oldest)
        return 0;
    // Three taps span two intervals: 0, 500 and 1000 give 500, which the factor and the cut to
    // whole ms turn into 499.
    const auto period = uint32_t(double(now - oldest) / (taps.count - 1) * 0.999999);
    if (period == 0 || period > 9999)
        return 0;
    return tap_period = period;
}
