// The thumbnails of the library.
#include "media/src/convert/format_conversion.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "media/src/convert/conversion_error.h"
#include "media/src/convert/ffmpeg_commands.h"
#include "media/src/convert/media_analysis.h"
#include "media/src/library/media_names.h"
#include "media/src/library/thumbnail_room.h"

#include <QImage>

// Makes the JPEG thumbnails of files in the library, and deletes their folder on request.
// updateThumbnails runs updateThumbnail for the entries through doAll; that checks the file and
// the room for thumbnails, then lets createThumbnail analyse the file and store a picture at
// thumbnailPath. takePicture has FFmpeg write a temporary picture when there is something to show,
// while text and sound without a cover get a built-in one. Errors travel as exceptions up to
// attempt, and thumbnailChanged goes out only once the new file is in place.
void FormatConversion::createThumbnail(MediaAnalysis &media, const QString &workFolder)
{
    media.analyseDestination();
    const QString path = media.thumbnailPath();
    const QSize size(media.request.thumbnailWidth, media.request.thumbnailHeight);
    log.printf(LEVEL_INFO, "Creating thumbnail %s, %dx%d", path.toUtf8().constData(), size.width(),
               size.height());
    // Scaling by expanding fills the wanted size and may exceed it in one direction: a picture of
    // 400x200 for a size of 100x100 becomes 200x100.
    const QImage picture = media.hasPictureThumbnail()
                               ? takePicture(media, workFolder)
                                     .scaled(size, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation)
                               : QImage(media.isTextFile() ? ":/img/thumb_txt.jpg" : ":/img/thumb_audio.jpg");
    if (!replace_file_with_image(path, picture, "JPEG"))
        throw ConversionError{"Thumbnail creation failed"};
    emit thumbnailChanged(uint(media.request.library), uint(media.request.element));
}

QImage FormatConversion::takePicture(const MediaAnalysis &media, const QString &workFolder)
{
    const QString picture = fs_temp_file_path(workFolder, "jpg");
    label = progressLabel(media.request.file.absoluteFilePath());
    status.partProgress(0, 2, label);
    QImage image;
    try {
        run("Create thumbnail step 1", thumbnailCommand(media, picture));
        // The image stays null when FFmpeg wrote no file, and that starts the second try below.
        image.load(picture);
    } catch (const ConversionError &) { // FFmpeg 7 fails when no picture follows; older ones only write none
        // Throwing on keeps a stopped job from starting the second try.
        if (isStopped())
            throw;
    }
    status.partProgress(1, 2, label);
    if (image.isNull()) { // try again from the start, as some films can't be read from elsewhere
        run("Create thumbnail step 1", thumbnailCommand(media, picture, true));
        image.load(picture);
    }
    QFile::remove(picture);
    status.partProgress(2, 2, label);
    return image;
}

bool FormatConversion::updateThumbnail(const ConversionInfo &request, const QString &workFolder)
{
    const QString path = request.file.absoluteFilePath();
    // The stamp is taken before the work, so a file that changes meanwhile isn't reported as
    // treated in its new version.
    const FileStamp version = FileStamp::of(path);
    if (!version.exists()) // the film's disk may have been unplugged meanwhile
        return true;
    // Neither early return sends mediaTreated, so a missing file or a lack of room doesn't mark
    // the file as treated.
    if (!thumbnailsHaveRoom())
        return false;
    MediaAnalysis media(request);
    media.destination = path; // the film is in the library already
    logHeader("Updating thumbnail", path);
    linkIfSeries(media, workFolder);
    const bool succeeded = attempt(path, [&] { createThumbnail(media, workFolder); });
    // A stopped job or a full disk isn't the file's fault: its thumbnail is tried again later.
    if (succeeded || (!isStopped() && thumbnailsHaveRoom()))
        emit mediaTreated(path, version, succeeded);
    return succeeded;
}

void FormatConversion::updateThumbnails(const QList<ConversionInfo> &list)
{
    doAll(list, {"Updating thumbnails", "Thumbnail update interrupted", "Thumbnails updated"},
          [this](const ConversionInfo &request, const QString &work) {
              return updateThumbnail(request, work);
          });
}

void FormatConversion::clearThumbnails()
{
    if (isStopped())
        return;
    const QString folder = dataFilePath(THUMBNAIL_FOLDER, {});
    if (fs_remove_dir_recursive(folder))
        log.printf(LEVEL_INFO, "Removed thumbnail directory");
    else
        log.printf(LEVEL_ERROR, "Couldn't delete %s", folder.toUtf8().constData());
}
