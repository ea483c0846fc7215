/*
 * Ties the snapshots of a device to places in the show: a source is either the playbacks or a
 * numbered grid, and an index picks the place within it. tnet_snapshot_cue finds the cue on a
 * place, or makes one on request, and tnet_place_snapshot_cue later puts such a cue there inside a
 * new stack. Cue and stack ids start at 1, so 0 means none throughout.
 */
#include "engine/dmxnet/devices/tnet_snapshot_cues.h"

#include <algorithm>
#include <cstdio>

#include "engine/dmxnet/devices/tnet_snapshots.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/universes.h"

namespace
{

constexpr int LAST_GRID_SOURCE = 100;
constexpr uint16_t CELL_HOLDS_CUE = 1, CELL_HOLDS_STACK = 2;

int existing_cue(uint32_t id)
{
    // The range is tested before the table is indexed, so any id may be passed in, such as that of
    // a step whose cue is gone.
    return id >= 1 && id <= CUE_MAX && cue_table[id] ? int(id) : 0;
}

int first_cue(const CueStack *stack)
{
    return stack && stack->step_count ? existing_cue(stack->steps[0].cue) : 0;
}

int cue_on_playback(int playback, bool create)
{
    const CueStack *stack = pb_stack(playback);
    // A stack with steps settles the matter: if its first cue no longer exists the result is 0,
    // even with `create`.
    if (stack && stack->step_count)
        return first_cue(stack);
    return create ? cue_new_from_programmer() : 0;
}

int cue_in_grid(int number, int index, bool create)
{
    if (!exec_grid_table[number])
        host_device_notice(number, TNET_SNAPSHOTS, 1); // asks the host to make a grid of ten by one
    // Read again after the notice, since the host may have made the grid by now. It may also have
    // declined, hence the null test.
    const ExecGrid *grid = exec_grid_table[number];
    if (!grid || index >= grid->columns * grid->rows)
        return 0;
    const ExecGridItem *cell = grid->items[index];
    if (!cell)
        return create ? cue_new_from_programmer() : 0;
    // Cells count from 0 and the tables from 1, so the limit is tested before 1 is added.
    if (cell->kind == CELL_HOLDS_STACK)
        return cell->index < STACK_MAX ? first_cue(stack_table[cell->index + 1]) : 0;
    return cell->kind == CELL_HOLDS_CUE ? existing_cue(cell->index + 1) : 0;
}

int stack_for_cue(int cue_id)
{
    const int id = cue_stack_next_free_id(0);
    cmd_push_clear(); // a number on the command line would become the step's number
    const bool made = id && stack_create(id) && stack_add_cue(id, cue_id, 0);
    // Reached whether or not the stack was made, so that the push above is undone in either case.
    cmd_pop();
    return made ? id : 0;
}

} // namespace

int tnet_snapshot_cue(int source, int index, bool create)
{
    if (index < 0 || index >= TNET_SNAPSHOTS)
        return 0;
    if (source == TNET_SOURCE_PLAYBACKS)
        return cue_on_playback(index, create);
    return source > 0 && source <= std::min<int>(LAST_GRID_SOURCE, EXEC_GRID_MAX)
               ? cue_in_grid(source, index, create)
               : 0;
}

bool tnet_patch_dimmers_if_empty(int universes)
{
    if (patched_channels)
        return true;
    Personality *dimmer = pers_load_file(datadir_show_file("heads/Generic_Dimmer.hed").toUtf8());
    if (!dimmer)
        return false;
    bool placed = true;
    // Channel, head number and address run together from 1. The first head that can't be placed
    // ends the loop, but the map and the groups are still brought up to date for those placed
    // before it.
    for (int channel = 1; placed && channel <= std::min(universes, universes_in_use()) * UNIVERSE_SLOTS;
         ++channel)
        placed = patch_place_head(channel, dimmer, channel);
    rebuildDmxMap();
    group_make_person_groups_for(dimmer);
    return placed;
}

void tnet_place_snapshot_cue(int source, int index, int cue_id)
{
    if (!existing_cue(uint32_t(cue_id)) || tnet_snapshot_cue(source, index, false) == cue_id)
        return;
    // Tested before a stack is made, so that an empty cue leaves no stack behind.
    if (!cue_table[cue_id]->channel_count) {
        cue_remove(cue_id, 0);
        return;
    }
    const int stack = stack_for_cue(cue_id);
    if (!stack)
        return;
    if (source == TNET_SOURCE_PLAYBACKS) {
        pb_assign_stack(wing_pages[pb_wing_of(index)], index, stack);
    } else {
        // The cell takes the stack counted from 0, which cue_in_grid turns back into an id by
        // adding 1.
        host_device_scene_received(source, index, CELL_HOLDS_STACK, stack - 1, 0, stack_table[stack]->name, 0,
                                   0);
        if (exec_grid_table[source])
            sync_exec_grid_changed(exec_grid_table[source]);
    }
}
