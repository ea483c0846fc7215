// The sender of each kind of show object. Those of stage items differ between the programs.

#include "engine/comms/comms.h"
#include "engine/comms/sync.h"
#include "engine/comms/sync/sending.h"
#include "engine/cues/cues.h"
#include "engine/cues/fx.h"
#include "engine/cues/stacks.h"
#include "engine/foundation/host/topics.h"
#include "engine/palettes/grids/grids.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/personality/library/library.h"
#include "engine/programmer/macros.h"
#include "engine/programmer/users.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/records/grid_record.h"
#include "engine/showfile/records/group_record.h"
#include "engine/showfile/records/macro_records.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/records/settings_record.h"
#include "engine/showfile/records/stack_record.h"
#include "engine/showfile/records/user_records.h"
#include "engine/showfile/records/view_records.h"
#include "engine/showfile/views.h"

namespace
{

template <typename Object> int object_changed(Object *object, SyncKind kind, const SyncWriter &write)
{
    if (!object)
        return 0;
    const SyncCounter counter(&object->change_count, reinterpret_cast<uint32_t *>(&object->sync_state));
    return sync_announce_change(counter, write, kind, object->id);
}

template <typename Object> int object_removed(const Object *object, SyncKind kind)
{
    return object ? sync_announce_removal(kind, object->id, object->change_count) : 0;
}

// What the show has only once has no count.
int send_uncounted(const SyncWriter &write, uint32_t id, const char *name)
{
    if (!sync_applying)
        sync_send_record(write, id, 0, sync_own_direction(), name);
    return 1;
}

} // namespace

int sync_cue_changed(Scene *cue)
{
    return object_changed(cue, SYNC_KIND_CUE, [cue](FILE *file) { show_write_cue(file, cue, 0); });
}

int sync_cue_removed(Scene *cue)
{
    return object_removed(cue, SYNC_KIND_CUE);
}

int sync_cue_stack_changed(CueStack *stack)
{
    return object_changed(stack, SYNC_KIND_STACK, [stack](FILE *file) { show_write_cue_stack(file, stack); });
}

int sync_palette_changed(Palette *palette)
{
    return object_changed(palette, SYNC_KIND_PALETTE,
                          [palette](FILE *file) { show_write_palette(file, palette); });
}

int sync_palette_removed(Palette *palette)
{
    return object_removed(palette, SYNC_KIND_PALETTE);
}

int sync_group_changed(Group *group)
{
    return object_changed(group, SYNC_KIND_GROUP, [group](FILE *file) { show_write_group(file, group); });
}

int sync_group_removed(Group *group)
{
    return object_removed(group, SYNC_KIND_GROUP);
}

int sync_page_changed(int page)
{
    const SyncCounter counter = sync_kind_info(SYNC_KIND_PAGE)->counter(uint32_t(page));
    return counter &&
           sync_announce_change(
               counter, [page](FILE *file) { show_write_page(file, page); }, SYNC_KIND_PAGE, uint32_t(page));
}

int sync_wave_changed(int wave_id)
{
    Wave *wave = sync_wave_of(uint32_t(wave_id));
    return object_changed(wave, SYNC_KIND_WAVE, [wave](FILE *file) { show_write_wave(file, wave); });
}

int sync_grid_changed(Grid *grid)
{
    return object_changed(grid, SYNC_KIND_GRID, [grid](FILE *file) { show_write_grid(file, grid->id); });
}

int sync_grid_removed(Grid *grid)
{
    return object_removed(grid, SYNC_KIND_GRID);
}

int sync_exec_grid_changed(ExecGrid *grid)
{
    if (grid && !sync_applying) {
        const int id = grid->id;
        topic_publish("execute_grid/changed", &id, "int");
    }
    return object_changed(grid, SYNC_KIND_EXEC_GRID,
                          [grid](FILE *file) { show_write_exec_grid(file, grid->id); });
}

int sync_view_changed(View *view)
{
    return object_changed(view, SYNC_KIND_VIEW, [view](FILE *file) { show_write_view(file, view->id); });
}

int sync_view_removed(View *view)
{
    return object_removed(view, SYNC_KIND_VIEW);
}

int sync_personality_changed(Personality *personality)
{
    return object_changed(personality, SYNC_KIND_PERSONALITY,
                          [personality](FILE *file) { pers_write(file, personality); });
}

int sync_personality_removed(int id)
{
    const Personality *personality = sync_personality_of(uint32_t(id));
    return sync_announce_removal(SYNC_KIND_PERSONALITY, uint32_t(id),
                                 personality ? personality->change_count : 0);
}

int sync_globals_changed(int kind)
{
    return send_uncounted([kind](FILE *file) { show_write_globals(file, kind, 1); }, uint32_t(kind),
                          "globals");
}

int sync_settings_changed()
{
    const auto write = [](FILE *file) {
        show_write_settings(file);
        if (current_user)
            show_write_user_settings(file, current_user);
    };
    return send_uncounted(write, 0, "settings");
}
