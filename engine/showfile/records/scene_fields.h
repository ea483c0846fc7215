// The fields that both records of a cue share. See foundation/records/field_codec.h for how they run.
#pragma once

#include "engine/show/cues/cues.h"
#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/cue_times.h"
#include "engine/foundation/records/field_codec.h"

// The order of the times in the records of cues and cue stacks.
constexpr TimeWord cue_time_fields[] = {
    TIME_FADE_HTP_IN,  TIME_FADE_HTP_OUT,  TIME_FADE_POSITION,  TIME_FADE_COLOUR,  TIME_FADE_BEAM,
    TIME_DELAY_HTP_IN, TIME_DELAY_HTP_OUT, TIME_DELAY_POSITION, TIME_DELAY_COLOUR, TIME_DELAY_BEAM,
};
// The order is part of the format, since fx_time_words follows it for reading and writing alike.
constexpr TimeWord fx_time_fields[] = {TIME_DELAY_FX_IN, TIME_DELAY_FX_OUT, TIME_FADE_FX_IN,
                                       TIME_FADE_FX_OUT};

inline uint16_t units_of_ms(uint32_t ms)
{
    return uint16_t(ms_to_time_units(ms)); // the longest time when it is too long
}

// A time that is held in show units and stored in milliseconds.
template <typename Fields, typename Units> void ms_field(Fields &fields, Units &units, int digits = 8)
{
    // The file's value has 32 bits and goes through a local, as the units are narrower. The number
    // of digits matters only for writing.
    if constexpr (Fields::reading) {
        uint32_t ms = 0;
        fields.hex(ms);
        units = units_of_ms(ms);
    } else {
        fields.hex(uint32_t(time_units_to_ms(units)), digits);
    }
}

template <typename Fields, typename Times> void cue_times_ms(Fields &fields, Times &times)
{
    for (TimeWord word : cue_time_fields)
        ms_field(fields, times[word]);
}

// Runs through the same times as cue_times_ms, but stores them as they are held, without turning
// them into milliseconds.
template <typename Fields, typename Timing> void chase_time_fields(Fields &fields, Timing &chase)
{
    for (TimeWord word : cue_time_fields)
        fields.hex(chase.times[word]);
    for (uint16_t &word : chase.words)
        fields.hex(word);
    fields.hex(chase.word5);
    fields.line_end();
}

// These words too are stored as held, unlike the times of ms_field.
template <typename Fields, typename Times> void fx_time_words(Fields &fields, Times &times)
{
    for (TimeWord word : fx_time_fields)
        fields.hex(times[word]);
}

// Walks a scene's list as far as its count says.
template <typename Visit> void each_instance(const Scene &scene, Visit visit)
{
    // Both the count and a null link end the walk: a count of 5 on a list of 3 visits 3, and a
    // count of 2 visits 2. The link is followed after the visit, so the visitor must not free the
    // instance.
    WaveInst *instance = scene.fx;
    for (int i = 0; instance && i < scene.fx_count; ++i, instance = instance->next)
        visit(*instance);
}

template <typename Visit> void each_group_element(const Scene &scene, Visit visit)
{
    // As in each_instance, the element has to outlive its visit.
    GroupScene *element = scene.groups;
    for (int i = 0; element && i < scene.group_count; ++i, element = element->next)
        visit(*element);
}

int count_instances(const Scene &scene);

// ---- FX instances ----

// Fields that are stored exactly.
template <typename Fields> void exact_timing_fields(Fields &fields, WaveInst &instance)
{
    // Holds two places in the record that have no meaning here. They are written as 0, and what is
    // read into them is dropped.
    uint32_t unused = 0;
    ms_field(fields, instance.fade_in);
    ms_field(fields, instance.fade_out);
    fields.hex(unused);
    fields.hex(unused);
    fields.hex(instance.period);
    fields.hex(instance.proportion, 8);
    fields.hex(instance.spread);
    fields.hex(instance.offset);
}

