#include "media/src/manager/convert_folder.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "media/src/base/engine_setup.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"

#include <QDateTime>
#include <algorithm>
#include <tuple>
#include <utility>

ConvertFolder::ConvertFolder(const MediaLibrary &library, int lookIntervalMs)
    : library(library), folder(dataFilePath(CONVERT_FOLDER, {})),
      recordPath(dataFilePath({}, ".converted_media")), watcher(folder, lookIntervalMs)
{
    qRegisterMetaType<QList<ConversionInfo>>("QList<ConversionInfo>"); // for queued signals
    written = files.record(0); // nothing is written before the record has been read
    watcher.setParent(this);   // as a child the watcher moves to this object's thread
    connect(&watcher, &DirectoryWatcher::newFile, this, &ConvertFolder::come);
    connect(&watcher, &DirectoryWatcher::changedFile, this, &ConvertFolder::come);
    connect(&watcher, &DirectoryWatcher::removedFile, this, &ConvertFolder::go);
    connect(&watcher, &DirectoryWatcher::endOfChanges, this, &ConvertFolder::takeChanges);
}

void ConvertFolder::start()
{
    fs_make_dir(folder);
    watcher.start();
    isStillThere();
}

void ConvertFolder::stop()
{
    watcher.stop();
}

void ConvertFolder::convertAll()
{
    allWanted = true;
    watcher.forgetLastLook();
}

// The file's name in the record, where a line break would end it.
QString ConvertFolder::nameOf(const QString &path) const
{
    return QDir(folder).relativeFilePath(path).replace('\n', '_');
}

// ---- What comes and goes ---------------------------------------------------------------------------------

void ConvertFolder::come(const QFileInfo &file)
{
    came += file.filePath();
}

void ConvertFolder::go(const QFileInfo &file)
{
    gone += nameOf(file.filePath());
    found.remove(file.filePath());
    emit fileGone(file.filePath());
}

void ConvertFolder::takeChanges()
{
    const QStringList newPaths = std::exchange(came, {}), goneNames = std::exchange(gone, {});
    const bool areWanted = std::exchange(allWanted, false);
    if (isStillThere()) {
        for (const QString &path : newPaths) {
            const FileStamp version = FileStamp::of(path);
            // A copy gets its original's date at the end. It may have been asked for between that and this
            // look. (A file that moved was asked for in its old place: `come` would hide that.)
            const FilmSource source = files.source(nameOf(path));
            files.come(nameOf(path), version, goneNames);
            if (areWanted || source.state != FilmSource::WAITING || !source.tellsOf(version))
                found[path] |= areWanted;
        }
        for (const QString &name : goneNames)
            files.go(name);
    }
    // A film that is only made anew isn't due by itself.
    if (!waiting.isEmpty() && newMediaCanBeListed())
        for (const QString &path : std::exchange(waiting, {}))
            found[path] = true;
    writeRecord(); // write first: a conversion may end this program
    askForConversions();
    writeRecord();
}

// False when the folder is missing or has just come back. The folder may be a link to a disk that comes
// later, or is unplugged: then no file counts as gone, and the record tells which ones have come meanwhile.
bool ConvertFolder::isStillThere()
{
    const bool wasThere = std::exchange(isThere, QFileInfo::exists(folder));
    if (isThere && !wasThere)
        readRecord();
    return isThere && wasThere;
}

void ConvertFolder::readRecord()
{
    QFile record(recordPath);
    const bool hasRecord = record.open(QIODevice::ReadOnly);
    ConvertedFiles::Versions versions;
    QHash<QString, QString> paths;
    for (const QFileInfo &file : fs_list_files_in_dirs(fs_list_recursive(folder))) {
        const QString path = file.filePath(), name = nameOf(path);
        versions[name] = FileStamp::of(path);
        paths[name] = path;
    }
    files.read(hasRecord ? record.readAll() : QByteArray(), FileStamp::of(recordPath).time, versions);
    for (auto file = versions.begin(); file != versions.end(); ++file) {
        if (!hasRecord && statusFileWasRead)
            // An older server has converted all files that it saw.
            files.keep(file.key(), *file);
        // askForConversions leaves out files whose film the library has.
        else if (isDue(files.source(file.key()), {*file}))
            found[paths[file.key()]];
    }
    written.clear();
    writeRecord(); // writes an empty record, too: it tells the next start that this server ran here
}

void ConvertFolder::writeRecord()
{
    const QByteArray lines = files.record(0);
    const qint64 now = QDateTime::currentMSecsSinceEpoch() * 1'000'000;
    if (lines != written && replace_file(recordPath, files.record(now)))
        written = lines;
}

// ---- What is due -----------------------------------------------------------------------------------------

FoundSource ConvertFolder::find(const ConversionInfo &request, bool isWanted) const
{
    const QList<QFileInfo> films = request.earlierResults();
    const QDateTime time = request.file.lastModified();
    FoundSource file;
    file.version = request.version;
    if (!films.isEmpty())
        file.film = std::any_of(films.begin(), films.end(),
                                [&time](const QFileInfo &film) { return film.lastModified() >= time; })
                        ? FoundSource::FILM
                        : FoundSource::OLDER_FILM;
    file.isCalled = films.contains(library.filePath(uint32_t(request.library), uint32_t(request.element)));
    file.isWanted = isWanted;
    file.isReplaced = files.isReplaced(nameOf(request.file.filePath()));
    return file;
}

void ConvertFolder::askForConversions()
{
    struct Due {
        ConversionInfo request;
        int claim;
        QDateTime came;
    };
    QList<Due> due;
    for (const QString &path : found.keys()) {
        ConversionInfo request{QFileInfo(path)};
        request.version = FileStamp::of(path);
        if (!request.version.exists() || !request.version.isSettled())
            continue;
        const bool isWanted = found.take(path);
        const QString name = nameOf(path);
        const FilmSource source = files.source(name);
        const FoundSource file = find(request, isWanted);
        if (isDue(source, file)) {
            const int claim = claimToNumber(source, file);
            request.takesNumber = claim > 0;
            files.ask(name, file);
            due += {request, claim, fs_file_time(request.file)};
        } else {
            files.keep(name, request.version);
        }
    }
    std::stable_sort(due.begin(), due.end(), [](const Due &a, const Due &b) {
        return std::tie(a.claim, a.came) < std::tie(b.claim, b.came);
    });
    QList<ConversionInfo> requests;
    for (const Due &each : due)
        requests += each.request;
    if (!requests.isEmpty())
        emit mediaFound(requests);
}

void ConvertFolder::noteConverted(const ConversionInfo &request, bool succeeded)
{
    const QString path = request.file.filePath(), name = nameOf(path);
    if (!path.startsWith(folder))
        return;
    // A file that was chosen in a dialog has no version in its request.
    if (request.waitsForDisk)
        waiting += path;
    else
        files.finish(name, request.version.exists() ? request.version : FileStamp::of(path), succeeded);
    if (QFileInfo::exists(folder) && !QFileInfo::exists(path))
        files.go(name);
    writeRecord();
}
