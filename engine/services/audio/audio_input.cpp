/*
 * Passes the audio input options to the host and turns the beats it reports into chase periods.
 * Each beat is stamped with engine_tick in the ring of its channel. Once the whole mask is
 * stamped, the active playbacks whose stacks ask for it take a period from the span of that ring.
 */
#include "engine/services/audio/audio_input.h"

#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/settings/options.h"

static constexpr int BEATS_KEPT = 8;

static uint64_t beat_times[AUDIO_CHANNELS][BEATS_KEPT]; // engine ticks, a ring for each channel
static uint16_t beat_ring_pos[AUDIO_CHANNELS];          // the oldest, which the next beat replaces

int audio_input_levels_apply()
{
    constexpr uint16_t FORMER_INTERNAL_CARD = 5;
    // The option itself is rewritten, so later readers see the present value too.
    if (option_audio_input == FORMER_INTERNAL_CARD)
        option_audio_input = AUDIO_INTERNAL_CARD;
    return host_audio_timing(option_audio_input, option_audio_min_level, option_audio_max_level);
}

int audio_request_forward(const void *request)
{
    return host_audio_request(nullptr, 0, request);
}

static void follow_beats(int playback, CueStack *stack)
{
    constexpr uint32_t AUDIO_SETS_BPM = 0x1;
    constexpr double PERIOD_LIMIT_MS = 10000;
    const int channel = stack->audio_channel;
    if (!(stack->chase_flags & AUDIO_SETS_BPM) || channel >= AUDIO_CHANNELS)
        return;
    // Right after a beat the position points at the oldest of the eight, so the span covers seven
    // intervals: beats 500 ms apart span 3500 ms and give a period of 500.
    const uint64_t span = engine_tick - beat_times[channel][beat_ring_pos[channel]];
    const double period = double(span) * 1000 / (TICKS_PER_SECOND * (BEATS_KEPT - 1));
    // A period below 1 ms would be stored as 0. Outside the limits the stack keeps the one it has.
    if (period < 1 || period >= PERIOD_LIMIT_MS)
        return;
    stack->chase.period = uint32_t(period);
    stack_times_update(stack);
    host_playback_stack_changed(playback, stack, 0);
}

void audio_beats_received(int channel_mask)
{
    for (int channel = 0; channel < AUDIO_CHANNELS; ++channel) {
        if (!(channel_mask >> channel & 1))
            continue;
        uint16_t &position = beat_ring_pos[channel];
        beat_times[channel][position] = engine_tick;
        position = (position + 1) % BEATS_KEPT;
    }
    for (int playback = 0; playback < PLAYBACK_COUNT; ++playback)
        if (playback_run[playback].stack && playback_run[playback].active)
            follow_beats(playback, playback_run[playback].stack);
}
