/*
 * Keeps the current contents of the index and lets threads look things up while others change
 * them. A change holds `changes` from start to end, so changes run one after another and may read
 * `contents` without a further lock. `mutex` is taken after it, for the moment in which the
 * contents are altered or swapped, so look-ups don't wait for the disk. Whole readings build fresh
 * contents and pass through take(), while single elements pass through addChanging(). Entries are
 * shared and replaced rather than edited, so a pointer handed out stays readable.
 */
#include "media/src/library/media_library.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/image_size.h"
#include "media/src/library/library_folders.h"
#include "media/src/library/media_index.h"
#include "media/src/library/media_names.h"

#include <QTextStream>

namespace
{

// The format needs exactly one "%s". The finished text is passed as a value, so a percent sign in
// a path isn't taken for a format.
void log_path(LogLevel level, const char *format, const QString &path)
{
    if (Logger::isEnabled(level))
        log_printf(level, "%s", QString::asprintf(format, path.toUtf8().constData()).toUtf8().constData());
}

} // namespace

// read() uses mediaFolder and verbose, so the class must declare both before `contents`. Only a
// verbose of exactly 1 turns the messages on.
MediaLibrary::MediaLibrary(const QString &indexFile, int verbose)
    : indexPath(QFileInfo(indexFile).absoluteFilePath()), mediaFolder(QFileInfo(indexFile).absolutePath()),
      verbose(verbose == 1), contents(read(indexPath, nullptr))
{
}

// Defined here because unique_ptr can delete Contents only where its definition is known.
MediaLibrary::~MediaLibrary() = default;

std::unique_ptr<MediaLibrary::Contents> MediaLibrary::read(const QString &path, const Contents *before) const
{
    auto fresh = std::make_unique<Contents>();
    fresh->mediaFolder = mediaFolder;
    fresh->verbose = verbose;
    // Old names go in first, then nameFolders puts those found on disk over them. A library whose
    // disk is away thus keeps its name.
    if (before)
        fresh->keepFolders(*before);
    if (verbose)
        log_path(LEVEL_INFO, "Reading media library from '%s'", path);
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        log_path(LEVEL_ERROR,
                 file.exists() ? "Couldn't open media index file '%s'" : "Missing media index file '%s'",
                 path);
        // The caller still gets contents, with the old folder names but no entries.
        fresh->valid = false;
        return fresh;
    }
    // Must come before the first line is read, as the path of each film contains its library's
    // folder. The folders are those beside the main index, even when `path` is another file.
    fresh->nameFolders(libraryFolders(mediaFolder));
    QTextStream lines(&file);
    // Without this, the text would be read in the encoding of the system's locale.
    lines.setCodec("UTF-8");
    for (QString line; lines.readLineInto(&line);)
        fresh->readLine(line);
    // One refused line is enough to make the contents invalid, although the good lines are stored
    // all the same.
    fresh->valid = !fresh->refusedLines && !fresh->entries.empty();
    if (verbose && fresh->refusedLines)
        log_path(LEVEL_ERROR, "Invalid media in %s", path);
    else if (verbose && !fresh->valid)
        log_path(LEVEL_ERROR, "No media in index file '%s'", path);
    return fresh;
}

bool MediaLibrary::reload()
{
    return replaceContents(indexPath, false);
}

bool MediaLibrary::reloadRebuilt(const QString &rebuiltIndex)
{
    return replaceContents(rebuiltIndex, true);
}

bool MediaLibrary::replaceContents(const QString &path, bool isRebuilt)
{
    const QMutexLocker changing(&changes);
    std::unique_ptr<Contents> fresh = read(path, contents.get());
    if (isRebuilt) {
        // These need the old contents and so must run before take() swaps them away. keepMissing
        // is last, as it fills only numbers that have no entry.
        fresh->keepNumbers(*contents);
        fresh->keepNames(*contents);
        fresh->keepMissing(*contents);
    }
    // Noted first, since `fresh` is empty after the move.
    const bool isValid = fresh->valid;
    take(std::move(fresh));
    return isValid;
}

