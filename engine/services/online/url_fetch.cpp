/*
 * Passes the bytes of a network reply through the unpacker into `unwritten`, and from there into
 * the file and the MD5 digest. The first bytes are held back until there are enough to tell a file
 * from an error page. Each failure goes through end(), which silences the reply and the timer, and
 * the false that comes back only tells the callers to stop.
 */
#include "engine/services/online/url_fetch.h"

#include <QRegularExpression>
#include <cerrno>
#include <utility>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/services/online/http.h"

static constexpr int PAGE_START_BYTES = 2048;
static constexpr qint64 READ_BUFFER = 1024 * 1024;
static constexpr qint64 LARGEST_FILE = qint64(4) << 30; // a server that never ends must not fill the disk

UrlFetch::UrlFetch(const QUrl &url, ReplaceFile &file) : file(file), reply(manager.get(http_request(url)))
{
    // Bounds what Qt holds in memory: when the disk is slower than the server, the reply stops
    // reading until takeData has emptied it.
    reply->setReadBufferSize(READ_BUFFER);
    connect(reply, &QNetworkReply::readyRead, this, [this] { takeData(false); });
    connect(reply, &QNetworkReply::errorOccurred, this, [this] { fail(http_error_text(reply)); });
    connect(reply, &QNetworkReply::finished, this, &UrlFetch::onReplyFinished);
    connect(&silence, &QTimer::timeout, this, [this] { fail(tr("The server has stopped answering")); });
    silence.start(http_stall_timeout_ms);
}

bool UrlFetch::takeData(bool isLast)
{
    // Starting the timer again at each arrival makes it measure the silence between data, not the
    // length of the download.
    silence.start();
    const QByteArray bytes = reply->readAll();
    // Made with the first data, when the reply has its headers. An empty body gets one too, from
    // the last call, so onReplyFinished can ask isWhole().
    if (!unpacker)
        unpacker.emplace(reply);
    unpacker->add(bytes);
    // Each piece is stored before the next is unpacked, so a large file doesn't pile up in memory.
    for (QByteArray piece; !(piece = unpacker->take()).isEmpty();) {
        unwritten += piece;
        if (!store(false))
            return false;
    }
    tellProgress(bytes.size());
    // The last call flushes what store() still holds: a file of 300 bytes is written only here.
    return !isLast || store(true);
}

bool UrlFetch::store(bool isLast)
{
    // With 1500 bytes and more to come it waits; with 2300, or at the end with any size, it goes
    // on.
    if (!started && unwritten.size() < PAGE_START_BYTES && !isLast)
        return true;
    // The exchange makes the page test run once, on the start of the file, before a byte is
    // written.
    if (!std::exchange(started, true) && isRefused())
        return false;
    if (!write())
        return failToWrite();
    // `written` counts unpacked bytes, so a small packed reply that swells is stopped as well.
    // Exactly 4 GiB still passes.
    return written <= LARGEST_FILE || fail(tr("The server sends more than any file has"));
}

// Servers and hotel networks send a web page in place of the file, and call it a success.
bool UrlFetch::isRefused()
{
    if (!isErrorPage())
        return false;
    const QByteArray start = unwritten.left(PAGE_START_BYTES);
    log_printf(LEVEL_ERROR, "Download error:\n%s", start.constData());
    static const QRegularExpression title("<title>(.+)</title>", QRegularExpression::CaseInsensitiveOption);
    end({tr("There was a problem with the download:"), title.match(QString::fromUtf8(start)).captured(1),
         tr("See log file for more details.")});
    return true;
}

// The Content-Type alone says little: a script that hands out files calls all of them HTML.
bool UrlFetch::isErrorPage() const
{
    const QByteArray start = unwritten.left(PAGE_START_BYTES).toLower();
    const bool saysHtml = start.contains("doctype html") || start.contains("<html") ||
                          reply->rawHeader("Content-Type").toLower().contains("html");
    constexpr char BYTE_ORDER_MARK[] = "\xef\xbb\xbf";
    // A short reply is refused for its doctype wherever that stands. Otherwise HTML must be
    // claimed and the text must begin with "<", so an archive that starts with "PK" passes even
    // when its Content-Type says HTML.
    return (unwritten.size() < PAGE_START_BYTES && start.contains("doctype html")) ||
           (saysHtml && QByteArray(start).replace(BYTE_ORDER_MARK, "").trimmed().startsWith('<'));
}

bool UrlFetch::write()
{
    const size_t size = size_t(unwritten.size());
    if (fwrite(unwritten.constData(), 1, size, file.stream()) != size)
        return false;
    digest.addData(unwritten);
    written += unwritten.size();
    unwritten.clear();
    return true;
}

void UrlFetch::tellProgress(int added)
{
    received += added;
    const qint64 total = reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    // Counted before unpacking, as Content-Length is. Of 1000 bytes, 505 and 509 both give 50, so
    // only the first emits; 512 gives 51 and emits again. Without a length it stays 0.
    const int reached = total > 0 ? int(received * 100 / total) : 0;
    if (reached > std::exchange(percent, reached))
        emit progress(float(received) / float(total));
}

void UrlFetch::onReplyFinished()
{
    constexpr int HTTP_OK = 200;
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status != HTTP_OK) // to Qt a redirection is no error
        fail(tr("The server answered %1 and sent no file").arg(status));
    else if (!takeData(true))
        return;
    else if (!reply->hasRawHeader("Transfer-Encoding") && // with one, the length doesn't count
             received < reply->header(QNetworkRequest::ContentLengthHeader).toLongLong())
        fail(tr("Connection closed")); // Qt doesn't notice it every time
    else if (!unpacker->isWhole())
        fail(tr("What arrived is damaged"));
    else if (written == 0) // no file that is fetched is empty, and an empty one would replace a good one
        fail(tr("The server sent nothing"));
    else if (!file.sync())
        failToWrite();
    else
        end({});
}

bool UrlFetch::fail(const QString &reason)
{
    log_printf(LEVEL_ERROR, "%s", qUtf8Printable(reason));
    end({reason});
    return false;
}

bool UrlFetch::failToWrite()
{
    return fail(tr("The download can't be stored: %1").arg(qt_error_string(errno)));
}

void UrlFetch::end(const QStringList &errors)
{
    // An error is followed by the reply's finished signal. Disconnecting first keeps that from
    // ending the download a second time.
    reply->disconnect(this);
    silence.stop();
    emit ended(errors, QString::fromLatin1(digest.result().toHex()));
}
