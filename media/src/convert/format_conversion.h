// The jobs of the thread "convert". Each takes its whole list, reports what happens on the way, and leaves
// what it made where the media manager finds it (library/index_exchange.h).
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/convert/conversion_runner.h"
#include "media/src/convert/zmv_writer.h"
#include "media/src/library/file_stamp.h"

#include <QDir>
#include <QImage>
#include <QObject>
#include <functional>
#include <map>

class MediaAnalysis;

class FormatConversion : public QObject, public ConversionRunner
{
    Q_OBJECT

public:
    explicit FormatConversion(IStatusReceiver &status) : ConversionRunner(status) {}

    void started(); // call this when the thread has started
    void convertMedia(const QList<ConversionInfo> &list);
    void updateThumbnails(const QList<ConversionInfo> &list);
    void clearThumbnails();
    void rebuildIndex();
    void convertToZmv(const ZMVConvertInfo &info);

signals:
    void thumbnailChanged(uint library, uint element);
    // mediaTreated tells that the thumbnail of this version of a file was made, or can't be.
    void mediaTreated(const QString &path, const FileStamp &version, bool succeeded);
    void txProgress(int library, int element, double progress); // 0 at the start, 1 at the end, -1 on failure
    void converted(const ConversionInfo &request, bool succeeded);

private:
    struct JobTexts {
        const char *progress, *interrupted, *complete;
    };
    using Step = std::function<bool(const ConversionInfo &request, const QString &workFolder)>;
    void doAll(const QList<ConversionInfo> &list, const JobTexts &texts, const Step &step);

    // Converting media into the library.
    bool convertEntry(ConversionInfo request, const QString &workFolder);
    static void linkIfSeries(MediaAnalysis &media, const QString &workFolder);
    void convertEntryFiles(MediaAnalysis &media, const QString &workFolder);
    void reportHidden(const ConversionInfo &request);
    void convertOrCopy(MediaAnalysis &media);
    bool copyUntilStopped(const QString &from, const QString &to) const;
    bool syncUntilStopped(const QString &path) const;
    void chooseSides(MediaAnalysis &media);
    bool isSilent(const MediaAnalysis &media, int stream);
    void convertThreePass(const QDir &folder, const QString &result, const MediaAnalysis &media);
    void runPass(int number, const QStringList &command, uint32_t frames);

    // Making thumbnails.
    void createThumbnail(MediaAnalysis &media, const QString &workFolder);
    QImage takePicture(const MediaAnalysis &media, const QString &workFolder);
    bool updateThumbnail(const ConversionInfo &request, const QString &workFolder);

    // Rebuilding the index.
    std::map<uint32_t, QList<QFileInfo>> findMedia(); // files by mediaKey, the youngest first
    QString indexLineOf(const QFileInfo &file);

    // Runs `work` and reports its errors.
    bool attempt(const QString &file, const std::function<void()> &work);
};
