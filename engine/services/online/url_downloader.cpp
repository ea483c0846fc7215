#include "engine/services/online/url_downloader.h"

#include <QRegularExpression>

#include "engine/foundation/host/logger.h"
#include "engine/services/online/http.h"

static constexpr int SHORT_PAGE_BYTES = 2048;

static void log_download(LogLevel level, const char *what, const QUrl &url)
{
    if (Logger::isEnabled(level))
        log_printf(level, "%s %s", what, qUtf8Printable(url.toDisplayString()));
}

UrlDownloader::UrlDownloader(const QString &address, const QString &path)
    : url(address, QUrl::TolerantMode), path(path)
{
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
        request();
    else
        failSoon(QString::asprintf("Couldn't open download file %s", qUtf8Printable(path)));
}

UrlDownloader::~UrlDownloader()
{
    if (reply)
        reply->disconnect(this);
    log_download(LEVEL_DEBUG, "UrlDownloader::~UrlDownloader() for", url);
}

void UrlDownloader::request()
{
    reply = manager.get(QNetworkRequest(url));
    connect(reply, &QNetworkReply::readyRead, this, [this] { takeData(false); });
    connect(reply, &QNetworkReply::errorOccurred, this, &UrlDownloader::networkError);
    connect(reply, &QNetworkReply::finished, this, &UrlDownloader::onReplyFinished);
    connect(&silence, &QTimer::timeout, this, [this] { fail(tr("The server has stopped answering")); });
    silence.start(http_stall_timeout_ms);
}

void UrlDownloader::cancel()
{
    if (ended)
        return;
    log_download(LEVEL_WARNING, "Cancelled download", url);
    endWithErrors({tr("Operation canceled")});
}

void UrlDownloader::release(const QObject *owner)
{
    disconnect(owner);
    cancel();
    deleteLater();
}

QString UrlDownloader::errorText() const
{
    return errorLines.join('\n') + '\n';
}

void UrlDownloader::takeData(bool isLast)
{
    silence.start();
    unwritten += reply->readAll();
    if (firstChunk && ((unwritten.size() < SHORT_PAGE_BYTES && !isLast) || isErrorPage()))
        return;
    firstChunk = false;
    const size_t size = size_t(unwritten.size());
    if (fwrite(unwritten.constData(), 1, size, saveFile->stream()) != size)
        return fail(tr("Couldn't write download file %1").arg(path));
    unwritten.clear();
    if (const qint64 total = reply->header(QNetworkRequest::ContentLengthHeader).toLongLong(); total > 0)
        emit progress(float(ftell(saveFile->stream())) / float(total));
}

// Servers and hotel networks send a web page in place of the file, and call it a success.
bool UrlDownloader::isErrorPage()
{
    const QByteArray start = unwritten.left(SHORT_PAGE_BYTES), lower = start.trimmed().toLower();
    const bool isShortPage = unwritten.size() < SHORT_PAGE_BYTES && lower.contains("doctype html");
    if (!isShortPage && !lower.startsWith("<!doctype html") && !lower.startsWith("<html"))
        return false;
    log_printf(LEVEL_ERROR, "Download error:\n%s", start.constData());
    static const QRegularExpression title("<title>(.+)</title>");
    endWithErrors({tr("There was a problem with the download:"),
                   title.match(QString::fromUtf8(start)).captured(1), tr("See log file for more details.")});
    return true;
}

void UrlDownloader::networkError(QNetworkReply::NetworkError)
{
    fail(reply->errorString());
}

void UrlDownloader::onReplyFinished()
{
    constexpr int HTTP_OK = 200;
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status != HTTP_OK) // to Qt a redirection is no error
        return fail(tr("The server answered %1 and sent no file").arg(status));
    takeData(true);
    if (ended)
        return;
    // No file that is fetched is empty, and an empty one would replace a good one.
    if (ftell(saveFile->stream()) == 0)
        return fail(tr("The server sent nothing"));
    if (!saveFile->finish())
        return fail(tr("Couldn't write download file %1").arg(path));
    log_download(LEVEL_INFO, "Downloaded", url);
    end();
}

void UrlDownloader::fail(const QString &reason)
{
    if (ended)
        return;
    log_printf(LEVEL_ERROR, "%s", qUtf8Printable(reason));
    endWithErrors({reason});
}

void UrlDownloader::endWithErrors(const QStringList &lines)
{
    errorLines = lines;
    end();
}

void UrlDownloader::end()
{
    ended = true;
    silence.stop();
    saveFile.reset();
    if (reply) {
        reply->disconnect(this);
        // Not from within one of the reply's own signals.
        QMetaObject::invokeMethod(reply, &QNetworkReply::abort, Qt::QueuedConnection);
    }
    if (errorLines.isEmpty())
        emit downloaded();
    else
        emit error();
    log_download(LEVEL_DEBUG, "Completed", url);
    emit finished();
}
