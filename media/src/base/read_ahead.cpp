#include "media/src/base/read_ahead.h"

#include <QFile>
#include <QThread>

static constexpr qint64 MOST_BYTES = 64 << 20; // of a picture. A film may stand where one is expected

void readAhead(const QString &path)
{
    QFile file(path);
    if (!path.isEmpty() && file.open(QIODevice::ReadOnly))
        file.read(MOST_BYTES);
}

void readAhead(const QString &path, QObject *context, std::function<void()> done)
{
    QThread *thread = QThread::create([path] { readAhead(path); });
    QObject::connect(thread, &QThread::finished, context, std::move(done));
    QObject::connect(thread, &QThread::finished, thread, &QObject::deleteLater);
    thread->start(QThread::LowPriority);
}
