// Clearing a show.

#include <QDateTime>
#include <QLocale>

#include "engine/dmxnet/rdm/rdm.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/foundation/tables/block.h"
#include "engine/patch/edit/highlight.h"
#include "engine/personality/library/library.h"
#include "engine/services/media_servers.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/curves.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_images.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"

namespace
{

// Empty slots are handed to the freeing function as well, so it has to accept null. The reference
// lets the loop clear the slot itself, and no pointer to a freed record stays in the table.
template <typename Record, size_t size> void free_table(Record *(&table)[size], void (*free_record)(Record *))
{
    for (Record *&record : table) {
        free_record(record);
        record = nullptr;
    }
}

template <typename Record> void free_list(Record *&list, void (*free_record)(Record *))
{
    while (Record *record = list) {
        // The head moves on before the record is freed, since `next` can't be read afterwards.
        list = record->next;
        free_record(record);
    }
}

// Other threads read a grid while they hold its lock.
void free_grids()
{
    // GRID_MAX is a valid id, so the loop includes it. The slot is cleared under the same lock as
    // the freeing, so a reader finds either a whole grid or null. Each lock is held for one grid
    // only.
    for (int id = 0; id <= GRID_MAX; ++id) {
        const QWriteLocker lock(&grid_locks[id]);
        free_grid(grid_table[id]);
        grid_table[id] = nullptr;
    }
}

// Detaches heads from their fixture types, so that these unload fast. The head records are reset later.
void forget_heads()
{
    for (HeadRecord *head = patched_channels; head; head = head->next_patched)
        head->personality = nullptr;
    // Empties the list of patched heads by its start alone; the links between the records stay.
    patched_channels = nullptr;
}

void free_objects()
{
    free_table(stack_table, free_stack);
    free_table(cue_table, free_scene);
    free_table(fx_table, free_fx);
    free_table(curve_table, free_curve);
    for (MarkerSet *&set : marker_set_table) {
        delete set;
        set = nullptr;
    }
    // Must come before the fixture types are unloaded, as the heads point to them.
    forget_heads();
    pers_unload_all();
    for (auto &table : palette_tables)
        free_table(table, free_palette);
    free_table(group_table, free_group);
    free_list(wave_list, free_wave);
    free_table(bitmap_table, free_bitmap);
    free_grids();
    free_table(text_table, free_text);
    free_table(exec_grid_table, free_exec_grid);
    free_table(key_macro_table, free_key_macro);
    free_list(automation_list, free_automation);
}

void clear_stage()
{
    free_table(view_table, free_view);
    // Deletes the first item until there is none. The loop ends only because item_delete takes the
    // item off stage_items.
    while (stage_items)
        item_delete(stage_items);
    engine_refresh_flags |= REFRESH_ITEMS | REFRESH_SHOW;
    for (TrackedPosition &object : tracked_positions)
        object.updated = 0;
}

void clear_users()
{
    for (User &user : user_table)
        user = {};
    current_user = 0;
    // Starts at 1, so the settings of user 0, who is the current one from here on, aren't freed.
    for (int user = 1; user < USER_SLOTS; ++user)
        user_settings_free(user);
}

} // namespace

// Ends what still runs on the old show, frees its objects, and then builds up the empty one. The
// programmer, its undo and the playback are cleared while the cues, heads and palettes still
// exist; free_objects must not move ahead of them.
void show_new(uint32_t flags)
{
    constexpr int before = 4, after = 0; // phases
    constexpr int window = 43;
    status_write_file("", nullptr);
    autosave_discard_temp();
    head_highlight_off(); // a highlight that ends in the next show would clear programmer values there
    prog_clear();
    undo_reset();
    host_show_reset();
    pb_reset_runtime();
    host_new_show_phase(before);

    free_objects();
    // With this flag the media servers outlast the show; everything else is cleared just the same.
    if (!(flags & NEW_SHOW_KEEPS_MEDIA_SERVERS))
        media_servers_reset();
    clear_stage();
    clear_users();

    host_select_window(window);
    show_tables_reset();
    // The host hears of two phases: `before` while the old objects still exist, and `after` once
    // they are freed and the tables are reset.
    host_new_show_phase(after);
    special_stacks_announce();
    dimmer_curves_init();
    rdmresp_clear();
    rdm_clear_table();
    speed_master_names();
    // Only a scheme of 0 is replaced, and the host is told just in that case. Another choice
    // outlasts the new show.
    if (!option_colour_scheme) {
        constexpr uint16_t dark = 3;
        option_colour_scheme = dark;
        host_setup_loaded();
    }
    show_images_reset(show_images());
    // Comes near the end, so the journal starts anew with the cleared show.
    undo_restart_journal();
    host_show_loaded();
}

// Renames the show in use to a backup name made from the present time, and returns the length that
// snprintf reports. On Tuesday, 5 March, at 14:07:09 the name starts with TueMar5140709, and the
// year follows.
int show_backup_name()
{
    // The C locale keeps the names of days and months in English whatever the console's language,
    // so toLatin1 loses nothing.
    const QString time = QLocale::c().toString(QDateTime::currentDateTime(), "dddMMMdhhmmssyyyy");
    // The folder is cut to leave 30 bytes. The slash, at most 18 characters of time, ".sbk" and
    // the closing zero need 24, so a long folder can't push the ending out of the buffer.
    return snprintf(show_file_name, sizeof show_file_name, "%.*s/%s.sbk", int(sizeof show_file_name) - 30,
                    datadir_show_folder(), time.toLatin1().constData());
}
