/*
 * Builds a library's contents from index lines and carries over what the contents before them
 * knew. Folder names must be set first, since readLine needs them to find the files. A line then
 * becomes an entry, waits in `awaited` while its file is missing, or is dropped, and lines() joins
 * the first two again for writing. Nothing here locks: MediaLibrary does that.
 */
#include "media/src/library/media_index.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/media_names.h"

namespace
{

// A library's line such as "12,0,none,none,7" has five fields, the last being its serial. A blank
// line has one and is skipped.
constexpr int LIBRARY_FIELDS = 5;
constexpr int ELEMENT_FIELDS = 9;

} // namespace

bool sameMedia(const MediaLibrary::Entry &a, const MediaLibrary::Entry &b)
{
    // Thumbnail sizes and `kept` aren't compared either, so a new picture under the old name makes
    // no difference.
    return a.thumbPath == b.thumbPath && a.name == b.name && a.width == b.width && a.height == b.height &&
           a.length == b.length && a.frameRate == b.frameRate && a.mediaPath == b.mediaPath;
}

void MediaLibrary::Contents::keepFolders(const Contents &before)
{
    // Counts and serials start afresh, since store() counts anew and continueSerials lifts the
    // serials later.
    for (size_t i = 0; i < folders.size(); ++i)
        folders[i].folderName = before.folders[i].folderName;
}

void MediaLibrary::Contents::nameFolders(const QList<QFileInfo> &found)
{
    for (const QFileInfo &info : found) {
        const QString name = info.fileName();
        Folder &folder = folders[folderNumber(name)];
        if (folder.folderName == name)
            continue;
        // A name with a blank is never taken: the library keeps the one it had, or none.
        if (!name.contains(' '))
            folder.folderName = name;
        else if (verbose && Logger::isEnabled(LEVEL_ERROR))
            log_printf(LEVEL_ERROR, "Media library names must not contain spaces: '%s'",
                       name.toUtf8().constData());
    }
}

MediaLibrary::Entry MediaLibrary::Contents::parse(const QStringList &fields) const
{
    const uint32_t library = fields[0].toUInt();
    // The number comes straight from the text and may lie beyond the array. Such a line gets no
    // folder, and check() refuses it.
    const QString folder = library < folders.size() ? folders[library].folderName : QString();
    return makeMediaEntry(fields, folder, dataFolders);
}

void MediaLibrary::Contents::readLine(const QString &line)
{
    if (line.startsWith('#'))
        return;
    const QStringList fields = line.split(',');
    if (fields.size() < LIBRARY_FIELDS)
        return;
    const uint32_t library = fields[0].toUInt();
    if (fields.size() >= ELEMENT_FIELDS) {
        const Entry entry = parse(fields);
        // check() must come first: it refuses numbers out of range, and mayStore uses the library
        // number as an index.
        if (entry.check(verbose) && mayStore(entry, false)) {
            store(entry);
            return;
        }
        refusedLines = true;
        // Only a line whose file is missing is kept as text, for takeArrived to try later. Of two
        // such lines for one element, the first stays.
        if (isValidIndex(library, entry.element) && !QFileInfo::exists(entry.mediaPath))
            awaited.emplace(mediaKey(library, entry.element), line);
    } else if (library < folders.size()) {
        folders[library].serial = fields[4].toUInt();
    } else if (Logger::isEnabled(LEVEL_ERROR)) {
        log_printf(LEVEL_ERROR, "Line found: %s", line.toUtf8().constData());
    }
}

bool MediaLibrary::Contents::mayStore(const Entry &entry, bool replace) const
{
    if (entries.count(mediaKey(entry.library, entry.element))) {
        if (Logger::isEnabled(LEVEL_WARNING))
            log_printf(LEVEL_WARNING, "%s media index %u/%u", replace ? "Overwriting" : "Duplicate",
                       entry.library, entry.element);
        if (!replace)
            return false;
    }
    const bool hasFolder = !folders[entry.library].folderName.isEmpty();
    if (!hasFolder && Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "Couldn't find folder for library %d. Can't add file %d", int(entry.library),
                   int(entry.element));
    return hasFolder;
}

