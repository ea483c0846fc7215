// Keeps the media library in step with the files on disk: media without a line in the index, media that were
// replaced or have gone, thumbnails that are missing or old. It always looks: only the making of thumbnails
// rests while a conversion runs.
//
// It works on a thread of its own, "thumb_synch", and all that reads or changes the library's folder happens
// there: the GUI thread draws, and never waits for a disk. Nobody remembers what was asked for. Each check
// finds anew what is to be done, from the files, the library and one record a file; so a job that was dropped
// is asked for again.
//
// Here alone is decided when a line of the index goes, and its number with it: when its file is missing
// though the library's own folder is there and has files, none of which comes or goes. All else may be a disk
// that is away, or a library that is being copied.
#pragma once

#include "media/src/library/media_library.h"
#include "media/src/manager/index_keeper.h"

#include <QBasicTimer>
#include <QHash>
#include <set>

class MediaFileSynchroniser : public QObject
{
    Q_OBJECT

public:
    MediaFileSynchroniser(MediaLibrary &library, int intervalMs);

    void open();
    void close(); // nothing is lost then
    void check();

    // What the conversion says.
    void takeConversions(); // at the end of a job
    void takeLine(const QString &path, const FileStamp &version, const QString &indexLine);
    void linesAreThere() { askForTreatment(false); } // now their thumbnails can be made
    void noteTreated(const QString &path, const FileStamp &version, bool succeeded);
    void noteThumbnail(uint32_t library, uint32_t element); // it has changed
    void tryFailedAgain();

    IndexKeeper index;

public slots:
    void startWatching();
    void stopWatching();
    void startThumbnails() { thumbnailsRest = false; }
    void stopThumbnails() { thumbnailsRest = true; }

signals:
    void linesWanted(const QStringList &files); // takeLine gets them
    // Media that need a thumbnail. After the last one they rest until startThumbnails is called.
    void outOfDate(const MediaLibrary::Entry &entry);
    void endOfUpdates();
    void fileGone(const QString &path);

private:
    // A media file at the last check.
    struct FileState {
        FileStamp version;
        bool isNew = false;    // since the check before
        bool isMoving = false; // it may still be written
        // What this version has: nothing, its line, also its thumbnail. Or it can't have one of them.
        enum { OPEN, LISTED, DONE, FAILED } treatment = OPEN;
    };
    void timerEvent(QTimerEvent *) override { check(); }
    void lookAtFiles(const QList<QFileInfo> &folders); // those of the libraries
    static FileState lookAgain(const QString &path, FileState state);
    FileState firstLook(const QString &path, const MediaLibrary::ElementId &id) const;
    void followMissing();
    bool followRenamed(MediaLibrary::Entry entry);
    MediaLibrary::Entry elementOf(uint32_t key) const;
    void askForTreatment(bool withLines);
    void askForThumbnails(const QList<MediaLibrary::Entry> &entries);
    QString youngest(const QStringList &paths) const;

    MediaLibrary &library;
    const int intervalMs;
    QBasicTimer timer;
    bool thumbnailsRest = false;
    QHash<QString, FileState> files;         // by path
    std::map<uint32_t, QStringList> numbers; // the files that could have each, by mediaKey
    std::set<uint32_t> complete;             // libraries whose missing files don't come any more
};
