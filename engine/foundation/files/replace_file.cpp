/*
 * Writes new content to a temporary file beside the target and moves it over the target only when
 * it is complete. A ReplaceFile opens its stream when it is made; the caller writes to it, and
 * finish() closes it through sync() and then renames. written_text stays apart from this and
 * collects a writer's output in memory.
 */
#include "engine/foundation/files/replace_file.h"

#include "engine/foundation/files/files.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <cstdlib>
#include <utility>

// Runs while `temporary` is being initialized, so the folder is there before the file is opened in
// it.
static QString made_folder_of(const QString &target)
{
    fs_make_parent_dir(target);
    return QFileInfo(target).path();
}

ReplaceFile::ReplaceFile(const QString &target)
    : target(target), temporary(made_folder_of(target)),
      file(fs_is_gone(QFileInfo(target).absoluteFilePath()) ? nullptr : temporary.open())
{
    // The target's permissions are carried over, because the move would otherwise replace them
    // with the temporary file's.
    if (file && QFile::exists(target))
        QFile::setPermissions(QFile::decodeName(temporary.path()), QFile::permissions(target));
}

ReplaceFile::~ReplaceFile()
{
    if (file)
        fclose(file);
}

bool ReplaceFile::sync()
{
    // Leaves `file` null, so that a second call only repeats the result and the destructor doesn't
    // close the stream again.
    if (file)
        synced = file_close_synced(std::exchange(file, nullptr));
    return synced;
}

bool ReplaceFile::finish()
{
    // The new content must be on the disk before it takes the old file's place, or a power cut leaves
    // neither.
    return sync() && fs_move_file_overwrite(QFile::decodeName(temporary.path()), target, true);
}

bool replace_file(const QString &target, const QByteArray &content)
{
    ReplaceFile file(target);
    if (file.stream())
        fwrite(content.constData(), 1, size_t(content.size()), file.stream());
    return file.finish();
}

QByteArray written_text(const std::function<void(FILE *)> &write)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    if (!file)
        return {};
    write(file);
    // `text` and `size` are reliable only after the close, and the buffer must be freed here.
    fclose(file);
    const QByteArray result(text, int(size));
    free(text);
    return result;
}

bool replace_file_with_image(const QString &target, const QImage &image, const char *format)
{
    const QByteArray extension = QFileInfo(target).suffix().toLatin1();
    QBuffer encoded;
    return image.save(&encoded, format ? format : extension.constData()) &&
           replace_file(target, encoded.data());
}
