// Keeps the index on disk and the library in memory alike. It works on the one thread that all changes of the
// library come from, and reads what others have written before it writes: so the newest content always wins.
#pragma once

#include "media/src/library/file_stamp.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QObject>
#include <QTimer>
#include <memory>

class MediaLibrary;

class IndexKeeper : public QObject
{
    Q_OBJECT

public:
    IndexKeeper(MediaLibrary &library, QObject *parent); // after the library has read the index

    void open();  // notices at once what others write
    void close(); // writes what isn't written yet

    // Before each change of the library: what others have written. Changes that nobody could miss for a
    // second are written together.
    void readChanges();
    // False when it failed, or others have written meanwhile. Their content is read then, and may lack the
    // latest changes of the library.
    bool write();
    void writeSoon();

    void followFolders(const QList<QFileInfo> &found); // those of the libraries
    void takeConversions();                            // what jobs have left on the disk
    void catchUp();                                    // with all that has gone wrong or unnoticed

signals:
    // By whatever cause. A layer may be black until it hears of it, so that is at once; but while hundreds of
    // films are copied, consoles don't hear of each.
    void libraryChanged();
    void newMediaMerged();

private:
    void tellOfChange();
    void watch();
    void refreshCopy();      // the one beside the thumbnails
    bool hasChanged() const; // by others

    MediaLibrary &library;
    const QString path;
    const QString copyPath;
    FileStamp known; // the version that the library has read or written
    bool unsaved = false;
    QTimer writeTimer;
    QTimer tellTimer;
    QDeadlineTimer tellPause;
    std::unique_ptr<QFileSystemWatcher> watcher;
};
