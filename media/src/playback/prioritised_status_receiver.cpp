/*
 * Sorts what it is told into four lists: errors, status texts, progress and progress of a part.
 * Each message gets its kind on the way in, and expire() later thins out all four lists.
 * takeStatus() hands out status texts only when no error waits.
 */
#include "media/src/playback/prioritised_status_receiver.h"

static void add_progress(MessageList<ProgressMessage> &list, size_t done, size_t total, const QString &text,
                         float speed)
{
    // 5 of 10 is InProgress, while 10 of 10 gets the list's own kind. So does 0 of 0, which counts
    // as done.
    const StatusKind kind = done == total ? list.insertKind : StatusKind::InProgress;
    list.add({done, total, text, speed, {}, kind});
}

void PrioritisedStatusReceiver::error(const QString &text)
{
    errorList.add({text, {}, errorList.insertKind});
}

void PrioritisedStatusReceiver::status(const QString &text)
{
    statusList.add({text, {}, statusList.insertKind});
}

void PrioritisedStatusReceiver::progress(size_t done, size_t total, const QString &text)
{
    add_progress(progressList, done, total, text, 0);
}

void PrioritisedStatusReceiver::partProgress(size_t done, size_t total, const QString &text)
{
    add_progress(partProgressList, done, total, text, 0);
}

void PrioritisedStatusReceiver::partProgressSpeed(size_t done, size_t total, const QString &text, float speed)
{
    add_progress(partProgressList, done, total, text, speed);
}

void PrioritisedStatusReceiver::expire()
{
    // The time is read once, so that all lists are judged by the same moment.
    const QDateTime now = QDateTime::currentDateTime();
    errorList.expire(now);
    statusList.expire(now);
    progressList.expire(now);
    partProgressList.expire(now);
}

StatusMessage PrioritisedStatusReceiver::takeStatus()
{
    return errorList.items.empty() ? statusList.take() : errorList.take();
}

bool PrioritisedStatusReceiver::hasMessages() const
{
    return !errorList.items.empty() || !statusList.items.empty() || !progressList.items.empty();
}
