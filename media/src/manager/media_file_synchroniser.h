// Finds what the media files on disk call for: an index that doesn't fit them any more, thumbnails that are
// missing or old, and the copy of the index beside the thumbnails. It only reports.
#pragma once

#include "media/src/library/media_library.h"

#include <QBasicTimer>
#include <QDateTime>
#include <QHash>
#include <QObject>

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
    void timerEvent(QTimerEvent *) override { check(); }
    bool checkElements(const MediaLibrary &library);
    void checkThumbnailIndex();
    bool findNewMedia(const MediaLibrary *library);
    void reportMissing(const QString &path);

    const QString indexPath;
    const QString thumbnailIndexPath;
    const int intervalMs;
    QBasicTimer timer;
    QList<MediaLibrary::ElementId> reported;    // thumbnails that may never succeed are asked for once
    QHash<QString, QDateTime> withoutIndexLine; // and so are media that no index takes
    bool changed = false;
};
