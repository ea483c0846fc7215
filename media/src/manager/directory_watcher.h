// Tells which files and folders below a folder have come, changed or gone. It reads the folder again and
// again, and so works on any file system.
#pragma once

#include "media/src/library/file_stamp.h"

#include <QBasicTimer>
#include <QDir>
#include <QFileInfo>
#include <QList>
#include <QMap>
#include <QObject>

class DirectoryWatcher : public QObject
{
    Q_OBJECT

public:
    DirectoryWatcher(const QString &folder, int intervalMs);

public slots:
    void start(); // at the first start, files that are there count as known
    void stop();
    void look();
    void forgetLastLook(); // the next look finds everything changed

signals:
    void newFile(const QFileInfo &file);
    void changedFile(const QFileInfo &file);
    void removedFile(const QFileInfo &file);
    void newDirectory(const QFileInfo &folder);
    void changedDirectory(const QFileInfo &folder);
    void removedDirectory(const QFileInfo &folder);
    void endOfChanges(); // comes after each look

private:
    using Versions = QMap<QString, FileStamp>; // by path
    struct Differences {
        QList<QFileInfo> added, changed, removed;
    };

    void timerEvent(QTimerEvent *event) override;
    void readTree(Differences &fileChanges, Differences &folderChanges);
    Differences replace(Versions &known, const QList<QFileInfo> &found) const;

    const QDir folder;
    const int intervalMs;
    QBasicTimer timer;
    Versions folders; // `folders` and `files` are those of the last look
    Versions files;
    bool forgotten = false;
};
