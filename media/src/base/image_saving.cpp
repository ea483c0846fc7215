#include "media/src/base/image_saving.h"

#include "engine/foundation/files/replace_file.h"

#include <QThreadPool>

void saveImageBesides(const QImage &image, const QString &path, std::function<void(bool saved)> done)
{
    QThreadPool::globalInstance()->start(
        [image, path, done = std::move(done)] { done(replace_file_with_image(path, image)); });
}
