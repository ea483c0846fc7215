#include "engine/show/settings/data_dir.h"

#include "engine/foundation/files/app_data.h"
#include "engine/foundation/files/digest.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/text/text.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/settings/data_folders.h"
#include "engine/show/settings/options.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QMessageBox>
#include <QProcess>
#include <QStandardPaths>
#include <QStorageInfo>
#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

namespace
{

const char IN_PLACE[] = "EXE";

QDir datadir;
bool datadir_mode; // false: names are used as they are
QString git_root;
QString lost_path;   // the remembered data directory, if it was missing at the start
QString show_folder; // the "show" folder of the data directory that datadir_init found or made
bool lacks_files;    // files of the template are missing in the data directory

bool is_resource(const QString &name)
{
    return name.startsWith(':');
}

// The length of the data directory's path when `path` lies in it, else 0.
int datadir_prefix(const QString &path)
{
    const QString root = datadir.absolutePath();
    if (!path.startsWith(root))
        return 0;
    const bool whole = path.size() == root.size() || root.endsWith('/');
    return whole || path[root.size()] == '/' || path[root.size()] == '\\' ? root.size() : 0;
}

bool starts_with_slash(const QString &text)
{
    return text.startsWith('/') || text.startsWith('\\');
}

QString show_folder_setting()
{
    return show_folder_name[0] ? QString::fromUtf8(show_folder_name) : QString("show");
}

QString settings_file()
{
    return datadir_app_data_path() + "/data_dir";
}

QString mount_point_file()
{
    return datadir_app_data_path() + "/data_disk";
}

QString text_of(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll().constData()) : QString();
}

// Notes the mount point of the data directory's disk. When that disk is missing later, the mount point is an
// empty folder, as if the user had thrown his files away. No note is needed when the settings lie on the same
// disk: it can't be missing when they are read.
void remember_mount_point()
{
    const QStorageInfo disk(datadir), settings_disk(datadir_app_data_path());
    const QString now = disk == settings_disk ? QString() : disk.rootPath();
    if (now != text_of(mount_point_file()))
        replace_file(mount_point_file(), now.toUtf8());
}

// Whether the data directory's disk belongs in this folder, and is out. Folders in there that exist all the
// same were made by the user since.
bool is_bare_mount_point(const QString &folder)
{
    const QString path = QFileInfo(folder).canonicalFilePath();
    return !path.isEmpty() && path == text_of(mount_point_file()) && QStorageInfo(path).rootPath() != path;
}

bool is_data_directory(const QString &path)
{
    return QDir(path).exists() && (QDir(path + "/show").exists() || !is_bare_mount_point(path));
}

// The remembered data directory. Empty when the settings say to work in place, or name no folder.
QString remembered_path()
{
    const QString path = text_of(settings_file());
    if (path.isEmpty() || path.trimmed() == IN_PLACE)
        return {};
    if (is_data_directory(path))
        return QDir(path).absolutePath();
    lost_path = path;
    // The user may have had another name when the path was remembered. The data directory is then at its
    // usual place in the home.
    const QString usual = datadir_default_path();
    if (QDir::cleanPath(path).endsWith('/' + QDir::home().relativeFilePath(usual)) &&
        is_data_directory(usual))
        return QDir(usual).absolutePath();
    return {};
}

// A path without the user's name, which may have been another one when the path was remembered.
QString path_in_home(const QString &path)
{
    const QDir homes = QFileInfo(QDir::homePath()).dir();
    return homes.relativeFilePath(QDir::cleanPath(path)).section('/', 1);
}

// Users who want to begin anew throw the usual folder away or rename it, or the documents folder around it,
// which also has another name when the desktop's language has changed. Where a link is left that leads
// nowhere, or a folder outside the home is missing, too, the user has removed nothing: the disk isn't there.
bool usual_folder_was_thrown_away()
{
    const QString usual = QDir::cleanPath(datadir_default_path()), home = QDir::homePath() + '/';
    QString lost = QDir::cleanPath(text_of(settings_file()));
    if (path_in_home(lost) == path_in_home(usual))
        lost = usual;
    if (lost != usual && !(lost.startsWith(home) && lost.endsWith("/Ardova")))
        return false;
    QFileInfo left(lost);
    const auto is_missing = [&left] { return !left.exists() && !left.isSymLink(); };
    if (!is_missing())
        return false;
    do
        left.setFile(left.path());
    while (is_missing() && left.filePath().startsWith(home));
    return left.isWritable() && !is_bare_mount_point(left.filePath());
}

// A folder "show" beside the program counts only for users who can write to it: they have made it.
bool works_in_installation()
{
    const QFileInfo show("show");
    return show.isDir() && show.isWritable();
}

// Programs that are started by their full path, as at login, work in any folder. What was installed lies
// beside them.
void enter_installation()
{
    const QString folder = QCoreApplication::applicationDirPath();
    if (!QFileInfo("user/firmware").isDir() && QFileInfo(folder + "/user/firmware").isDir())
        QDir::setCurrent(folder);
}

