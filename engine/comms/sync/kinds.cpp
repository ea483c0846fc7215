/*
 * Describes each synchronised kind of object by one row: how to find its change counter, write its
 * record and remove it. Code that sends or applies records looks up a row by kind or by record
 * letter, then calls the row's functions with an id. The counter lookup comes first, as it gives
 * an empty counter for an id without an object, while several writers and removers take the object
 * for granted. Counts of objects that are gone are kept apart, in a map.
 */
#include "engine/comms/sync/kinds.h"

#include <cstring>
#include <unordered_map>

#include "engine/foundation/tables/block.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/names.h"
#include "engine/show/heads/curves.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/curve_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/grid_record.h"
#include "engine/showfile/records/group_record.h"
#include "engine/showfile/records/head_record.h"
#include "engine/showfile/records/item_record.h"
#include "engine/showfile/records/macro_records.h"
#include "engine/showfile/records/marker_records.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/records/stack_record.h"
#include "engine/showfile/records/view_records.h"
#include "engine/showfile/show_file.h"

namespace
{

// ---- Finding ----

template <typename Object> SyncCounter counter_of(Object *object)
{
    // The counter points into the object itself, so it must not be used after the object is freed.
    // The cast needs sync_state to be 32 bits wide.
    if (!object)
        return {};
    return {&object->change_count, reinterpret_cast<uint32_t *>(&object->sync_state)};
}

template <auto &table> SyncCounter counter_in(uint32_t id)
{
    // An id past the end of the table and an empty slot both give an empty counter, so ids from a
    // message can be tried here.
    return id < std::size(table) ? counter_of(table[id]) : SyncCounter();
}

template <typename Object> Object *listed(Object *list, uint32_t id)
{
    while (list && list->id != id)
        list = list->next;
    return list;
}

SyncCounter palette_counter(uint32_t id)
{
    // Larger ids are turned away before the conversion to int, where they could become negative.
    return counter_of(id <= UINT16_MAX ? pal_by_id(int(id)) : nullptr);
}

SyncCounter page_counter(uint32_t id)
{
    // Pages stand in the table by value, so every id up to PAGE_MAX has a counter, even for a page
    // with nothing on it.
    return counter_of(id <= PAGE_MAX ? &page_table[id] : nullptr);
}

SyncCounter text_counter(uint32_t id)
{
    // Texts carry no count themselves. It is kept in an array beside the table, and there is no
    // state to point to.
    return id <= TEXT_MAX && text_table[id] ? SyncCounter(&text_change_counts[id], nullptr) : SyncCounter();
}

SyncCounter head_counter(uint32_t id)
{
    HeadRecord *record = head_patched_record(id);
    if (!record)
        return {};
    // Heads keep their count in change_serial and their state in change_origin, the two fields
    // that send_head updates.
    return {&record->change_serial, reinterpret_cast<uint32_t *>(&record->change_origin), 0};
}

SyncCounter curve_counter(uint32_t id)
{
    // Built-in curves get no counter, so to the sync they look like ids without an object.
    return id <= USER_CURVES && curve_table[id] && !curve_table[id]->builtin ? counter_of(curve_table[id])
                                                                             : SyncCounter();
}

// ---- Removing ----

template <auto &table, auto free_object> int remove_from(uint32_t id)
{
    // The id isn't checked here. The caller has to know that it lies within the table, as
    // counter_in finds out.
    free_object(table[id]);
    table[id] = nullptr;
    return 1;
}

int remove_palette(uint32_t id)
{
    Palette **slot = pal_slot_by_id(int(id));
    // Told while the palette still exists; name_gone follows once it is freed and its slot is
    // empty.
    name_going(SYNC_KIND_PALETTE, int(id));
    free_palette(*slot);
    *slot = nullptr;
    // The slot is already null here, so whatever this reaches can't find the freed palette through
    // it.
    pal_propagate_change(int(id), 1, sync_applying);
    name_gone(SYNC_KIND_PALETTE, int(id));
    return 1;
}

int remove_grid(uint32_t id)
{
    // Held until the grid is freed and its slot is null, so a reader that takes the same lock
    // never sees a freed grid. The lock lives outside the grid and outlasts it.
    const QWriteLocker lock(&grid_locks[id]);
    return remove_from<grid_table, free_grid>(id);
}

int remove_personality(uint32_t id)
{
    pers_recount_use(); // the personality's heads have just been removed, record by record
    const int removed = pers_unload_one(sync_personality_of(id), false, false);
    // Counted again, now that the personality may have left the list.
    pers_recount_use();
    engine_refresh_flags |= REFRESH_ITEMS;
    return removed;
}

int remove_item(uint32_t id)
{
    item_delete(item_find(id));
    engine_refresh_flags |= REFRESH_ITEMS;
    return 1;
}

int remove_automation(uint32_t id)
{
    // Points at the pointer that leads to the automation, so the first one needs no special case.
    // In a list 3, 7, 9, removing 7 stops at the next field of 3, which is then set to 9. The id
    // must be in the list, because the walk doesn't test for its end.
    Automation **link = &automation_list;
    while ((*link)->id != id)
        link = &(*link)->next;
    Automation *automation = *link;
    *link = automation->next;
    free_automation(automation);
    return 1;
}

int remove_curve(uint32_t id)
{
    remove_from<curve_table, free_curve>(id);
    dimmer_curve_names();
    return 1;
}

// Fits a function that takes an int id to the uint32_t id of a row. The function is a template
// argument, so with_id<fx_drop> is a plain function with nothing to store.
template <auto function> int with_id(uint32_t id)
{
    return function(int(id));
}

template <auto write> int write_by_id(FILE *file, uint32_t id)
{
    return write(file, int(id));
}

// For writers that take the object instead of its id. The slot is read without a check, so the id
// must be in use.
template <auto write, auto &table> int write_from(FILE *file, uint32_t id)
{
    return write(file, table[id]);
}

// clang-format off
const SyncKindInfo synced_kinds[] = {
    {SYNC_KIND_VIEW, "view", "Z", counter_in<view_table>,
     write_by_id<show_write_view>, remove_from<view_table, free_view>},
    {SYNC_KIND_KEY_MACRO, "key macro", "K", counter_in<key_macro_table>,
     write_by_id<show_write_key_macro>, remove_from<key_macro_table, free_key_macro>},
    {SYNC_KIND_CURVE, "curve", "U", curve_counter, write_by_id<show_write_curve>, remove_curve},
    {SYNC_KIND_PERSONALITY, "personality", "P", [](uint32_t id) { return counter_of(sync_personality_of(id)); },
     [](FILE *file, uint32_t id) { return pers_write(file, sync_personality_of(id)); }, remove_personality},
    {SYNC_KIND_HEAD, "head", "L", head_counter,
     [](FILE *file, uint32_t id) { return show_write_head(file, &head_table[id]); }, with_id<patch_remove_record>},
    {SYNC_KIND_ITEM, "item", "H", [](uint32_t id) { return counter_of(item_find(id)); },
     [](FILE *file, uint32_t id) { return show_write_item(file, item_find(id)); }, remove_item},
    {SYNC_KIND_PALETTE, "palette", "Ff", palette_counter,
     [](FILE *file, uint32_t id) { return show_write_palette(file, pal_by_id(int(id))); }, remove_palette},
    {SYNC_KIND_GROUP, "group", "Gg", counter_in<group_table>,
     write_from<show_write_group, group_table>, with_id<group_remove>},
    {SYNC_KIND_WAVE, "wave", "W", [](uint32_t id) { return counter_of(sync_wave_of(id)); },
     [](FILE *file, uint32_t id) { return show_write_wave(file, sync_wave_of(id)); }, with_id<wave_drop>},
    {SYNC_KIND_CUE, "cue", "Ss", counter_in<cue_table>,
     [](FILE *file, uint32_t id) { return show_write_cue(file, cue_table[id], 0); },
     [](uint32_t id) { return cue_remove(int(id), 1); }},
    {SYNC_KIND_FX, "FX", "X", counter_in<fx_table>,
     [](FILE *file, uint32_t id) { return show_write_fx(file, int(id), 0); }, with_id<fx_drop>},
    {SYNC_KIND_STACK, "cue stack", "C", counter_in<stack_table>,
     write_from<show_write_cue_stack, stack_table>, with_id<stack_drop>},
    {SYNC_KIND_TEXT, "text", "A", text_counter, write_by_id<show_write_text>, remove_from<text_table, free_text>},
    {SYNC_KIND_PAGE, "page", "B", page_counter, write_by_id<show_write_page>, nullptr},
    {SYNC_KIND_GRID, "grid", "R", counter_in<grid_table>, write_by_id<show_write_grid>, remove_grid},
    {SYNC_KIND_EXEC_GRID, "execute grid", "M", counter_in<exec_grid_table>,
     write_by_id<show_write_exec_grid>, remove_from<exec_grid_table, free_exec_grid>},
    {SYNC_KIND_AUTOMATION, "automation", "D", [](uint32_t id) { return counter_of(listed(automation_list, id)); },
     [](FILE *file, uint32_t id) { return show_write_autom(file, listed(automation_list, id)); }, remove_automation},
    {SYNC_KIND_MARKER_SET, "marker set", "k", counter_in<marker_set_table>,
     write_from<show_write_marker_set, marker_set_table>, with_id<marker_set_drop>},
};
// clang-format on

} // namespace

