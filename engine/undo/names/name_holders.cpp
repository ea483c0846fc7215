// Everything that names groups, palettes and cues by their ids, and how it follows them.

#include <algorithm>
#include <iterator>
#include <span>
#include <utility>

#include "engine/comms/sync/sending.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/palette_editing.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/programmer_fx.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/undo/ring.h"

namespace
{

// ---- Groups ----

bool some_user_has(int group)
{
    return std::ranges::any_of(user_table, [=](const User &user) { return user.group == group; });
}

void renumber_in_users(int from, int to)
{
    if (!some_user_has(from))
        return;
    for (User &user : user_table)
        if (user.group == from)
            user.group = uint16_t(to);
    sync_users_changed();
}

// Users of a deleted group control no heads until undo brings the group back. When another group takes its
// number, they lose it for good.
void leave_users(int group)
{
    if (!some_user_has(group))
        return;
    user_group_gone(group);
    sync_users_changed();
}

struct Renumbering {
    uint32_t from;
    uint32_t to;

    template <typename Id> bool apply(Id &id) const
    {
        if (id != from)
            return false;
        id = Id(to);
        return true;
    }
};

void renumber_in_cues(int from, int to)
{
    for (Scene *cue : cue_table)
        if (cue && scene_renumber_group(*cue, from, to))
            cue_announce(cue);
    for (FxRecord *fx : fx_table)
        if (fx && fx->scene && scene_renumber_group(*fx->scene, from, to))
            sync_mark(SYNC_KIND_FX, fx->id);
}

void renumber_in_programmer(int from, int to)
{
    if (scene_renumber_group(*prog_scene, from, to))
        prog_scene->flags |= CHANGE_MADE;
}

void renumber_in_stacks(int from, int to)
{
    const Renumbering move = {uint32_t(from), uint32_t(to)};
    for (CueStack *stack : stack_table)
        if (stack && move.apply(stack->group)) {
            stack->flags |= CHANGE_MADE;
            sync_cue_stack_changed(stack);
        }
    group_rebuild_bound_stacks(to);
}

void renumber_in_group(Group &group, Renumbering move)
{
    bool changed = false;
    for (uint32_t &part : std::span(group.sub_groups, group.sub_group_count))
        changed |= move.apply(part);
    if (move.apply(group.source_group) || changed)
        sync_group_changed(&group);
}

void renumber_in_grid(Grid &grid, Renumbering move)
{
    bool changed = false;
    for (GridCell &cell : grid_cells(&grid))
        if ((grid.flags & GRID_OF_GROUPS) || (cell.flags & CELL_GROUP))
            changed |= move.apply(cell.value);
    if (changed)
        sync_grid_changed(&grid);
}

void renumber_in_groups(int from, int to)
{
    for (Group *group : group_table)
        if (group)
            renumber_in_group(*group, {uint32_t(from), uint32_t(to)});
}

void renumber_in_grids(int from, int to)
{
    for (int id = 1; id <= USER_GRIDS; ++id)
        if (grid_table[id])
            renumber_in_grid(*grid_table[id], {uint32_t(from), uint32_t(to)});
}

void renumber_selection(int from, int to)
{
    const Renumbering move = {uint32_t(from), uint32_t(to)};
    group_table[to]->selection_order = group_table[from]->selection_order;
    move.apply(first_selected_group);
    move.apply(last_selected_group);
}

void leave_group_selection(int group)
{
    if (first_selected_group == group)
        group_clear_selection();
}

void end_group_fx(int group)
{
    if (prog_fx_remove_channel_group(group))
        prog_scene_changed();
}

// Groups that were made of a deleted group must not take heads from the next group with its number.
void end_relations_to(int id)
{
    for (Group *group : group_table) {
        if (!group)
            continue;
        std::vector<uint32_t> parts(group->sub_groups, group->sub_groups + group->sub_group_count);
        const bool was_part = std::erase(parts, uint32_t(id));
        const bool was_source = group->source_group == id;
        if (was_part)
            group_set_sub_groups(*group, parts);
        if (was_source) {
            group_end_derivation(*group);
            group->source_group = 0;
        }
        if (was_part || was_source)
            sync_group_changed(group);
    }
}

// ---- Cues ----

void forget_cue_in_stacks(int cue)
{
    for (CueStack *stack : stack_table)
        for (int i = 0; stack && i < stack->step_count; ++i)
            if (stack->steps[i].cue == cue) {
                stack->steps[i].cue = 0;
                stack_announce(stack);
            }
}

void forget_cue_in_fx(int cue)
{
    for (FxRecord *fx : fx_table)
        if (fx && fx->cue == cue) {
            fx->cue = 0;
            sync_mark(SYNC_KIND_FX, fx->id);
        }
}

void forget_cue_in_palettes(int cue)
{
    for (auto &table : palette_cue_refs)
        for (auto &cues : table)
            std::erase(cues, uint32_t(cue));
}

// ---- Palettes ----

void all_attributes_going(int palette)
{
    palette_attributes_going(palette, ALL_ATTRIBUTES);
}

// ---- The table ----

// clang-format off
const NameHolder name_holders[] = {
    // kind             who                  moved                   going                 gone                   taken
    {SYNC_KIND_GROUP,   "users",             renumber_in_users,      nullptr,              nullptr,               leave_users},
    {SYNC_KIND_GROUP,   "selection",         renumber_selection,     nullptr,              leave_group_selection, nullptr},
    {SYNC_KIND_GROUP,   "cues, stored FX",   renumber_in_cues,       nullptr,              nullptr,               nullptr},
    {SYNC_KIND_GROUP,   "programmer",        renumber_in_programmer, gcue_prog_keep_lamps, end_group_fx,          nullptr},
    {SYNC_KIND_GROUP,   "programmer's undo", undo_renumber_group,    undo_keep_lamps,      nullptr,               undo_forget_group},
    {SYNC_KIND_GROUP,   "cue stacks",        renumber_in_stacks,     nullptr,              nullptr,               nullptr},
    {SYNC_KIND_GROUP,   "groups",            renumber_in_groups,     nullptr,              end_relations_to,      nullptr},
    {SYNC_KIND_GROUP,   "grids",             renumber_in_grids,      nullptr,              nullptr,               nullptr},

    // References of single channels to a deleted palette aren't listed here: pal_propagate_change ends them.
    {SYNC_KIND_PALETTE, "references",        pal_replace_refs,       nullptr,              nullptr,               nullptr},
    {SYNC_KIND_PALETTE, "values of groups",  nullptr,                all_attributes_going, nullptr,               nullptr},
    {SYNC_KIND_PALETTE, "programmer's undo", undo_renumber_palette,  nullptr,              undo_forget_palette,   nullptr},

    {SYNC_KIND_CUE,     "cue stacks",        nullptr,                nullptr,              forget_cue_in_stacks,  nullptr},
    {SYNC_KIND_CUE,     "stored FX",         nullptr,                nullptr,              forget_cue_in_fx,      nullptr},
    {SYNC_KIND_CUE,     "soft palettes",     nullptr,                nullptr,              forget_cue_in_palettes, nullptr},
};
// clang-format on

template <typename... Ids> void tell(SyncKind kind, void (*NameHolder::*what)(Ids...), Ids... ids)
{
    for (const NameHolder &holder : name_holders)
        if (holder.kind == kind && holder.*what)
            (holder.*what)(ids...);
}

} // namespace

