#include "engine/foundation/files/app_data.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

QString datadir_app_data_path()
{
    // Above the program's own folder: both programs share what stands here. Whoever writes there makes it.
    QDir folder(QFileInfo(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation)).path());
    folder.cd("Ardova");
    return folder.absolutePath();
}