bool copy_template(const QString &path, bool newer_only, bool skip_existing, const QStringList &excluded = {})
{
    if (!QDir("user").exists())
        return false;
    lacks_files = !datadir_copy_tree(path, "user", newer_only, skip_existing, excluded);
    return !lacks_files;
}

// Waits once for all files: one by one they take seconds.
void sync_disk_of(const QString &path)
{
    const int folder = open(QFile::encodeName(path), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    syncfs(folder);
    close(folder);
}

// Adds the files that the usual data directory lacks. So a first start that was cut short is completed by the
// next one.
QString seed_default_path()
{
    const QString path = datadir_default_path();
    const bool existed = QDir(path).exists();
    if (!existed)
        QDir().mkpath(path);
    if (copy_template(path, existed, existed)) {
        sync_disk_of(path);
        datadir_set(path);
    }
    datadir_apply_update_folder(path);
    return path;
}

void find_git_heads()
{
    const QFileInfo link(datadir.filePath("show/heads/git_heads"));
    if (!link.isDir() || !link.isSymLink())
        return;
    const QDir work_tree = QFileInfo(link.symLinkTarget()).absoluteDir();
    if (QFileInfo(work_tree.filePath(".git/objects")).isDir())
        git_root = work_tree.absolutePath();
}

[[noreturn]] void refuse_to_start(const QString &title, const QString &text,
                                  QMessageBox::StandardButton button)
{
    QMessageBox::critical(nullptr, title, text, button);
    exit(EXIT_FAILURE);
}

// Whether a path lies in a data directory that was there at the start and isn't any more: its disk was pulled
// out. What is written then would stand in the empty mount point, and hide the user's shows at the next
// start.
bool datadir_is_gone(const QString &path)
{
    return !show_folder.isEmpty() && datadir_prefix(QDir::cleanPath(path)) && !QFileInfo::exists(show_folder);
}

} // namespace

void datadir_init()
{
    lost_path.clear();
    show_folder.clear();
    lacks_files = false;
    enter_installation();
    const bool first_run =
        !works_in_installation() && (!QFileInfo::exists(settings_file()) || usual_folder_was_thrown_away());
    const QString path = first_run ? seed_default_path() : remembered_path();

    datadir_mode = !path.isEmpty();
    datadir = datadir_mode ? QDir(path) : QDir::current();
    if (!datadir.exists() && !QDir().mkpath(datadir.absolutePath()))
        refuse_to_start("Can not start Ardova", "Ardova cannot create the data folder. Is the disk full?",
                        QMessageBox::Ok);
    if (datadir_mode)
        find_git_heads();
    if (!first_run) {
        // Sample media that the user renamed or threw away must not come back.
        const bool has_media = datadir.exists("show/media/index.csv");
        copy_template(datadir.absolutePath(), true, true,
                      has_media ? QStringList({"media", "thumbs"}) : QStringList());
        datadir_apply_update_folder(datadir.absolutePath());
    }
    if (!make_data_folders()) {
        const QString text =
            lost_path.isEmpty()
                ? QMessageBox::tr("Ardova does not have permission to write to the data directory in %1. "
                                  "Or is the disk full?")
                : QMessageBox::tr("The data directory %1 is missing. Is its disk connected?");
        refuse_to_start(QMessageBox::tr("Ardova Installation Check"),
                        text.arg(lost_path.isEmpty() ? datadir.absolutePath() : lost_path),
                        QMessageBox::Abort);
    }
    if (datadir_mode) {
        show_folder = datadir.absoluteFilePath("show");
        remember_mount_point();
    }
    fs_is_gone = datadir_is_gone;
}

void datadir_log_if_lost()
{
    if (!lost_path.isEmpty())
        log_printf(LEVEL_WARNING, "The data directory %s is gone. Working in %s instead",
                   qUtf8Printable(lost_path), qUtf8Printable(datadir.absolutePath()));
    if (lacks_files)
        log_printf(LEVEL_ERROR, "%s", qUtf8Printable(datadir_trouble()));
}

QString datadir_trouble()
{
    return lacks_files ? QString("Files can't be copied. Is the disk full? Make room and start again")
                       : QString();
}

static bool means_in_place(const QString &path)
{
    return path.isEmpty() || path == QDir::currentPath();
}

void datadir_set(const QString &path)
{
    if (replace_file(settings_file(), means_in_place(path) ? QByteArray(IN_PLACE) : path.toUtf8()))
        datadir_use(path);
}

void datadir_use(const QString &path)
{
    const bool in_place = means_in_place(path);
    datadir_mode = !in_place;
    show_folder.clear();
    datadir = in_place ? QDir::current() : QDir(path);

    // A show named relative to the old data directory is now looked for in the new one.
    if (show_file_name[0]) {
        const QString name = datadir_relative_path(QString::fromUtf8(show_file_name));
        qstr_to_cbuf(datadir_file_path(name), show_file_name, sizeof show_file_name);
    }
}

QString datadir_file_path(const QString &name)
{
    if (!datadir_mode || is_resource(name))
        return name;
    return name.isEmpty() ? datadir.absolutePath() : datadir.absoluteFilePath(name);
}