bool scene_forget_group(Scene &scene, int group)
{
    const bool had_value = gcue_remove(&scene, gcue_find(&scene, group));
    return fxi_remove_group(&scene, group) || had_value;
}

bool scene_renumber_group(Scene &scene, int from, int to)
{
    const Renumbering move = {uint32_t(from), uint32_t(to)};
    // Values left from a deleted group with the new number must not become this group's.
    bool changed = scene_forget_group(scene, to);
    for (WaveInst *instance = scene.fx; instance; instance = instance->next)
        if (instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS)
            for (WavePart &part : std::span(instance->parts, instance->part_count))
                changed |= move.apply(part.channel);
    for (GroupScene *element = scene.groups; element; element = element->next)
        changed |= move.apply(element->group);
    return changed;
}

void palette_attributes_going(int id, const AttribMask &attributes)
{
    gcue_cues_leave_palette(id, attributes);
    gcue_prog_leave_palette(id, attributes);
    undo_leave_palette(id, attributes);
}

void name_moved(SyncKind kind, int from, int to)
{
    tell(kind, &NameHolder::moved, from, to);
}

void name_going(SyncKind kind, int id)
{
    tell(kind, &NameHolder::going, id);
}

void name_gone(SyncKind kind, int id)
{
    tell(kind, &NameHolder::gone, id);
}

void name_taken(SyncKind kind, int id)
{
    tell(kind, &NameHolder::taken, id);
}
