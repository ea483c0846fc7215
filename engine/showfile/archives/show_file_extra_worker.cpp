#include "engine/showfile/archives/show_file_extra_worker.h"

#include <QDirIterator>
#include <QPointer>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"
#include "engine/showfile/archives/archive_files.h"
#include "engine/showfile/safe/secrets.h"

namespace
{

void report_extras(const QString &text)
{
    host_log_debug("%s", qUtf8Printable(text));
}

// A show may name any file, and its archive is served to other consoles and given away.
bool may_be_archived(const QString &path, const QDir &show_folder)
{
    const QString real = QFileInfo(file_in_use(path)).canonicalFilePath(); // empty when the file is missing
    return path.startsWith(show_folder.absolutePath() + '/') &&
           (real.isEmpty() || (real.startsWith(show_folder.canonicalPath() + '/') &&
                               real != QFileInfo(secrets_path()).canonicalFilePath()));
}

QStringList entry_names(const QStringList &files, const QDir &show_folder)
{
    QStringList names;
    for (const QString &file : files) {
        const QString path = QDir::cleanPath(QFileInfo(file).absoluteFilePath());
        if (!may_be_archived(path, show_folder)) {
            report_extras("Not archived, outside the show folder: " + file);
            continue;
        }
        names += show_folder.relativeFilePath(path);
        report_extras("  " + file + ">->" + names.last());
    }
    return names;
}

// A name that came through a web browser may have "+" for its blanks.
QString find_archive(QString name)
{
    if (QFileInfo::exists(name))
        return name;
    return name.contains('+') ? name.replace('+', ' ') : name.replace(' ', '+');
}

void remove_user_icons(const QStringList &kept)
{
    const QDir icons(datadir_show_file("icons"));
    for (const QFileInfo &icon : icons.entryInfoList({"icon2a*ac2"}, QDir::Files | QDir::Writable)) {
        if (kept.contains(icon.fileName()))
            continue;
        report_extras("Removing " + icon.filePath());
        fs_remove_file(icon.filePath());
    }
}

// Shows, settings and status files begin with a comment.
bool is_record_file(const QString &path)
{
    QFile file(path);
    char first = 0;
    return file.open(QIODevice::ReadOnly) && file.getChar(&first) && first == '\\';
}

// Shows, settings, fixtures and packed libraries: no show refers to one, and no archive may replace them.
bool is_never_extra(const QString &unpacked, const QString &target)
{
    const QString type = QFileInfo(target).suffix().toLower();
    return QStringList({"shw", "sbk", "dat", "hed", "all"}).contains(type) || is_record_file(unpacked) ||
           is_record_file(target);
}

// Moves the unpacked files into the show folder. Gives false when one of them couldn't take its place.
bool move_into_place(const QString &unpacked, QStringList &names)
{
    const QString folder = datadir_show_file({});
    bool moved = true;
    QDirIterator files(unpacked, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString file = files.next();
        const QString name = QDir(unpacked).relativeFilePath(file);
        const QString target = archive_place_below(folder, name);
        if (target.isEmpty() || is_never_extra(file, target)) {
            report_extras("Not taken from the archive: " + name);
        } else if (fs_move_file_overwrite(file, target, true)) {
            names += QFileInfo(target).fileName();
        } else {
            report_extras("Failed to replace " + target);
            moved = false;
        }
    }
    return moved;
}

} // namespace

ShowFileExtraWorker *ShowFileExtraWorker::instance()
{
    static QPointer<ShowFileExtraWorker> worker;
    if (!worker)
        worker = new ShowFileExtraWorker;
    return worker;
}

void ShowFileExtraWorker::cleanDirectories()
{
    archiveName.clear();
    report_extras("Cleaning...");
    remove_user_icons({});
}

QStringList ShowFileExtraWorker::load(QString filename, int64_t fileSizeLimit, bool *loaded)
{
    bool done = false;
    if (!loaded)
        loaded = &done;
    archiveName.clear();
    filename = find_archive(filename);
    const QFileInfo archive(filename);
    // An empty archive counts as loaded: it belongs to a backup without extras.
    *loaded = archive.exists() && !archive.size();
    if (*loaded)
        return {};
    if (!archive.exists() || !archive_is_readable(filename)) {
        report_extras("Failed to find archive:" + filename);
        return {};
    }
    report_extras("Loading Archive:" + filename);
    // Files are unpacked on the show folder's disk, so that they only need to be renamed in the end.
    const QString unpacked = QFileInfo(datadir_show_file(".unpacked-extras")).absoluteFilePath();
    fs_remove_dir_recursive(unpacked); // left by a program that was killed
    bool whole = false;
    const QStringList tooLarge = archive_extract(filename, unpacked, fileSizeLimit, &whole);
    QStringList names;
    if (!whole) {
        report_extras("Nothing was taken from the archive, which can't be unpacked whole: " + filename);
    } else if (move_into_place(unpacked, names)) {
        remove_user_icons(names);
        archiveName = filename;
        *loaded = true;
    }
    fs_remove_dir_recursive(unpacked);
    icons_reload();
    return tooLarge;
}

bool ShowFileExtraWorker::save(QString filename, QStringList filesToArchive, std::function<void()> callBack)
{
    bool written = true;
    if (filesToArchive.isEmpty()) {
        report_extras("Nothing to archive in" + filename);
    } else {
        archiveName = filename;
        savedChangeCount = changeCount;
        report_extras("Saving Archive: " + filename);
        const QDir showFolder(QDir::cleanPath(datadir_show_file({})));
        written = archive_write_pax(filename, entry_names(filesToArchive, showFolder), showFolder.path());
    }
    if (callBack)
        callBack();
    return written;
}
