/*
 * Removes channels from the programmer's FX and copies or moves FX between channels, groups and
 * heads. The FX list hangs on prog_scene, while a channel's record points back to its FX through
 * prog_fx and STATE_PROG_FX, and the two sides must change together. The head functions pair up
 * channels and run the channel functions inside one ProgrammerEdit, so the rebuilding happens
 * once. prog_fx_remove_channel announces nothing, which leaves prog_changed to its caller.
 */
#include "engine/show/programmer/programmer_fx.h"

#include <algorithm>

#include "engine/show/cues/programming.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/cues/fx.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

int prog_fx_remove_channel(int channel)
{
    HeadRecord *record = head_patched_record(channel);
    if (!record || !fxi_remove_channel(prog_scene, channel))
        return 0;
    // The FX is freed when its last channel goes, so the pointer mustn't stay.
    record->prog_fx = nullptr;
    record->state &= ~STATE_PROG_FX;
    return 1;
}

void prog_fx_remove_head(int channel)
{
    for (const HeadRecord *record : sel_records_of_head(channel))
        prog_fx_remove_channel(int(record->index));
    prog_changed();
}

int prog_fx_remove_channel_group(int group)
{
    return fxi_remove_group(prog_scene, group);
}

// With no filter active every attribute passes.
bool cmd_filter_passes(int attribute)
{
    return !cmd_attr_filter.active || bit_test(uint16_t(attribute), cmd_attr_filter.mask);
}

static void point_channels_at(WaveInst *instance)
{
    for (const WavePart &part : std::span(instance->parts, instance->part_count)) {
        if (HeadRecord *record = head_patched_record(part.channel)) {
            record->prog_fx = instance;
            record->state |= STATE_PROG_FX;
        }
    }
}

static int copy_channel_fx(int from, int to)
{
    const HeadRecord *source = head_patched_record(from);
    const HeadRecord *target = head_patched_record(to);
    if (!source || !target || !(source->state & STATE_PROG_FX))
        return 0;
    // One FX drives a channel, not two.
    if ((target->state & STATE_PROG_FX) && target->prog_fx != source->prog_fx)
        prog_fx_remove_channel(to);
    int copied = 0;
    // The copying gets the link itself, so the FX is read again through it afterwards, and its
    // channels are pointed at what stands there then.
    for (WaveInst **link = &prog_scene->fx; *link; link = &(*link)->next) {
        if (fx_inst_copy_channel(from, to, link, 0, 0)) {
            point_channels_at(*link);
            copied = 1;
        }
    }
    return copied;
}

static int copy_group_fx(int from, int to)
{
    int copied = 0;
    for (WaveInst **link = &prog_scene->fx; *link; link = &(*link)->next) {
        const Wave &wave = *(*link)->wave;
        // One attribute that passes the filter is enough for the whole FX to be copied.
        if (std::any_of(wave.attributes, wave.attributes + wave.attribute_count, cmd_filter_passes))
            copied |= fx_inst_copy_channel(from, to, link, 0, 1);
    }
    return copied;
}

// Copying onto itself does nothing and returns 0, but the change is announced all the same.
int prog_fx_copy_channel(int from, int to, int group_mode)
{
    const int copied = from != to && (group_mode ? copy_group_fx(from, to) : copy_channel_fx(from, to));
    prog_changed();
    return copied;
}

// The source loses its FX only after a successful copy, so a failed move leaves it as it was.
int prog_fx_move_channel(int from, int to)
{
    return prog_fx_copy_channel(from, to, 0) && prog_fx_remove_channel(from);
}

// Calls `each` for channels of the two heads with the same attribute and element. The XOR leaves
// CHAN_16LO set when just one of the two has it, so such a pair is skipped.
template <typename Each> static void for_channel_pairs(int source, int destination, Each each)
{
    const ProgrammerEdit edit;
    const std::vector<HeadRecord *> sources = sel_records_of_head(source);
    for (const HeadRecord *to : sel_records_of_head(destination))
        for (const HeadRecord *from : sources)
            if (cmd_filter_passes(to->attribute) && from->attribute == to->attribute &&
                from->element == to->element && !((from->chan_type ^ to->chan_type) & CHAN_16LO))
                each(int(from->index), int(to->index));
    prog_changed();
}

int prog_fx_copy_head(int source, int destination)
{
    for_channel_pairs(source, destination, [](int from, int to) { prog_fx_copy_channel(from, to, 0); });
    return 1;
}

int prog_fx_move_head(int source, int destination)
{
    for_channel_pairs(source, destination, prog_fx_move_channel);
    return 1;
}