// Puts a new object in place of an old entry instead of changing it, as readers may still hold the
// old pointer.
void MediaLibrary::Contents::store(const Entry &entry)
{
    const uint32_t key = mediaKey(entry.library, entry.element);
    auto stored = std::make_shared<Entry>(entry);
    Folder &folder = folders[entry.library];
    EntryPointer &place = entries[key];
    // A replaced element must show a new serial: 4 over 7 gives 8, and 9 over 7 gives 10.
    if (place)
        stored->serial = qMax(entry.serial, place->serial) + 1;
    else
        ++folder.elementCount;
    place = stored;
    // This also counts while a file is read: a library line with serial 7 and three stored
    // elements ends at 10.
    ++folder.serial;
    awaited.erase(key);
}

// The key must be that of a stored entry.
void MediaLibrary::Contents::remove(uint32_t key)
{
    const auto known = entries.find(key);
    Folder &folder = folders[known->second->library];
    --folder.elementCount;
    ++folder.serial;
    entries.erase(known);
}

std::map<uint32_t, QString> MediaLibrary::Contents::lines() const
{
    std::map<uint32_t, QString> lines;
    for (const auto &[key, entry] : entries)
        lines[key] = entry->indexLine();
    // emplace lets a stored element win over an awaited line with the same key. Awaited lines are
    // held without their line break.
    for (const auto &[key, line] : awaited)
        lines.emplace(key, line + '\n');
    return lines;
}

QString MediaLibrary::Contents::filePath(uint32_t key) const
{
    if (const auto known = entries.find(key); known != entries.end())
        return known->second->mediaPath;
    const auto line = awaited.find(key);
    // mediaKey(12, 34) is 12 * 65536 + 34 = 786466, and dividing by 65536 gives 12 again.
    const QString &folder = folders[libraryOfKey(key)].folderName;
    if (line == awaited.end() || folder.isEmpty())
        return {};
    return mediaPathOf(line->second.split(','), folder, dataFolders);
}

void MediaLibrary::Contents::keepNumbers(const Contents &before)
{
    for (auto &[key, entry] : entries) {
        const auto old = before.entries.find(key);
        if (old == before.entries.end() || old->second->kept == 0 ||
            old->second->mediaPath == entry->mediaPath || !QFileInfo::exists(old->second->mediaPath))
            continue;
        // With `kept` at 5000, a new film with file time 4000 gives way to the old entry, while
        // one with 6000 takes the number.
        if (fs_file_time(QFileInfo(entry->mediaPath)).toMSecsSinceEpoch() <= old->second->kept)
            entry = old->second;
    }
}

void MediaLibrary::Contents::keepNames(const Contents &before)
{
    for (auto &[key, entry] : entries) {
        const auto old = before.entries.find(key);
        if (old == before.entries.end() || old->second->mediaPath != entry->mediaPath)
            continue;
        // A copy, since keepNumbers may have put an entry here that the old contents still share
        // with readers.
        auto named = std::make_shared<Entry>(*entry);
        named->name = old->second->name;
        entry = named;
    }
}

// An index that was built from the files lacks the media of a disk that is away.
void MediaLibrary::Contents::keepMissing(const Contents &before)
{
    // The old lines include awaited ones, so these last through repeated rebuilds.
    for (const auto &[key, line] : before.lines())
        if (!entries.count(key) && !QFileInfo::exists(before.filePath(key)))
            awaited.emplace(key, line.trimmed());
}

void MediaLibrary::Contents::continueSerials(const Contents &before)
{
    std::array<bool, 256> changed = {};
    // The loop below doesn't meet lost elements, but the count shows them. If one is lost and
    // another added, the added one is noticed there.
    for (size_t i = 0; i < folders.size(); ++i)
        changed[i] = folders[i].elementCount != before.folders[i].elementCount;
    for (auto &[key, entry] : entries) {
        const auto old = before.entries.find(key);
        const bool same = old != before.entries.end() && sameMedia(*entry, *old->second);
        changed[entry->library] |= !same;
        if (old == before.entries.end() || entry->serial > old->second->serial)
            continue;
        auto raised = std::make_shared<Entry>(*entry);
        // With an old serial of 7, a fresh 3 becomes 7 for the same media and 8 for changed media.
        raised->serial = old->second->serial + (same ? 0 : 1);
        entry = raised;
    }
    for (size_t i = 0; i < folders.size(); ++i)
        folders[i].serial = qMax(folders[i].serial, before.folders[i].serial + (changed[i] ? 1 : 0));
}
