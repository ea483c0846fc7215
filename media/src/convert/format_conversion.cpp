// Converts or copies media into the library.
#include "media/src/convert/format_conversion.h"

#include "engine/foundation/files/files.h"
#include "media/src/convert/conversion_error.h"
#include "media/src/convert/ffmpeg_commands.h"
#include "media/src/convert/media_analysis.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/media_index.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"
#include "media/src/base/configuration.h"

#include <QRegularExpression>
#include <QStorageInfo>
#include <fcntl.h>
#include <set>
#include <unistd.h>
#include <utility>

// A converted film may be a little shorter, as files count their pictures in different ways.
static constexpr double LEAST_MISSING_SECONDS = 1, LEAST_MISSING_PART = 0.05;

void FormatConversion::started()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "FormatConversion::started()");
    openLog();
}

bool FormatConversion::attempt(const QString &file, const std::function<void()> &work)
{
    try {
        work();
        return true;
    } catch (const ConversionError &error) {
        reportError(error.text.contains(file) ? error.text : error.text + ": " + file);
    } catch (const NotMediaFileFormat &error) {
        reportError("Couldn't open '" + error.path + "'");
    } catch (...) {
        log.printf(LEVEL_FATAL, "Unknown exception caught.");
    }
    return false;
}

void FormatConversion::doAll(const QList<ConversionInfo> &list, const JobTexts &texts, const Step &step)
{
    const QTemporaryDir work;
    const size_t count = size_t(list.size());
    size_t failures = 0;
    if (!work.isValid()) {
        reportError("Could not create temporary directory");
        failures = count;
    }
    for (size_t i = 0; i < count && work.isValid() && !isStopped(); ++i) {
        status.progress(i, count, QStringLiteral("%1 %2/%3").arg(texts.progress).arg(i).arg(count));
        failures += !step(list[int(i)], work.path());
    }
    if (isStopped())
        finish(texts.interrupted, count, 0);
    else
        finish(texts.complete, count, failures);
}

void FormatConversion::convertMedia(const QList<ConversionInfo> &list)
{
    doAll(list, {"Converting", "Media conversion interrupted", "Media conversion complete"},
          [this](const ConversionInfo &request, const QString &work) { return convertEntry(request, work); });
    std::set<uint32_t> numbers;
    for (const ConversionInfo &request : list)
        if (request.takesNumber &&
            numbers.insert(mediaKey(uint32_t(request.library), uint32_t(request.element))).second)
            reportHidden(request);
}

// Reports files that the new one hides: a library plays one file for each number, the youngest.
void FormatConversion::reportHidden(const ConversionInfo &request)
{
    bool isCalled = true;
    const QDir folder = QFileInfo(request.destinationPath()).dir();
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files, QDir::Time))
        if (numberOfName(file.fileName()) == uint32_t(request.element) && !std::exchange(isCalled, false))
            reportError(QStringLiteral("%1/%2 no longer calls %3")
                            .arg(QString::number(request.library), QString::number(request.element),
                                 file.filePath()));
}

bool FormatConversion::convertEntry(ConversionInfo request, const QString &workFolder)
{
    emit txProgress(request.library, request.element, 0);
    if (!newMediaCanBeListed()) {
        reportError("Can't open index file " + newMediaListPath());
        status.progress(0, 0, "conversion failed");
        emit txProgress(request.library, request.element, -1);
        request.waitsForDisk = true;
        emit converted(request, false);
        return false;
    }
    MediaAnalysis media(request);
    const QString input = request.file.absoluteFilePath();
    // The disks can also come back, or be mounted, before the conversion fails.
    const auto disks = [&input] { return QVector{QStorageInfo(input), QStorageInfo(mediaFilePath({}))}; };
    const auto isDiskOut = [&, before = disks()] {
        return disks() != before || !QFileInfo::exists(input) || !newMediaCanBeListed();
    };
    bool succeeded = false;
    if (!QFileInfo::exists(input)) {
        reportError(QStringLiteral("Input file \"%1\" doesn't exist.").arg(input));
    } else if (request.file == QFileInfo(media.destination)) { // the path may lead there over a link
        reportError("Output file would overwrite input file: " + input);
    } else {
        succeeded = attempt(input, [&] { convertEntryFiles(media, workFolder); });
        if (succeeded)
            emit mediaTreated(media.destination, FileStamp::of(media.destination), true);
    }
    if (!succeeded)
        emit txProgress(request.library, request.element, -1);
    log.printf(LEVEL_INFO, "File%s converted.\n", succeeded ? "" : " not");
    emit txProgress(request.library, request.element, 1);
    request.waitsForDisk = !succeeded && !isStopped() && isDiskOut();
    emit converted(request, succeeded);
    return succeeded;
}

