/*
 * Joins and takes apart paths, makes and lists folders, and copies or moves files so that a
 * destination is replaced by a rename instead of being written into. Copies fill an UnfinishedFile
 * beside the destination; moves try a plain rename first and fall back to such a copy between file
 * systems. Both make the destination's folder through fs_make_dir, which asks the shared
 * fs_is_gone hook before it creates anything.
 */
#include "engine/foundation/files/files.h"

#include "engine/foundation/files/unfinished_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/text/text.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utime.h>

// Until another function is put here, no disk counts as pulled out. It is called without a null
// check.
bool (*fs_is_gone)(const QString &path) = [](const QString &) { return false; };

namespace
{

bool same_file(const QString &a, const QString &b)
{
    // canonicalFilePath() is empty for a missing file, so without the check two missing files
    // would pass for one. It follows symbolic links: a link and its target are the same file.
    const QString path = QFileInfo(a).canonicalFilePath();
    return !path.isEmpty() && path == QFileInfo(b).canonicalFilePath();
}

bool rename_over(const QString &source, const QString &destination)
{
    return ::rename(QFile::encodeName(source), QFile::encodeName(destination)) == 0;
}

// A new name is on the disk only when its folder is. Some file systems can't do that, which is no failure.
void sync_folder_of(const QString &path)
{
    const int folder = open(QFile::encodeName(QFileInfo(path).path()), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return;
    fsync(folder);
    close(folder);
}

bool write_all_of(QFile &source, FILE *destination)
{
    char block[1 << 16];
    qint64 count;
    while ((count = source.read(block, sizeof block)) > 0)
        if (fwrite(block, 1, size_t(count), destination) != size_t(count))
            return false;
    // read() gives 0 at the end and -1 on an error, so only 0 means that everything was copied.
    return count == 0;
}

// Copies to a name beside the destination first, so that a full disk leaves the old file and no half of a new
// one. The disk is waited for only when the copy is to take the place of something that is then gone.
bool copy_over(const QString &source, const QString &destination, bool wait_for_disk)
{
    QFile in(source);
    // The copy lies in the destination's folder because rename() can't cross file systems.
    const UnfinishedFile copy(QFileInfo(destination).path());
    FILE *out = in.open(QIODevice::ReadOnly) ? copy.open() : nullptr;
    if (!out)
        return false;
    const bool written = write_all_of(in, out);
    // The stream is closed even after a failed write, to release it. The result counts, since
    // buffered bytes may be written only now and fail.
    const bool closed = wait_for_disk ? file_close_synced(out) : fclose(out) == 0;
    const QString path = QFile::decodeName(copy.path());
    // Set before the rename, so that the destination never shows up with the temporary file's
    // permissions.
    QFile::setPermissions(path, in.permissions());
    if (!written || !closed || !rename_over(path, destination))
        return false;
    if (wait_for_disk)
        sync_folder_of(destination);
    return true;
}

// Adds the subfolders before the folder itself: a chain a/b/c is listed as c, b, a. `above` is
// passed by value and holds only the canonical paths from the root of the walk down to here, so a
// folder that is reached by two ways, neither through itself, is listed twice.
void list_folders(const QDir &dir, QStringList above, QList<QFileInfo> &list)
{
    above += dir.canonicalPath();
    for (const QFileInfo &folder : fs_list_entries(dir))
        if (!above.contains(folder.canonicalFilePath())) // a link that leads back up has no end
            list_folders(QDir(folder.filePath()), above, list);
    list += QFileInfo(dir, QString());
}

} // namespace

QString fs_safe_name(const QString &name)
{
    // These two mean a folder and its parent, not a name. Other dots may stay, as "../x" turns
    // into the single name ".._x".
    if (name == "." || name == "..")
        return {};
    QString safe = name;
    return safe.replace('/', '_').replace('\\', '_');
}

QString fs_join2(const QString &a, const QString &b)
{
    return QFileInfo(QDir(a), b).filePath();
}

QString fs_join3(const QString &a, const QString &b, const QString &c)
{
    // The right pair is joined first, so an absolute `c` wins over `b` and then over `a`.
    return fs_join2(a, fs_join2(b, c));
}

QString fs_join4(const QString &a, const QString &b, const QString &c, const QString &d)
{
    return fs_join2(a, fs_join3(b, c, d));
}

QString fs_parent_dir_name(const QString &path)
{
    // "/a/b/c.txt" gives "b".
    return QFileInfo(QFileInfo(path).path()).fileName();
}

QString fs_strip_extension(const QString &path)
{
    const int name = path.lastIndexOf('/') + 1;
    const int dot = path.lastIndexOf('.');
    // A dot that begins or ends the name starts no extension: ".rc" and "file." stay whole, as
    // does "a.b/c", while "a.tar.gz" becomes "a.tar".
    return dot > name && dot + 1 < path.size() ? path.left(dot) : path;
}

void fs_replace_extension(QString &path, const QString &extension)
{
    // `extension` comes without its dot. A path that has no extension gains one.
    path = fs_strip_extension(path) + '.' + extension;
}

QString fs_quote_path(const QString &path)
{
    return path.contains(' ') && !path.startsWith('"') ? '"' + path + '"' : path;
}

QString fs_random_name()
{
    return text_random(8);
}

QString fs_random_name_with_ext(const QString &extension)
{
    return fs_random_name() + '.' + extension;
}

QString fs_temp_file_path(const QString &folder, const QString &extension)
{
    // Only builds a path: nothing is created or reserved.
    return fs_join2(folder, fs_random_name_with_ext(extension));
}

bool fs_make_dir(const QString &path)
{
    const QDir dir(path);
    // An existing folder is accepted without asking the hook. mkpath() makes missing parents as
    // well, which on a pulled-out disk could rebuild its mount point as a plain folder.
    return dir.exists() || (!fs_is_gone(dir.absolutePath()) && dir.mkpath(dir.absolutePath()));
}

bool fs_make_parent_dir(const QString &file_path)
{
    return fs_make_dir(QFileInfo(file_path).absolutePath());
}

bool fs_make_parent_dirs(const QStringList &file_paths)
{
    // Stops at the first failure; folders made until then stay.
    for (const QString &path : file_paths)
        if (!fs_make_parent_dir(path))
            return false;
    return true;
}

bool fs_remove_dir_recursive(const QString &path)
{
    return !path.isEmpty() && QDir(path).removeRecursively(); // Qt takes "" for the working directory
}

QList<QFileInfo> fs_list_entries(const QDir &dir)
{
    // AllDirs lists folders whatever name filters `dir` has.
    return dir.entryInfoList(QDir::AllDirs | QDir::NoDotAndDotDot, QDir::NoSort);
}

QList<QFileInfo> fs_list_files_of(const QFileInfo &folder)
{
    return QDir(folder.filePath()).entryInfoList(QDir::Files, QDir::NoSort);
}

QStringList fs_list_files(const QString &folder)
{
    QStringList paths;
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files, QDir::Name))
        paths += file.absoluteFilePath();
    return paths;
}

