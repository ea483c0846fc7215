// Finds what the media files on disk call for: an index that doesn't fit them any more, thumbnails that are
// missing or old, and the copy of the index beside the thumbnails. It only reports.
#pragma once

#include "media/src/library/media_library.h"

#include <QBasicTimer>
#include <QDateTime>
#include <QFileInfo>
#include <QHash>
#include <QObject>
#include <set>

class MediaFileSynchroniser : public QObject
{
    Q_OBJECT

public:
    MediaFileSynchroniser(const QString &indexPath, const QString &thumbnailIndexPath, int intervalMs);

    void check();

public slots:
    void startWatching();
    void stopWatching();

signals:
    void missingFile(const QString &filePath); // to be made again
    void outOfDate(const MediaLibrary::Entry &entry);
    void endOfUpdates();

private:
    // A media file and its thumbnail at the last check.
    struct FileState {
        FileState() = default;
        FileState(const QFileInfo &file, const QDateTime &thumbnailTime, bool isNew = false)
            : time(file.lastModified()), size(file.size()), thumbnailTime(thumbnailTime), isNew(isNew)
        {
        }
        bool hasChanged(const QFileInfo &file);

        QDateTime time;
        qint64 size = 0;
        QDateTime thumbnailTime; // invalid without one
        bool isNew = false;      // to the index
        bool isMoving = false;   // it is being written
        bool changed = false;
    };

    void timerEvent(QTimerEvent *) override { check(); }
    bool checkElements(const MediaLibrary &library);
    void checkThumbnailIndex();
    bool findNewMedia(const MediaLibrary *library);
    void reportMissing(const QString &path);

    const QString indexPath;
    const QString thumbnailIndexPath;
    const int intervalMs;
    QBasicTimer timer;
    std::map<uint32_t, FileState> states;       // by mediaKey
    std::set<uint32_t> reported;                // thumbnails that may never succeed are asked for once
    QHash<QString, FileState> withoutIndexLine; // and so are media that no index takes
    bool changed = false;
};
