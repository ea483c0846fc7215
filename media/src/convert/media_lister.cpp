/*
 * Makes index lines for a list of files on a thread of its own, and sends each through the signal
 * listed. list replaces the waiting files under the mutex, and listNext takes them one by one
 * until none is left. The mutex is free while a file is read, so list doesn't wait for that.
 */
#include "media/src/convert/media_lister.h"

#include "engine/foundation/host/logger.h"
#include "media/src/convert/index_line.h"

MediaLister::MediaLister() : thread(this, "list")
{
    qRegisterMetaType<FileStamp>("FileStamp"); // for queued signals
    thread.start(QThread::IdlePriority);       // the show comes first
}

MediaLister::~MediaLister()
{
    // An empty list lets listNext end after its current file.
    list({});
    thread.stop();
}

void MediaLister::list(const QStringList &files)
{
    const QMutexLocker lock(&mutex);
    const bool isIdle = waiting.isEmpty();
    waiting = files;
    // The file in work will be reported anyway, so it isn't queued twice.
    waiting.removeOne(current);
    // When files were still waiting, listNext is already due or running and finds the new ones.
    if (isIdle && !waiting.isEmpty())
        QMetaObject::invokeMethod(this, &MediaLister::listNext, Qt::QueuedConnection);
}

void MediaLister::listNext()
{
    for (;;) {
        QMutexLocker lock(&mutex);
        current = waiting.isEmpty() ? QString() : waiting.takeFirst();
        if (current.isEmpty())
            break;
        const QString file = current;
        lock.unlock();
        const FileStamp version = FileStamp::of(file);
        QString problem;
        const QString line = makeIndexLine(QFileInfo(file), problem);
        if (line.isEmpty() && Logger::isEnabled(LEVEL_WARNING))
            log_printf(LEVEL_WARNING, "%s", problem.toUtf8().constData());
        lock.relock();
        current.clear(); // clear this before the signal: its receiver may ask for the same file again
        lock.unlock();
        emit listed(file, version, line);
    }
    emit finished();
}
