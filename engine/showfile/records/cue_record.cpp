/*
 * Turns a scene into a text record and back. Most field lists are templates that run with a writer
 * or a reader, so both directions share one order: counts and times, channels, FX instances with
 * their parts, closing fields, group elements. Writing takes these straight from the scene;
 * reading gathers them in a SceneDraft, which becomes a scene only in scene_draft_finish. The
 * file's version decides which fields are expected, so show_file_version and show_file_minor must
 * be set before reading. A field too many or too few shifts all that follow it in the record.
 */
#include "engine/showfile/records/cue_record.h"

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/cue_reduced_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/scene_draft.h"
#include "engine/showfile/show_file.h"

namespace
{

// ---- FX instances in show units: they round, so newer files have the exact values besides ----

struct UnitTiming {
    uint16_t period;
    uint16_t proportion; // of the period, counted from its end
    uint16_t size;
    uint16_t steps; // the offset: whole steps of the wave, and the rest in units
    uint16_t rest;
};

// A period that rounds to 0 becomes 1, so that the proportion and the offset still have a period
// to be measured in. The size has no unit of time and is passed on as it is.
UnitTiming in_units(uint32_t period_ms, uint16_t proportion, uint16_t size, uint16_t offset, const Wave &wave)
{
    UnitTiming timing = {};
    timing.period = std::max<uint16_t>(units_of_ms(period_ms), 1);
    timing.proportion = uint16_t(scale_by_inverse_permille(proportion, timing.period));
    timing.size = size;
    permille_to_counts(timing.steps, timing.rest, wave.step_count, timing.period, offset);
    return timing;
}

// Sets the timing of an FX instance or of one of its parts from show units.
template <typename Timed> void take_units(const UnitTiming &timing, Timed &timed, const Wave &wave)
{
    // The reverse of in_units. The result carries its rounding; when the record has exact fields,
    // those come later and replace it.
    timed.period = uint32_t(time_units_to_ms(timing.period));
    timed.proportion = inverse_permille_of(timing.proportion, timing.period);
    timed.size = timing.size;
    timed.offset = uint16_t(counts_to_permille(timing.steps, timing.rest, wave.step_count, timing.period));
}

template <typename Fields> void offset_fields(Fields &fields, UnitTiming &timing, int digits)
{
    fields.hex(timing.steps, digits);
    fields.hex(timing.rest, digits);
}

// The wave must be set before this runs, because its step count converts the offset in both
// directions. Writing fills the local units before the list runs, and reading converts them after
// it.
template <typename Fields> void instance_fields(Fields &fields, WaveInst &instance)
{
    const Wave &wave = *instance.wave;
    UnitTiming timing = {};
    uint16_t spread = 0, fraction = 0;
    if constexpr (!Fields::reading) {
        timing = in_units(instance.period, instance.proportion, instance.size, instance.offset, wave);
        milli_to_int_frac256(spread, fraction, instance.spread);
    }
    fields.hex(instance.settings);
    fields.hex(instance.fade_in);
    fields.hex(instance.fade_out);
    fields.hex(timing.period);
    fields.hex(timing.proportion);
    fields.hex(timing.size);
    fields.hex(spread);
    fields.hex(fraction);
    // Files without these fields leave steps and rest at 0, and the offset is worked out from
    // that.
    if (fields.since(FV_KESTO_WAVE_INITIAL))
        offset_fields(fields, timing, 4);
    if constexpr (Fields::reading) {
        take_units(timing, instance, wave);
        instance.spread = int_frac256_to_milli(spread, fraction);
        // The part setting has no field of its own: it is the bits of the settings from bit 9 up.
        // Settings of 0x0600 give 3.
        instance.part_setting = instance.settings >> 9;
    }
}

// Each part starts on a new line and uses the shortest form of its numbers, the offset included,
// where an instance pads its offset to four digits.
template <typename Fields> void part_fields(Fields &fields, WavePart &part, const Wave &wave)
{
    UnitTiming timing = {};
    if constexpr (!Fields::reading)
        timing = in_units(part.period, part.proportion, part.size, part.offset, wave);
    fields.line_end();
    fields.shortest_hex(part.channel);
    fields.shortest_hex(timing.period);
    fields.shortest_hex(timing.proportion);
    fields.shortest_hex(timing.size);
    offset_fields(fields, timing, 1);
    fields.shortest_hex(part.flags);
    if constexpr (Fields::reading)
        take_units(timing, part, wave);
}

// Reading puts these over the values that instance_fields and part_fields got from rounded units,
// so it has to run after them. The parts must exist already, as only their timing is stored here.
template <typename Fields> void exact_instance_fields(Fields &fields, WaveInst &instance)
{
    fields.line_end();
    exact_timing_fields(fields, instance);
    for (uint32_t i = 0; i < instance.part_count && fields.more(); ++i) {
        fields.line_end();
        fields.shortest_hex(instance.parts[i].period);
        fields.shortest_hex(instance.parts[i].proportion);
        fields.shortest_hex(instance.parts[i].offset);
    }
}

// ---- What follows the channels and the FX ----

// The times of the channels: as many as the record has. Times without a channel are skipped.
template <typename Fields, typename Each>
void channel_time_fields(Fields &fields, ChannelTime *times, uint32_t held, uint32_t stored, int per_line,
                         Each each)
{
    // With 3 times held and 5 stored, the last two are read into a throwaway, so the fields after
    // them still land in the right place.
    for (uint32_t i = 0; i < stored && fields.more(); ++i) {
        ChannelTime passed_over = {};
        if (i < held)
            each(times[i]);
        else
            each(passed_over);
        // With 21 to a line, the line ends after places 20, 41 and so on.
        if (i % per_line == uint32_t(per_line - 1))
            fields.line_end();
    }
}

// What the record of a cue holds besides its channels. `lost` counts FX instances whose wave is missing.
struct StoredCounts {
    uint32_t times;
    int lost;
    bool exact; // the record also has times in milliseconds
};

template <typename Fields>
void exact_fields(Fields &fields, Scene &scene, ChannelTime *times, uint32_t held, uint32_t stored)
{
    uint32_t unused = 0;
    fields.line_end();
    cue_times_ms(fields, scene.time_words);
    // Four fields that go out as 0 and are dropped when read; they keep the place of what follows.
    for (int i = 0; i < 4; ++i)
        fields.hex(unused);
    fields.line_end();
    channel_time_fields(fields, times, held, stored, 21, [&](ChannelTime &time) {
        ms_field(fields, time.delay, 1);
        ms_field(fields, time.fade, 1);
    });
    each_instance(scene, [&](WaveInst &instance) { exact_instance_fields(fields, instance); });
}

// The order is fixed by the file, and blocks were added by version. The rounded channel times come
// first, so the exact ones further down overwrite them. The line ends stand outside the version
// checks and so run for every version.
template <typename Fields>
void closing_fields(Fields &fields, Scene &scene, ChannelTime *times, uint32_t held,
                    const StoredCounts &stored)
{
    // Runs a field list over the instances of the scene, but only when the file is new enough to
    // have it.
    const auto each = [&](int version, auto list) {
        if (fields.since(version))
            each_instance(scene, [&](WaveInst &instance) { list(fields, instance); });
    };
    channel_time_fields(fields, times, held, stored.times, 20, [&](ChannelTime &time) {
        fields.shortest_hex(time.delay);
        fields.shortest_hex(time.fade);
        fields.shortest_hex(time.flags);
    });
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(scene.icon);
    each(26, instance_run_fields<Fields>);
    // An instance whose wave is missing isn't in the scene, so the list above didn't run for it,
    // yet its three fields are in the record. Two lost instances mean six fields to skip; before
    // version 26 there are none.
    if constexpr (Fields::reading)
        fields.skip(fields.since(26) ? 3 * stored.lost : 0);
    fields.line_end();
    if (fields.since(27))
        fields.hex(scene.options);
    fields.line_end();
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(scene.change_count);
    fields.line_end();
    if (fields.since(FV_KESTO_MTICKS))
        fx_time_words(fields, scene.time_words);
    each(FV_KESTO_MTICKS, instance_value_fields<Fields>);
    if (stored.exact)
        exact_fields(fields, scene, times, held, stored.times);
    each(FV_KESTO_WAVE_INST_PARAMS, instance_palette_fields<Fields>);
    each(FV_KESTO_WAVE_INST_PARTS, instance_type_fields<Fields>);
}

// ---- Writing ----

void write_channels(FieldWriter &fields, const Scene &scene)
{
    constexpr uint32_t per_line = 21;
    for (uint32_t i = 0; i < scene.channel_count; ++i) {
        const ChannelEntry &entry = scene.channels[i];
        fields.shortest_hex(entry.channel);
        // The value takes the low 8 bits and the palette those above: palette 0x1002 with value
        // 0x7F is stored as 10027F.
        fields.shortest_hex(uint32_t(entry.palette) << 8 | entry.value);
        if (i % per_line == per_line - 1)
            fields.line_end();
    }
    fields.line_end();
}

// Updates the settings in the instance itself, which is why writing needs a scene it can change.
// The wave and the part count go first, since the reader needs both before it can take the rest.
void write_instance(FieldWriter &fields, WaveInst &instance)
{
    constexpr uint32_t per_block = 20;
    instance.settings = settings_in_file(instance);
    fields.hex(wave_stored_id(*instance.wave));
    fields.shortest_hex(instance.part_count);
    instance_fields(fields, instance);
    for (uint32_t i = 0; i < instance.part_count; ++i) {
        part_fields(fields, instance.parts[i], *instance.wave);
        if (i % per_block == per_block - 1)
            fields.line_end();
    }
    fields.line_end();
}

void write_scene(FieldWriter &fields, Scene &scene, int embedded)
{
    // An embedded body has no letter, id or name; whoever holds it identifies it.
    if (!embedded) {
        fields.put("S,");
        fields.hex(scene.id);
        fields.text(scene.name);
    }
    fields.shortest_hex(scene.channel_count);
    fields.shortest_hex(count_instances(scene));
    fields.shortest_hex(scene.time_count);
    fields.line_end();
    for (TimeWord word : cue_time_fields)
        fields.hex(scene.time_words[word]);
    fields.line_end();
    write_channels(fields, scene);
    each_instance(scene, [&](WaveInst &instance) { write_instance(fields, instance); });
    fields.line_end();
    // record_is_exact has to come to the same answer when the file is read, or the reader would
    // look for the millisecond block where there is none.
    const bool exact = option_show_format & (SHOW_FORMAT_HIGH_RES | SHOW_FORMAT_REDUCED);
    closing_fields(fields, scene, scene.times, scene.time_count, {scene.time_count, 0, exact});
    write_group_elements(fields, scene);
    // With SCENE_INSIDE the record stays open, so the caller has to end it.
    if (embedded != SCENE_INSIDE)
        fields.end_record();
}

// ---- Reading ----

struct CueCounts {
    uint32_t channels;
    uint16_t fx;
    uint32_t times;
};

// Newer files give three counts before the times; older ones give only a 16-bit channel count
// after them. FX and time counts then stay 0, so no instances or channel times are read.
CueCounts read_counts_and_times(FieldReader &fields, uint16_t *times)
{
    CueCounts counts = {};
    uint16_t channels = 0;
    if (fields.since(FV_KESTO)) {
        fields.hex(counts.channels);
        fields.hex(counts.fx);
        fields.hex(counts.times);
    }
    if (fields.since(FV_EXTENDED_FADES)) {
        for (TimeWord word : cue_time_fields)
            fields.hex(times[word]);
    } else {
        fields.hex(times[TIME_FADE_HTP_IN]);
        fields.hex(times[TIME_FADE_HTP_OUT]);
        // Older files have just an in and an out fade. Position, colour and beam take the in fade.
        for (TimeWord word : {TIME_FADE_POSITION, TIME_FADE_COLOUR, TIME_FADE_BEAM})
            times[word] = times[TIME_FADE_HTP_IN];
    }
    if (!fields.since(FV_KESTO)) {
        fields.hex(channels);
        counts.channels = channels;
    }
    return counts;
}

// The older files held all elements of such heads, of which only the first counts.
bool element_is_dropped(const HeadRecord &record)
{
    return show_file_version < 60 && record.element >= 2 && record.personality->options & HEAD_OPTIONS_DUP;
}

void read_channels(FieldReader &fields, SceneDraft &draft, uint32_t count)
{
    constexpr uint16_t type_bits = 0x7000;
    uint32_t last = 0;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        ChannelEntry entry = {};
        uint32_t value = 0;
        fields.hex(entry.channel);
        fields.hex(value);
        // An empty channel field continues the run: after channel 12 it means 13.
        if (!entry.channel && last && fields.since(FV_KESTO_REDUCED_SHOW))
            entry.channel = last + 1;
        const HeadRecord *record = head_patched_record(entry.channel);
        // A channel that isn't patched becomes 0 but still gets its entry. The channel times are
        // matched by place, so leaving the entry out would give later channels the wrong times.
        if (!record || element_is_dropped(*record))
            entry.channel = 0;
        last = entry.channel;
        entry.value = uint8_t(value);
        entry.palette = uint16_t(value >> 8);
        // A palette without any of the type bits is no reference. 0x0102 is cleared, while 0x1002
        // stays.
        if (!(entry.palette & type_bits))
            entry.palette = 0;
        draft.entries.push_back(entry);
    }
}

