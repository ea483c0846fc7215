/*
 * Keeps one entry for each known icon in a map ordered by id, behind a single lock. Building the
 * index fills the map with entries that hold just an id; names and pictures are added later by
 * icon_load_file. Several searches rely on the order of the map, in which the icons of one kind
 * lie together. The thread that builds the index is remembered as the engine's, which
 * icon_on_engine_thread then checks.
 */
#include "engine/personality/icons/icon_cache.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"

#include <QDir>
#include <QFile>
#include <QSet>
#include <thread>

// Never destroyed: pictures must not outlive the application object, and the order at the end isn't ours.
static std::map<uint32_t, IconCacheEntry> &icon_cache = *new std::map<uint32_t, IconCacheEntry>;
// Recursive because functions call each other with the lock held, as icon_name_text does with
// icon_cache_find.
static std::recursive_mutex icon_mutex;

IconLock icon_cache_lock()
{
    return IconLock(icon_mutex);
}

std::map<uint32_t, IconCacheEntry> &icon_cache_entries()
{
    return icon_cache;
}

// ---- Entries -------------------------------------------------------------------------------------------

void icon_cache_insert(uint32_t id, const IconCacheEntry &entry)
{
    const IconLock lock = icon_cache_lock();
    icon_cache[id] = entry;
}

// The lock ends with this call, but the pointer outlives it. Map entries don't move when others
// are added, so it holds until this entry is removed or the cache is cleared; hold the lock
// yourself while using it.
IconCacheEntry *icon_cache_find(uint32_t id)
{
    const IconLock lock = icon_cache_lock();
    const auto found = icon_cache.find(id);
    return found == icon_cache.end() ? nullptr : &found->second;
}

void icon_touch(IconCacheEntry *entry)
{
    entry->last_used = engine_tick;
}

// Makes the entry if there is none. An existing one loses its pictures but keeps its name and
// other fields.
IconCacheEntry *icon_get(uint32_t id)
{
    const IconLock lock = icon_cache_lock();
    IconCacheEntry *entry = &icon_cache[id];
    entry->id = id;
    entry->image = entry->second_image = QIcon();
    icon_touch(entry);
    return entry;
}

int icon_cache_remove(uint32_t id)
{
    const IconLock lock = icon_cache_lock();
    return int(icon_cache.erase(id));
}

void icon_cache_clear()
{
    const IconLock lock = icon_cache_lock();
    icon_cache.clear();
}

void icons_forget_pictures()
{
    const IconLock lock = icon_cache_lock();
    for (auto &[id, entry] : icon_cache)
        entry.image = entry.second_image = QIcon();
}

// ---- Questions -----------------------------------------------------------------------------------------

uint32_t icon_nth_show_icon(int n)
{
    const IconLock lock = icon_cache_lock();
    // Starts at the lowest possible user icon and stops at the next kind. `n` counts from 0; past
    // the last one the answer is 0.
    for (auto icon = icon_cache.lower_bound(icon_id_of(ICON_USER, 0)); icon != icon_cache.end(); ++icon) {
        if (icon_kind(icon->first) != ICON_USER)
            break;
        if (n-- == 0)
            return icon->first;
    }
    return 0;
}

const char *icon_name_text(uint32_t id)
{
    // One buffer per thread: the text lasts until the same thread calls this again, so copy it if
    // you need two names.
    thread_local char text[160];
    const IconLock lock = icon_cache_lock();
    const IconCacheEntry *entry = icon_cache_find(id);
    qstr_to_cbuf(entry ? entry->name : QString(), text, sizeof text);
    return text;
}

uint32_t icon_first_free_id(uint32_t start)
{
    const IconLock lock = icon_cache_lock();
    // Follows the unbroken run of ids that begins at `start`. With 5, 6 and 8 taken, a start of 5
    // gives 7.
    for (auto icon = icon_cache.lower_bound(start); icon != icon_cache.end() && icon->first == start; ++icon)
        ++start;
    return start;
}

void icons_mark_duplicates()
{
    const IconLock lock = icon_cache_lock();
    uint32_t kind = 0;
    QSet<QString> names; // names of icons of this kind
    for (auto &[id, entry] : icon_cache) {
        // Names are compared below, so an entry that has none yet is read first, without its
        // pictures.
        if (entry.name.isEmpty())
            icon_load_file(&entry, false);
        if (icon_kind(id) != kind)
            names.clear();
        kind = icon_kind(id);
        // The lowest id with a name stays unmarked, and later ones of the same kind are marked.
        // icon_duplicate_first relies on this.
        entry.duplicate = names.contains(entry.name);
        names.insert(entry.name);
    }
}

uint32_t icon_duplicate_first(uint32_t id)
{
    const IconLock lock = icon_cache_lock();
    const auto found = icon_cache.find(id);
    if (found == icon_cache.end())
        return 0;
    // Walks back to the unmarked icon of the same name, within the kind. Needs the marks of
    // icons_mark_duplicates; gives 0 if no earlier icon fits.
    for (auto icon = found; icon != icon_cache.begin();) {
        --icon;
        if (icon_kind(icon->first) != icon_kind(id))
            break;
        if (icon->second.name == found->second.name && !icon->second.duplicate)
            return icon->first;
    }
    return 0;
}

// ---- The index -----------------------------------------------------------------------------------------

static void add_to_index(uint32_t id)
{
    IconCacheEntry entry;
    entry.id = id;
    icon_cache_insert(id, entry);
}

// Resources can't be listed by pattern as cheaply, so they bring a list: an id a line, in decimal.
static void index_resources()
{
    QFile list(":/icons/idx");
    if (!list.open(QIODevice::ReadOnly))
        return;
    while (!list.atEnd()) {
        // Text that is no number gives 0 and is passed over.
        const int id = list.readLine().split(',').value(0).trimmed().toInt();
        if (id > 0)
            add_to_index(uint32_t(id));
    }
}

static void index_folder(const QString &folder)
{
    for (const QString &name : QDir(folder).entryList({"*.ac2"}, QDir::Files, QDir::Unsorted)) {
        // Skips the four letters "icon" and takes eight hex digits: "icon21000001.ac2" gives
        // 0x21000001.
        const int id = name.mid(4, 8).toInt(nullptr, 16);
        if (id > 0)
            add_to_index(uint32_t(id));
    }
}

static std::atomic<std::thread::id> engine_thread;

bool icon_on_engine_thread()
{
    // Until the first index is built no thread is recorded, and every thread passes.
    const std::thread::id engine = engine_thread;
    return engine == std::thread::id() || engine == std::this_thread::get_id();
}

QStringList icon_folders()
{
    // The order is a priority: icon_find_file takes the first match, so an icon in the show goes
    // before one in the search paths or the resources.
    return QStringList(datadir_show_folder()) + datadir_search_paths() + QStringList(":/");
}

void icons_build_index(const char *folder)
{
    // Held to the end, so that other threads that take the lock don't meet a half-filled cache.
    const IconLock lock = icon_cache_lock();
    engine_thread = std::this_thread::get_id();
    icon_cache_clear();
    if (folder) {
        index_folder(folder);
        return;
    }
    for (const QString &place : icon_folders()) {
        if (place == ":/")
            index_resources();
        else
            index_folder(fs_join2(place, "icons"));
    }
}

void icons_reload()
{
    if (option_icon_size)
        icons_build_index(nullptr);
    else
        icon_cache_clear();
}
