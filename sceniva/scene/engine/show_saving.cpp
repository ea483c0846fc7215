/*
 * Remembers whether the last copy of the console's show reached the disk, and provides the single
 * thread that writes files in the background.
 */
#include "sceniva/scene/engine/show_saving.h"

#include <QThreadPool>

#include "engine/comms/comms.h"
#include "engine/foundation/host/logger.h"

static bool unsaved;

void vis_note_show_saved(bool saved)
{
    // A success in between lets the next failure be logged again.
    if (!saved && !unsaved)
        log_printf(LEVEL_ERROR, "The console's show can't be saved here. Is the disk full or read-only?");
    unsaved = !saved;
}

bool vis_show_is_unsaved()
{
    return unsaved || comms_show_is_unsaved();
}

QThreadPool &vis_file_writer()
{
    static QThreadPool writer;
    writer.setMaxThreadCount(1); // the last one stays
    return writer;
}
