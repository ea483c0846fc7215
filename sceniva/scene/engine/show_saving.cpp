#include "sceniva/scene/engine/show_saving.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QThreadPool>
#include <cstdlib>
#include <utility>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/programmer/command_line.h"
#include "engine/showfile/data_dir.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/console_requests.h"

static bool unsaved;

void vis_note_show_saved(bool saved)
{
    if (!saved && !unsaved)
        log_printf(LEVEL_ERROR, "The console's show can't be saved here. Is the disk full or read-only?");
    unsaved = !saved;
}

bool vis_show_is_unsaved()
{
    return unsaved || comms_show_is_unsaved();
}

// ---- The copy of the console's show ----------------------------------------------------------------------

static QThreadPool copy_writer;
static bool was_synced;
static uint64_t stage_edited; // the tick, 0 = not since the copy was written

// Also after the console has had it saved among the user's shows.
static bool has_console_show()
{
    return QFileInfo(last_loaded_show).path() == datadir_file_path(COMMS_COPIED_SHOWS);
}

static void write_copy()
{
    stage_edited = 0;
    char *text = nullptr;
    size_t size = 0;
    FILE *file = has_console_show() && !file_writes_off && !show_transfer_lock ? open_memstream(&text, &size)
                                                                               : nullptr;
    if (!file)
        return;
    cmd_push(); // selecting a user clears the command line
    show_write_all(file, last_loaded_show);
    cmd_pop();
    fclose(file);
    copy_writer.setMaxThreadCount(1); // the last one stays
    copy_writer.start([path = QString(last_loaded_show), content = QByteArray(text, int(size))] {
        const bool saved = replace_file(path, content);
        QMetaObject::invokeMethod(
            qApp, [saved] { vis_note_show_saved(saved); }, Qt::QueuedConnection);
    });
    free(text);
}

void vis_keep_console_show()
{
    constexpr uint64_t ticks_of_rest = 750;
    const bool synced = vis_console_synced(), was = std::exchange(was_synced, synced);
    if (synced && (!was || engine_refresh_flags & (REFRESH_ITEMS | REFRESH_MOVED)))
        stage_edited = engine_tick + 1;
    const bool gone = was && comms_followed_link() < 0;
    if (gone || (synced && stage_edited && engine_tick > stage_edited + ticks_of_rest))
        write_copy();
}

const char *vis_finish_console_show()
{
    if (vis_console_synced())
        write_copy();
    copy_writer.waitForDone();
    return has_console_show() ? last_loaded_show : show_file_name;
}