void MediaLibrary::take(std::unique_ptr<Contents> fresh)
{
    // Done before the lock, as nobody else can see `fresh` yet. After the swap `fresh` holds the
    // old contents, which are freed once the lock is released.
    fresh->continueSerials(*contents);
    const QMutexLocker lock(&mutex);
    contents.swap(fresh);
    tellOfChange();
}

// Most callers hold `mutex` here, so onChange must not wait for a thread that looks something up
// in this library.
void MediaLibrary::tellOfChange() const
{
    if (onChange)
        onChange();
}

bool MediaLibrary::followFolders(const QList<QFileInfo> &found)
{
    const auto isKnown = [this](const QFileInfo &folder) {
        const QString name = folder.fileName();
        // nameFolders doesn't take names with blanks, so counting them as unknown would rebuild
        // the contents at each call.
        return name.contains(' ') || contents->folders[folderNumber(name)].folderName == name;
    };
    const QMutexLocker changing(&changes);
    if (std::all_of(found.begin(), found.end(), isKnown))
        return false;
    auto fresh = std::make_unique<Contents>();
    fresh->mediaFolder = mediaFolder;
    fresh->verbose = verbose;
    // Lines that were refused and dropped aren't among contents->lines(), so reading these anew
    // wouldn't show that there were any.
    fresh->refusedLines = contents->refusedLines;
    fresh->keepFolders(*contents);
    fresh->nameFolders(found);
    // Reads the lines in memory instead of the index file. Each gets its path from the new folder
    // name, and one whose file isn't there becomes awaited.
    for (const auto &[key, line] : contents->lines())
        fresh->readLine(line.trimmed());
    fresh->valid = !fresh->refusedLines && !fresh->entries.empty();
    take(std::move(fresh));
    return true;
}

bool MediaLibrary::write(const QString &path, const std::function<bool()> &mayReplace) const
{
    QString text;
    {
        // The lock covers only the making of the text, so changes don't wait for the disk. What
        // changes after that isn't in this file.
        const QMutexLocker unchanged(&changes);
        const std::map<uint32_t, QString> lines = contents->lines();
        auto line = lines.cbegin();
        for (uint32_t library = 0; library < contents->folders.size(); ++library) {
            text += QStringLiteral("%1,0,none,none,%2\n").arg(library).arg(contents->folders[library].serial);
            const auto first = line;
            // `line` runs through the sorted map just once. The keys of library 12 go from 786432
            // to 851967, and the first key of library 13 ends its part.
            for (; line != lines.cend() && line->first < mediaKey(library + 1, 0); ++line)
                text += line->second;
            if (line != first)
                text += '\n';
        }
    }
    ReplaceFile file(path);
    const QByteArray bytes = text.toUtf8();
    // The order matters: mayReplace is asked only when all bytes are written and synced, and
    // finish() runs only if it agrees.
    return file.stream() &&
           fwrite(bytes.constData(), 1, size_t(bytes.size()), file.stream()) == size_t(bytes.size()) &&
           file.sync() && (!mayReplace || mayReplace()) && file.finish();
}

// The name of the library's folder, which may have been made just now.
QString MediaLibrary::findFolder(uint32_t library)
{
    // A reference, so it shows the new name after nameFolders. The caller holds `changes` and has
    // tested the number. The disk is searched before `mutex` is taken.
    const QString &name = contents->folders[library].folderName;
    if (name.isEmpty()) {
        const QList<QFileInfo> found = libraryFolders(mediaFolder);
        const QMutexLocker lock(&mutex);
        contents->nameFolders(found);
    }
    return name;
}

// The caller holds `changes`. check() comes first because it tests the library number that
// findFolder and mayStore use as an index. A refused entry leaves the stored ones as they were.
bool MediaLibrary::addChanging(const Entry &entry)
{
    if (!entry.check(verbose))
        return false;
    findFolder(entry.library);
    if (!contents->mayStore(entry, true))
        return false;
    const QMutexLocker lock(&mutex);
    contents->store(entry);
    tellOfChange();
    return true;
}

