/*
 * Runs a UrlFetch on a thread of its own and reports the outcome on the thread of this object. The
 * worker's signals cross over as queued events, so takeResult has run before the handler of
 * QThread::finished drops the file. Whichever of result, failure and cancel comes first sets
 * `ended`, and what arrives later is ignored.
 */
#include "engine/services/online/url_downloader.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <utility>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/services/online/http.h"
#include "engine/services/online/url_fetch.h"

static void log_download(LogLevel level, const char *what, const QUrl &url)
{
    if (Logger::isEnabled(level))
        log_printf(level, "%s %s", what, qUtf8Printable(url.toDisplayString()));
}

// The program takes it along when it ends, so that no thread outlives what it works with.
UrlDownloader::UrlDownloader(const QString &address, const QString &path)
    : QObject(QCoreApplication::instance()), url(address, QUrl::TolerantMode), path(path)
{
    // The zero timer holds the failure back until the event loop runs, when the caller has had
    // time to connect. With this object as its context, it doesn't fire after a deletion.
    const auto failSoon = [this](const QString &reason) {
        QTimer::singleShot(0, this, [this, reason] { fail(reason); });
    };
    if (!http_is_web_address(url)) {
        failSoon(tr("%1 is no web address").arg(url.toDisplayString()));
        return;
    }
    if (!path.isEmpty())
        saveFile = std::make_unique<ReplaceFile>(path);
    if (saveFile && saveFile->stream())
        startThread();
    else
        failSoon(QString::asprintf("Couldn't open download file %s", qUtf8Printable(path)));
}

UrlDownloader::~UrlDownloader()
{
    // The worker writes through saveFile, so it must have stopped before the members are
    // destroyed.
    if (thread) {
        thread->quit();
        thread->wait();
    }
    log_download(LEVEL_DEBUG, "UrlDownloader::~UrlDownloader() for", url);
}

void UrlDownloader::startThread()
{
    thread.reset(QThread::create([this] { fetch(); }));
    thread->setObjectName("Download");
    connect(thread.get(), &QThread::finished, this, [this] {
        // The signal comes shortly before the thread really ends; wait() sees it out, so that
        // neither the QThread nor the file goes while still in use.
        thread->wait();
        thread.reset();
        saveFile.reset();
        if (released)
            deleteLater();
    });
    thread->start();
}

void UrlDownloader::fetch()
{
    UrlFetch fetch(url, *saveFile);
    QEventLoop loop;
    connect(&fetch, &UrlFetch::progress, this, &UrlDownloader::takeProgress);
    connect(&fetch, &UrlFetch::ended, this, &UrlDownloader::takeResult);
    connect(&fetch, &UrlFetch::ended, &loop, &QEventLoop::quit);
    // QThread::quit ends this local loop too. Returning then destroys the fetch on the thread that
    // made it.
    loop.exec();
}

void UrlDownloader::cancel()
{
    if (ended)
        return;
    log_download(LEVEL_WARNING, "Cancelled download", url);
    if (thread)
        thread->quit();
    // Listeners hear of the end now, though the thread may still be winding down.
    end({tr("Operation canceled")});
}

void UrlDownloader::release(const QObject *owner)
{
    disconnect(owner);
    cancel();
    released = true;
    // While a thread is left, its finished handler does the deletion, because `released` is set.
    if (!thread)
        deleteLater();
}

QString UrlDownloader::errorText() const
{
    return errorLines.join('\n') + '\n';
}

void UrlDownloader::takeProgress(float fraction)
{
    if (!ended)
        emit progress(fraction);
}

void UrlDownloader::takeResult(const QStringList &errors, const QString &md5)
{
    if (ended)
        return;
    digest = md5;
    if (!errors.isEmpty())
        return end(errors);
    // Reached only after a result without errors, so a failed or cancelled download leaves the
    // earlier file alone.
    if (!saveFile->finish())
        return fail(tr("Couldn't write download file %1").arg(path));
    log_download(LEVEL_INFO, "Downloaded", url);
    end({});
}

void UrlDownloader::fail(const QString &reason)
{
    if (ended)
        return;
    log_printf(LEVEL_ERROR, "%s", qUtf8Printable(reason));
    end({reason});
}

void UrlDownloader::end(const QStringList &errors)
{
    // Set before the signals, so that a slot which calls cancel() doesn't end the download twice.
    ended = true;
    errorLines = errors;
    if (errors.isEmpty())
        emit downloaded();
    else
        emit error();
    log_download(LEVEL_DEBUG, "Completed", url);
    emit finished();
}