// Personalities come before heads, and heads before palettes, groups and cues, so a walk in order
// meets objects ahead of those built on them. The page row has no function for removal; test for
// null before calling it.
std::span<const SyncKindInfo> sync_kinds()
{
    return synced_kinds;
}

const SyncKindInfo *sync_kind_info(int kind)
{
    const auto *found = std::ranges::find(synced_kinds, kind, &SyncKindInfo::kind);
    // Gives null for an unknown kind, which callers must expect when the number comes from a
    // message.
    return found == std::end(synced_kinds) ? nullptr : found;
}

const SyncKindInfo *sync_kind_of_letter(char letter)
{
    // Case matters: K is a key macro and k a marker set, while G and g both mean a group. A zero
    // letter needs the extra test, since strchr would find the end of the first row's string and
    // return views.
    for (const SyncKindInfo &kind : synced_kinds)
        if (letter && strchr(kind.letters, letter))
            return &kind;
    return nullptr;
}

// A counter inside an object is lost when the object is freed. Its last value can be kept here,
// under kind and id.
static std::unordered_map<uint64_t, uint32_t> counts_when_gone;

static uint64_t key_of(const SyncKindInfo &kind, uint32_t id)
{
    // The kind fills the upper 32 bits, so equal ids of different kinds stay apart: kind 3 with id
    // 5 gives 0x300000005.
    return uint64_t(kind.kind) << 32 | id;
}