bool MediaLibrary::add(const Entry &entry)
{
    const QMutexLocker changing(&changes);
    return addChanging(entry);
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
    // The range is tested before findFolder uses the number. As the fields are never joined to a
    // line, a comma in the name does no harm here.
    return isValidIndex(library, element) && addChanging(makeMediaEntry(fields, findFolder(library)));
}

void MediaLibrary::merge(const MediaLibrary &other)
{
    const QMutexLocker changing(&changes);
    for (const ElementId &id : other.elementIds()) {
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "MediaLibrary::merge() <- %u/%u", id.library, id.element);
        // An entry that is refused is skipped and the rest go on. Elements that exist already are
        // overwritten.
        addChanging(*other.entry(id));
    }
}

bool MediaLibrary::update(const QString &line)
{
    const QMutexLocker changing(&changes);
    const QStringList fields = line.trimmed().split(',');
    // value() gives an empty text for an absent field, which becomes 0 and is refused below.
    const ElementId id = {fields.value(0).toUInt(), fields.value(1).toUInt()};
    if (fields.size() < 9 || !isValidIndex(id.library, id.element))
        return false;
    Entry entry = makeMediaEntry(fields, findFolder(id.library));
    // For a new element this is the empty entry. Its path doesn't exist, so the line goes on to
    // addChanging.
    const EntryPointer known = this->entry(id);
    // The same file keeps its known name. Another file gets the number only when the old file is
    // gone.
    if (known->mediaPath == entry.mediaPath)
        entry.name = known->name;
    else if (QFileInfo::exists(known->mediaPath))
        return false;
    if (!sameMedia(*known, entry))
        return addChanging(entry);
    tellOfChange(); // the file's contents may be new: a layer may still play the old ones
    return true;
}

// ---- Files that come and go ------------------------------------------------------------------------------

void MediaLibrary::await(const ElementId &id)
{
    const QMutexLocker changing(&changes);
    // entry() takes `mutex` itself, so it is called before the lock below. The pointer keeps the
    // entry alive for indexLine after remove().
    const EntryPointer known = entry(id);
    if (known->mediaPath.isEmpty())
        return;
    const uint32_t key = mediaKey(id.library, id.element);
    const QMutexLocker lock(&mutex);
    contents->remove(key);
    contents->awaited[key] = known->indexLine().trimmed();
    tellOfChange();
}

bool MediaLibrary::isAwaited(const ElementId &id) const
{
    const QMutexLocker lock(&mutex);
    return contents->awaited.count(mediaKey(id.library, id.element));
}

bool MediaLibrary::takeArrived()
{
    const QMutexLocker changing(&changes);
    if (contents->awaited.empty())
        return false;
    {
        // A disk that came back may bring a folder under a new name, and the paths below depend on
        // it.
        const QList<QFileInfo> found = libraryFolders(mediaFolder);
        const QMutexLocker lock(&mutex);
        contents->nameFolders(found);
    }
    bool taken = false;
    // Goes through a copy, because store() erases lines from `awaited`. A line whose file is there
    // but fails check() stays and is tried again at the next call.
    for (const auto &[key, line] : std::map(contents->awaited)) {
        const Entry entry = contents->parse(line.split(','));
        if (QFileInfo::exists(entry.mediaPath) && !contents->entries.count(key))
            taken |= addChanging(entry);
    }
    return taken;
}

bool MediaLibrary::forgetAwaited(const std::set<uint32_t> &libraries)
{
    const QMutexLocker changing(&changes);
    const QMutexLocker lock(&mutex);
    const auto forgotten = std::erase_if(
        contents->awaited, [&](const auto &line) { return libraries.count(libraryOfKey(line.first)); });
    if (forgotten)
        tellOfChange();
    // exchange() must stand first: behind a true `forgotten` it would be skipped and the mark
    // would stay. The mark is cleared for all libraries, whichever were asked for.
    return std::exchange(contents->refusedLines, false) || forgotten;
}