// Reads a file with "%" in its name over a link: FFmpeg could take the name for a series of pictures.
void FormatConversion::linkIfSeries(MediaAnalysis &media, const QString &workFolder)
{
    const QString input = media.request.file.absoluteFilePath();
    if (input.contains('%')) {
        media.source = fs_temp_file_path(workFolder, media.request.file.suffix());
        QFile::link(input, media.source);
    }
}

void FormatConversion::convertEntryFiles(MediaAnalysis &media, const QString &workFolder)
{
    const QString input = media.request.file.absoluteFilePath();
    logHeader("Converting media", input);
    linkIfSeries(media, workFolder);
    media.analyse();
    if (!fs_make_parent_dirs({media.destination, media.thumbnailPath()}))
        throw ConversionError{"Couldn't create output directories"};
    label = progressLabel(input);
    status.partProgress(0, 1, label);
    // The expected length is unknown for a GIF: its last picture often stays for a while, and that pause is
    // lost.
    const bool unknown = media.info.videoCodec == AV_CODEC_ID_GIF || media.info.timesMayJump;
    const double expected = unknown ? 0 : media.pictureSeconds();
    convertOrCopy(media);
    status.partProgress(1, 1, label);
    if (media.request.takesNumber) // the thumbnail belongs to the film that has the number
        createThumbnail(media, workFolder);
    else
        media.analyseDestination();
    const QString line = media.indexLine();
    if (!MediaLibrary::isReadableLine(line, media.request.targetFolder()) ||
        (media.request.takesNumber && !listNewMedia(line)))
        throw ConversionError{"Couldn't add to the media index: " + media.destination};

    // FFmpeg reports no error when it can read only a part of a damaged film. That part can be played, but
    // the user has to know.
    const double missing = expected - media.pictureSeconds();
    if (missing > qMax(LEAST_MISSING_SECONDS, expected * LEAST_MISSING_PART))
        throw ConversionError{QStringLiteral("The last %1 of %2 seconds of '%3' are missing")
                                  .arg(missing, 0, 'f', 0)
                                  .arg(expected, 0, 'f', 0)
                                  .arg(input)};
}

void FormatConversion::convertOrCopy(MediaAnalysis &media)
{
    // The temporary folder is on the library's own disk, so that the file arrives in one step: half a file
    // would count as a film.
    const QTemporaryDir folder(QFileInfo(media.destination).dir().filePath(unfinishedFolderName()));
    if (!folder.isValid())
        throw ConversionError{"Could not create temporary directory"};
    const QString input = media.request.file.absoluteFilePath();
    const bool isSound = media.hasAudio() && !media.hasVideo();
    const QString extension = isSound ? "wav" : media.isStill() ? "png" : "mkv";
    const QString result = fs_temp_file_path(folder.path(), extension);
    bool complete = true;
    if (media.isTextFile()) {
        log.printf(LEVEL_INFO, "Copying text file to %s", media.destination.toUtf8().constData());
        complete = copyUntilStopped(input, result);
    } else {
        media.logSummary(log);
        if (media.request.convert && (media.videoNeedsConversion() || media.audioNeedsConversion())) {
            log.printf(LEVEL_INFO, "%s", media.conversionReasons().toUtf8().constData());
            fs_replace_extension(media.destination, extension);
            // A still stays a picture file: masks are read from these, and a film has no alpha.
            if (media.isStill())
                run("Converting media format", stillCommand(media, result));
            else {
                chooseSides(media);
                convertThreePass(folder.path(), result, media);
            }
        } else {
            log.printf(LEVEL_INFO, "Copying input file");
            complete = copyUntilStopped(input, result);
        }
    }
    complete = complete && syncUntilStopped(result);
    if (isStopped())
        throw ConversionError{"Conversion stopped: " + input};
    if (!complete || !fs_move_file_overwrite(result, media.destination))
        throw ConversionError{QStringLiteral("Couldn't copy '%1' to '%2'").arg(input, media.destination)};
    fs_touch(media.destination);
    if (media.hasHighRange()) // the thumbnail needs the converted colours
        media.source = media.destination;
}

