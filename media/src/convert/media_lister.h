// Looks into media of the library, and makes their lines for the index: with these they can be played. It has
// a thread of its own, since the jobs of the conversion can take hours.
#pragma once

#include "media/src/library/file_stamp.h"
#include "media/src/base/worker_object.h"

#include <QMutex>
#include <QStringList>

class MediaLister : public QObject
{
    Q_OBJECT

public:
    MediaLister();
    ~MediaLister() override;

    void list(const QStringList &files); // from any thread, in place of those that still wait

signals:
    // The line tells of this version. It is empty for what isn't media.
    void listed(const QString &file, const FileStamp &version, const QString &indexLine);
    void finished(); // none waits any more

private:
    void listNext();

    QMutex mutex;
    QString current;
    QStringList waiting;
    WorkerObject thread;
};