std::vector<WavePart> read_parts(FieldReader &fields, const Wave &wave, uint32_t count)
{
    // The highest channel of the largest engine, whatever this one's size.
    constexpr uint32_t highest_channel = 204801;
    std::vector<WavePart> parts;
    bool ended = false;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        WavePart part = {};
        part_fields(fields, part, wave);
        // The part is kept without its channel, so the parts after it hold their places.
        if (part.channel > highest_channel)
            part.channel = 0;
        // Before version 40 a part with channel 0 ends the list. The remaining parts are still
        // read, because their fields are in the record, but they are dropped.
        ended = ended || (!part.channel && !fields.since(40));
        if (!ended)
            parts.push_back(part);
    }
    return parts;
}

// Gives 0 when the cue can't be read. Instances without a wave are counted in `lost`.
int read_instances(FieldReader &fields, SceneDraft &draft, int count, const uint16_t *waves, int *lost)
{
    for (int i = 0; i < count && fields.more(); ++i) {
        uint16_t wave = 0, part_count = 0;
        fields.hex(wave);
        // Both have to be read before a wave of 0 can be judged, as the part count tells a real
        // wave 0 from a missing one.
        fields.hex(part_count);
        // Older files name the wave 0 by its id, and then there are parts.
        if (!wave && !(part_count && scene_knows_wave(0, waves))) {
            // A missing wave leaves three fields here instead of a full instance. The count in
            // `lost` lets closing_fields skip its later fields too.
            fields.skip(3);
            ++*lost;
            continue;
        }
        WaveInst instance = scene_start_instance(wave, waves);
        // Unlike a wave of 0, an id that can't be resolved fails the whole cue.
        if (!instance.wave)
            return 0;
        instance_fields(fields, instance);
        WaveInst *made =
            scene_append_instance(draft, instance, read_parts(fields, *instance.wave, part_count));
        if (!made)
            return 0;
        // Works on the instance that the draft now holds, not on the local one it was made from.
        instance_mark_parts(*made);
    }
    return 1;
}

