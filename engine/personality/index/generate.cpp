// Building the head index: from its cache when that is whole, else from the packed library and the files of
// the heads folder.

#include "engine/personality/index/index.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/heads_folder.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/personality/match/used_heads.h"
#include "engine/personality/match/user_tags.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHash>
#include <algorithm>
#include <climits>
#include <thread>
#include <unistd.h>

// A cache with fewer entries can't cover a library.
static constexpr int smallest_cache = 1000;

// ---- One entry from its file ---------------------------------------------------------------------------

static void fill_entry(HeadIndexEntry &entry, const char *path)
{
    // Some fields belong to the index itself, and stay when the file is read anew.
    constexpr uint32_t own_flags = HEADIDX_USER_TAG | HEADIDX_LOADED;
    // The copy is needed because the next line wipes the entry, and the kept fields are put back
    // from it.
    const HeadIndexEntry before = entry;
    entry = {};
    entry.match_score = before.match_score;
    entry.library_offset = before.library_offset;
    entry.library_flags = before.library_flags & own_flags;
    // Only the library bit survives. HEADIDX_LOCAL is dropped here, so callers that need it must
    // set it after this call.
    entry.source_flags = before.source_flags & HEADIDX_LIBRARY;
    headidx_clear_attributes(&entry);
    headidx_set_text(entry.file_stem, FixtureStem(path).text());

    // When the file can't be read, the entry keeps its stem and the fields above, but its names
    // stay empty and its channels unset.
    PersonSummary summary = {};
    if (!pers_read_file_summary(path, &summary))
        return;
    headidx_set_text(entry.manufacturer, summary.manufacturer);
    headidx_set_text(entry.name, summary.short_name);
    headidx_set_text(entry.mode, summary.mode);
    headidx_set_text(entry.capture_manufacturer, summary.capture_manufacturer);
    headidx_set_text(entry.capture_name, summary.capture_name);
    headidx_set_text(entry.wyg_name, summary.wyg_name);
    headidx_set_text(entry.alias, summary.alias_name);
    headidx_set_text(entry.origin_stem, summary.origin_stem);
    // The field has 16 bits. A count of 70000 is stored as 65535, where a plain assignment would
    // wrap it to 4464.
    entry.channel_count = std::min(summary.channel_count, uint32_t(UINT16_MAX));
    entry.rdm_manufacturer = summary.esta_id;
    entry.rdm_model = summary.rdm_model;
    entry.rdm_personality = summary.rdm_personality;
    entry.icon_id = summary.icon;
    // The two index bits in the file's own word are masked out, so a file can't mark itself as
    // loaded or as tagged by the user.
    entry.library_flags |= summary.library_flags & ~own_flags;
    std::copy_n(summary.attribute_channels, HEADIDX_ATTRIBUTES, entry.attribute_channel);
    std::copy_n(summary.uuid, sizeof entry.uuid, entry.uuid);
    if (summary.multi_patch)
        entry.source_flags |= HEADIDX_MULTI_PATCH;
    if (summary.emitters_complete)
        entry.source_flags |= HEADIDX_EMITTERS;
    if (summary.cie_xy)
        entry.source_flags |= HEADIDX_CIE_XY;
}

int headidx_fill_from_file(const char *path, int position)
{
    if (HeadIndexEntry *entry = headidx_entry(position))
        fill_entry(*entry, path);
    return 1;
}

// A file counts more than the packed fixture of its name, as when it is opened.
static void fill_from_local_file(HeadIndexEntry &entry, const char *path)
{
    fill_entry(entry, path);
    // A path that leads to no file on disk still fills the entry, but gets no local mark.
    if (!access(path, F_OK))
        entry.source_flags |= HEADIDX_LOCAL;
}

static HeadIndexEntry *find_stem(const char *path)
{
    return headidx_find_by_file(path);
}

// A known stem is refilled in place. A new one makes the array grow, which frees the old array, so
// pointers to entries must be looked up again after this call. False means that memory ran out.
bool headidx_update_file(const char *path)
{
    const std::lock_guard lock(head_index_lock);
    if (HeadIndexEntry *entry = find_stem(path)) {
        fill_from_local_file(*entry, path);
        return true;
    }
    HeadIndexBlock block = headidx_make_block(head_index_count + 1);
    if (!block)
        return false;
    // The new entry goes into the zeroed place behind the copied ones. headidx_replace then sorts
    // it in, so its position is not the last one afterwards.
    std::copy_n(head_index, head_index_count, block.get());
    fill_from_local_file(block[head_index_count], path);
    headidx_replace(std::move(block), head_index_count + 1);
    return true;
}

