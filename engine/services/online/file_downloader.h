// Asks the user about a list of files, fetches them one after another, checks them and puts them in place.
// Fill it with addFile, start it once, and delete it after `done`.
#pragma once

#include <QObject>
#include <QPointer>
#include <memory>

class RKMessageBox;
class RKProgressBox;
class UrlDownloader;

class FileDownloader : public QObject
{
    Q_OBJECT

public:
    FileDownloader();
    ~FileDownloader() override;

    // Opens what was downloaded as what it is to be.
    using Check = bool (*)(const QString &path);

    // `size` is only shown. An `md5` of less than 32 characters isn't checked.
    void addFile(const QString &url, const QString &targetPath, const QString &title, int size,
                 const QString &md5, bool useTemporaryFile, Check check = nullptr);
    bool start(bool retry);

signals:
    void done(); // once, however it ended
    void downloadedfile(QString targetPath);

private slots:
    void next();
    void msgboxFinished(int result);
    void msgboxClosed(bool ok);

private:
    struct Entry {
        QString url;
        QString targetPath;
        QString downloadPath;
        QString title;
        int size = 0;
        QString md5;
        bool useTemporaryFile = false;
        Check check = nullptr;
    };

    void startDownloads();
    bool chooseDownloadPath();
    bool isGood() const;
    void onDownloaded();
    void onError();
    void dropCurrent();
    void finishBatch();
    void end();

    std::unique_ptr<RKProgressBox> progressBox;
    QPointer<UrlDownloader> current;
    Entry currentEntry;
    QPointer<RKMessageBox> messageBox;
    QList<Entry> pending;
    QList<Entry> failed;
    bool ended = false;
};