// The reduced flag counts only for embedded bodies: a cue of its own is written in the reduced
// form then, which is a different record. This mirrors the choice in write_scene.
bool record_is_exact(const FieldReader &fields, bool embedded)
{
    if (!fields.since(FV_KESTO_MTICKS))
        return false;
    return show_file_minor & SHOW_FORMAT_HIGH_RES ||
           (embedded && show_file_minor & SHOW_FORMAT_REDUCED && fields.since(FV_KESTO_REDUCED_HIGH_RES));
}

// Only writes to the log and leaves the scene alone. The first instance is never reported,
// whatever its part setting.
void log_parts(const Scene &scene)
{
    int number = 0;
    each_instance(scene, [&](const WaveInst &instance) {
        if (++number > 1 && instance.part_setting)
            host_log_debug("Q%i FX %i Parts %i", scene.id, number, instance.part_setting);
    });
}

// Gives an FX the cue's times, for files that had no times for the FX as a whole.
void fade_fx_with_cue(Scene &scene)
{
    // Takes the longest fade from the scene, and so is called on the finished one rather than on
    // the draft.
    scene.time_words[TIME_DELAY_FX_IN] = 0;
    scene.time_words[TIME_DELAY_FX_OUT] = 0;
    scene.time_words[TIME_FADE_FX_IN] = scene.time_words[TIME_LONGEST_FADE];
    scene.time_words[TIME_FADE_FX_OUT] = scene.time_words[TIME_LONGEST_FADE];
}

} // namespace