void sync_note_gone(const SyncKindInfo &kind, uint32_t id, uint32_t count)
{
    uint32_t &noted = counts_when_gone[key_of(kind, id)];
    // A new entry starts at 0 and a count never goes down: noting 7 and then 4 leaves 7.
    noted = std::max(noted, count);
}

uint32_t sync_count_when_gone(const SyncKindInfo &kind, uint32_t id)
{
    const auto noted = counts_when_gone.find(key_of(kind, id));
    // 0 means that nothing was noted for this object.
    return noted == counts_when_gone.end() ? 0 : noted->second;
}

void sync_change_counts(const SyncKindInfo &kind, uint32_t first, int count, uint32_t *counts)
{
    if (kind.kind != SYNC_KIND_ITEM) {
        // Looks up each id separately. For personalities, that walks their list once per id.
        for (int i = 0; i < count; ++i)
            counts[i] = kind.counter(first + uint32_t(i)).get();
        return;
    }
    // Items stand in a list, which is walked once.
    std::fill_n(counts, count, 0u);
    // The unsigned difference checks both ends at once. With first 100 and count 100, item 250
    // gives 150 and is skipped; item 40 wraps round to 4294967236 and is skipped too. Ids without
    // an item keep the 0 from the fill.
    for (StageItem *item = stage_items; item; item = item->next)
        if (item->id - first < uint32_t(count))
            counts[item->id - first] = counter_of(item).get();
}

Personality *sync_personality_of(uint32_t id)
{
    // Gives null when no personality has this id; counter_of turns that into an empty counter.
    return listed(personalities, id);
}

Wave *sync_wave_of(uint32_t id)
{
    return listed(wave_list, id);
}
