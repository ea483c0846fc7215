// The index as record files: the whole of it, the entries of the heads folder, and the section inside the
// packed library. All are made of "Pi" records.

#include "engine/personality/index/index.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/index/index_fields.h"
#include "engine/show/settings/options.h"

#include <algorithm>
#include <cinttypes>
#include <cstring>

// ---- One entry -----------------------------------------------------------------------------------------

void headidx_write_record(FILE *file, const HeadIndexEntry *entry)
{
    // The order of fields comes from headidx_fields, which headidx_read_record walks too, so a
    // change to that table alters both directions at once.
    rf_printf(file, "Pi,");
    for (const HeadIndexField &field : headidx_fields) {
        if (field.kind == HeadIndexField::TEXT)
            rf_printf(file, "\"%s\",", rf_quote_ascii(headidx_text(*entry, field)));
        else
            rf_printf(file, "%s,", headidx_number_text(*entry, field).text);
    }
    // Channels are shifted by one so that zero stays free for "none": channel 0 is written as 01
    // and channel 9 as 0a. A missing channel leaves its field empty but keeps the comma, which
    // holds the later fields in place.
    for (const uint16_t channel : entry->attribute_channel) {
        if (channel < HEADIDX_NO_CHANNEL) // a byte holds no more
            rf_printf(file, "%02x,", channel + 1);
        else
            rf_printf(file, ",");
    }
    rf_printf(file, "%016" PRIx64 ",%s;\n", entry->library_offset, headidx_uuid_text(entry->uuid).text);
}

// Starts behind the "Pi" token, which the caller must have consumed already. The fields have to be
// taken in the order in which headidx_write_record puts them out, since nothing in a record names
// them.
void headidx_read_record(FILE *file, HeadIndexEntry *entry)
{
    for (const HeadIndexField &field : headidx_fields) {
        if (field.kind == HeadIndexField::TEXT)
            rf_read_text(file, headidx_text(*entry, field), field.size);
        else
            headidx_set_number(*entry, field,
                               field.kind == HeadIndexField::COUNT ? rf_read_int(file) : rf_read_hex32(file));
    }
    headidx_clean_stem(entry->file_stem);
    // Undoes the shift by one of the writer: 01 gives channel 0, and zero gives
    // HEADIDX_NO_CHANNEL.
    for (uint16_t &channel : entry->attribute_channel) {
        const uint8_t number = rf_read_hex8(file);
        channel = number ? number - 1 : HEADIDX_NO_CHANNEL;
    }
    entry->library_offset = rf_read_hex64(file);
    // The braced form takes 38 characters and a terminator, which fits here.
    char uuid[48];
    rf_read_text(file, uuid, sizeof uuid);
    headidx_parse_uuid(uuid, entry->uuid);
}

// Reads the next "Pi" records into the block. Fewer than `count` when the file ends before, also in the
// middle of one.
static uint32_t read_entries(FILE *file, HeadIndexEntry *entries, uint32_t count)
{
    uint32_t found = 0;
    char token[rf_field_size];
    while (found < count && rf_read_token(file, token)) {
        if (strcmp(token, "Pi"))
            continue;
        headidx_read_record(file, &entries[found]);
        // A record with further fields behind the UUID is still accepted, its rest being skipped.
        // If its end isn't reached even then, the entry isn't counted, though its slot has been
        // partly filled.
        if (!rf_record_ended)
            rf_skip_record(file);
        if (rf_record_ended)
            ++found;
    }
    return found;
}

// A record is never shorter than its commas. Counts from files are held against this before memory is taken.
static uint64_t most_entries(FILE *file, uint64_t position)
{
    // The 16 fields of the table and the 64 channels put 80 commas into each record. With 8000
    // bytes left behind the position, at most 100 entries can follow. A position at or behind the
    // end of the file allows none. The file is left standing at its end, so callers have to seek
    // before they read.
    constexpr int shortest_record = 80;
    if (fseek(file, 0, SEEK_END))
        return 0;
    const long size = ftell(file);
    return size > 0 && position < uint64_t(size) ? (size - position) / shortest_record : 0;
}

// ---- Plain record files --------------------------------------------------------------------------------

static void write_version(FILE *file)
{
    // The flag is shared by all record output, and the packer switches it on for its library;
    // these files are written plain.
    rf_scrambled_out = false;
    rf_printf(file, "V,%04x,\"Ardova 1\";\n", rf_format_version);
}

