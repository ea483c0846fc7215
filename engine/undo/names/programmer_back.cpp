// While undo or a master brings records, the programmer and the selection wait in a copy. It is put back on
// the lamps when all of them are in place.

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "engine/show/edits/lamps_back.h"
#include "engine/show/edits/undo.h"
#include "engine/show/edits/undo_record.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/undo/snapshot.h"

namespace
{

constexpr uint32_t IN_PROGRAMMER = STATE_SELECTED | STATE_IN_PROGRAMMER | STATE_PROG_FX;

// The programmer while it waits. Its group values can't be worked out while some heads and dimmers are
// missing, so the edit stays open.
struct WaitingProgrammer {
    // Null: no lamp of the programmer was noted.
    std::unique_ptr<UndoRecord, void (*)(UndoRecord *)> copy = {nullptr, free_undo};
    uint16_t changed_since_selection = 0;
    const ProgrammerEdit programmer_edit;
    std::optional<SelectionEdit> selection_edit;
};

std::optional<WaitingProgrammer> waiting;

void empty_programmer()
{
    sel_select_records({});
    prog_clear_fx();
    std::vector<HeadRecord *> channels;
    for (HeadRecord *record = prog_channels; record; record = record->next_prog)
        channels.push_back(record);
    prog_clear_channels(channels);
}

} // namespace

void programmer_notes_lamp(std::span<const HeadRecord> lamp)
{
    if (!waiting)
        waiting.emplace();
    const bool in_programmer = std::ranges::any_of(
        lamp, [](const HeadRecord &record) { return (record.state & IN_PROGRAMMER) != 0; });
    if (!in_programmer || waiting->copy)
        return;
    waiting->copy.reset(alloc_undo());
    if (!waiting->copy)
        return;
    undo_capture(*waiting->copy);
    waiting->changed_since_selection = prog_changed_since_selection;
    waiting->selection_edit.emplace();
}

void programmer_steps_aside()
{
    if (waiting && waiting->copy)
        empty_programmer();
}

void programmer_came_back(const LampsBack &lamps)
{
    if (!waiting || !waiting->copy)
        return;
    const auto is_concerned = [&](const NotedLamp &before) {
        return (before.state & IN_PROGRAMMER) &&
               (lamps.now(before.index) != before.index ||
                (before.state ^ head_table[before.index].state) & IN_PROGRAMMER);
    };
    if (std::ranges::none_of(lamps.noted, is_concerned))
        return;
    empty_programmer();
    undo_follow_lamps(*waiting->copy, lamps);
    undo_restore_lamps(*waiting->copy);
    prog_changed();
}

UndoRecord *programmer_in_waiting()
{
    return waiting ? waiting->copy.get() : nullptr;
}

void programmer_waits_no_more()
{
    const bool selection_followed = waiting && waiting->selection_edit;
    const uint16_t changed = selection_followed ? waiting->changed_since_selection : 0;
    waiting.reset();
    if (selection_followed) // restoring the selection doesn't count as selecting
        prog_changed_since_selection = changed;
}