// Copies in blocks, so that stopping is quick: the thread that draws waits for the end of a stopped
// conversion.
bool FormatConversion::copyUntilStopped(const QString &from, const QString &to) const
{
    constexpr qint64 blockSize = 1024 * 1024;
    QFile input(from), output(to);
    bool good = input.open(QIODevice::ReadOnly) && output.open(QIODevice::WriteOnly);
    while (good && !input.atEnd()) {
        const QByteArray block = input.read(blockSize);
        good = !isStopped() && !block.isEmpty() && output.write(block) == block.size();
    }
    return good && output.flush();
}

// A power cut leaves an empty film where it took its place before it was on the disk. Waits in blocks, too.
bool FormatConversion::syncUntilStopped(const QString &path) const
{
    constexpr qint64 blockSize = 8 * 1024 * 1024; // a second on a slow stick
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    for (qint64 done = 0; done < file.size() && !isStopped(); done += blockSize)
        sync_file_range(file.handle(), done, blockSize, SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER);
    return !isStopped() && fsync(file.handle()) == 0;
}

// Drops one of two tracks when it is silent, as many cameras record a second track without a microphone for
// it. The other track then plays on both sides.
void FormatConversion::chooseSides(MediaAnalysis &media)
{
    int &one = media.info.audioStream, &other = media.info.otherSideStream;
    if (other < 0)
        return;
    if (isSilent(media, other))
        other = one;
    else if (isSilent(media, one))
        one = other;
}

bool FormatConversion::isSilent(const MediaAnalysis &media, int stream)
{
    constexpr double loudestNoise = -50; // the noise of an open input, in dB
    static const QRegularExpression peak("max_volume: (\\S+) dB");
    run("Measuring a track", loudnessCommand(media, stream));
    return peak.match(QString::fromUtf8(errorOutput)).captured(1).toDouble() < loudestNoise;
}

void FormatConversion::convertThreePass(const QDir &folder, const QString &result, const MediaAnalysis &media)
{
    const QString details = folder.filePath("ConversionDetails.txt"), passLog = folder.filePath("pass"),
                  converted = folder.filePath("converted.mkv");
    if (!openDetails(details))
        throw ConversionError{"Could not create temporary directory"};
    writeDetails("VERSION USED: " + Configuration::versionText().toUtf8() + "\nBUILD VERSION: " __DATE__);
    if (media.videoNeedsConversion())
        runPass(1, firstPassCommand(media, passLog), media.info.frameCount);
    runPass(2, secondPassCommand(media, passLog, converted), media.convertedFrames());
    runPass(3, attachCommand(media, converted, details, result), media.convertedFrames());
}

void FormatConversion::runPass(int number, const QStringList &command, uint32_t frames)
{
    static constexpr const char *ORDINALS[] = {"1st", "2nd", "3rd"};
    writeDetails(QStringLiteral("PASS%1: \n%2").arg(number).arg(commandText(command)).toUtf8());
    if (number == 3)
        closeDetails(); // the third pass attaches the file of details, so it must be complete
    label = QStringLiteral("Encoding %1 pass").arg(ORDINALS[number - 1]);
    run(number == 1 ? "Pre-processing" : "Converting media format", command, frames);
}
