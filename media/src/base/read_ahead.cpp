/*
 * Reads up to the first 64 MiB of a file and drops the bytes, as the reading alone brings them
 * into the system's cache. The second overload does this on a thread of its own.
 */
#include "media/src/base/read_ahead.h"

#include <QFile>
#include <QThread>
#include <memory>

static constexpr qint64 MOST_BYTES = 64 << 20; // of a picture. A film may stand where one is expected

bool readAhead(const QString &path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return false;
    file.read(MOST_BYTES);
    return true;
}

void readAhead(const QString &path, QObject *context, std::function<void(bool isThere)> done)
{
    // Shared by both lambdas, because this function returns before the thread has written the
    // result.
    const auto is_there = std::make_shared<bool>(false);
    QThread *thread = QThread::create([=] { *is_there = readAhead(path); });
    QObject::connect(thread, &QThread::finished, context, [=] { done(*is_there); });
    QObject::connect(thread, &QThread::finished, thread, &QObject::deleteLater);
    thread->start(QThread::LowPriority);
}
