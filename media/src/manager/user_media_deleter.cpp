/*
 * Deletes the user's libraries on a thread of its own and reports by signals how far it is. run()
 * opens the library from the index file and goes through the user's numbers; for a library with a
 * path it removes the thumbnails, then the folder. A failure is reported and remembered, but
 * doesn't stop the rest; it changes the final message.
 */
#include "media/src/manager/user_media_deleter.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"
#include "media/src/base/thread_status_sender.h"

UserMediaDeleter::UserMediaDeleter(const QString &indexPath, QObject *parent)
    : QThread(parent), indexPath(indexPath)
{
    setObjectName("deleter");
    // Because of this the object must be created with new, and its pointer must not be used once
    // the thread has finished.
    connect(this, &QThread::finished, this, &QObject::deleteLater);
}

// Call this before start(), or early messages are lost. The signals are sent from the running
// thread; a receiver that lives on another thread gets them through its event loop.
void UserMediaDeleter::connectTo(ThreadStatusSender *receiver) const
{
    connect(this, &UserMediaDeleter::error, receiver, &ThreadStatusSender::error);
    connect(this, &UserMediaDeleter::status, receiver, &ThreadStatusSender::status);
    connect(this, &UserMediaDeleter::progress, receiver, &ThreadStatusSender::progress);
    connect(this, &UserMediaDeleter::partProgress, receiver, &ThreadStatusSender::partProgress);
}

void UserMediaDeleter::report(const QString &text)
{
    if (Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "%s", text.toUtf8().constData());
    emit error(text);
    failed = true;
}

// Elements without a thumbnail path aren't counted. Placeholders are counted but neither deleted
// nor reported: if elements 1 and 2 of three show placeholders, the first report is already 3/3.
void UserMediaDeleter::removeThumbnails(const MediaLibrary &media, uint32_t library)
{
    const size_t total = media.elementCount(library);
    size_t count = 0;
    for (uint32_t element = 1; element <= LAST_ELEMENT; ++element) {
        const QString path = media.thumbPath(library, element);
        if (path.isEmpty())
            continue;
        ++count;
        if (isPlaceholderThumbnail(path))
            continue;
        emit partProgress(count, total, QStringLiteral("Removing thumbs %1/%2").arg(count).arg(total));
        if (QFileInfo::exists(path) && !fs_remove_file(path))
            report("Couldn't delete " + path);
    }
}

void UserMediaDeleter::run()
{
    log_printf(LEVEL_INFO, "Removing user media");
    // This thread reads a MediaLibrary of its own from the index file, so it shares no library
    // object with other threads.
    const MediaLibrary media(indexPath);
    const size_t total = media.userLibraryCount();
    size_t count = 0;
    for (uint32_t library = FIRST_USER_LIBRARY; library <= LAST_LIBRARY; ++library) {
        const QString path = media.libraryPath(library), name = media.libraryName(library);
        if (path.isEmpty())
            continue;
        const QString text = "Removing " + name;
        emit progress(++count, total, text);
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "%s", text.toUtf8().constData());
        // The thumbnails are looked up by their own paths, so removing the library's folder
        // doesn't replace this step.
        removeThumbnails(media, library);
        if (!fs_remove_dir_recursive(path))
            report("Couldn't remove " + name);
    }
    const QString result = failed ? "User media removed (with errors)" : "User media removed";
    emit status(result);
    emit progress(total, total, result);
    log_printf(LEVEL_INFO, "Done");
}
