// Keeps the media library in step with the disk: it watches the index, the media and the folder "convert",
// has media converted, and files what consoles record.
//
// The manager lives on the GUI thread, which draws: work that needs the disk is done by the synchroniser, on
// its own thread. Functions for the MSEX server are marked; any thread may call them.
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/convert/media_lister.h"
#include "media/src/library/media_library.h"
#include "media/src/manager/convert_folder.h"
#include "media/src/manager/media_file_synchroniser.h"
#include "media/src/manager/recorder.h"
#include "media/src/base/thread_status_sender.h"
#include "media/src/base/worker_object.h"

#include <QPointer>
#include <QWindow>
#include <functional>
#include <memory>

class ConversionWorkerThread;
class UserMediaDeleter;

class MediaManager : public QObject
{
    Q_OBJECT

public:
    // A SaveOutputImage function saves the next output picture and its thumbnail under these names in the
    // data directory.
    using SaveOutputImage = std::function<void(const QString &image, const QString &thumbnail)>;

    explicit MediaManager(int lookIntervalMs = 10000); // reads the index of the library
    ~MediaManager() override;

    // Sets the window that snapshots show. Call this before start.
    void setVideoWindow(QWindow *window, SaveOutputImage saveOutputImage);
    void start();
    void stop();

    void writeMediaLibrary();

    void convertFile(QWidget *parent); // lets the user choose files, and emits filesChosen
    void convertChosen(const QList<ConversionInfo> &requests);
    void convertFiles(const QList<ConversionInfo> &list);
    // Makes requests for the files that can be converted, each into its library's folder, and reports the
    // others.
    QList<ConversionInfo> conversionList(const QList<QFileInfo> &files);
    void restartConversion(); // converts all files in "convert" anew
    void stopConversion();
    void rebuildIndex(); // makes a new index. Of two files with the same number it takes the younger
    void rebuildThumbnails();
    void findNewMedia(); // checks for new media now, not only at the next turn
    void deleteUserMedia();
    bool needsBasicMedia() const;

    // The next three functions are for the MSEX server; any thread may call them.
    void snapshotOutput() { recorder.snapshotOutput(); }
    void recordText(const QByteArray &text) { recorder.recordText(text); }
    void assignRecording(uint32_t library, uint32_t element) { recorder.assignRecording(library, element); }

    ThreadStatusSender statusSender; // passes on the reports of conversions
    MediaLibrary library;

public slots:
    void updateThumbnailSerial(uint library, uint element);

signals:
    // Receivers ask the user where the files go, and call convertChosen.
    void filesChosen(const QStringList &files);
    void startWatchingThumbs(); // no conversion runs: thumbnails can be made
    void stopWatchingThumbs();
    void libraryChanged(); // a film may have come, or have another name now
    void conversionProgress(int library, int element, double progress); // 0 to 1, or -1 when it has failed

private:
    ConversionWorkerThread *conversionWorker(); // starts the thread when it is first needed

    void onThreadOfLibrary(std::function<void()> work);
    void savePicture(const QString &image, const QString &thumbnail);
    void updateThumbnails();
    void onConversionProgress(size_t done, size_t total);

    // The steps from a file to its conversion.
    void convertWatchedFiles(const QList<ConversionInfo> &requests);
    void noteConverted(const ConversionInfo &request, bool succeeded);
    void onFileConverted(const ConversionInfo &request, bool succeeded);
    bool accept(const ConversionInfo &request);
    bool prepare(ConversionInfo &request);
    void startConversion(const QList<ConversionInfo> &list);

    std::unique_ptr<ConversionWorkerThread> worker;
    ConvertFolder convertFolder;
    WorkerObject convertWatcherThread;
    QPointer<QWindow> videoWindow;
    SaveOutputImage saveOutputImage;
    MediaFileSynchroniser synchroniser;
    Recorder recorder;
    WorkerObject synchroniserThread;
    MediaLister lister;
    QList<MediaLibrary::Entry> outOfDate;
    QList<ConversionInfo> converting; // requests in the order of their turns
    QString lastConversionFolder;
    QPointer<UserMediaDeleter> deleter;
};
