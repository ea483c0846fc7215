/*
 * Sets Mesa's switch in the process's own environment, so only a driver loaded later sees it.
 */
#include "engine/foundation/host/shader_cache.h"

#include <QFileInfo>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QtGlobal>

void avoid_full_shader_cache()
{
    constexpr qint64 ample = 16 << 20; // bytes; one run of either program writes about 2 MB
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    // Until something is cached the folder may not exist; then its parent tells the disk.
    const QStorageInfo disk(QFileInfo::exists(folder) ? folder : QFileInfo(folder).path());
    if (disk.isValid() && disk.bytesAvailable() < ample)
        qputenv("MESA_SHADER_CACHE_DISABLE", "true");
}