template <typename Fields> void instance_run_fields(Fields &fields, WaveInst &instance)
{
    // This and the next three functions start a new line themselves and leave it open, so their
    // caller need not end it between them.
    fields.line_end();
    fields.hex(instance.segments);
    fields.hex(instance.settings2);
    fields.hex(instance.fx_words[1]);
}

template <typename Fields> void instance_value_fields(Fields &fields, WaveInst &instance)
{
    fields.line_end();
    fields.hex(instance.fx_spread);
    fields.hex(instance.fx_width);
    fields.hex(instance.fx_grid);
    fields.hex(instance.fx_value);
}

template <typename Fields> void instance_palette_fields(Fields &fields, WaveInst &instance)
{
    fields.line_end();
    counted_fields(fields, instance.palettes, 4, [&](auto &palette) { fields.shortest_hex(palette); });
}

uint32_t instance_type_from_file(const WaveInst &instance, uint32_t stored);

template <typename Fields> void instance_type_fields(Fields &fields, WaveInst &instance)
{
    fields.line_end();
    fields.hex(instance.part_setting);
    fields.hex(instance.fx_words[0]);
    // Older records end after these two fields, and the type that the instance already has stays.
    if (!fields.since(FV_KESTO_WAVE_INST_FIX))
        return;
    // Starts as the instance's type for writing. When reading, the file's value lands here first,
    // because instance_type_from_file may prefer the type of the wave.
    uint32_t type = instance.type;
    fields.hex(type);
    fields.hex(instance.speed_master);
    fields.hex(instance.fx_words[2]);
    fields.hex(instance.fx_words[3]);
    if constexpr (Fields::reading) {
        // Needs the wave, so instance.wave must be set before these fields are read.
        instance.type = instance_type_from_file(instance, type);
        // Files before the tap masters have a value in this place as well; it is read to keep the
        // position and then replaced.
        if (!fields.since(FV_KESTO_TAP_MASTERS))
            instance.speed_master = 0xffff; // none
    }
}

constexpr uint16_t settings_own_bits = 0x1ff; // the record has the parts setting in the bits above

inline uint16_t settings_in_file(const WaveInst &instance)
{
    // Nine bits of settings and seven of the part setting share one word: settings 0x1205 keep
    // 0x005, a part setting of 3 adds 0x600, and the result is 0x605. A part setting above 127 is
    // cut here; instance_type_fields stores it whole.
    return uint16_t((instance.settings & settings_own_bits) | (instance.part_setting & 0x7f) << 9);
}

// ---- Group elements ----

template <typename Fields> void group_entry_fields(Fields &fields, GroupEntry &entry)
{
    // The flags come early because they decide which of the optional fields below follow, for the
    // reader as for the writer.
    fields.shortest_hex(entry.attribute);
    fields.shortest_hex(entry.flags);
    fields.number(entry.value);
    fields.shortest_hex(entry.palette);
    if (entry.flags & GENTRY_TIMED) {
        CueTimes &times = entry.times;
        fields.shortest_hex(times.delay);
        fields.shortest_hex(times.fade);
        fields.shortest_hex(times.delay_start);
        fields.shortest_hex(times.fade_start);
        fields.shortest_hex(times.fan_repeat);
        fields.shortest_hex(times.fan_grouping);
        // The flags of the times are spread over the struct and packed into one word for the file.
        // When reading there is nothing to pack, and the word is unpacked once it has been read.
        uint32_t flags = Fields::reading ? 0 : cue_times_pack_flags(&times);
        fields.shortest_hex(flags);
        if constexpr (Fields::reading)
            cue_times_unpack_flags(&times, flags);
    }
    // The entry's own fan fields are separate from those in its times: an entry that is both timed
    // and fanned stores both sets.
    if (entry.flags & GENTRY_FAN) {
        fields.number(entry.value2);
        fields.shortest_hex(entry.palette2);
        fields.shortest_hex(entry.fan_repeat);
        fields.shortest_hex(entry.fan_grouping);
    }
    if (entry.flags & GENTRY_RANGE_TYPE)
        fields.shortest_hex(entry.range_position);
}

void write_group_elements(FieldWriter &fields, const Scene &scene);
int read_group_elements(FieldReader &fields, Scene &scene); // 0 without memory
