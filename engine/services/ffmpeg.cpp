#include "engine/services/ffmpeg.h"

#include <QCoreApplication>
#include <QDir>
#include <QLoggingCategory>

static Q_LOGGING_CATEGORY(ffmpegLog, "ardova.ffmpeg");

QString ffmpeg_path()
{
    const QString path = QDir(QCoreApplication::applicationDirPath()).canonicalPath() + "/ffmpeg";
    if (!QFile::exists(path))
        qCDebug(ffmpegLog, "Warning: ffmpeg.exe missing -> %s", qUtf8Printable(path));
    return path;
}

QStringList ffmpeg_default_args()
{
    return {"-loglevel", "info", "-threads", "8", "-y"};
}
