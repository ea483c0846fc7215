/*
 * Starts and stops the one logger of the program, and marks both moments in the log with the time
 * of day. A start while a logger is installed just adds a line to the running log.
 */
#include "sceniva/scene/engine/log.h"

#include "engine/foundation/host/log_writer.h"
#include "engine/foundation/host/logger.h"
#include "engine/show/settings/data_dir.h"

#include <QTime>

static void write_with_time(const char *text)
{
    Logger::instance()->printf(LEVEL_INFO, "%s at %s", text,
                               qPrintable(QTime::currentTime().toString("hh:mm:ss")));
}

void logger_start()
{
    if (Logger::instance()) {
        write_with_time("Requested new visualiser log");
        return;
    }
    Logger::install(new Logger(datadir_file_path("log/rkvis_" + Logger::newFileName())));
    log_in_background();
    write_with_time("Tolvane Sceniva starting");
}

void logger_stop()
{
    if (!Logger::instance())
        return;
    // Must come before the removal, as write_with_time needs the instance.
    write_with_time("Stopping Sceniva logger");
    Logger::remove();
}
