#include "media/src/library/media_library.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/image_size.h"
#include "media/src/library/media_index.h"
#include "media/src/library/media_names.h"

#include <QTextStream>

namespace
{

void log_path(LogLevel level, const char *format, const QString &path)
{
    if (Logger::isEnabled(level))
        log_printf(level, "%s", QString::asprintf(format, path.toUtf8().constData()).toUtf8().constData());
}

} // namespace

MediaLibrary::MediaLibrary(const QString &indexFile, int verbose)
    : indexPath(QFileInfo(indexFile).absoluteFilePath()), mediaFolder(QFileInfo(indexFile).absolutePath()),
      verbose(verbose == 1), contents(read())
{
}

MediaLibrary::~MediaLibrary() = default;

std::unique_ptr<MediaLibrary::Contents> MediaLibrary::read() const
{
    auto fresh = std::make_unique<Contents>();
    fresh->mediaFolder = mediaFolder;
    fresh->verbose = verbose;
    if (verbose)
        log_path(LEVEL_INFO, "Reading media library from '%s'", indexPath);
    QFile file(indexPath);
    if (!file.open(QIODevice::ReadOnly)) {
        log_path(LEVEL_ERROR,
                 file.exists() ? "Couldn't open media index file '%s'" : "Missing media index file '%s'",
                 indexPath);
        fresh->valid = false;
        return fresh;
    }
    fresh->readFolderNames();
    QTextStream lines(&file);
    lines.setCodec("UTF-8");
    for (QString line; lines.readLineInto(&line);)
        fresh->readLine(line);
    fresh->valid = !fresh->refusedLines && !fresh->entries.empty();
    if (verbose && fresh->refusedLines)
        log_path(LEVEL_ERROR, "Invalid media in %s", indexPath);
    else if (verbose && !fresh->valid)
        log_path(LEVEL_ERROR, "No media in index file '%s'", indexPath);
    return fresh;
}

bool MediaLibrary::reload()
{
    return replaceContents(false);
}

bool MediaLibrary::reloadRebuilt()
{
    return replaceContents(true);
}

bool MediaLibrary::replaceContents(bool keepNames)
{
    const QMutexLocker changing(&changes);
    std::unique_ptr<Contents> fresh = read();
    if (keepNames)
        fresh->keepNames(*contents);
    fresh->continueSerials(*contents);
    const QMutexLocker lock(&mutex);
    contents.swap(fresh);
    return contents->valid;
}

bool MediaLibrary::write(const QString &path) const
{
    QString text;
    {
        const QMutexLocker lock(&mutex);
        auto entry = contents->entries.cbegin();
        for (uint32_t library = 0; library < contents->folders.size(); ++library) {
            text += QStringLiteral("%1,0,none,none,%2\n").arg(library).arg(contents->folders[library].serial);
            const bool hasElements = entry != contents->entries.cend() && entry->second->library == library;
            for (; entry != contents->entries.cend() && entry->second->library == library; ++entry)
                text += entry->second->indexLine();
            if (hasElements)
                text += '\n';
        }
    }
    ReplaceFile file(path);
    const QByteArray bytes = text.toUtf8();
    return file.stream() &&
           fwrite(bytes.constData(), 1, size_t(bytes.size()), file.stream()) == size_t(bytes.size()) &&
           file.finish();
}

bool MediaLibrary::addLocked(const Entry &entry)
{
    const QMutexLocker lock(&mutex);
    return contents->add(entry, true);
}

bool MediaLibrary::add(const Entry &entry)
{
    const QMutexLocker changing(&changes);
    return addLocked(entry);
}

bool MediaLibrary::add(uint32_t library, uint32_t element, const QString &thumbnail, const QString &name,
                       int width, int height, int length, uint32_t frameRate, const QString &mediaFile)
{
    const QStringList fields = {QString::number(library),
                                QString::number(element),
                                thumbnail,
                                name,
                                QString::number(width),
                                QString::number(height),
                                QString::number(length),
                                QString::number(frameRate),
                                mediaFile};
    const QMutexLocker changing(&changes);
    QString folder;
    if (isValidIndex(library, element)) {
        const QMutexLocker lock(&mutex);
        folder = contents->hasFolder(library) ? contents->folders[library].folderName : QString();
    }
    return addLocked(makeMediaEntry(fields, folder));
}

void MediaLibrary::merge(const MediaLibrary &other)
{
    const QMutexLocker changing(&changes);
    for (const ElementId &id : other.elementIds()) {
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "MediaLibrary::merge() <- %u/%u", id.library, id.element);
        addLocked(*other.entry(id));
    }
}

void MediaLibrary::increaseSerial(uint32_t library, uint32_t element)
{
    const QMutexLocker changing(&changes);
    const QMutexLocker lock(&mutex);
    const auto known = contents->entries.find(mediaKey(library, element));
    if (known == contents->entries.end()) {
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Couldn't find element to increase serial number. lib: %d elem: %d",
                       int(library), int(element));
        return;
    }
    auto raised = std::make_shared<Entry>(*known->second);
    ++raised->serial;
    const QSize thumbnail = imageFileSize(raised->thumbPath); // it may not have been there before
    raised->thumbWidth = thumbnail.width();
    raised->thumbHeight = thumbnail.height();
    known->second = raised;
    ++contents->folders[library].serial;
}

MediaLibrary::EntryPointer MediaLibrary::entry(uint32_t library, uint32_t element) const
{
    static const EntryPointer none = std::make_shared<Entry>();
    if (!isValidIndex(library, element))
        return none;
    const QMutexLocker lock(&mutex);
    const auto known = contents->entries.find(mediaKey(library, element));
    return known == contents->entries.end() ? none : known->second;
}

QList<MediaLibrary::ElementId> MediaLibrary::elementIds() const
{
    const QMutexLocker lock(&mutex);
    QList<ElementId> ids;
    for (const auto &[key, entry] : contents->entries)
        ids += entry->elementId();
    return ids;
}

QString MediaLibrary::libraryName(uint32_t library) const
{
    const QMutexLocker lock(&mutex);
    return library < contents->folders.size() ? contents->folders[library].folderName : QString();
}

QString MediaLibrary::libraryPath(uint32_t library) const
{
    const QString name = libraryName(library);
    return name.isEmpty() ? QString() : fs_join2(mediaFolder, name);
}

uint32_t MediaLibrary::elementCount(uint32_t library) const
{
    const QMutexLocker lock(&mutex);
    return library < contents->folders.size() ? contents->folders[library].elementCount : 0;
}

uint32_t MediaLibrary::librarySerial(uint32_t library) const
{
    const QMutexLocker lock(&mutex);
    return library < contents->folders.size() ? contents->folders[library].serial : 0;
}

uint32_t MediaLibrary::userLibraryCount() const
{
    const QMutexLocker lock(&mutex);
    return uint32_t(
        std::count_if(contents->folders.begin() + FIRST_USER_LIBRARY, contents->folders.end(),
                      [](const Contents::Folder &folder) { return !folder.folderName.isEmpty(); }));
}

bool MediaLibrary::isValid() const
{
    const QMutexLocker lock(&mutex);
    return contents->valid;
}

bool MediaLibrary::hasRefusedLines() const
{
    const QMutexLocker lock(&mutex);
    return contents->refusedLines;
}

bool MediaLibrary::isValidIndex(uint32_t library, uint32_t element)
{
    return library >= 1 && library <= LAST_LIBRARY && element >= 1 && element <= LAST_ELEMENT;
}
