/*
 * Keeps the files of a single show in a folder beside it and redirects lookups there.
 * own_files_use sets the folder in use, which the lookups read under a mutex; until it has been
 * called they find no place in it. The copying functions get both shows as paths and don't touch
 * that state.
 */
#include "engine/show/settings/own_files.h"

#include <QDirIterator>
#include <QMutexLocker>
#include <unistd.h>

#include "engine/foundation/files/files.h"
#include "engine/show/settings/data_dir.h"

// The subfolder for files lent by another show. Hidden, so that its files don't count as the show's own.
static const char LENT[] = "/.lent";

static QMutex mutex; // guards what follows
static QString folder_in_use;

QString own_files_folder(const QString &show_path)
{
    return fs_strip_extension(show_path) + ".console";
}

void own_files_use(const QString &show_path)
{
    const QMutexLocker lock(&mutex);
    // An absolute path keeps the folder right when the working directory changes later.
    folder_in_use = own_files_folder(QFileInfo(show_path).absoluteFilePath());
}

static bool copy_files(const QString &from, const QString &to)
{
    // A file that fails only clears the result; the rest are still copied.
    bool all = true;
    for (QDirIterator each(from, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
         each.hasNext();) {
        // The cut leaves the leading slash: "a.console/img/x.png" gives "/img/x.png".
        const QString file = each.next(), other = to + file.mid(from.size());
        fs_make_parent_dir(other);
        // A plain link doesn't wait for the disk, as fs_second_file does: there may be hundreds of gobos.
        all &= !link(QFile::encodeName(file), QFile::encodeName(other)) || fs_second_file(file, other);
    }
    return all;
}

bool own_files_copy(const QString &show_path, const QString &other_show_path)
{
    // Two passes are needed, as the walk through the show's folder skips the hidden one. Both
    // always run, even if the first fails.
    const QString from = own_files_folder(show_path), to = own_files_folder(other_show_path);
    const bool lent = copy_files(from + LENT, to + LENT);
    return copy_files(from, to) && lent;
}

bool own_files_lend(const QString &show_path, const QString &other_show_path, bool own_too)
{
    const QString from = own_files_folder(show_path), to = own_files_folder(other_show_path);
    // Errors are not passed on; what counts in the end is whether the other show has a folder of
    // lent files.
    copy_files(from + LENT, to + LENT);
    if (own_too)
        copy_files(from, to + LENT);
    return QFileInfo::exists(to + LENT);
}

static QString place_in_use(const QString &path, const char *part)
{
    // Without cleaning, a path with ".." could seem to lie in a folder that it leaves.
    const QString file = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    const QMutexLocker lock(&mutex);
    if (folder_in_use.isEmpty())
        return {};
    for (const QString &folder : {datadir_show_file({}), datadir_dir().path()}) {
        // The closing slash keeps "shows2/a" from matching the folder "shows".
        const QString start = QDir::cleanPath(QFileInfo(folder).absoluteFilePath()) + '/';
        if (file.startsWith(start))
            return folder_in_use + part + '/' + file.mid(start.size());
    }
    return {};
}

QString own_file(const QString &path)
{
    return place_in_use(path, "");
}

QString file_in_use(const QString &path)
{
    // Own files go before lent ones. An empty place is no file, so the search moves on.
    for (const char *part : {"", LENT})
        if (const QString file = place_in_use(path, part); QFileInfo(file).isFile())
            return file;
    return path;
}
