/*
 * Puts FX on the selected heads, and turns what is in the programmer into cues on playbacks. The
 * wave loaders read a file from the show folder, adjust the wave, and hand it to apply_wave, which
 * applies it and then changes the instance in the programmer. The cue makers select head 1, set
 * values, record them under a free id and add the cue to a playback. All of them share the
 * selection and prog_scene, so the order of calls matters: select first, then set values or load a
 * wave, and record before the programmer is cleared.
 */
#include "engine/console/generate/generator_steps.h"

#include <strings.h>

#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/records/fx_record.h"

namespace
{

// Times are stored in units of about 30 ms, with fractions cut off: 2 seconds become 66 units, 10
// seconds 333.
constexpr float UNITS_IN_SECOND = 33.3333f;

Wave *read_named_wave(const char *name)
{
    return show_read_wave_file(datadir_show_file(QString("fx/%1.wve").arg(name)).toUtf8(), 0);
}

// The common end of the three loaders; a null wave gives 0. With a size of 0 the instance stays
// untouched, so the period and `adjust` have no effect either. A period of 0 keeps that of the
// wave, and other values are raised to at least 10.
template <typename Adjust> int apply_wave(Wave *wave, int size, int period, Adjust adjust)
{
    constexpr int shortest_period = 10, whole_layout = 0xF007;
    if (!wave || !wave_apply_to_selection(wave))
        return 0;
    if (WaveInst *instance = size ? prog_scene->fx : nullptr) {
        instance->size = uint16_t(size);
        if (period)
            instance->period = uint32_t(std::max(period, shortest_period));
        // Comes before the instance is prepared, so that the preparation works with the final
        // values.
        adjust(*instance);
        fxi_prepare_checked(instance, whole_layout);
    }
    return 1;
}

Wave *read_packed_wave(const char *name)
{
    Wave *wave = read_named_wave(name);
    if (wave)
        wave_pack_palette_refs(wave);
    return wave;
}

// Without `clear`, values set earlier stay in the programmer and go into the next cue as well. The
// selection is made anew in both cases.
void begin_cue_of_head1(bool clear)
{
    if (clear)
        prog_clear();
    test_select_head1();
}

} // namespace

int wave_file_load_a(const char *name, int size, int period)
{
    return apply_wave(read_packed_wave(name), size, period, [](WaveInst &) {});
}

int wave_file_load_b(const char *name, int attribute, int size, int period)
{
    Wave *wave = read_named_wave(name);
    // The attribute is changed in the wave itself, so this must happen before apply_wave.
    if (wave)
        wave->attributes[0] = uint32_t(attribute);
    return apply_wave(wave, size, period, [](WaveInst &) {});
}

int wave_file_load_c(const char *name, int size, int period, int proportion, int parts, int segments,
                     int spread)
{
    return apply_wave(read_packed_wave(name), size, period, [=](WaveInst &instance) {
        instance.proportion = uint16_t(proportion);
        instance.segments = uint16_t(segments);
        instance.part_setting = uint16_t(parts);
        instance.fx_spread = uint16_t(spread);
        // The wave file's own choice among these spread settings is dropped before the one for all
        // channels is set, so that only that one of the four remains.
        instance.settings2 &= ~(WAVE_INST_SETTINGS2_GROUP_SPREAD_WITHIN_GROUPS |
                                WAVE_INST_SETTINGS2_GROUP_SPREAD_H | WAVE_INST_SETTINGS2_GROUP_SPREAD_V);
        instance.settings2 |= WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS;
    });
}

// An id of 0 ends the call before anything is recorded. The name is written only after cue_record
// has succeeded, and a long one is cut to fit. When the playback can't take the cue, the cue
// itself stays in the show.
int record_cue_on_playback(int id, const char *name, int page, int playback)
{
    if (!id || !cue_record(id, 0))
        return 0;
    snprintf(cue_table[id]->name, sizeof cue_table[id]->name, "%s", name);
    return pb_assign_cue(page, playback, id, 0);
}

