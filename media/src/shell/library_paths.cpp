/*
 * Adds the folder at any log level, as just the listing depends on LEVEL_DEBUG. The path is
 * relative, so the working directory decides which folder is meant.
 */
#include "media/src/shell/library_paths.h"

#include "engine/foundation/host/logger.h"

#include <QCoreApplication>

void logLibraryPaths()
{
    QCoreApplication::addLibraryPath("./plugins");
    if (!Logger::isEnabled(LEVEL_DEBUG))
        return;
    const QStringList paths = QCoreApplication::libraryPaths();
    if (paths.isEmpty())
        log_printf(LEVEL_DEBUG, "No library paths.");
    for (const QString &path : paths)
        log_printf(LEVEL_DEBUG, "Library path: %s", qPrintable(path));
}