QStringList fs_list_files_with_suffix(const QString &folder, const QString &complete_suffix)
{
    QStringList paths;
    // The complete suffix begins at the name's first dot, so "a.tar.gz" is found by "tar.gz" but
    // not by "gz". Case counts.
    for (const QString &path : fs_list_files(folder))
        if (QFileInfo(path).completeSuffix() == complete_suffix)
            paths += path;
    return paths;
}

QList<QFileInfo> fs_list_files_in_dirs(const QList<QFileInfo> &folders)
{
    QList<QFileInfo> files;
    for (const QFileInfo &folder : folders)
        files += fs_list_files_of(folder);
    return files;
}

QList<QFileInfo> fs_list_recursive(const QDir &dir)
{
    QList<QFileInfo> folders;
    list_folders(dir, {}, folders);
    return folders;
}

void fs_append_file_infos(QList<QFileInfo> &list, const QList<QFileInfo> &more)
{
    list += more;
}

bool fs_remove_file(const QString &path)
{
    return QFile::exists(path) && QFile::remove(path);
}

bool fs_copy_file(const QString &source, const QString &destination)
{
    if (!QFile::exists(source))
        return false;
    if (same_file(source, destination))
        return true;
    // The result can be ignored: without the folder the copy can't be opened, and that gives
    // false.
    fs_make_parent_dir(destination);
    return copy_over(source, destination, QFile::exists(destination));
}

bool fs_second_file(const QString &source, const QString &destination)
{
    fs_make_parent_dir(destination);
    const UnfinishedFile second_name(QFileInfo(destination).path(), source);
    // An empty path means that no second name could be made, so a copy has to do. Otherwise the
    // new name, made in the destination's folder, is moved over the destination.
    return second_name.path().isEmpty()
               ? fs_copy_file(source, destination)
               : fs_move_file_overwrite(QFile::decodeName(second_name.path()), destination, true);
}

bool fs_move_file_overwrite(const QString &source, const QString &destination, bool quiet)
{
    if (!QFile::exists(source))
        return false;
    if (same_file(source, destination))
        return true;
    // Has to be asked before the move, since afterwards the destination exists in either case.
    const bool overwrites = QFile::exists(destination);
    fs_make_parent_dir(destination);
    // Only EXDEV, a move between file systems, leads to a copy; other errors fail at once. The
    // source is removed only after the copy is synced and in place. If that removal fails, the
    // result is false although the destination is already new.
    bool moved = rename_over(source, destination);
    if (moved)
        sync_folder_of(destination);
    else if (errno == EXDEV)
        moved = copy_over(source, destination, true) && QFile::remove(source);
    if (moved && overwrites && !quiet && Logger::isEnabled(LEVEL_WARNING))
        log_printf(LEVEL_WARNING, "Overwriting file '%s'", destination.toUtf8().constData());
    return moved;
}

void fs_touch(const QString &path)
{
    // Opening for append creates a missing file and keeps the content of an existing one. Since
    // that alone changes no times of an existing file, utime() with null then sets them to now.
    QFile file(path);
    file.open(QIODevice::Append);
    file.close();
    utime(QFile::encodeName(path), nullptr);
}

QDateTime fs_file_time(const QFileInfo &file)
{
    // A start asks this of each fixture file, and QFileInfo's local times take ten times as long.
    struct statx info = {};
    // Failure gives an invalid QDateTime.
    if (statx(AT_FDCWD, QFile::encodeName(file.filePath()), 0, STATX_BTIME | STATX_CTIME, &info))
        return {};
    const auto msecs = [](const statx_timestamp &time) {
        return time.tv_sec * 1000 + time.tv_nsec / 1000000;
    };
    // The later of birth and change time is taken, not the modification time, which a copying
    // program may set back to that of the original. A change of permissions counts as a change,
    // too. In milliseconds, 5 s and 250000000 ns make 5250.
    return QDateTime::fromMSecsSinceEpoch(std::max(msecs(info.stx_btime), msecs(info.stx_ctime)), Qt::UTC);
}
