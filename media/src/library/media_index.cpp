#include "media/src/library/media_index.h"

#include "engine/foundation/host/logger.h"
#include "media/src/library/media_names.h"

namespace
{

constexpr int LIBRARY_FIELDS = 5;
constexpr int ELEMENT_FIELDS = 9;

bool same_media(const MediaLibrary::Entry &a, const MediaLibrary::Entry &b)
{
    return a.thumbPath == b.thumbPath && a.name == b.name && a.width == b.width && a.height == b.height &&
           a.length == b.length && a.frameRate == b.frameRate && a.mediaPath == b.mediaPath;
}

} // namespace

void MediaLibrary::Contents::readFolderNames()
{
    for (const QFileInfo &info : libraryFolders(mediaFolder)) {
        const QString name = info.fileName();
        Folder &folder = folders[folderNumber(name)];
        if (folder.folderName == name)
            continue;
        if (!name.contains(' '))
            folder.folderName = name;
        else if (verbose && Logger::isEnabled(LEVEL_ERROR))
            log_printf(LEVEL_ERROR, "Media library names must not contain spaces: '%s'",
                       name.toUtf8().constData());
    }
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
        const QString folder = library < folders.size() ? folders[library].folderName : QString();
        if (!add(makeMediaEntry(fields, folder, dataFolders), false))
            refusedLines = true;
    } else if (library < folders.size()) {
        folders[library].serial = fields[4].toUInt();
    } else if (Logger::isEnabled(LEVEL_ERROR)) {
        log_printf(LEVEL_ERROR, "Line found: %s", line.toUtf8().constData());
    }
}

bool MediaLibrary::Contents::hasFolder(uint32_t library)
{
    if (folders[library].folderName.isEmpty())
        readFolderNames(); // it may have been made just now
    return !folders[library].folderName.isEmpty();
}

bool MediaLibrary::Contents::add(const Entry &entry, bool replace)
{
    if (!entry.check(verbose))
        return false;
    const uint32_t key = mediaKey(entry.library, entry.element);
    const auto known = entries.find(key);
    if (known != entries.end()) {
        if (Logger::isEnabled(LEVEL_WARNING))
            log_printf(LEVEL_WARNING, "%s media index %u/%u", replace ? "Overwriting" : "Duplicate",
                       entry.library, entry.element);
        if (!replace)
            return false;
    }
    if (!hasFolder(entry.library)) {
        if (Logger::isEnabled(LEVEL_ERROR))
            log_printf(LEVEL_ERROR, "Couldn't find folder for library %d. Can't add file %d",
                       int(entry.library), int(entry.element));
        return false;
    }
    auto stored = std::make_shared<Entry>(entry);
    Folder &folder = folders[entry.library];
    if (known == entries.end())
        ++folder.elementCount;
    else
        stored->serial = qMax(entry.serial, known->second->serial) + 1;
    entries[key] = stored;
    ++folder.serial;
    return true;
}

void MediaLibrary::Contents::keepNames(const Contents &before)
{
    for (auto &[key, entry] : entries) {
        const auto old = before.entries.find(key);
        if (old == before.entries.end() || old->second->mediaPath != entry->mediaPath)
            continue;
        auto named = std::make_shared<Entry>(*entry);
        named->name = old->second->name;
        entry = named;
    }
}

void MediaLibrary::Contents::continueSerials(const Contents &before)
{
    std::array<bool, 256> changed = {};
    for (size_t i = 0; i < folders.size(); ++i)
        changed[i] = folders[i].elementCount != before.folders[i].elementCount;
    for (auto &[key, entry] : entries) {
        const auto old = before.entries.find(key);
        const bool same = old != before.entries.end() && same_media(*entry, *old->second);
        changed[entry->library] |= !same;
        if (old == before.entries.end() || entry->serial > old->second->serial)
            continue;
        auto raised = std::make_shared<Entry>(*entry);
        raised->serial = old->second->serial + (same ? 0 : 1);
        entry = raised;
    }
    for (size_t i = 0; i < folders.size(); ++i)
        folders[i].serial = qMax(folders[i].serial, before.folders[i].serial + (changed[i] ? 1 : 0));
}