int headidx_refresh_file(const char *path)
{
    headidx_update_file(path);
    headidx_write(headidx_folder_file("headindex.csv"));
    return 1;
}

bool headidx_update_local_file(const char *path)
{
    // The entry is looked up a second time because the update may have moved the whole index to a
    // new block.
    HeadIndexEntry *entry = headidx_update_file(path) ? find_stem(path) : nullptr;
    if (entry)
        entry->source_flags = (entry->source_flags | HEADIDX_LOCAL) & ~HEADIDX_LIBRARY;
    // The pointer becomes the result: true when the entry was found.
    return entry;
}

// Repairs entries that have no attribute channel at all, by reading their files. An entry whose
// file can't be read stays as it was and is tried again at the next call.
void headidx_fill_attribute_channels()
{
    host_set_busy_timeout(300);
    for (int i = 0; i < head_index_count; ++i) {
        HeadIndexEntry &entry = head_index[i];
        if (i && i % 1000 == 0)
            host_info_message("Generating attribute offset table %i", i);
        // One known channel is enough to skip an entry: with 63 of the 64 unset the count is below
        // HEADIDX_ATTRIBUTES, and only 64 unset ones lead to a read.
        if (std::count(entry.attribute_channel, std::end(entry.attribute_channel), HEADIDX_NO_CHANNEL) <
            HEADIDX_ATTRIBUTES)
            continue;
        char path[200];
        pers_hed_path(entry.file_stem, path, sizeof path);
        PersonSummary summary = {};
        if (pers_read_file_summary(path, &summary, true))
            std::copy_n(summary.attribute_channels, HEADIDX_ATTRIBUTES, entry.attribute_channel);
    }
    host_set_busy_timeout(0);
}

// ---- The whole index -----------------------------------------------------------------------------------

// The library itself, or else its index as a text file. True when the library was read.
static bool read_library_index()
{
    const QByteArray library = headidx_folder_file("heads.all");
    headidx_alloc(0);
    if (headidx_read_library(library) == HEADLIB_READ)
        return true;

    const QByteArray heads = headidx_folder_file("");
    if (!host_head_index_current())
        host_head_index_loading(heads);
    host_info_message("Loading library index file");
    headidx_read_csv(headidx_folder_file("libheadindex.csv"));
    headidx_set_library_path(library); // single fixtures can still be found in the library
    bool without_offset = false;
    for (int i = 0; i < head_index_count; ++i) {
        // These entries describe the packed library whatever flags their lines carry, and
        // is_spare_copy and read_cache rely on the bit.
        head_index[i].source_flags |= HEADIDX_LIBRARY;
        // An offset of 0 means that the entry has no place in the library. A single such entry is
        // enough for the call after the loop.
        without_offset |= !head_index[i].library_offset;
    }
    if (without_offset)
        host_head_index_saved(heads);
    return false;
}

// An unchanged copy of a library fixture, as other programs unpack them. It may go only when the file itself
// says so and the library really gives the same fixture: it can be the last copy.
static bool is_spare_copy(const QByteArray &path, const QByteArray &name)
{
    constexpr uint32_t copy_options = HEAD_OPTIONS_LIB | HEAD_OPTIONS_ORIG;
    const HeadIndexEntry *entry = headidx_find_by_file(name);
    // Cheap tests come first: files are opened only for a name that the index knows from the
    // library, with a place in it.
    if (!entry || !entry->library_offset || !(entry->source_flags & HEADIDX_LIBRARY) || access(path, R_OK))
        return false;
    PersonSummary copy = {}, original = {};
    // Both option bits must be set. A file with just one of them is kept.
    if (!pers_read_file_summary(path, &copy) || (copy.options & copy_options) != copy_options)
        return false;
    // No file can lie below the library, so this name leads into it.
    const QByteArray packed = QByteArray(head_library_path) + "/" + name;
    // If the packed fixture can't be read, the answer is false and the file stays on disk.
    return pers_read_file_summary(packed, &original) && !strcmp(copy.manufacturer, original.manufacturer) &&
           !strcmp(copy.short_name, original.short_name) && !strcmp(copy.mode, original.mode) &&
           copy.channel_count == original.channel_count && copy.options == original.options;
}

