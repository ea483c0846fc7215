/*
 * Keeps files that belong to one show in a folder beside it and maps ordinary paths into that
 * folder. own_files_use sets the folder that own_file and file_in_use go by, under the mutex,
 * while own_files_copy takes both folders from its arguments and needs no lock. Until a show is
 * set, file_in_use returns each path unchanged.
 */
#include "engine/showfile/own_files.h"

#include <QDirIterator>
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

bool own_files_copy(const QString &show_path, const QString &other_show_path)
{
    const QString from = own_files_folder(show_path), to = own_files_folder(other_show_path);
    // A file that is already there counts as copied and is kept; a failure doesn't stop the rest.
    bool all = true;
    for (QDirIterator each(from, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
         each.hasNext();) {
        const QString file = each.next(), other = to + file.mid(from.size());
        all &= QFile::exists(other) || fs_second_file(file, other);
    }
    return all;
}

QString own_file(const QString &path)
{
    const QString file = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    const QMutexLocker lock(&mutex);
    if (folder_in_use.isEmpty())
        return {};
    for (const QString &folder : {datadir_show_file({}), datadir_dir().path()}) {
        // The slash at the end keeps a folder /data from claiming /data2/a.png.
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