QByteArray datadir_file_path_bytes(const QByteArray &name)
{
    if (!datadir_mode || name.startsWith(':'))
        return name;
    return datadir_file_path(QString::fromUtf8(name.constData())).toUtf8();
}

char *datadir_file_path_to_buf(char *buffer, size_t size, const char *name)
{
    qstr_to_cbuf(datadir_file_path(QString::fromUtf8(name)), buffer, size);
    return buffer;
}

const char *datadir_file_path_c(const char *name)
{
    thread_local QByteArray path;
    path = datadir_file_path_bytes(name ? name : "");
    return path.constData();
}

void datadir_make_absolute(char *path)
{
    if (!path || !datadir_mode)
        return;
    const QString text = QString::fromUtf8(path);
    if (!datadir_prefix(text))
        qstr_to_cbuf(datadir_file_path(text), path, PATH_FIELD_SIZE);
}

void datadir_make_relative(char *path)
{
    if (!path || !datadir_mode)
        return;
    QString text = QString::fromUtf8(path);
    const int prefix = datadir_prefix(text);
    if (!prefix)
        return;
    text.remove(0, prefix);
    if (text.size() > 1 && starts_with_slash(text))
        text.remove(0, 1);
    qstr_to_cbuf(text, path, strlen(path) + 1);
}

QString datadir_relative_path(const QString &path)
{
    const int prefix = datadir_mode ? datadir_prefix(path) : 0;
    if (!prefix)
        return path;
    const QString rest = path.mid(prefix);
    return starts_with_slash(rest) ? rest.mid(1) : rest;
}

const char *datadir_show_folder()
{
    if (datadir_mode)
        return datadir_file_path_c(show_folder_setting().toUtf8());
    thread_local QByteArray folder;
    folder = show_folder_name;
    return folder.constData();
}

QString datadir_show_file(const QString &name)
{
    const QString folder = show_folder_setting();
    return datadir_file_path(name.isEmpty() ? folder : folder + '/' + name);
}

QString datadir_firmware_path(const QString &name)
{
    const QString folder = datadir_file_path("firmware");
    return name.isEmpty() ? folder : folder + '/' + name;
}

QString datadir_root()
{
    return datadir_mode ? datadir.absolutePath() : QCoreApplication::applicationDirPath();
}

QDir datadir_dir()
{
    return datadir;
}

bool datadir_is_exe_dir()
{
    return !datadir_mode;
}

QStringList datadir_search_paths()
{
    static const QStringList paths(datadir.absolutePath());
    return paths;
}

bool datadir_heads_in_git()
{
    return !git_root.isEmpty();
}

QString datadir_git_root()
{
    return git_root;
}

QString datadir_default_path()
{
    return QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + "/Ardova/";
}

void datadir_open_folder(const QString &path)
{
    QProcess::startDetached("xdg-open", {QDir(path).absolutePath()});
}

bool datadir_copy_tree(const QString &destination, const QString &source, bool newer_only, bool skip_existing,
                       const QStringList &excluded)
{
    const QFileInfo from(source);
    if (!from.isDir()) {
        // Where a file wasn't on the disk yet, a power cut leaves an empty one.
        if (from.size() > 0 && QFileInfo(destination).size() == 0)
            QFile::remove(destination);
        const QFileInfo to(destination);
        const bool stays =
            to.exists() && (skip_existing || (newer_only && to.lastModified() >= from.lastModified()));
        return stays || fs_copy_file(source, destination);
    }
    if (!QDir().mkpath(destination))
        return false;
    const auto entries = QDir(source).entryList(
        QDir::Files | QDir::Dirs | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDir::NoSort);
    for (const QString &name : entries) {
        if (!excluded.contains(name) && !datadir_copy_tree(destination + '/' + name, source + '/' + name,
                                                           newer_only, skip_existing, excluded))
            return false;
    }
    return true;
}

// Copies files that an update will replace to the backups: they can hold the user's own work.
static bool keep_replaced_files(const QString &folder)
{
    const auto digest = [](const QString &file) { return fs_file_digest(file, QCryptographicHash::Md5); };
    const QDir source(QDir("update").absolutePath());
    QDirIterator updates(source.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (updates.hasNext()) {
        const QString update = updates.next();
        const QFileInfo old(folder + '/' + source.relativeFilePath(update));
        if (!old.exists() || old.lastModified() >= updates.fileInfo().lastModified() ||
            digest(old.filePath()) == digest(update))
            continue;
        const QString time = old.lastModified().toString(" yyyy-MM-dd hh.mm.ss.");
        const QString kept = folder + "/backuparchive/" + old.completeBaseName() + time + old.suffix();
        if (!fs_copy_file(old.filePath(), kept))
            return false;
        log_printf(LEVEL_INFO, "An update replaces %s. The old file is now %s",
                   qUtf8Printable(old.fileName()), qUtf8Printable(kept));
    }
    return true;
}

void datadir_apply_update_folder(const QString &destination)
{
    const QString to = destination.isEmpty() ? QDir::currentPath() : destination;
    if ((QDir(to).exists() || QDir().mkpath(to)) && QDir("update").exists() && keep_replaced_files(to))
        datadir_copy_tree(to, "update", true, false);
}
