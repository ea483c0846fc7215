#include "media/src/base/file_saver.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"

#include <utility>

void FileSaver::save(const QString &path, const QByteArray &content)
{
    const QMutexLocker lock(&mutex);
    const bool isWaiting = next.has_value();
    next = {path, content};
    if (!isWaiting)
        writer.start([this] { write(); });
}

void FileSaver::write()
{
    QMutexLocker lock(&mutex);
    const File file = *std::exchange(next, std::nullopt);
    lock.unlock();
    if (replace_file(file.path, file.content)) {
        if (onSuccess)
            onSuccess();
        return;
    }
    log_printf(LEVEL_ERROR, "Couldn't write %s", file.path.toUtf8().constData());
    if (onFailure)
        onFailure(file.path);
}
