/*
 * Announces changed cues, removes cues and works out which cues are in use. cue_mark_used rebuilds
 * the `used` field of the whole table from the cue stacks, stored FX, grids and pixel map.
 * cue_remove runs it first, so an unforced removal refuses a cue that one of them still refers to.
 * cue_mark_group_users searches the cues and the programmer's scene for a group and flags those
 * that use it as changed.
 */
#include "engine/show/cues/cues.h"

#include <algorithm>
#include <iterator>

#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"

void cue_announce(Scene *cue)
{
    // The flag is set for a scene of any kind. The table test compares the pointer as well as the
    // id, since a copy can carry the id of a stored cue.
    cue->flags |= CHANGE_MADE;
    if (cue->id <= CUE_MAX && cue_table[cue->id] == cue) // not for the programmer's scene or a copy
        sync_cue_changed(cue);
}

// ---- Cues in use ----

namespace
{

void mark_used(uint32_t id)
{
    if (id <= CUE_MAX && cue_table[id])
        cue_table[id]->used = 1;
}

void mark_used_on_grid(const ExecGrid &grid)
{
    constexpr uint16_t item_is_cue = 1;
    for (int i = 0; i < grid.columns * grid.rows; ++i)
        if (const ExecGridItem *item = grid.items[i];
            item && item->kind == item_is_cue && item->index < CUE_MAX)
            mark_used(item->index + 1);
}

} // namespace

void cue_mark_used()
{
    for (Scene *cue : cue_table)
        if (cue)
            cue->used = 0;
    for (const CueStack *stack : stack_table)
        for (int i = 0; stack && i < stack->step_count; ++i)
            mark_used(stack->steps[i].cue);
    for (const FxRecord *fx : fx_table)
        if (fx)
            mark_used(fx->cue);
    for (const ExecGrid *grid : exec_grid_table)
        if (grid)
            mark_used_on_grid(*grid);
    for (uint16_t cue : pixel_map_cues)
        mark_used(cue);
}

int cue_remove(int id, int force)
{
    if (id < 1 || id > CUE_MAX || !cue_table[id])
        return 0;
    Scene *cue = cue_table[id];
    if (!force) {
        cue_mark_used();
        if (cue->used)
            return 0;
    }
    // The cue is still in its slot and its memory valid while the others are told. The slot is
    // emptied before the scene is freed, so the table doesn't keep a dangling pointer.
    sync_cue_removed(cue);
    host_cue_removed(cue);
    name_gone(SYNC_KIND_CUE, id);
    cue_table[id] = nullptr;
    free_scene(cue);
    host_show_changed();
    return 1;
}

// ---- Groups in cues ----

namespace
{

bool uses_group(const Scene &scene, uint32_t group)
{
    for (const GroupScene *element = scene.groups; element; element = element->next)
        if (element->group == group)
            return true;
    for (const WaveInst *instance = scene.fx; instance; instance = instance->next)
        if ((instance->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS) &&
            std::any_of(instance->parts, instance->parts + instance->part_count,
                        [group](const WavePart &part) { return part.channel == group; }))
            return true;
    return false;
}

} // namespace

void cue_mark_group_users(int group_id)
{
    for (Scene *cue : cue_table)
        if (cue && uses_group(*cue, uint32_t(group_id)))
            cue_announce(cue);
    if (uses_group(*prog_scene, uint32_t(group_id))) {
        prog_scene->flags |= CHANGE_MADE;
        gcue_programmer_levels();
        sync_programmer_changed();
    }
}