// Returns null as soon as a step fails. The steps follow the order of the record, and each needs
// the one before: channels are counted first, their times are sized by the entries, and the
// closing fields run over the instances already in the draft.
Scene *show_read_cue(FILE *file, int embedded, const uint16_t *waves, int replace)
{
    FieldReader fields(file);
    SceneDraft draft;
    draft.embedded = embedded;
    if (!embedded && !scene_draft_begin(fields, draft, replace))
        return nullptr;

    const CueCounts counts = read_counts_and_times(fields, draft.scene.time_words);
    read_channels(fields, draft, counts.channels);
    int lost = 0;
    if (!read_instances(fields, draft, counts.fx, waves, &lost))
        return nullptr;
    // There is one time for each entry, however many the record has. Surplus times are skipped,
    // and entries without one keep zeros.
    if (counts.times)
        draft.times.resize(draft.entries.size());
    closing_fields(fields, draft.scene, draft.times.data(), uint32_t(draft.times.size()),
                   {counts.times, lost, record_is_exact(fields, embedded)});
    // A record without a change count, or with 0, gets 1.
    draft.scene.change_count = std::max(draft.scene.change_count, 1u);
    // Files before version 25 have no flag for the first spread, so a channel with its own time
    // gets it here.
    if (!fields.since(25))
        for (ChannelTime &time : draft.times)
            if (time.flags & CHANNEL_TIME_OWN)
                time.flags |= CHANNEL_TIME_FIRST_SPREAD;
    if (show_file_version == FV_KESTO_WAVE_INST_PARTS)
        log_parts(draft.scene);
    if (fields.since(FV_KESTO_GROUP_SCENES) && !read_group_elements(fields, draft.scene))
        return nullptr;

    Scene *scene = scene_draft_finish(draft);
    if (scene && !fields.since(FV_KESTO_MTICKS))
        fade_fx_with_cue(*scene);
    return scene;
}

