// The part of a UrlDownloader that lives on a thread of its own, so that neither a fast server nor a slow
// disk keeps the windows waiting.
#pragma once

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>
#include <optional>

#include "engine/services/online/http_unpacker.h"

class ReplaceFile;

class UrlFetch : public QObject
{
    Q_OBJECT

public:
    UrlFetch(const QUrl &url, ReplaceFile &file); // starts at once

signals:
    void progress(float fraction); // at each whole percent, when the server tells the size
    // Emitted once, at the end. Without errors the whole file is on the disk, but not yet in its place.
    void ended(const QStringList &errors, const QString &md5);

private:
    bool takeData(bool isLast); // false when the download has failed
    bool store(bool isLast);    // false when the download has failed
    bool isRefused();
    bool isErrorPage() const;
    bool write();
    bool failToWrite();
    void tellProgress(int added);
    void onReplyFinished();
    bool fail(const QString &reason); // gives false
    void end(const QStringList &errors);

    ReplaceFile &file;
    QNetworkAccessManager manager;
    QNetworkReply *reply;
    QTimer silence;
    QCryptographicHash digest{QCryptographicHash::Md5};
    std::optional<HttpUnpacker> unpacker; // from the first bytes on
    QByteArray unwritten;
    qint64 received = 0;
    qint64 written = 0;
    int percent = 0;
    bool started = false; // enough has come to tell the file from an error page
};