// ---- Serials and look-ups --------------------------------------------------------------------------------

void MediaLibrary::increaseSerial(uint32_t library, uint32_t element)
{
    const QMutexLocker changing(&changes);
    const auto known = contents->entries.find(mediaKey(library, element));
    if (known == contents->entries.end()) {
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Couldn't find element to increase serial number. lib: %d elem: %d",
                       int(library), int(element));
        return;
    }
    // Readers may hold the old entry, so a copy is changed. The picture is read before `mutex` is
    // taken, and `known` stays good since `changes` keeps others from altering the map.
    auto raised = std::make_shared<Entry>(*known->second);
    ++raised->serial;
    const QSize thumbnail = imageFileSize(raised->thumbPath); // the thumbnail may be new
    raised->thumbWidth = thumbnail.width();
    raised->thumbHeight = thumbnail.height();
    const QMutexLocker lock(&mutex);
    known->second = raised;
    ++contents->folders[library].serial;
    tellOfChange();
}

void MediaLibrary::keepNumber(uint32_t library, uint32_t element)
{
    const QMutexLocker changing(&changes);
    const auto known = contents->entries.find(mediaKey(library, element));
    if (known == contents->entries.end())
        return;
    auto kept = std::make_shared<Entry>(*known->second);
    // The time in milliseconds, which keepNumbers compares with file times. Serials stay and
    // onChange isn't called, as the media is the same.
    kept->kept = QDateTime::currentMSecsSinceEpoch();
    const QMutexLocker lock(&mutex);
    known->second = kept;
}

// Never returns null: an unknown element gives one shared, empty entry, which await() and update()
// tell by its path.
MediaLibrary::EntryPointer MediaLibrary::entry(uint32_t library, uint32_t element) const
{
    static const EntryPointer none = std::make_shared<Entry>();
    // mediaKey keeps 16 bits of the element, so 65537 would otherwise be looked up as 1.
    if (!isValidIndex(library, element))
        return none;
    const QMutexLocker lock(&mutex);
    const auto known = contents->entries.find(mediaKey(library, element));
    return known == contents->entries.end() ? none : known->second;
}

// Also answers for awaited elements, so the file at this path needn't exist.
QString MediaLibrary::filePath(uint32_t library, uint32_t element) const
{
    if (!isValidIndex(library, element))
        return {};
    const QMutexLocker lock(&mutex);
    return contents->filePath(mediaKey(library, element));
}

// A snapshot, sorted by library and then by element. An element may be gone by the time its entry
// is asked for.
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

// libraryName locks for itself, so no lock is taken here.
QString MediaLibrary::libraryPath(uint32_t library) const
{
    const QString name = libraryName(library);
    return name.isEmpty() ? QString() : fs_join2(mediaFolder, name);
}

// Awaited elements aren't counted.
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

// Counts libraries that have a folder name, even those without elements or whose disk is away.
uint32_t MediaLibrary::userLibraryCount() const
{
    const QMutexLocker lock(&mutex);
    return uint32_t(
        std::count_if(contents->folders.begin() + FIRST_USER_LIBRARY, contents->folders.end(),
                      [](const Contents::Folder &folder) { return !folder.folderName.isEmpty(); }));
}

// Tells how the last reading went. Elements added later don't change it.
bool MediaLibrary::isValid() const
{
    const QMutexLocker lock(&mutex);
    return contents->valid;
}

// Stays true until forgetAwaited() or a new reading without refused lines.
bool MediaLibrary::hasRefusedLines() const
{
    const QMutexLocker lock(&mutex);
    return contents->refusedLines;
}

// Both numbers start at 1. Library 0 has a place in the array and a line in the index, but no
// elements.
bool MediaLibrary::isValidIndex(uint32_t library, uint32_t element)
{
    return library >= 1 && library <= LAST_LIBRARY && element >= 1 && element <= LAST_ELEMENT;
}
