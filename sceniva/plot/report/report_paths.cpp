/*
 * Turns a report's name into a file path to propose, and accepts or refuses a path. The two
 * functions meet only in report_folder, which an accepted path sets.
 */
#include "sceniva/plot/report/report_paths.h"

#include <QDir>
#include <QStandardPaths>

#include "engine/foundation/text/text.h"
#include "engine/show/settings/setup.h"

QString defaultSavePath(QString name)
{
    for (const QChar awkward : QString(" \\/*?`,;:\"'"))
        name.replace(awkward, '_');
    const bool remembered = report_folder[0] && QDir(report_folder).exists();
    const QDir folder(remembered ? report_folder
                                 : QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    return QDir::cleanPath(folder.absoluteFilePath(name));
}

bool isValidSaveTarget(const QString &path)
{
    const QDir folder = QFileInfo(path).absoluteDir();
    // An empty path would resolve to the current directory, so the folder check alone wouldn't
    // refuse it.
    if (path.isEmpty() || !folder.exists())
        return false;
    qstr_to_cbuf(folder.absolutePath(), report_folder, sizeof report_folder);
    return true;
}
