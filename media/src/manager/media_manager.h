// Keeps the media library in step with the disk: it watches the index, the media and the folder "convert",
// has media converted, and files what consoles record.
//
// It lives on the GUI thread. What the MSEX server calls is marked; it may come from any thread.
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/library/media_library.h"
#include "media/src/manager/directory_watcher.h"
#include "media/src/manager/media_file_synchroniser.h"
#include "media/src/base/thread_status_sender.h"
#include "media/src/base/worker_object.h"

#include <QElapsedTimer>
#include <QFileSystemWatcher>
#include <QMutex>
#include <QPointer>
#include <QTimer>
#include <QWindow>
#include <deque>
#include <functional>
#include <memory>

class ConversionWorkerThread;
class UserMediaDeleter;

class MediaManager : public QObject
{
    Q_OBJECT

public:
    // Saves the next output picture and its thumbnail under these names in the data directory.
    using SaveOutputImage = std::function<void(const QString &image, const QString &thumbnail)>;

    explicit MediaManager(int lookIntervalMs = 10000); // reads the index
    ~MediaManager() override;

    // Snapshots are taken of this window. Call it before start.
    void setVideoWindow(QWindow *window, SaveOutputImage saveOutputImage);
    void start();
    void stop();

    bool writeMediaLibrary();

    void convertFile(); // asks which, and emits filesChosen
    void convertChosen(const QList<ConversionInfo> &requests);
    void convertFiles(const QList<ConversionInfo> &list);
    // Requests for the files that may be converted, each into the folder that its library has. The others are
    // reported.
    QList<ConversionInfo> conversionList(const QList<QFileInfo> &files);
    void restartConversion(); // of all that lies in "convert"
    void stopConversion();
    void rebuildIndex();
    void rebuildThumbnails();
    void deleteUserMedia();
    bool needsBasicMedia() const;

    // From any thread. A recording waits until a console says where it belongs.
    void snapshotOutput();
    void recordText(const QByteArray &text);
    void assignRecording(uint32_t library, uint32_t element);

    ThreadStatusSender statusSender; // what conversions report
    MediaLibrary library;

public slots:
    void updateThumbnailSerial(uint library, uint element);

signals:
    void filesChosen(const QStringList &files); // ask where they go, then call convertChosen
    void startWatchingThumbs();
    void stopWatchingThumbs();
    void thumbsIndexChanged();
    void conversionProgress(int library, int element, double progress); // 0 to 1, or -1 when it has failed

private:
    enum class Recording { SNAPSHOT, TEXT, NONE };

    ConversionWorkerThread *conversionWorker(); // made when it is first needed

    // The index and its copy.
    void watchIndex();
    void watchedFileChange(const QString &path);
    void mediaFolderChanged();
    void refreshThumbnailIndex();
    void followRenamedFiles();
    void repairIndex();
    void onEndOfUpdates();
    void updateThumbnails();
    void onConversionProgress(size_t done, size_t total);
    void takeConversions();
    bool takeRebuiltIndex();
    bool takeNewMedia();

    // Media to convert.
    void addFileToConvert(const QFileInfo &file);
    void convertWatchedFiles();
    bool accept(const ConversionInfo &request);
    void startConversion(const QList<ConversionInfo> &list);

    // Recordings.
    void askToRecord(std::function<void()> command);
    void nextRecordCommand();
    void takeSnapshot();
    void keepText(const QByteArray &text);
    void fileRecording(uint32_t library, uint32_t element);
    bool fileSnapshot(uint32_t library, uint32_t element);
    bool fileText(uint32_t library, uint32_t element);
    QString folderForRecording(uint32_t library) const;
    bool snapshotIsComing() const;

    const QString indexPath;
    const QString thumbnailIndexPath;
    QFileSystemWatcher indexWatcher;
    QTimer writeTimer; // many thumbnails make one new index
    Recording recording = Recording::NONE;
    QElapsedTimer snapshotAge;
    QMutex recordMutex;
    std::deque<std::function<void()>> recordCommands; // the first is being worked on
    std::unique_ptr<ConversionWorkerThread> worker;
    DirectoryWatcher convertWatcher;
    QList<QFileInfo> filesToConvert; // found, and perhaps still being copied
    WorkerObject convertWatcherThread;
    QPointer<QWindow> videoWindow;
    SaveOutputImage saveOutputImage;
    MediaFileSynchroniser synchroniser;
    WorkerObject synchroniserThread;
    QList<MediaLibrary::Entry> outOfDate;
    QStringList missingFiles;
    bool indexIsOld = false; // the rebuild that mends it hasn't come yet
    QString lastConversionFolder;
    QPointer<UserMediaDeleter> deleter;
};
