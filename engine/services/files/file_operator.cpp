// The queue, and its two short operations.
#include "engine/services/files/file_operator.h"

#include <algorithm>
#include <utility>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"

FileOperator::FileOperator(const QString &copyFormat, const QString &completeFormat,
                           const QString &checksumFormat, bool checkSum, QObject *parent)
    : QObject(parent), copyFormat(copyFormat), checksumFormat(checksumFormat), completeFormat(completeFormat),
      checkSum(checkSum)
{
    qRegisterMetaType<CallBack>("FileOperator::CallBack");
    qRegisterMetaType<Files>("FileOperator::Files");
    nextRun.setSingleShot(true);
    connect(&nextRun, &QTimer::timeout, this, &FileOperator::runNextOnQueue);
    connect(this, &FileOperator::errorMessage, this, &FileOperator::onError);
}

void FileOperator::addCopyToQueue(QString dest, QString src, bool startNow)
{
    enqueue({Kind::COPY, src, dest}, startNow);
}

void FileOperator::addDeleteToQueue(QString src, bool startNow)
{
    enqueue({Kind::DELETE, src, {}}, startNow);
}

void FileOperator::addRenameToQueue(const QString &dest, const QString &src, bool startNow)
{
    enqueue({Kind::RENAME, src, dest}, startNow);
}

void FileOperator::addConvertAudioToQueue(QString dest, QString src, bool startNow)
{
    enqueue({Kind::CONVERT_AUDIO, src, dest}, startNow);
}

void FileOperator::enqueue(const Operation &operation, bool startNow)
{
    complete = false;
    queue.enqueue(operation);
    files += operation.src;
    total = std::max(total, queue.size());
    if (startNow)
        requestRun();
}

void FileOperator::requestRun()
{
    if (!nextRun.isActive())
        nextRun.start(1);
}

void FileOperator::cancel()
{
    cancelled = true;
    // The call is posted behind the queued calls: it drops operations that are still on their way here, too,
    // but no later ones.
    const auto dropQueue = [this] {
        cancelled = false;
        if (!queue.isEmpty())
            abandon();
    };
    QMetaObject::invokeMethod(this, dropQueue, Qt::QueuedConnection);
}

void FileOperator::runNextOnQueue()
{
    nextRun.stop();
    if (cancelled) {
        requestRun();
    } else if (!ok && checkSum) {
        abandon();
    } else if (!queue.isEmpty()) {
        retryDelay = FIRST_RETRY_DELAY;
        run(Operation(queue.head())); // a copy: whoever hears of the progress may queue more
        if (cancelled)
            return;
        queue.dequeue();
        ++fileNumber;
        requestRun();
    } else if (complete) {
        handBack(std::exchange(ok, true));
        if (!queueCompletedText.isEmpty())
            emit queueCompleteMessage(queueCompletedText, screenID);
        emit done();
    } else {
        waitForMore();
    }
}

void FileOperator::run(const Operation &operation)
{
    if (operation.kind == Kind::COPY)
        copyFile(operation.dest, operation.src);
    else if (operation.kind == Kind::DELETE)
        deleteFile(operation.src);
    else if (operation.kind == Kind::RENAME)
        renameFile(operation.dest, operation.src);
}

void FileOperator::waitForMore()
{
    constexpr int LONGEST_RETRY_DELAY = 150;
    if (retryDelay > LONGEST_RETRY_DELAY) {
        host_log_debug("File copy queue stalled");
        return;
    }
    nextRun.start(retryDelay);
    retryDelay *= 2;
}

void FileOperator::abandon()
{
    nextRun.stop();
    queue.clear();
    fileNumber = 1;
    complete = false;
    ok = true; // for the next run
    handBack(false);
    emit done();
}

void FileOperator::handBack(bool success)
{
    if (callBack)
        emit runCallBack(callBack, success, files);
}

void FileOperator::copy(QString dest, QString src)
{
    files += src;
    copyFile(dest, src);
    handBack(ok && !cancelled);
    emit done();
}

bool FileOperator::fail(const QString &text)
{
    emit errorMessage(text, screenID);
    return false;
}

void FileOperator::onError(QString mess, int)
{
    host_log_debug("File operation:%s", qUtf8Printable(mess));
    ok = false;
}

void FileOperator::deleteFile(const QString &src)
{
    const QFileInfo file(src);
    const QString name = file.fileName();
    if (!file.exists()) {
        fail(tr("Could not remove %1, file does not exist. Full path:%2").arg(name, src));
        return;
    }
    emit progressMessage(tr("Deleting file %1").arg(name), 0, screenID);
    const bool isFolder = file.isDir() && !file.isSymLink(); // of a link only the link goes
    if (isFolder ? fs_remove_dir_recursive(src) : fs_remove_file(src))
        emit progressMessage(tr("Deleted file %1").arg(name), 1, screenID);
    else if (isFolder)
        fail(tr("Could not remove directory %1 - %2").arg(name, src));
    else
        fail(tr("Could not remove file %1 - %2").arg(name, src));
}

void FileOperator::renameFile(const QString &dest, const QString &src)
{
    const QFileInfo file(src);
    if (!file.exists()) {
        fail(tr("Could not read %1 - %2").arg(file.fileName(), src));
        return;
    }
    emit progressMessage(tr("Renaming file %1 -> %2").arg(src, dest), 0, screenID);
    if (fs_move_file_overwrite(src, dest, true))
        emit progressMessage(tr("Renamed file %1 -> %2").arg(src, dest), 1, screenID);
    else
        fail(tr("Failed to rename %1 -> %2").arg(src, dest));
}
