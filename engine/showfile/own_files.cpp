#include "engine/showfile/own_files.h"

#include <QMutexLocker>

#include "engine/foundation/files/files.h"
#include "engine/showfile/data_dir.h"

static QMutex mutex; // guards what follows
static QString folder_in_use;

QString own_files_folder(const QString &show_path)
{
    return fs_strip_extension(show_path) + ".console";
}

void own_files_use(const QString &show_path)
{
    const QMutexLocker lock(&mutex);
    folder_in_use = own_files_folder(QFileInfo(show_path).absoluteFilePath());
}

QString own_file(const QString &path)
{
    const QString file = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    const QMutexLocker lock(&mutex);
    if (folder_in_use.isEmpty())
        return {};
    for (const QString &folder : {datadir_show_file({}), datadir_dir().path()}) {
        const QString start = QDir::cleanPath(QFileInfo(folder).absoluteFilePath()) + '/';
        if (file.startsWith(start))
            return folder_in_use + '/' + file.mid(start.size());
    }
    return {};
}

QString file_in_use(const QString &path)
{
    const QString own = own_file(path);
    return QFileInfo(own).isFile() ? own : path;
}
