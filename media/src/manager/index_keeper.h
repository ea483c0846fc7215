// Keeps the index on disk and the library in memory alike. All changes of the library come from one thread,
// where this object works. It reads what other programs have written before it writes, so the newest content
// always wins.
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
    IndexKeeper(MediaLibrary &library, QObject *parent); // call this after the library has read the index

    void open();  // from now on changes by other programs are noticed at once
    void close(); // writes changes that aren't on disk yet

    // Reads what other programs have written to the index. Call this before each change of the library.
    void readChanges();
    // Writes the index now. False when that failed, or when others have written meanwhile. Their content is
    // read then, and may lack the latest changes of the library.
    bool write();
    void writeSoon();

    void followFolders(const QList<QFileInfo> &found); // `found` has the folders of all libraries
    void takeConversions();                            // reads what conversion jobs have left on the disk
    // Repeats what has failed, and finds changes that went unnoticed.
    void catchUp();

signals:
    // The library has changed, by whatever cause. The signal comes at once, as a layer may be black until
    // then; but while hundreds of films are copied, it comes once a second at most.
    void libraryChanged();
    void newMediaMerged();

private:
    void tellOfChange();
    void watch();
    void refreshCopy();      // the copy of the index beside the thumbnails
    bool hasChanged() const; // another program has changed the index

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
