#include "engine/showfile/archives/show_file_extra_worker.h"

#include <QPointer>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/icons/icons.h"
#include "engine/showfile/archives/archive_files.h"
#include "engine/showfile/data_dir.h"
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
    const QString real = QFileInfo(path).canonicalFilePath(); // empty when the file is missing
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
    const QDir icons(datadir_show_file("icons"));
    for (const QFileInfo &icon : icons.entryInfoList({"icon2a*ac2"}, QDir::Files | QDir::Writable)) {
        report_extras("Removing " + icon.filePath());
        fs_remove_file(icon.filePath());
    }
}

QStringList ShowFileExtraWorker::load(QString filename, int64_t fileSizeLimit)
{
    filename = find_archive(filename);
    if (!QFileInfo::exists(filename) || !archive_is_readable(filename)) {
        report_extras("Failed to find archive:" + filename);
        archiveName.clear();
        return {};
    }
    cleanDirectories();
    report_extras("Loading Archive:" + filename);
    archiveName = filename;
    const QStringList tooLarge = archive_extract(filename, datadir_show_file({}), fileSizeLimit);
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
