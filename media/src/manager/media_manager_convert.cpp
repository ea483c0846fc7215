// The media manager's ways from a file to a conversion.
#include "media/src/manager/media_manager.h"

#include "engine/foundation/host/file_dialog.h"
#include "engine/foundation/host/logger.h"
#include "media/src/convert/conversion_worker_thread.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/media_names.h"

#include <QFileDialog>
#include <QGuiApplication>
#include <QScreen>
#include <QTimer>

namespace
{

// Why a file can't be converted; empty when it can.
QString refusal(const ConversionInfo &request)
{
    const QString number = QString::number(request.library);
    // Validity is tested first because of the casts: a library of -1 becomes 4294967295, which the
    // comparison with FIRST_USER_LIBRARY below would let pass.
    if (!MediaLibrary::isValidIndex(uint32_t(request.library), uint32_t(request.element)))
        return QStringLiteral("Library/element (%1/%2) invalid for %3")
            .arg(number, QString::number(request.element), request.file.absoluteFilePath());
    if (uint32_t(request.library) < FIRST_USER_LIBRARY)
        return QStringLiteral("Ignoring '%1' in library %2: user libraries start at %3")
            .arg(request.file.fileName(), number, QString::number(FIRST_USER_LIBRARY));
    return {};
}

} // namespace

void MediaManager::convertWatchedFiles(const QList<ConversionInfo> &requests)
{
    QList<ConversionInfo> accepted;
    // Each request is a copy, as prepare may change its folder.
    for (ConversionInfo request : requests) {
        if (prepare(request))
            accepted += request;
        else
            noteConverted(request, false); // counts as failed, so the user isn't told again at each start
    }
    startConversion(accepted);
}

void MediaManager::noteConverted(const ConversionInfo &request, bool succeeded)
{
    // convertFolder works on its own thread, so the request travels there as a copy.
    QMetaObject::invokeMethod(&convertFolder, [=, this] { convertFolder.noteConverted(request, succeeded); });
}

void MediaManager::onFileConverted(const ConversionInfo &request, bool succeeded)
{
    const auto isThis = [&request](const ConversionInfo &other) {
        // The path alone isn't enough: a file that was replaced during its conversion can be
        // listed twice, and a report on the old version must not remove the request for the new
        // one.
        return other.file.filePath() == request.file.filePath() && other.version == request.version;
    };
    const auto known = std::find_if(converting.begin(), converting.end(), isThis);
    const bool wasStopped = known == converting.end();
    if (!wasStopped)
        converting.erase(known);
    // Success, a known wait for a disk and a stopped request need no further look and are noted at
    // once. Other failures are judged a second later, on convertFolder's thread because it is the
    // timer's context, so the GUI thread doesn't touch the disk.
    if (succeeded || request.waitsForDisk || wasStopped)
        noteConverted(request, succeeded);
    else // a disk that was pulled seems to be there for a moment
        QTimer::singleShot(1000, &convertFolder, [this, failed = request]() mutable {
            // If the source is gone or the list of new media can't be written, the disk is to
            // blame and the request waits for it. If both are in order, it counts as a plain
            // failure of the file.
            failed.waitsForDisk = !QFileInfo::exists(failed.file.filePath()) || !newMediaCanBeListed();
            convertFolder.noteConverted(failed, false);
        });
    // Done after success and failure alike, and on the library's thread, as it changes the library
    // and its index.
    if (!request.takesNumber)
        onThreadOfLibrary([=, this] {
            library.keepNumber(uint32_t(request.library), uint32_t(request.element));
            synchroniser.index.writeSoon();
        });
}

void MediaManager::startConversion(const QList<ConversionInfo> &list)
{
    // Returns before conversionWorker is called, so an empty list doesn't start a thread.
    if (list.isEmpty())
        return;
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Converting media: %d file(s) (see log file in %s for details).", list.size(),
                   CONVERSION_LOG_FOLDER);
    convertFiles(list);
}

void MediaManager::convertFiles(const QList<ConversionInfo> &list)
{
    // Listed before the worker gets them, since onFileConverted takes a request that it can't find
    // here as stopped. Nothing is checked at this point: callers pass requests that went through
    // accept or prepare.
    converting += list;
    conversionWorker()->convert(list);
}

bool MediaManager::accept(const ConversionInfo &request)
{
    const QString problem = refusal(request);
    if (problem.isEmpty())
        return true;
    if (Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "%s", problem.toUtf8().constData());
    // The user is told whatever the log level is.
    statusSender.error(problem);
    return false;
}

// Sets the request's folder to the one that its library has. False when the file can't be converted.
bool MediaManager::prepare(ConversionInfo &request)
{
    if (!accept(request))
        return false;
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Convert %s, %s, %ux%u, %u/%u", request.file.filePath().toUtf8().constData(),
                   request.dataDir.toUtf8().constData(), unsigned(request.thumbnailWidth),
                   unsigned(request.thumbnailHeight), unsigned(request.library), unsigned(request.element));
    // A library keeps one folder: if it is known as "A" and the request says "B", the film goes to
    // "A". A library without a name yet keeps the request's "B".
    const QString known = library.libraryName(uint32_t(request.library));
    if (!known.isEmpty() && known != request.libraryFolder) {
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Changing target folder from %s to %s",
                       request.libraryFolder.toUtf8().constData(), known.toUtf8().constData());
        request.libraryFolder = known;
    }
    return true;
}

QList<ConversionInfo> MediaManager::conversionList(const QList<QFileInfo> &files)
{
    QList<ConversionInfo> list;
    // Refused files are reported by accept and left out. Unlike in convertWatchedFiles, they
    // aren't noted as failed.
    for (const QFileInfo &file : files)
        if (ConversionInfo request(file); prepare(request))
            list += request;
    return list;
}

void MediaManager::convertFile(QWidget *parent)
{
    // The dialog has to stay on top, as the output may do so. A desktop's own dialog takes no flag, but stays
    // before its parent.
    QFileDialog dialog(parent, tr("Choose media to convert"), lastConversionFolder);
    dialog.setFileMode(QFileDialog::ExistingFiles);
    dialog.setWindowFlag(Qt::WindowStaysOnTopHint);
    // Subtracting the dialog's own centre gives its top left corner: on a free area of 1920 by
    // 1040 at the origin, a dialog of 600 by 400 goes to 959 - 299 = 660 and 519 - 199 = 320.
    if (const QScreen *screen = QGuiApplication::primaryScreen();
        screen && !parent) // without a parent the dialog would open at the pointer
        dialog.move(screen->availableGeometry().center() - dialog.rect().center());
    if (exec_with_disks(dialog) == QDialog::Accepted)
        emit filesChosen(dialog.selectedFiles());
    // Remembered after a cancel, too, so the next dialog opens where the user last looked.
    lastConversionFolder = dialog.directory().path();
}

void MediaManager::convertChosen(const QList<ConversionInfo> &requests)
{
    QList<ConversionInfo> accepted;
    for (const ConversionInfo &request : requests)
        if (accept(request))
            accepted += request;
    startConversion(accepted);
}