int headidx_write_records(const char *path)
{
    ReplaceFile target(QString::fromUtf8(path));
    if (!target.stream())
        return 0;
    host_log_debug("Starting write of rk format head index file");
    write_version(target.stream());
    for (int i = 0; i < head_index_count; ++i)
        headidx_write_record(target.stream(), &head_index[i]);
    if (!target.finish())
        return 0;
    host_log_debug("Completed write of head index file");
    return 1;
}

int headidx_write_local_cache(const char *path, uint64_t stamp)
{
    ReplaceFile target(QString::fromUtf8(path));
    if (!target.stream())
        return 0;
    // The count stands ahead of the entries, so it takes a pass of its own. Both passes must use
    // the same test, because the reader rejects a cache that holds fewer entries than it
    // announces.
    int count = 0;
    for (int i = 0; i < head_index_count; ++i)
        count += (head_index[i].source_flags & HEADIDX_LOCAL) != 0;
    write_version(target.stream());
    rf_printf(target.stream(), "Pl,%08x,%016" PRIx64 ";\n", count, stamp);
    for (int i = 0; i < head_index_count; ++i)
        if (head_index[i].source_flags & HEADIDX_LOCAL)
            headidx_write_record(target.stream(), &head_index[i]);
    return target.finish();
}

// Adds the announced entries of a local cache to the index. False when some are missing.
static bool add_cached_entries(FILE *file, uint32_t count)
{
    // With 300 entries in the index and 20 announced, the block has room for 320 and the new ones
    // are read into places 300 to 319. The present entries are copied in front only after that has
    // succeeded, so a failure leaves the index as it was.
    HeadIndexBlock block = headidx_make_block(size_t(head_index_count) + count);
    if (!block)
        return false;
    HeadIndexEntry *added = &block[head_index_count];
    if (read_entries(file, added, count) < count)
        return false;
    std::copy_n(head_index, head_index_count, block.get());
    // The origin is set here whatever the flags in the file say: these entries count as local and
    // not as part of the library.
    for (uint32_t i = 0; i < count; ++i)
        added[i].source_flags = (added[i].source_flags | HEADIDX_LOCAL) & ~HEADIDX_LIBRARY;
    headidx_replace(std::move(block), head_index_count + count);
    return true;
}

// Returns the stamp of the cache, or 0 when it can't be opened, has no "Pl" record or is
// incomplete. The lock is held throughout, as the index is both read and replaced.
uint64_t headidx_read_cache(const char *path)
{
    const std::lock_guard lock(head_index_lock);
    FILE *file = fopen(path, "rb");
    if (!file)
        return 0;
    // Measuring moves to the end of the file, hence the rewind.
    const uint64_t most = most_entries(file, 0);
    rewind(file);
    rf_scrambled_in = rf_bytewise = false;
    rf_clear_errors();
    rf_begin_read(file, path);

    uint64_t stamp = 0;
    uint32_t count = 0;
    char token[rf_field_size];
    // A "Pl" record that announces no entries doesn't end the loop; the file is then read to its
    // end and the stamp is kept.
    while (count == 0 && rf_read_token(file, token)) {
        if (strcmp(token, "Pl"))
            continue;
        count = rf_read_hex32(file);
        stamp = rf_read_hex64(file);
    }
    // An empty cache is valid and leaves the index alone. The limit is tested first, so that an
    // absurd count never reaches the allocation.
    const bool whole = count == 0 || (count <= most && add_cached_entries(file, count));
    fclose(file);
    host_set_busy_timeout(0);
    if (whole)
        return stamp;
    host_log_debug("Failed to read the local head index cache file.");
    return 0;
}

// ---- The section of the packed library -----------------------------------------------------------------

namespace
{

// What the "Pd" record holds. `position` is the byte offset of the first index entry; the packer
// writes 0 there until it knows the place.
struct LibraryHeader {
    uint64_t stamp = 0;
    uint32_t words[4] = {};
    uint32_t count = 0;
    uint64_t position = 0;
};

} // namespace

