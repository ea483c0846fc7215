// Edits of a single object are told here. For stage items this differs between the programs.

#include "engine/comms/comms.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/topics.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/views.h"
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

namespace
{

// Turns edits of single objects into marks or messages. Counted kinds go through sync_mark with a
// kind and an id, and a removal leaves the same mark as a change. Since mark reads the id from the
// object, the object must still exist at the call; null marks nothing and gives 0. Globals and
// settings are instead written and sent at once, without a change count, and the user list also
// goes into the journal first.
template <typename Object> int mark(const Object *object, SyncKind kind)
{
    if (object)
        sync_mark(kind, object->id);
    return object != nullptr;
}

// Sends an object that exists once in a show, such as its settings. It has no change count.
int send_uncounted(const SyncWriter &write, uint32_t id, const char *name)
{
    // While a received change is being applied, nothing is sent and the show isn't marked as
    // changed, yet the result is still 1.
    if (!sync_applying) {
        show_mark_changed();
        sync_send_record(write, id, 0, sync_own_direction(), name);
    }
    return 1;
}

} // namespace

int sync_cue_changed(Scene *cue)
{
    return mark(cue, SYNC_KIND_CUE);
}

int sync_cue_removed(Scene *cue)
{
    return mark(cue, SYNC_KIND_CUE);
}

int sync_cue_stack_changed(CueStack *stack)
{
    return mark(stack, SYNC_KIND_STACK);
}

int sync_palette_changed(Palette *palette)
{
    return mark(palette, SYNC_KIND_PALETTE);
}

int sync_palette_removed(Palette *palette)
{
    return mark(palette, SYNC_KIND_PALETTE);
}

int sync_group_changed(Group *group)
{
    return mark(group, SYNC_KIND_GROUP);
}

int sync_group_removed(Group *group)
{
    return mark(group, SYNC_KIND_GROUP);
}

int sync_page_changed(int page)
{
    // Pages come by number, so the counter lookup serves as the range check. Page -1 becomes
    // 4294967295, which is above PAGE_MAX, has no counter and gives 0.
    if (!sync_kind_info(SYNC_KIND_PAGE)->counter(uint32_t(page)))
        return 0;
    sync_mark(SYNC_KIND_PAGE, uint32_t(page));
    return 1;
}

int sync_wave_changed(int wave_id)
{
    // An id that isn't in the wave list gives null here, so nothing is marked and the result is 0.
    return mark(sync_wave_of(uint32_t(wave_id)), SYNC_KIND_WAVE);
}

int sync_grid_changed(Grid *grid)
{
    return mark(grid, SYNC_KIND_GRID);
}

int sync_grid_removed(Grid *grid)
{
    return mark(grid, SYNC_KIND_GRID);
}

int sync_exec_grid_changed(ExecGrid *grid)
{
    // The topic is published for local edits only; the mark below is asked for in both cases.
    if (grid && !sync_applying) {
        const int id = grid->id;
        topic_publish("execute_grid/changed", &id, "int");
    }
    return mark(grid, SYNC_KIND_EXEC_GRID);
}

int sync_view_changed(View *view)
{
    return mark(view, SYNC_KIND_VIEW);
}

int sync_view_removed(View *view)
{
    return mark(view, SYNC_KIND_VIEW);
}

int sync_personality_changed(Personality *personality)
{
    return mark(personality, SYNC_KIND_PERSONALITY);
}

// Takes an id instead of a pointer, so it also works once the personality is gone. Nothing checks
// that the id was ever in use.
int sync_personality_removed(int id)
{
    sync_mark(SYNC_KIND_PERSONALITY, uint32_t(id));
    return 1;
}

int sync_globals_changed(int kind)
{
    // The kind serves twice: it tells the writer which globals to write, and it is the id of the
    // record.
    return send_uncounted([kind](FILE *file) { show_write_globals(file, kind, 1); }, uint32_t(kind),
                          "globals");
}

int sync_send_users()
{
    return master_active && sync_send_record(show_write_users, 0, 0, SYNC_TO_SLAVES, "users");
}

int sync_users_changed()
{
    // A slave neither journals nor sends the user list, and a list that is being applied isn't
    // passed on again from here.
    if (is_slave || sync_applying)
        return 0;
    // Journalled before the undo step is asked to close. This happens without an active master
    // too, when sync_send_users below gives 0.
    sync_journal_record(show_write_users);
    undo_close_step_deferred();
    show_mark_changed();
    return sync_send_users();
}

int sync_settings_changed()
{
    const auto write = [](FILE *file) {
        show_write_settings(file);
        // The current user's settings follow in the same record. Without a current user, it holds
        // the show settings alone.
        if (current_user)
            show_write_user_settings(file, current_user);
    };
    return send_uncounted(write, 0, "settings");
}
