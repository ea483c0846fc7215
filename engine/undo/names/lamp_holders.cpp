// Everything that names lamps by their channels, and how it follows them.

#include <algorithm>

#include "engine/patch/edit/highlight.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/programming.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/lamps_back.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/undo/ring.h"

namespace
{

template <typename Objects, typename Change> int change_each(Objects &objects, Change change)
{
    int changed = 0;
    for (auto *object : objects)
        if (object)
            changed |= change(object);
    return changed;
}

std::span<HeadRecord> records(int first, int count)
{
    return {head_table + first, size_t(count)};
}

// ---- The programmer ----

void leave_selection(int first, int count)
{
    // Goes through the head records and not through the selection, so removing a head doesn't
    // disturb the loop.
    for (const HeadRecord &record : records(first, count))
        if (record.state & STATE_SELECTED)
            sel_remove_head(int(record.index));
}

void leave_programmer(int first, int count)
{
    for (const HeadRecord &record : records(first, count))
        if (record.state & (STATE_IN_PROGRAMMER | STATE_PROG_FX))
            prog_clear_head(int(record.index));
}

void move_element_selection(int first, int new_first, int count)
{
    for (uint32_t &channel : sel_element_channels)
        if (channel - uint32_t(first) < uint32_t(count))
            channel += uint32_t(new_first - first);
}

void leave_element_selection(int first, int count)
{
    std::erase_if(sel_element_channels,
                  [=](uint32_t channel) { return channel - uint32_t(first) < uint32_t(count); });
}

void element_selection_back(const LampsBack &lamps)
{
    for (uint32_t &channel : sel_element_channels)
        channel = lamps.now(channel);
    std::erase(sel_element_channels, 0u);
}

// ---- The show ----

void move_in_groups(int first, int new_first, int count)
{
    change_each(group_table, [=](Group *group) { return group_move_heads(first, new_first, count, group); });
}

void leave_groups(int first, int count)
{
    lamps_leave_groups(first, count);
}

void move_in_cues(int first, int new_first, int count)
{
    // Cues name channels in three places: their entries, their FX and the overrides of stacks. All
    // three have to move together, or a cue would play partly on the old channels.
    cue_entries_move(first, new_first, count);
    change_each(cue_table, [=](Scene *cue) { return cue_move_fx(first, new_first, count, cue); });
    change_each(stack_table,
                [=](CueStack *stack) { return stack_move_overrides(first, new_first, count, stack); });
}

void leave_cues(int first, int count)
{
    // The rows of lamp_holders take functions without a result. Callers that need to know whether
    // something changed use lamps_leave_cues directly.
    lamps_leave_cues(first, count);
}

void move_in_stored_fx(int first, int new_first, int count)
{
    change_each(fx_table, [=](FxRecord *fx) { return stored_fx_move_channels(first, new_first, count, fx); });
}

void leave_stored_fx(int first, int count)
{
    change_each(fx_table, [=](FxRecord *fx) { return stored_fx_drop_channels(first, count, fx); });
}

void move_in_palettes(int first, int new_first, int count)
{
    for (auto &table : palette_tables)
        change_each(table, [=](Palette *palette) {
            return palette_shift_channels(first, new_first, count, palette);
        });
}

void leave_palettes(int first, int count)
{
    lamps_leave_palettes(first, count);
}

// Grids keep the cells of a head that is being replaced: the new head takes them over.
void leave_grids(int first, int count)
{
    if (!morph_in_progress)
        grids_forget_channels(first, count);
}

void move_items(int first, int new_first, int)
{
    // Stage items are tied to a head's first channel, so the count isn't needed.
    items_set_head_index(uint32_t(first), uint32_t(new_first));
}

void remove_items(int first, int count)
{
    for (const HeadRecord &record : records(first, count))
        if (record.personality && record.head_offset == 0)
            items_remove_for_head(record.index);
}

void release_dimmers(int first, int count)
{
    vdims_let_go(records(first, count));
}

// Group values in the programmer are worked out from groups and virtual dimmers, so only after every row here
// has dropped the lamp.
const LampHolder lamp_holders[] = {
    {"selection", nullptr, leave_selection, programmer_came_back},
    {"programmer", nullptr, leave_programmer, nullptr}, // comes back with the selection
    {"selected elements", move_element_selection, leave_element_selection, element_selection_back},
    {"programmer's undo", undo_follow_move, undo_forget_channels, undo_lamps_came_back},
    {"groups", move_in_groups, leave_groups, nullptr, /*waits=*/true},
    {"cues", move_in_cues, leave_cues, nullptr},
    {"stored FX", move_in_stored_fx, leave_stored_fx, nullptr},
    {"palettes", move_in_palettes, leave_palettes, nullptr, /*waits=*/true},
    {"grids", grids_move_channels, leave_grids, nullptr},
    {"stage items", move_items, remove_items, nullptr},
    {"virtual dimmers", vdims_follow_move, release_dimmers, nullptr},
    {"highlight", highlight_follow_move, highlight_forget, highlight_came_back},
    {"RDM devices", nullptr, devices_wait_for_lamps, devices_came_back},
    {"numbers of lamps", lamp_numbers_move, lamp_numbers_go, nullptr},
};

} // namespace

void lamps_moved(int first, int new_first, int count)
{
    // Nothing has to follow when the place stays the same, and no row is called with an empty
    // move.
    if (first == new_first)
        return;
    // A null entry means that the holder needs no call: the programmer's row, for one, doesn't
    // take part in moves.
    for (const LampHolder &holder : lamp_holders)
        if (holder.moved)
            holder.moved(first, new_first, count);
}

void lamps_gone(int first, int count, bool for_good)
{
    // Both objects live until the function returns, so they span the whole loop and end only when
    // the last row has dropped the lamps.
    const SelectionEdit selection;
    const ProgrammerEdit programmer;
    // The order of the rows counts here: devices_wait_for_lamps asks lamp_at for the lamps'
    // numbers, so it has to run before lamp_numbers_go.
    for (const LampHolder &holder : lamp_holders)
        if (holder.gone && (for_good || !holder.waits))
            holder.gone(first, count);
}

void lamps_tell_back(const LampsBack &lamps)
{
    // Runs in table order as well, so the selection comes back first and brings the programmer
    // with it. Holders without this function, such as cues and groups, are passed over.
    for (const LampHolder &holder : lamp_holders)
        if (holder.came_back)
            holder.came_back(lamps);
}

int lamps_leave_cues(int first, int count)
{
    // The results are joined with |= and not with ||, because the later calls have to run even
    // when the entries have already changed. The same goes for the palette tables in
    // lamps_leave_palettes.
    int changed = cue_entries_remove(first, count);
    changed |= change_each(cue_table, [=](Scene *cue) { return cue_drop_fx(first, count, cue); });
    changed |=
        change_each(stack_table, [=](CueStack *stack) { return stack_drop_overrides(first, count, stack); });
    return changed;
}

int lamps_leave_groups(int first, int count)
{
    // Nonzero when at least one group has changed. Through leave_groups this also serves the
    // table, where it runs only for lamps that go for good.
    return change_each(group_table, [=](Group *group) { return group_drop_channels(first, count, group); });
}

int lamps_leave_palettes(int first, int count)
{
    int changed = 0;
    // Every palette table is gone through, since one lamp may have values in several of them.
    for (auto &table : palette_tables)
        changed |= change_each(
            table, [=](Palette *palette) { return palette_drop_channels(first, count, palette); });
    return changed;
}
