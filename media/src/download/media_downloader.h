// Offers the five clips of the basic media package and fetches them into libraries 1 and 2. Who declines gets
// a test picture, so that there is something to show. It lives on the GUI thread.
#pragma once

#include <QObject>
#include <QPointer>
#include <QStringList>
#include <functional>
#include <future>
#include <memory>

class QProgressDialog;
class QTemporaryDir;
class QWidget;
class UrlDownloader;

class MediaDownloader : public QObject
{
    Q_OBJECT

public:
    using Decorate = void (*)(QWidget *window); // gives it the program's icon and title

    explicit MediaDownloader(Decorate decorate);
    ~MediaDownloader() override;

    // A download server is set, and the two libraries hold nothing but a part of the package or the test
    // picture.
    static bool isWorthOffering();

    // Waits for the user's answer. False when a download runs and `done` will follow.
    bool offerDownload();
    void startDownload();
    void simpleInstall();
    void reportInstallFailure();

signals:
    void done();
    void mediaChanged(); // the library's index has to be built again

public slots:
    void next();

private:
    void fileDownloaded();
    void fileUnpacked(const QString &problem);
    void finished();
    void canceled();
    void error();
    void abandon();
    void leave();
    void dropDownload();
    void end();
    QString temporaryPath() const;

    const Decorate decorate;
    std::unique_ptr<QProgressDialog> progressDialog;
    std::unique_ptr<QTemporaryDir> temporaryFolder;
    QPointer<UrlDownloader> download;
    size_t index = 0; // of the current clip in the package
    int fileCounter = 1;
    // Both counts are as they were at the start.
    const int basicMediaCount;
    const int missingCount;
    const QString testPictureSource;
    bool installed = true; // false when not even the test picture could be installed
    bool ended = false;
    bool unpacking = false;
    QStringList problems;       // a line for each clip that couldn't be installed
    std::future<void> unpacker; // the last member: it waits for the thread, which uses the others
};
