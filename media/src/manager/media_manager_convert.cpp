// The media manager's ways from a file to a conversion.
#include "media/src/manager/media_manager.h"

#include "engine/foundation/host/logger.h"
#include "media/src/base/engine_setup.h"
#include "media/src/convert/conversion_worker_thread.h"
#include "media/src/library/media_names.h"

#include <QFileDialog>
#include <QGuiApplication>
#include <QScreen>
#include <utility>

namespace
{

// Why a file can't be converted; empty when it can.
QString refusal(const ConversionInfo &request)
{
    const QString number = QString::number(request.library);
    if (!MediaLibrary::isValidIndex(uint32_t(request.library), uint32_t(request.element)))
        return QStringLiteral("Library/element (%1/%2) invalid for %3")
            .arg(number, QString::number(request.element), request.file.absoluteFilePath());
    if (uint32_t(request.library) < FIRST_USER_LIBRARY)
        return QStringLiteral("Ignoring '%1' in library %2: user libraries start at %3")
            .arg(request.file.fileName(), number, QString::number(FIRST_USER_LIBRARY));
    return {};
}

} // namespace

void MediaManager::addFileToConvert(const QFileInfo &file)
{
    if (!arrivalsAreKnown) // the folder's disk has just come back
        return;
    const auto isSame = [&file](const QFileInfo &other) { return other.filePath() == file.filePath(); };
    if (std::none_of(filesToConvert.cbegin(), filesToConvert.cend(), isSame))
        filesToConvert += QFileInfo(file.filePath()); // a copy would share what the watcher knew of it
    convertedFiles.await(file.filePath());
}

void MediaManager::addArrivals()
{
    const bool wereKnown = std::exchange(arrivalsAreKnown, convertedFiles.isThere());
    if (wereKnown || !arrivalsAreKnown)
        return;
    for (const QFileInfo &file : convertedFiles.arrivedSinceLastRun(statusFileWasRead))
        addFileToConvert(file);
}

void MediaManager::convertWatchedFiles()
{
    addArrivals();
    convertedFiles.write();
    const auto isSettled = [](const QFileInfo &file) { return FileStamp::of(file.filePath()).isSettled(); };
    const auto unsettled = std::stable_partition(filesToConvert.begin(), filesToConvert.end(), isSettled);
    QList<QFileInfo> ready(filesToConvert.begin(), unsettled);
    filesToConvert.erase(filesToConvert.begin(), unsettled);
    ready.erase(std::remove_if(ready.begin(), ready.end(),
                               [this](const QFileInfo &file) {
                                   return !QFileInfo::exists(file.filePath()) ||
                                          convertedFiles.needsNothing(file.filePath());
                               }),
                ready.end());
    // Two shows' films may have one name. The library has that of the last one that came.
    std::stable_sort(ready.begin(), ready.end(), [](const QFileInfo &a, const QFileInfo &b) {
        return fs_file_time(a) < fs_file_time(b);
    });
    const QStringList uncalled = putInTurn(ready);
    if (!ready.isEmpty())
        QMetaObject::invokeMethod(this, [this, ready, uncalled] {
            QList<ConversionInfo> accepted = conversionList(ready);
            for (ConversionInfo &request : accepted)
                request.takesNumber = !uncalled.contains(request.file.filePath());
            QStringList refused;
            for (const QFileInfo &file : ready)
                refused += file.filePath();
            for (const ConversionInfo &request : accepted)
                refused.removeOne(request.file.filePath());
            noteConverted(refused); // nobody is told of them at each start
            startConversion(accepted);
        });
}

// Of several films with one number the last one gets it. So the one that it calls now goes last, and only new
// ones after it. Returns those that are made anew though their number calls another one: it stays with that.
QStringList MediaManager::putInTurn(QList<QFileInfo> &files) const
{
    QList<QFileInfo> others, called, arrived;
    QStringList uncalled;
    for (const QFileInfo &file : files) {
        const ConversionInfo request(file);
        const QList<QFileInfo> results = request.earlierResults();
        const bool isKnown = convertedFiles.knows(file.filePath());
        if (results.contains(library.filePath(uint32_t(request.library), uint32_t(request.element))))
            called += file;
        else if (results.isEmpty() && !isKnown)
            arrived += file;
        else
            others += file;
        if (isKnown && !called.endsWith(file))
            uncalled += file.filePath();
    }
    files = others + called + arrived;
    return uncalled;
}

void MediaManager::noteConverted(const QStringList &files, bool haveFailed)
{
    QMetaObject::invokeMethod(&convertWatcher, [=, this] { convertedFiles.add(files, haveFailed); });
}

void MediaManager::onFileConverted(int libraryNumber, int element, double progress)
{
    const auto isThis = [=](const ConversionInfo &request) {
        return request.library == libraryNumber && request.element == element;
    };
    const auto request = std::find_if(converting.begin(), converting.end(), isThis);
    const bool hasFailed = std::exchange(lastProgress, progress) < 0; // that is told right before the end
    if (progress < 1 || request == converting.end())
        return;
    noteConverted({request->file.filePath()}, hasFailed);
    // An index that is made of the files would call the youngest.
    if (!request->takesNumber)
        QMetaObject::invokeMethod(&convertWatcher,
                                  [called = library.filePath(uint32_t(libraryNumber), uint32_t(element))] {
                                      QFile::setPermissions(called, QFile::permissions(called));
                                  });
    converting.erase(request);
}

void MediaManager::startConversion(const QList<ConversionInfo> &list)
{
    if (list.isEmpty())
        return;
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Converting media: %d file(s) (see log file in %s for details).", list.size(),
                   CONVERSION_LOG_FOLDER);
    convertFiles(list);
}

void MediaManager::convertFiles(const QList<ConversionInfo> &list)
{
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
    statusSender.error(problem);
    return false;
}

QList<ConversionInfo> MediaManager::conversionList(const QList<QFileInfo> &files)
{
    QList<ConversionInfo> list;
    for (const QFileInfo &file : files) {
        ConversionInfo request(file);
        if (!accept(request))
            continue;
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Convert %s, %s, %ux%u, %u/%u", file.filePath().toUtf8().constData(),
                       request.dataDir.toUtf8().constData(), unsigned(request.thumbnailWidth),
                       unsigned(request.thumbnailHeight), unsigned(request.library),
                       unsigned(request.element));
        const QString known = library.libraryName(uint32_t(request.library));
        if (!known.isEmpty() && known != request.libraryFolder) {
            if (Logger::isEnabled(LEVEL_DEBUG))
                log_printf(LEVEL_DEBUG, "Changing target folder from %s to %s",
                           request.libraryFolder.toUtf8().constData(), known.toUtf8().constData());
            request.libraryFolder = known;
        }
        list += request;
    }
    return list;
}

void MediaManager::convertFile(QWidget *parent)
{
    // The output may stay on top. A desktop's own dialog takes no flag, but stays before its parent.
    QFileDialog dialog(parent, tr("Choose media to convert"), lastConversionFolder);
    dialog.setFileMode(QFileDialog::ExistingFiles);
    dialog.setWindowFlag(Qt::WindowStaysOnTopHint);
    if (const QScreen *screen = QGuiApplication::primaryScreen();
        screen && !parent) // else where the pointer is
        dialog.move(screen->availableGeometry().center() - dialog.rect().center());
    if (dialog.exec() == QDialog::Accepted)
        emit filesChosen(dialog.selectedFiles());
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