// Makes a cue for each range of the attribute's channel, with the value in its middle: a range
// from 10 to 21 gives 10 + 11 / 2 = 15. The type must not be null and the attribute must be a
// valid index; pers_range_cues_checked tests both first.
int pers_range_cues(const Personality *personality, int attribute, int page, int playback, int clear)
{
    const int offset = personality->attribute_channels[attribute];
    if (offset == PERSON_NO_CHANNEL)
        return 0;
    const PersonChannel &channel = personality->channels[offset];
    // Ends at the type's own number of ranges, should the channel's count reach further.
    const int end = std::min<int>(channel.first_range + channel.range_count, personality->range_count);
    int made = 0;
    for (int i = channel.first_range; i < end; ++i) {
        const PersonRange &range = personality->ranges[i];
        begin_cue_of_head1(clear);
        prog_set_attr(attribute, range.low + (range.high - range.low) / 2);
        made += record_cue_on_playback(cue_next_free_id(1), range.name, page, playback);
    }
    return made;
}

int pers_range_cues_checked(const Personality *personality, int attribute, int page, int playback, int clear)
{
    const bool valid = personality && attribute >= 0 && attribute < PERSON_ATTRIBUTES;
    return valid ? pers_range_cues(personality, attribute, page, playback, clear) : 0;
}

// Slots without a palette are passed over. The result is 1 even when no cue was made.
int colour_palette_cues(int page, int playback, int clear)
{
    for (int id = PALETTE_COLOUR; id < PALETTE_COLOUR + PALETTE_SLOTS; ++id) {
        if (!pal_by_id(id))
            continue;
        begin_cue_of_head1(clear);
        pal_apply_to_selection(id, ALL_ATTRIBUTES, 0, nullptr, 0);
        record_cue_on_playback(cue_next_free_id(1), pal_by_id(id)->name, page, playback);
    }
    return 1;
}

void test_select_head1()
{
    sel_clear_all();
    sel_add_head_number(1);
}

void test_locate_head1()
{
    begin_cue_of_head1(true);
    prog_locate();
    // Set after the locate, so that these zeros stand whatever it gave.
    prog_set_attr(ATTRIB_WHITE, 0);
    prog_set_attr(ATTRIB_AMBER, 0);
}

int pers_has_macro(const Personality *personality, const char *name)
{
    const PersonMacro *macro = personality->macros;
    while (macro && strcasecmp(macro->name, name))
        macro = macro->next;
    return macro != nullptr;
}

// The name reaches the host through the text of the command line, so it is set before the call and
// cleared after it.
void store_named_item(int page, int slot, const char *name)
{
    cmd_set_text(name);
    host_store_named_item(page, slot, 0);
    cmd_clear();
}

// PAGE_MAX is itself a valid page, while PLAYBACK_COUNT is one past the last playback. A valid
// place without a stack gives null too.
CueStack *playback_stack_on_page(int page, int playback)
{
    const bool valid = page >= 0 && page <= PAGE_MAX && playback >= 0 && playback < PLAYBACK_COUNT;
    return valid ? stack_table[page_table[page].playbacks[playback].stack] : nullptr;
}

// Works on the step that was added last, so call it right after storing that step.
void playback_last_step_wait(int page, int playback, float seconds)
{
    const CueStack *stack = playback_stack_on_page(page, playback);
    if (!stack || !stack->step_count)
        return;
    StackStep &step = stack->steps[stack->step_count - 1];
    step.chase_time = uint32_t(seconds * UNITS_IN_SECOND);
    step.settings &= ~(STACK_STEP_SETTINGS_HALT | STACK_STEP_SETTINGS_FOLLOW);
}

void prog_set_fade_times(float seconds)
{
    for (TimeWord word : {TIME_FADE_HTP_IN, TIME_FADE_HTP_OUT})
        prog_scene->time_words[word] = uint16_t(seconds * UNITS_IN_SECOND);
    cue_update_times(prog_scene);
}

int group_all_patched()
{
    sel_clear_all();
    {
        // The inner block ends this edit before group_record is called.
        const SelectionEdit edit;
        for (uint32_t head : std::span(head_start_order, size_t(head_start_count)))
            if (!(head_table[head].state & STATE_VIRTUAL))
                sel_add_head(int(head));
    }
    const int recorded = group_record(group_next_free_id(1));
    prog_clear();
    return recorded;
}
