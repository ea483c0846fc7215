// Fixtures inside "heads.all". Each starts with a "PP" record that names its file; behind it stand the lines
// of that file, scrambled from the start of the key.

#include "engine/personality/index/index.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/plain_files.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/records/record_file.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/heads_folder.h"
#include "engine/personality/index/index_array.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"

#include <QFile>
#include <algorithm>
#include <cstring>
#include <strings.h>

// ---- Opening one fixture -------------------------------------------------------------------------------

static void restart_scrambled_reading()
{
    rf_scrambled_in = true;
    rf_restart_key_in();
    rf_restart_key_out();
}

// Whether a fixture's records begin where the index says.
static bool seek_to_records(FILE *file, uint64_t offset)
{
    if (fseek(file, long(offset), SEEK_SET))
        return false;
    restart_scrambled_reading();
    char token[rf_field_size];
    if (!rf_begin_read(file, nullptr) || !rf_read_token(file, token) ||
        (strcmp(token, "V") && strcmp(token, "P")))
        return false;
    restart_scrambled_reading();
    return fseek(file, long(offset), SEEK_SET) == 0;
}

static FILE *open_by_index(const char *file_name)
{
    const HeadIndexEntry *entry = headidx_find_by_file(file_name);
    if (!entry || !entry->library_offset)
        return nullptr;
    FILE *file = fopen(head_library_path, "rb");
    if (!file)
        return nullptr;
    rf_bytewise = true;
    if (seek_to_records(file, entry->library_offset))
        return file;
    host_log_debug("Failed to find head %s using index", file_name);
    fclose(file);
    return nullptr;
}

static FILE *open_by_scan(const char *file_name)
{
    FILE *file = fopen(head_library_path, "rb");
    if (!file)
        return nullptr;
    rf_bytewise = true;
    restart_scrambled_reading();
    rf_begin_read(file, nullptr);
    char token[rf_field_size];
    while (rf_read_token(file, token)) {
        if (strcmp(token, "PP"))
            continue;
        char name[100];
        rf_read_text(file, name, sizeof name);
        rf_skip_record(file);
        restart_scrambled_reading();
        if (!strcasecmp(name, file_name))
            return file;
    }
    fclose(file);
    return nullptr;
}

FILE *headlib_open_personality(const char *name)
{
    rf_scrambled_out = false;
    restart_scrambled_reading();
    const QByteArray file_name = FixtureStem(name).file_name();
    FILE *file = show_library_index_option & 1 ? open_by_index(file_name) : nullptr;
    if (!file)
        file = open_by_scan(file_name);
    if (!file)
        rf_bytewise = rf_scrambled_in = false;
    return file;
}

// ---- A new library -------------------------------------------------------------------------------------

bool headlib_is_whole(const QString &path)
{
    // A few fixtures that the maker has packed badly are no reason to go without all others.
    constexpr size_t FIXTURES_PER_DAMAGED = 10;
    const std::lock_guard lock(head_index_lock);
    const QByteArray name = QFile::encodeName(path);
    FILE *file = fopen(name, "rb");
    if (!file)
        return false;
    const std::vector<uint64_t> offsets = headidx_library_offsets(file, name);
    rf_bytewise = true;
    const size_t damaged = std::count_if(offsets.begin(), offsets.end(),
                                         [file](uint64_t offset) { return !seek_to_records(file, offset); });
    rf_bytewise = rf_scrambled_in = false;
    fclose(file);
    if (damaged)
        log_printf(LEVEL_ERROR, "%s: %zu of %zu fixtures are damaged", name.constData(), damaged,
                   offsets.size());
    return damaged * FIXTURES_PER_DAMAGED < offsets.size();
}

void headidx_update_done(const QString &file)
{
    if (file.isEmpty())
        return;
    headidx_generate(1);
    cmd_report("Updated to latest heads", 0);
}

int headidx_reset_local_heads()
{
    // Without the library there is nothing to go back to, and the files may be the only copies.
    if (headidx_read_library(headidx_folder_file("heads.all")) != HEADLIB_READ) {
        host_log_debug("The fixtures stay: the packed library can't be read");
        return 0;
    }
    const QByteArray folder = headidx_folder_file("");
    for (const QByteArray &name : heads_folder_files(folder).names)
        file_remove(folder + "/" + name);
    file_remove(headidx_folder_file("heads.exp"));
    headidx_generate(0);
    return 1;
}
