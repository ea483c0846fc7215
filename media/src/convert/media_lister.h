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

    void list(const QStringList &files); // replaces the files that still wait; any thread may call this

signals:
    // `indexLine` describes this version of the file. It is empty when the file isn't media.
    void listed(const QString &file, const FileStamp &version, const QString &indexLine);
    void finished(); // no file waits any more

private:
    void listNext();

    QMutex mutex;
    QString current;
    QStringList waiting;
    WorkerObject thread;
};
