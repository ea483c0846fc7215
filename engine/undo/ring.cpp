#include "engine/undo/ring.h"

#include <utility>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/edits/lamps_back.h"
#include "engine/show/edits/undo.h"
#include "engine/show/edits/undo_record.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"
#include "engine/undo/journal.h"
#include "engine/undo/snapshot.h"

UndoRecord *undo_ring[UNDO_RING_SIZE];
int undo_ring_write;
int undo_ring_oldest;
int undo_ring_at_oldest = 1;
uint8_t undo_master_holds_undo;

UndoRecord *alloc_undo()
{
    const auto count = uint64_t(channel_count);
    auto *record = new_record<UndoRecord>("undo", array_bytes<UndoEntry>(count));
    if (record)
        record->entries = BlockArrays(record).take<UndoEntry>(count);
    return record;
}

void free_undo(UndoRecord *record)
{
    if (!record)
        return;
    free_scene_contents(&record->scene);
    free(record);
}

static void light_selection_keys()
{
    constexpr int highlight_key = 64, step_key = 67, part_key = 68, step_soft_key = 161;
    constexpr int dark = 0, lit = 1, second_colour = 4;
    host_set_key_led(highlight_key, highlight_state == 1 ? lit : highlight_state == 2 ? second_colour : dark);
    host_set_key_led(part_key, sub_selection.part ? lit : dark);
    if (!sub_selection.part && sub_selection.active) {
        host_set_key_led(step_key, sub_selection.step ? second_colour : lit);
    } else {
        host_set_key_led(step_key, dark);
        host_set_soft_key(step_soft_key, dark);
    }
}

int undo_push_programmer()
{
    if (!option_undo_mode)
        return 0;
    const int slot = undo_ring_write;
    if (!undo_ring[slot] && !(undo_ring[slot] = alloc_undo()))
        return 0;
    undo_ring_write = (slot + 1) % UNDO_RING_SIZE;
    if (slot == undo_ring_oldest && !undo_ring_at_oldest) // the ring is full
        undo_ring_oldest = undo_ring_write;
    undo_capture(*undo_ring[slot]);
    undo_ring_at_oldest = 0;
    return 1;
}

int undo_push_programmer_if_changed()
{
    if (std::exchange(prog_changed_flag, 0))
        undo_push_programmer();
    return 1;
}

int undoProgrammer(int redo, int slot)
{
    UndoRecord *fresh = alloc_undo();
    if (!fresh)
        return 0;
    UndoRecord *wanted = std::exchange(undo_ring[slot], fresh);
    const int oldest = undo_ring_oldest;
    undo_ring_write = slot;
    prog_clear(); // pushes the present state into the slot
    undo_ring_oldest = oldest;
    if (!redo) {
        undo_ring_write = slot;
        undo_ring_at_oldest = slot == oldest;
    }

    undo_restore_snapshot(*wanted);
    free_undo(wanted);
    light_selection_keys();
    prog_changed();
    host_info_message(redo ? "Redone Prog" : "Undone Prog");
    head_order_update();
    host_refresh_all();
    return 1;
}

int undo_restore_last_selection()
{
    if (!option_undo_mode || undo_ring_at_oldest)
        return 0;
    int slot = undo_slot_before(undo_ring_write);
    while (undo_ring[slot] && !undo_ring[slot]->first_selected && slot != undo_ring_oldest)
        slot = undo_slot_before(slot);
    return undo_ring[slot] && undo_restore_selection(*undo_ring[slot]);
}

void undo_forget_wave(const Wave *wave)
{
    for (UndoRecord *snapshot : undo_ring) {
        if (!snapshot)
            continue;
        for (WaveInst **link = &snapshot->scene.fx; *link;) {
            if ((*link)->wave != wave) {
                link = &(*link)->next;
                continue;
            }
            free_wave_inst(std::exchange(*link, (*link)->next));
            --snapshot->scene.fx_count;
        }
    }
}

// ---- What the snapshots name ----

template <typename... Args>
static void for_snapshots(void (*change)(UndoRecord &, Args...), std::type_identity_t<Args>... args)
{
    for (UndoRecord *snapshot : undo_ring)
        if (snapshot)
            change(*snapshot, args...);
}

// Also changes the programmer's copy that waits while undo or a master brings records: groups and palettes
// change meanwhile. The copy follows its lamps by itself.
template <typename... Args>
static void for_all_copies(void (*change)(UndoRecord &, Args...), std::type_identity_t<Args>... args)
{
    for_snapshots(change, args...);
    if (UndoRecord *copy = programmer_in_waiting())
        change(*copy, args...);
}

void undo_follow_move(int first, int new_first, int count)
{
    for_snapshots(undo_move_channels, first, new_first, count);
}

void undo_forget_channels(int first, int count)
{
    for_snapshots(undo_drop_channels, first, count);
}

void undo_lamps_came_back(const LampsBack &lamps)
{
    for_snapshots(undo_follow_lamps, lamps);
}

void undo_renumber_group(int from, int to)
{
    for_all_copies(undo_set_group, from, to);
}

void undo_keep_lamps(int group)
{
    for_all_copies(undo_give_to_lamps, group);
}

void undo_forget_group(int group)
{
    for_all_copies(undo_set_group, group, 0);
}

void undo_renumber_palette(int from, int to)
{
    for_all_copies(undo_set_palette, from, to);
}

void undo_leave_palette(int palette, const AttribMask &attributes)
{
    for_all_copies(undo_keep_values_of, palette, attributes);
}

void undo_forget_palette(int palette)
{
    for_all_copies(undo_set_palette, palette, 0);
}

void undo_ring_clear()
{
    for (UndoRecord *&snapshot : undo_ring)
        free_undo(std::exchange(snapshot, nullptr));
    undo_ring_write = undo_ring_oldest = 0;
    undo_ring_at_oldest = 1;
    undo_master_holds_undo = 0;
}

void undo_reset()
{
    undo_ring_clear();
    undo_position = 0;
}
