// Which backups of shows are no longer needed.
#include "engine/services/files/file_operator.h"

#include <QDateTime>
#include <QDir>

static QFileInfo file_beside(const QFileInfo &file, const char *extension)
{
    return QFileInfo(file.dir(), file.completeBaseName() + extension);
}

static bool is_old_backup(const QFileInfo &backup, const QString &show_name)
{
    const QString name = backup.completeBaseName();
    if (name == "lastshow" || name == show_name)
        return false;
    const QFileInfo show = file_beside(backup, ".shw");
    return !show.exists() || backup.lastModified() < show.lastModified();
}

static QFileInfoList old_backups(const QDir &folder, const QString &show_name)
{
    QFileInfoList old;
    // A link may lead out of the folder, or round in a circle.
    const QDir::Filters subfolders = QDir::Dirs | QDir::Writable | QDir::NoDotAndDotDot | QDir::NoSymLinks;
    for (const QFileInfo &subfolder : folder.entryInfoList(subfolders))
        old += old_backups(QDir(subfolder.filePath()), show_name);
    for (const QFileInfo &backup : folder.entryInfoList({"*.sbk"}, QDir::Files | QDir::Writable))
        if (is_old_backup(backup, show_name))
            old += backup;
    for (const QFileInfo &extras : folder.entryInfoList({"*.xhw"}, QDir::Files | QDir::Writable))
        if (!file_beside(extras, ".shw").exists() && !file_beside(extras, ".sbk").exists())
            old += extras;
    return old;
}

static QString freed_space_text(qint64 bytes)
{
    constexpr qint64 MOST_SHOWN_AS_MEGABYTES = 700;
    const qint64 megabytes = bytes / 1'000'000;
    if (megabytes > MOST_SHOWN_AS_MEGABYTES)
        return QString::number(double(megabytes) / 1000, 'f', 1) + "GB";
    return QString::number(double(megabytes), 'f', 1) + "MB";
}

void FileOperator::cleanUpBackups(QString dirPath, QString showFilename)
{
    QFileInfoList old;
    if (QFileInfo(dirPath).isDir()) // to QDir an empty path is the working directory
        old = old_backups(QDir(dirPath), QFileInfo(showFilename).completeBaseName());
    qint64 bytes = 0;
    for (const QFileInfo &file : qAsConst(old)) {
        bytes += file.size();
        addDeleteToQueue(file.filePath(), false);
    }
    queueCompletedText = tr("Finished removing old backups: %1 file(s) deleted (%2)", nullptr, old.size())
                             .arg(old.size())
                             .arg(freed_space_text(bytes));
    complete = true;
}
