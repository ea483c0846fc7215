// Fetches one address into one file. A file that is there stays until the new one is whole.
#pragma once

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>
#include <memory>

#include "engine/foundation/files/replace_file.h"

class UrlDownloader : public QObject
{
    Q_OBJECT

public:
    // Starts at once. It ends with either `downloaded` or `error`, then `finished`; never before the caller
    // is back in the event loop.
    UrlDownloader(const QString &address, const QString &path);
    ~UrlDownloader() override;

    void cancel(); // ends with `error`
    // The owner hears no more of it. It is cancelled if it still runs, and deletes itself.
    void release(const QObject *owner);
    QStringList errors() const { return errorLines; }
    QString errorText() const; // for a message box

signals:
    void downloaded();
    void error();
    void progress(float fraction); // only when the server tells the size
    void finished();

private slots:
    void networkError(QNetworkReply::NetworkError);

private:
    void request();
    void takeData(bool isLast);
    bool isErrorPage();
    void onReplyFinished();
    void fail(const QString &reason);
    void endWithErrors(const QStringList &lines);
    void end();

    QStringList errorLines;
    QUrl url;
    QString path;
    QNetworkAccessManager manager;
    QNetworkReply *reply = nullptr;
    std::unique_ptr<ReplaceFile> saveFile;
    QTimer silence;
    QByteArray unwritten;
    bool firstChunk = true; // too little has come to tell the file from an error page
    bool ended = false;
};
