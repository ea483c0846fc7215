/*
 * Keeps highlight flags on single channels and, above them, one running highlight on a channel or
 * a head. A running highlight starts in run_highlight, which first ends the one before, and ends
 * in end_running_highlight, which undoes it in the programmer or in the flag, wherever it was put.
 * Both layers share head_table and highlight_count, so flags change through set_highlight_flag to
 * keep the count right. highlight_channel keeps its number after the end, which lets a suspended
 * highlight resume.
 */
#include "engine/patch/edit/highlight.h"

#include <utility>

#include "engine/foundation/host/host.h"
#include "engine/show/edits/names.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"

uint16_t highlight_level = 255;
int highlight_count;
int highlight_channel;
bool channel_highlight_on;
bool head_highlight_on;

namespace
{

enum HighlightKind { HIGHLIGHT_NONE, HIGHLIGHT_CHANNEL, HIGHLIGHT_HEAD };
// The kind that highlight_suspend ended. The channel is not saved here, but stays in
// highlight_channel.
HighlightKind highlight_saved;

int level_sent()
{
    // At level 255 a grand master of 128 gives 255 * 128 / 256 = 127. The cap is needed because
    // highlight_level can hold more than 255.
    return std::min(highlight_level * grand_master_level / 256, 255);
}

void set_highlight_flag(int index, int level)
{
    uint32_t &state = head_table[index].state;
    // Adds 1 for a newly set flag, -1 for a cleared one and 0 when nothing changes, so a flag set
    // twice counts once. This must read the old state before the next line overwrites it.
    highlight_count += (level != 0) - bool(state & STATE_HIGHLIGHT);
    state = level ? state | STATE_HIGHLIGHT : state & ~STATE_HIGHLIGHT;
    host_head_highlight(index, level);
}

void refresh_highlight_windows()
{
    constexpr int windows[] = {2, 3, 7}; // programmer, patch and outputs
    for (int window : windows)
        host_refresh_window(window);
}

void light_channel(int index)
{
    const HeadRecord &record = head_table[index];
    // Channels outside the patch list or without output are shown by the flag alone. The others
    // get a programmer value.
    if (!(record.state & STATE_IN_PATCH_LIST) || (record.chan_type & CHAN_UNPATCHED)) {
        set_highlight_flag(index, level_sent());
        return;
    }
    // Only intensity follows the highlight level and the grand master; other attributes go to 255.
    prog_set_channel(index, record.attribute == ATTRIB_INTENSITY ? level_sent() : 255, nullptr, 0);
    prog_changed();
}

HighlightKind end_running_highlight()
{
    const HighlightKind kind = channel_highlight_on ? HIGHLIGHT_CHANNEL
                               : head_highlight_on  ? HIGHLIGHT_HEAD
                                                    : HIGHLIGHT_NONE;
    // Both flags drop before the validity test, so a highlight on an invalid channel ends too,
    // with nothing to undo.
    channel_highlight_on = head_highlight_on = false;
    if (kind == HIGHLIGHT_NONE || !chan_valid(highlight_channel))
        return HIGHLIGHT_NONE;
    if (kind == HIGHLIGHT_HEAD) {
        head_unhighlight_in_programmer(highlight_channel);
    } else if (head_table[highlight_channel].state & STATE_IN_PROGRAMMER) {
        // The channel's state tells which way light_channel took: a programmer value is cleared
        // here, a flag below.
        prog_clear_channel(highlight_channel);
        prog_changed();
    } else {
        set_highlight_flag(highlight_channel, 0);
    }
    return kind;
}

void run_highlight(HighlightKind kind, int index)
{
    // With an invalid index this returns before it ends or changes anything.
    if (!chan_valid(index))
        return;
    end_running_highlight();
    highlight_channel = index;
    channel_highlight_on = kind == HIGHLIGHT_CHANNEL;
    head_highlight_on = kind == HIGHLIGHT_HEAD;
    if (channel_highlight_on)
        light_channel(index);
    if (head_highlight_on)
        head_highlight_in_programmer(index);
    refresh_highlight_windows();
}

} // namespace

int head_set_highlight(int index, int level)
{
    if (option_test_mode || !chan_valid(index))
        return 0;
    set_highlight_flag(index, level);
    return 1;
}

int head_toggle_highlight(int index, int level)
{
    if (!chan_valid(index))
        return 0;
    // A set flag turns the level into 0. The result is 1 only when the flag was really set, so it
    // is 0 in test mode as well.
    level = head_table[index].state & STATE_HIGHLIGHT ? 0 : level;
    return head_set_highlight(index, level) && level;
}

