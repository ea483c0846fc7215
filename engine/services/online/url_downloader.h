// Fetches one address into one file. A file that is there stays until the new one is whole.
#pragma once

#include <QStringList>
#include <QThread>
#include <QUrl>
#include <memory>

class ReplaceFile;

class UrlDownloader : public QObject
{
    Q_OBJECT

public:
    // Starts at once. It ends with either `downloaded` or `error`, then `finished`; never before the caller
    // is back in the event loop.
    UrlDownloader(const QString &address, const QString &path);
    ~UrlDownloader() override; // release it instead where nothing may wait for a disk

    void cancel(); // ends with `error`
    // The owner hears no more of it. It is cancelled if it still runs, and deletes itself.
    void release(const QObject *owner);
    QStringList errors() const { return errorLines; }
    QString errorText() const;             // for a message box
    QString md5() const { return digest; } // of what was downloaded

signals:
    void downloaded();
    void error();
    void progress(float fraction); // only when the server tells the size
    void finished();

private:
    void startThread();
    void fetch();
    void takeProgress(float fraction);
    void takeResult(const QStringList &errors, const QString &md5);
    void fail(const QString &reason);
    void end(const QStringList &errors);

    QStringList errorLines;
    QString digest;
    const QUrl url;
    const QString path;
    std::unique_ptr<ReplaceFile> saveFile; // the thread's while that runs
    std::unique_ptr<QThread> thread;       // null before and after its run
    bool ended = false;
    bool released = false;
};