static QHash<QByteArray, int> positions_of_stems()
{
    QHash<QByteArray, int> positions;
    // Runs backwards because insert overwrites: when entries 3 and 7 have the same key, 7 goes in
    // first and 3 replaces it, so the first entry wins.
    for (int i = head_index_count - 1; i >= 0; --i)
        positions.insert(FixtureStem(head_index[i].file_stem).key(), i);
    return positions;
}

// Takes in the files of the folder. False when memory runs out.
static bool add_local_files(const QByteArray &folder, const std::vector<QByteArray> &names)
{
    // A value here has three meanings below: -1 for a name without an entry, a position inside the
    // index for an entry to refill, and INT_MAX for a name already handled.
    QHash<QByteArray, int> positions = positions_of_stems();
    std::vector<QByteArray> added;
    for (const QByteArray &name : names) {
        // Take an index of 500 entries and two files whose names give the same new key. The first
        // finds -1 and is added. The second finds INT_MAX, which is neither negative nor below
        // 500, and is passed over.
        const QByteArray key = FixtureStem(name).key();
        const int position = positions.value(key, -1);
        if (position < 0)
            added.push_back(name);
        else if (position < head_index_count)
            fill_from_local_file(head_index[position], folder + "/" + name);
        positions.insert(key, INT_MAX); // another spelling of the same name
    }
    if (added.empty()) {
        // Refilled entries may have new names, so the order and the hints are renewed even though
        // nothing is added.
        headidx_sort();
        return true;
    }

    // One block takes all new files, so the old entries are copied once and not again for each
    // file.
    HeadIndexBlock block = headidx_make_block(head_index_count + added.size());
    if (!block) {
        host_info_message("No space for head index");
        host_log_debug("Not enough memory for head index");
        return false;
    }
    host_info_message("Adding local head files to index");
    std::copy_n(head_index, head_index_count, block.get());
    int count = head_index_count;
    for (const QByteArray &name : added) {
        fill_from_local_file(block[count++], folder + "/" + name);
        if (count % 100 == 0)
            host_info_message("%i...Creating head index", count);
    }
    // Until this call the old array stays the index; the sorting happens inside.
    headidx_replace(std::move(block), count);
    return true;
}

// Library entries come first and files of the folder are laid over them. The result is the number
// of entries, or 0 when memory ran out while files were added.
int headidx_generate_from_library(const char *folder)
{
    // Held for the whole build. The functions below that empty, read or replace the array take the
    // same lock again, which works only because it is recursive.
    const std::lock_guard lock(head_index_lock);
    host_log_debug("Generating head index from library and head folder");
    const bool packed = read_library_index();
    HeadsFolder files = heads_folder_files(folder);
    // Without the folder the index consists of the library entries alone.
    if (!files.opened)
        return head_index_count;

    const QByteArray path = folder;
    // Copies can be compared with their originals only when the library itself was read. With the
    // text index alone, no file is deleted.
    if (packed)
        files.names.erase(std::remove_if(files.names.begin(), files.names.end(),
                                         [&path](const QByteArray &name) {
                                             const QByteArray file = path + "/" + name;
                                             // The file is deleted only after the comparison
                                             // succeeded. If unlink fails, the name stays in the
                                             // list and the file is indexed like the others.
                                             return is_spare_copy(file, name) && !unlink(file);
                                         }),
                          files.names.end());
    if (!add_local_files(path, files.names))
        return 0;
    host_log_debug("Head index generated");
    return head_index_count;
}

// ---- The cache -----------------------------------------------------------------------------------------

// Which of the files are younger than the cache. Some people have thousands, and a disk answers several
// questions at once.
static std::vector<char> newer_files(const QByteArray &folder, const std::vector<QByteArray> &names,
                                     const QDateTime &cached)
{
    // Elements of char can be written by several threads at once, as each has its own byte. A
    // vector of bool packs its elements into shared words, and the threads would race.
    std::vector<char> newer(names.size());
    std::vector<std::jthread> askers;
    constexpr size_t asker_count = 4;
    // Each thread takes every fourth name from its own start. With 10 names, thread 0 asks for 0,
    // 4 and 8, and thread 3 for 3 and 7. With two names only two threads start.
    for (size_t first = 0; first < std::min(asker_count, names.size()); ++first)
        askers.emplace_back([&, first] {
            // A copied file can keep the date of its content.
            for (size_t i = first; i < names.size(); i += asker_count)
                newer[i] = fs_file_time(QFileInfo(QString::fromUtf8(folder + "/" + names[i]))) >= cached;
        });
    // Destroying a jthread joins it, so all answers are in before the result is returned.
    askers.clear();
    return newer;
}

