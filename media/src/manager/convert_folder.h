// Watches the folder "convert", and tells which of its files are to be converted. It works on a thread of its
// own, "media_watcher".
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/manager/converted_files.h"
#include "media/src/manager/directory_watcher.h"

#include <QMap>
#include <QObject>

class MediaLibrary;

class ConvertFolder : public QObject
{
    Q_OBJECT

public:
    ConvertFolder(const MediaLibrary &library, int lookIntervalMs); // doesn't read the folder yet

public slots:
    void start();
    void stop();       // stops watching; noteConverted still works
    void convertAll(); // converts all files anew, at the next look
    void noteConverted(const ConversionInfo &request, bool succeeded);

signals:
    void mediaFound(const QList<ConversionInfo> &requests); // requests in the order of their turns
    void fileGone(const QString &path);

private:
    void come(const QFileInfo &file);
    void go(const QFileInfo &file);
    void takeChanges(); // called after each look at the folder
    bool isStillThere();
    void readRecord();
    void writeRecord(); // does nothing when the record hasn't changed
    void askForConversions();
    FoundSource find(const ConversionInfo &request, bool isWanted) const;
    QString nameOf(const QString &path) const;

    const MediaLibrary &library;
    const QString folder;
    const QString recordPath;
    DirectoryWatcher watcher;
    ConvertedFiles files;
    QByteArray written;
    bool isThere = false;      // the folder was there at the last look
    bool allWanted = false;    // all files at the next look are to be converted anew
    QStringList came, gone;    // files that came or went since the last look
    QStringList waiting;       // paths of files that wait for a disk
    QMap<QString, bool> found; // files that a program may still be writing, by path: true when wanted anew
};
