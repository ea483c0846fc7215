// Tells which files and folders below a folder have come, changed or gone. It looks for itself, again and
// again, and so works on any file system.
#pragma once

#include <QBasicTimer>
#include <QDir>
#include <QFileInfo>
#include <QList>
#include <QObject>

class DirectoryWatcher : public QObject
{
    Q_OBJECT

public:
    DirectoryWatcher(const QString &folder, int intervalMs);

public slots:
    void start(); // the first time, what is there counts as known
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
    void endOfChanges(); // after each look

private:
    struct Differences {
        QList<QFileInfo> added, changed, removed;
    };

    void timerEvent(QTimerEvent *event) override;
    void readTree(Differences &fileChanges, Differences &folderChanges);
    Differences replace(QList<QFileInfo> &known, const QList<QFileInfo> &found) const;

    const QDir folder;
    const int intervalMs;
    QBasicTimer timer;
    QList<QFileInfo> folders; // as they were at the last look
    QList<QFileInfo> files;
    bool forgotten = false;
};
