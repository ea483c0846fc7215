// The times of cues and cue stacks, and how long a cue takes at most.

#include <algorithm>
#include <iterator>

#include "engine/foundation/time/time_units.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_programming.h"

namespace
{

constexpr int first_fade = TIME_FADE_HTP_IN; // the delays come first, in the same order

uint16_t limited(uint32_t units)
{
    // Caps instead of wrapping: 70000 becomes 65535, where a bare cast would give 4464.
    return uint16_t(std::min<uint32_t>(units, UINT16_MAX));
}

// Extends the longest times of a cue by one more delay and fade.
void include_times(uint16_t *times, uint32_t delay, uint32_t fade)
{
    times[TIME_LONGEST_DELAY] = std::max(times[TIME_LONGEST_DELAY], limited(delay));
    times[TIME_LONGEST_FADE] = std::max(times[TIME_LONGEST_FADE], limited(fade));
    // The total is the longest single sum, not the sum of both maxima. Delay 10 with fade 5 and
    // delay 0 with fade 20 give 10, 20 and a total of 20.
    times[TIME_LONGEST_TOTAL] = std::max(times[TIME_LONGEST_TOTAL], limited(delay + fade));
}

// Intensity, beam, colour, position: the order of class_fades.
int class_of(uint32_t chan_type)
{
    // Dividing by CHAN_BEAM turns the class bits into an index, 0 for intensity and 1 for beam.
    return int(chan_type & CHAN_CLASS_MASK) / CHAN_BEAM;
}

// Rebuilds the derived times of a cue. The constructor starts from the cue's general times, and
// add only ever raises them, so a shorter time shows up only when a new Summary is made.
class Summary
{
public:
    explicit Summary(Scene &scene) : scene(scene)
    {
        const uint16_t *times = scene.time_words;
        cue_times_summarise(scene.time_words);
        scene.class_fades[0] = std::max(times[TIME_FADE_HTP_IN], times[TIME_FADE_HTP_OUT]);
        scene.class_fades[1] = times[TIME_FADE_BEAM];
        scene.class_fades[2] = times[TIME_FADE_COLOUR];
        scene.class_fades[3] = times[TIME_FADE_POSITION];
        // Only add sets these bits. A class can therefore have a fade from the general times and
        // still no bit, when nothing in the cue uses it.
        scene.class_bits = 0;
    }

    void add(uint32_t chan_type, uint32_t delay, uint32_t fade)
    {
        const int n = class_of(chan_type);
        scene.class_bits |= uint16_t(1 << n);
        scene.class_fades[n] = std::max(scene.class_fades[n], limited(fade));
        include_times(scene.time_words, delay, fade);
    }

private:
    Scene &scene;
};

void add_channels(Summary &summary, const Scene &scene)
{
    for (uint32_t i = 0; i < scene.channel_count; ++i) {
        const HeadRecord *record = head_patched_record(scene.channels[i].channel);
        if (!record)
            continue;
        // The time list may be shorter than the channel list. A channel without its own times is
        // still added with zeros, to mark its class.
        const bool timed = i < scene.time_count && (scene.times[i].flags & CHANNEL_TIME_OWN);
        summary.add(record->chan_type, timed ? scene.times[i].delay : 0, timed ? scene.times[i].fade : 0);
    }
}

void add_fx(Summary &summary, const WaveInst &instance)
{
    constexpr uint16_t fade_in_apart = 0x10;
    constexpr uint16_t fade_out_apart = 0x20;
    // A fade whose bit is set is left out: with 0x10 set, a fade in of 30 and a fade out of 20
    // count as 20.
    const uint32_t fade = std::max(instance.settings & fade_in_apart ? 0 : instance.fade_in,
                                   instance.settings & fade_out_apart ? 0 : instance.fade_out);
    for (int i = 0; i < instance.wave->attribute_count && i < EFFECT_ATTRIBUTES; ++i)
        summary.add(attribute_class(instance.wave->attributes[i]), 0, fade);
}

void add_group(Summary &summary, const GroupScene &group)
{
    for (const GroupEntry &entry : group.entries) {
        if (!(entry.flags & GENTRY_SET))
            continue;
        const bool timed = entry.flags & GENTRY_TIMED;
        const uint32_t delay = timed ? std::max(entry.times.delay, entry.times.delay_start) : 0;
        const uint32_t fade = timed ? std::max(entry.times.fade, entry.times.fade_start) : 0;
        // These times are in milliseconds and become show units. Capping each one first keeps the
        // sum of delay and fade from overflowing 32 bits.
        summary.add(attribute_class(entry.attribute), limited(ms_to_time_units(delay)),
                    limited(ms_to_time_units(fade)));
    }
}

} // namespace

void cue_times_summarise(uint16_t *times)
{
    times[TIME_LONGEST_DELAY] = 0;
    times[TIME_LONGEST_FADE] = 0;
    // The total starts at 1, so it is never 0, even for a cue without times.
    times[TIME_LONGEST_TOTAL] = 1;
    for (int i = 0; i < first_fade; ++i)
        include_times(times, times[i], times[first_fade + i]);
}

// Starts afresh on each call, so it can be repeated whenever channels, FX, groups or times have
// changed.
void cue_update_times(Scene *scene)
{
    Summary summary(*scene);
    add_channels(summary, *scene);
    for (const WaveInst *instance = scene->fx; instance; instance = instance->next)
        add_fx(summary, *instance);
    for (const GroupScene *group = scene->groups; group; group = group->next)
        add_group(summary, *group);
}

int cue_has_times(const Scene *cue)
{
    // Stops before the derived words, since the longest total is at least 1 after a summary and
    // would always count as a time. Times of single channels are not looked at.
    return std::any_of(cue->time_words, cue->time_words + TIME_LONGEST_DELAY,
                       [](uint16_t time) { return time != 0; });
}

void cue_times_clear(Scene *cue)
{
    std::fill(std::begin(cue->time_words), std::end(cue->time_words), 0);
}

// Drops the times of channels and groups but keeps the general ones. The derived values stay as
// they were until cue_update_times runs.
void cue_strip_times(Scene *cue)
{
    cue->time_count = 0;
    for (GroupScene *group = cue->groups; group; group = group->next)
        gcue_clear_all_times(cue, group);
}