void head_clear_highlights()
{
    for (int index = 1; index < channel_count; ++index)
        if (head_table[index].state & STATE_HIGHLIGHT)
            set_highlight_flag(index, 0);
    highlight_count = 0;
}

void head_highlight_in_programmer(int index)
{
    const ProgrammerEdit edit;
    for (const HeadRecord &part : head_all_records(index)) {
        if (!part.personality || part.head_offset != 0)
            continue;
        // Homing comes first, or it would undo the raised intensity. A part without an intensity
        // channel is only homed. The grand master doesn't scale the level here, unlike in
        // level_sent.
        prog_home_head(int(part.index));
        if (const int intensity = head_value_channel(int(part.index), ATTRIB_INTENSITY))
            prog_set_channel(intensity, std::min<int>(highlight_level, 255), nullptr, 0);
        prog_changed();
    }
}

void head_unhighlight_in_programmer(int index)
{
    const ProgrammerEdit edit;
    for (const HeadRecord &part : head_all_records(index))
        if (part.head_offset == 0)
            prog_clear_head(int(part.index));
}

void channel_highlight(int index)
{
    run_highlight(HIGHLIGHT_CHANNEL, index);
}

void head_highlight_head(int index)
{
    run_highlight(HIGHLIGHT_HEAD, index);
}

void highlight_move_to(int index)
{
    // The argument ends the highlight and yields its kind, so the same kind starts at the new
    // index; the second ending inside run_highlight finds both flags false. With nothing running,
    // no light goes on, but highlight_channel still takes the index.
    run_highlight(end_running_highlight(), index);
}

void highlight_release(int index)
{
    if (index == highlight_channel && end_running_highlight() != HIGHLIGHT_NONE)
        refresh_highlight_windows();
}

void head_highlight_off()
{
    end_running_highlight();
    if (highlight_count)
        head_clear_highlights();
    refresh_highlight_windows();
}

void highlight_suspend()
{
    highlight_saved = end_running_highlight();
}

void highlight_resume()
{
    // The exchange empties the saved kind, so a second resume does nothing.
    if (highlight_saved != HIGHLIGHT_NONE)
        run_highlight(std::exchange(highlight_saved, HIGHLIGHT_NONE), highlight_channel);
}

void highlight_refresh_all()
{
    // Sends the present level again without touching flags or count, then renews the running
    // highlight in the programmer.
    for (int index = 1; index < channel_count; ++index)
        if (head_table[index].state & STATE_HIGHLIGHT)
            host_head_highlight(index, level_sent());
    if (channel_highlight_on && chan_valid(highlight_channel))
        light_channel(highlight_channel);
    if (head_highlight_on)
        head_highlight_in_programmer(highlight_channel);
}

void highlight_follow_move(int source, int destination, int count)
{
    // With source 10, count 5 and destination 40, a highlight on channel 12 moves to 42.
    if (highlight_channel >= source && highlight_channel < source + count)
        highlight_channel += destination - source;
}

void highlight_forget(int first, int count)
{
    if (highlight_channel >= first && highlight_channel < first + count) {
        // The release needs highlight_channel and the channel's state as they are, so it comes
        // before the number is reset.
        highlight_release(highlight_channel);
        highlight_channel = 0;
    }
    for (int index = first; index < first + count; ++index)
        if (head_table[index].state & STATE_HIGHLIGHT)
            set_highlight_flag(index, 0);
}

void highlight_came_back(const LampsBack &lamps)
{
    highlight_channel = int(lamps.now(uint32_t(highlight_channel)));
    if (!highlight_channel)
        channel_highlight_on = head_highlight_on = false;
    // A flag still in the table is cleared, which also lowers the count. Where the table has lost
    // a flag that was noted, only the count is left to correct.
    for (const HeadRecord &before : lamps.noted)
        if (head_table[before.index].state & STATE_HIGHLIGHT)
            set_highlight_flag(int(before.index), 0);
        else
            highlight_count -= bool(before.state & STATE_HIGHLIGHT);
    // A separate pass, because a new place may also be a noted slot: in one loop, a flag just set
    // could be cleared again. Lamps with place 0 get none.
    for (size_t i = 0; i < lamps.noted.size(); ++i)
        if ((lamps.noted[i].state & STATE_HIGHLIGHT) && lamps.places[i])
            set_highlight_flag(int(lamps.places[i]), level_sent());
}