int show_write_scene(FILE *file, Scene *scene, int embedded)
{
    if (!embedded && option_show_format & SHOW_FORMAT_REDUCED)
        return show_write_cue_reduced(file, scene);
    // Cuts the count in the scene itself, so that no time is written without a channel.
    scene->time_count = std::min(scene->time_count, scene->channel_count);
    FieldWriter fields(file);
    write_scene(fields, *scene, embedded);
    return 1;
}

int show_write_cue(FILE *file, Scene *scene, int embedded)
{
    // The id matters only for a cue of its own; an embedded scene may have none.
    if (!scene || (!embedded && !scene->id) || scene->flags & CHANGE_NEVER_SAVED)
        return 0;
    return show_write_scene(file, scene, embedded);
}

int show_write_cues_from(FILE *file, int first_id, int count)
{
    constexpr uint64_t longest_step = 2;
    const uint64_t start = engine_tick;
    // A count above CUE_MAX turns the clock off, so one call writes everything.
    const bool in_steps = count <= CUE_MAX;
    for (int id = std::max(first_id, 1); id <= CUE_MAX; ++id) {
        Scene *cue = cue_table[id];
        // Empty places and entries under a different id are passed over without using up the
        // count.
        if (!cue || cue->id != id)
            continue;
        if (!(cue->flags & CHANGE_NEVER_SAVED))
            show_write_scene(file, cue, 0);
        // The clock is looked at after a cue, so each call gets at least one further. Started at
        // tick 100, it goes on at 102 and stops at 103. A cue that is never saved also counts as a
        // step.
        if (--count <= 0 || (in_steps && engine_tick - start > longest_step))
            return id + 1;
    }
    return CUE_MAX + 1;
}
