#include "media/src/base/image_saving.h"

#include "engine/foundation/files/replace_file.h"

#include <QThreadPool>
#include <atomic>

static std::atomic<int> unfinished_images;

void saveImageBesides(const QImage &image, const QString &path, std::function<void(bool saved)> done)
{
    ++unfinished_images;
    QThreadPool::globalInstance()->start([image, path, done = std::move(done)] {
        done(replace_file_with_image(path, image));
        --unfinished_images;
    });
}

bool imagesAreBeingSaved()
{
    return unfinished_images > 0;
}