// Brings the entries that have a file in the folder up to date. False when a file has no entry, or an entry
// has lost its file.
static bool mark_local_files(const QByteArray &folder, const QDateTime &cached)
{
    std::vector<bool> missing;
    for (int i = 0; i < head_index_count; ++i) {
        // Remembers which entries had a file when the cache was written. The loop over the folder
        // strikes out those that still have one, and what remains true has lost its file.
        missing.push_back(head_index[i].source_flags & HEADIDX_LOCAL);
        head_index[i].source_flags &= ~HEADIDX_LOCAL;
    }
    // These positions, like those in `missing`, hold only while the array keeps its order, so
    // sorting waits until the loop is over.
    const QHash<QByteArray, int> positions = positions_of_stems();
    bool changed = false;
    const std::vector<QByteArray> names = heads_folder_files(folder).names;
    const std::vector<char> newer = newer_files(folder, names, cached);
    for (size_t i = 0; i < names.size(); ++i) {
        const int position = positions.value(FixtureStem(names[i]).key(), -1);
        // Leaving halfway with changed flags does no harm to the result: read_cache then fails,
        // and headidx_generate builds the index from empty.
        if (position < 0)
            return false;
        HeadIndexEntry &entry = head_index[position];
        if (newer[i]) {
            fill_entry(entry, folder + "/" + names[i]);
            changed = true;
        }
        // Must come after fill_entry, which clears this bit.
        entry.source_flags |= HEADIDX_LOCAL;
        missing[position] = false;
    }
    if (changed) {
        headidx_sort();
        // Writing also gives the cache a new date, so the files just read don't count as newer at
        // the next start.
        headidx_write(headidx_folder_file("headindex.csv"));
    }
    return std::find(missing.begin(), missing.end(), true) == missing.end();
}

static bool read_cache(const QByteArray &folder, const QByteArray &cache)
{
    // The places of its fixtures changed with the library, for example by an update of the program.
    const QFileInfo library(headidx_folder_file("heads.all"));
    // A library younger than the cache makes the stored offsets useless, so the cache is turned
    // down before it is read.
    if (library.exists() && library.lastModified() > QFileInfo(cache).lastModified())
        return false;
    bool cut = false;
    // The order matters: headidx_read_csv fills the index and sets `cut`, and only a complete
    // index of at least 1000 entries is compared with the folder.
    if (headidx_read_csv(cache, &cut) < smallest_cache || cut ||
        !mark_local_files(folder, fs_file_time(QFileInfo(QString::fromUtf8(cache)))))
        return false;
    // The text file doesn't name the library to which its offsets belong, so the path is set here.
    headidx_set_library_path(headidx_folder_file("heads.all"));
    // An entry that comes neither from the library nor from a file can't be opened, so one of them
    // makes the whole cache invalid.
    return std::all_of(head_index, head_index + head_index_count, [](const HeadIndexEntry &entry) {
        return entry.source_flags & (HEADIDX_LIBRARY | HEADIDX_LOCAL);
    });
}

// With `force` the cache isn't even read. Otherwise any doubt about it leads to a full build,
// which then overwrites it.
int headidx_generate(int force)
{
    const QByteArray folder = headidx_folder_file("");
    const QByteArray cache = headidx_folder_file("headindex.csv");
    if (force || !read_cache(folder, cache)) {
        host_set_busy_timeout(300);
        host_info_message("Creating head index file...");
        headidx_generate_from_library(folder);
        headidx_write(cache);
        host_info_message("Completed head index file.");
        host_set_busy_timeout(0);
    }
    // User tags and loaded marks are not kept in the cache, so they are set again after either way
    // of getting the index.
    headidx_read_user_tags(headidx_folder_file("userheads.csv"));
    headidx_mark_loaded();
    used_heads_recheck();
    return 1;
}

int headidx_generate_default()
{
    return headidx_generate(0);
}

// Takes the folder's cache as it stands, without comparing dates or files. Without a cache the
// present index stays, and only tags and marks are renewed. The result tells whether the cache
// exists, not whether it could be read.
bool headidx_load_folder(const char *folder)
{
    const QByteArray cache = QByteArray(folder) + "/headindex.csv";
    const bool exists = QFileInfo::exists(QString::fromUtf8(cache));
    if (exists)
        headidx_read_csv(cache);
    headidx_read_user_tags(QByteArray(folder) + "/userheads.csv");
    headidx_mark_loaded();
    used_heads_recheck();
    return exists;
}
