// Keeps the media library in step with the files on disk: media without a line in the index, media that were
// replaced or have gone, thumbnails that are missing or old. Its checks go on all the time; only the making
// of thumbnails rests while a conversion runs.
//
// The synchroniser works on a thread of its own, "thumb_synch", and all that reads or changes the library's
// folder happens there: the GUI thread draws, and never waits for a disk. Nobody remembers what was asked
// for. Each check finds anew what is to be done, from the files, the library and one record a file; so a job
// that was dropped is asked for again.
//
// Only this class decides when a line of the index goes, and its number with it: when its file is missing
// though the library's own folder is there and has files, none of which comes or goes. In all other cases a
// disk may be away, or a program may still be writing the library.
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
    void close(); // writes the index if need be
    void check();

    // Reports of conversions and of the MediaLister.
    void takeConversions(); // call this at the end of a conversion job
    void takeLine(const QString &path, const FileStamp &version, const QString &indexLine);
    // Call this when all lines have come: thumbnails can be made now.
    void linesAreThere() { askForTreatment(false); }
    void noteTreated(const QString &path, const FileStamp &version, bool succeeded);
    void noteThumbnail(uint32_t library, uint32_t element); // a thumbnail has changed
    void tryFailedAgain();

    IndexKeeper index;

public slots:
    void startWatching();
    void stopWatching();
    void startThumbnails() { thumbnailsRest = false; }
    void stopThumbnails() { thumbnailsRest = true; }

signals:
    void linesWanted(const QStringList &files); // the answers go to takeLine
    // Media that need a thumbnail come one by one, then endOfUpdates. No more follow until startThumbnails is
    // called.
    void outOfDate(const MediaLibrary::Entry &entry);
    void endOfUpdates();
    void fileGone(const QString &path);

private:
    // The state of a media file at the last check.
    struct FileState {
        FileStamp version;
        bool isNew = false;    // the file wasn't there at the check before
        bool isMoving = false; // a program may still be writing the file
        // How far this version of the file is: OPEN = no line in the index, LISTED = has its line, DONE = has
        // its thumbnail, too, FAILED = can't get one of them.
        enum { OPEN, LISTED, DONE, FAILED } treatment = OPEN;
    };
    void timerEvent(QTimerEvent *) override { check(); }
    void lookAtFiles(const QList<QFileInfo> &folders); // `folders` are those of the libraries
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
    QHash<QString, FileState> files;         // states by path
    std::map<uint32_t, QStringList> numbers; // by mediaKey, the files that could have this number
    std::set<uint32_t> complete;             // libraries where missing files are gone for good
};