// The header stands among the first ten records, so that the fixtures behind it are never read for it.
static bool read_library_header(FILE *file, const char *path, LibraryHeader &header)
{
    rf_scrambled_in = rf_bytewise = false;
    // Reset first, so that a file without a "V" record doesn't keep the version of the one read
    // before.
    show_file_version = 0;
    rf_clear_errors();
    rf_begin_read(file, path);
    char token[rf_field_size];
    for (int i = 0; i < 10 && rf_read_token(file, token); ++i) {
        if (!strcmp(token, "V")) {
            show_file_version = rf_read_hex16(file);
        } else if (!strcmp(token, "PP")) {
            // The packer restarts its key behind each "PP" record, so the reader's key restarts at
            // the same point.
            rf_skip_record(file);
            rf_scrambled_in = false;
            rf_restart_key_in();
        } else if (!strcmp(token, "Pd")) {
            // The stamp comes as two halves, the high one first: 00000001,00000002 gives
            // 0x100000002. The cast has to come before the shift, since a 32-bit value can't be
            // shifted by 32.
            header.stamp = uint64_t(rf_read_hex32(file)) << 32;
            header.stamp |= rf_read_hex32(file);
            for (uint32_t &word : header.words)
                word = rf_read_hex32(file);
            header.count = rf_read_hex32(file);
            header.position = rf_read_hex64(file);
            return true;
        }
    }
    return false;
}

// The entries behind a header that has been read.
static int read_library_entries(FILE *file, const char *path, const LibraryHeader &header,
                                HeadIndexBlock &block)
{
    if (header.position == 0)
        return HEADLIB_NO_POSITION;
    uint32_t found = 0;
    // A count too large for the rest of the file skips the reading, leaves `found` at 0 and so
    // ends as HEADLIB_SHORT.
    if (header.count <= most_entries(file, header.position)) {
        block = headidx_make_block(header.count);
        if (!block)
            return HEADLIB_NO_MEMORY;
        // The packer restarts its key right before the first entry. The reader must therefore
        // restart its own after the jump, or the entries would be decoded with the wrong part of
        // the key.
        fseek(file, long(header.position), SEEK_SET);
        rf_scrambled_in = true;
        rf_restart_key_in();
        rf_begin_read(file, path);
        found = read_entries(file, block.get(), header.count);
    }
    if (found != header.count) {
        host_log_debug("Read Heads All Index: Found wrong number of heads in index, found:%u expected:%u",
                       found, header.count);
        return HEADLIB_SHORT;
    }
    return HEADLIB_READ;
}

static int read_library(FILE *file, const char *path)
{
    LibraryHeader header;
    if (!read_library_header(file, path, header))
        return HEADLIB_NO_INDEX;
    // Each word only ever rises: 5 against 3 in the header stays 5. This comes before the entries
    // are read, so it also holds when they turn out short.
    for (int i = 0; i < 4; ++i)
        show_library_words[i] = std::max(show_library_words[i], header.words[i]);
    HeadIndexBlock block;
    // Every failure returns here, before the path or the index has been touched.
    if (const int result = read_library_entries(file, path, header, block); result != HEADLIB_READ)
        return result;
    for (uint32_t i = 0; i < header.count; ++i)
        block[i].source_flags = (block[i].source_flags | HEADIDX_LIBRARY) & ~HEADIDX_LOCAL;
    headidx_set_library_path(path);
    headidx_replace(std::move(block), header.count);
    return HEADLIB_READ;
}

// Works on a block of its own and leaves head_index alone, but the reader's globals and
// show_file_version do change. The file must stand at its start, as the header is read from the
// current place. Any failure gives an empty list; otherwise the offsets follow the order of the
// entries.
std::vector<uint64_t> headidx_library_offsets(FILE *library, const char *path)
{
    LibraryHeader header;
    HeadIndexBlock block;
    std::vector<uint64_t> offsets;
    if (read_library_header(library, path, header) &&
        read_library_entries(library, path, header, block) == HEADLIB_READ)
        for (uint32_t i = 0; i < header.count; ++i)
            offsets.push_back(block[i].library_offset);
    return offsets;
}

int headidx_read_library(const char *path)
{
    const std::lock_guard lock(head_index_lock);
    if (!path_exists_or_resource(QString::fromUtf8(path)))
        return HEADLIB_MISSING;
    FILE *file = fopen(path, "rb");
    if (!file)
        return HEADLIB_CANNOT_OPEN;
    const int result = read_library(file, path);
    fclose(file);
    host_set_busy_timeout(0);
    // A short index has already been logged where it was counted.
    if (result == HEADLIB_NO_INDEX || result == HEADLIB_NO_POSITION)
        host_log_debug("The packed library %s has no index", path);
    return result;
}
