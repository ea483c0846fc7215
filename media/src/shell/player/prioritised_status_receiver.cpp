/*
 * Collects errors, texts and progress reports in separate lists and makes one status line from
 * them. line() takes an error first, then a text, and only when both give nothing does it join the
 * overall progress with that of the current part. Errors are also kept in a second, longer list,
 * from which pastError() picks one by the time of day. expire() has to be called regularly, as it
 * is what passes the present time to the lists.
 */
#include "media/src/shell/player/prioritised_status_receiver.h"

static void add_progress(MessageList<ProgressMessage> &list, size_t done, size_t total, const QString &text,
                         float speed)
{
    // A report with done equal to total, 0 of 0 included, gets the list's own kind; any other
    // counts as still in progress.
    const StatusKind kind = done == total ? list.insertKind : StatusKind::InProgress;
    list.add({done, total, text, speed, {}, kind});
}

void PrioritisedStatusReceiver::error(const QString &text)
{
    errorList.add({text, {}, errorList.insertKind});
    if (text.endsWith(" with errors")) // the error ends a whole job, and names no file
        return;
    // Drops earlier copies before adding, so an error that repeats takes one turn in pastError(),
    // not several.
    forgetErrors(text);
    pastErrors.add({text, {}, pastErrors.insertKind});
}

void PrioritisedStatusReceiver::forgetErrors(const QString &part)
{
    pastErrors.items.remove_if([&part](const StatusMessage &past) { return past.text.contains(part); });
}

void PrioritisedStatusReceiver::forgetFile(const QString &path)
{
    forgetErrors(path);
    // For "/media/a/clip.mov" this looks for 'clip.mov' in quotes. The quotes keep it from also
    // matching a longer name such as 'myclip.mov'.
    forgetErrors("'" + path.section('/', -1) + "'"); // some errors name the file without its folder
}

QString PrioritisedStatusReceiver::pastError(const QDateTime &now)
{
    constexpr qint64 seconds = 4;
    // One turn more than there are errors gives the pause. With two errors at second 1000, 1000 /
    // 4 = 250 and 250 % 3 = 1, so the second error shows; a remainder of 2 shows nothing.
    auto turn = now.toSecsSinceEpoch() / seconds % qint64(pastErrors.items.size() + 1);
    for (StatusMessage &past : pastErrors.items) {
        // Errors are added without a time and get one when this loop first reaches them, not when
        // they happened.
        if (!past.time.isValid())
            past.time = now;
        if (turn-- == 0)
            return past.text;
    }
    return {};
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
    if (done == 0 && !text.isEmpty()) // the file is tried again
        forgetErrors(text);
    add_progress(partProgressList, done, total, text, 0);
}

void PrioritisedStatusReceiver::partProgressSpeed(size_t done, size_t total, const QString &text, float speed)
{
    add_progress(partProgressList, done, total, text, speed);
}

void PrioritisedStatusReceiver::expire()
{
    const QDateTime now = QDateTime::currentDateTime();
    errorList.expire(now);
    pastErrors.expire(now);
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

static QString time_left(const ProgressMessage &part)
{
    if (part.speed <= 0)
        return {};
    // With 7300 left at a speed of 2 this gives 3650 seconds, shown as "1h 50s": units that come
    // to nothing are left out.
    auto seconds = qint64(double(part.total - part.done) / double(part.speed));
    if (seconds < 1)
        return {};
    QString text = " (eta: ";
    if (seconds > 3600) {
        text += QString::number(seconds / 3600) + "h ";
        seconds %= 3600;
    }
    if (seconds > 60) {
        text += QString::number(seconds / 60) + "m ";
        seconds %= 60;
    }
    if (seconds > 0)
        text += QString::number(seconds) + "s";
    return text + ")";
}

QString PrioritisedStatusReceiver::line()
{
    QString text = takeStatus().text;
    if (!text.isEmpty() || !hasMessages())
        return text;
    text = takeProgress(progressList).text;
    const ProgressMessage part = takeProgress(partProgressList);
    // A total of 0 counts as 100 percent, which avoids a division by zero and leaves the part out.
    // The fraction is cut off, so 995 of 1000 is 99 and still shows.
    const int percent = part.total ? int(float(part.done) / float(part.total) * 100) : 100;
    if (percent > 99)
        return text;
    return text + QString(" - %1 (%2%)").arg(part.text, QString::number(percent)) + time_left(part);
}
