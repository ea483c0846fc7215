// The head index: one entry for every fixture type that the console can patch, from the packed library
// "heads.all" and from the ".hed" files of the heads folder. Fixtures are listed, searched and matched here
// without opening their files.
#pragma once

#include <QString>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <map>
#include <mutex>

struct Personality;

// Bits of `source_flags`.
enum HeadIndexSource : uint32_t {
    HEADIDX_LIBRARY = 0x01,       // in the packed library
    HEADIDX_LOCAL = 0x02,         // a file of the heads folder
    HEADIDX_MULTI_PATCH = 0x04,   // has multi-patch parts
    HEADIDX_EMITTERS = 0x08,      // every emitter has a name, a colour and a luminosity
    HEADIDX_CIE_XY = 0x10,        // this mode mixes by CIE x and y
    HEADIDX_MODEL_CIE_XY = 0x20,  // some mode of the model does
    HEADIDX_SAME_CHANNELS = 0x40, // the model's only mode, or one of several with its channel count
};

// Bits of `library_flags` that belong to the index; they are cleared whenever the word is written to a file.
constexpr uint32_t HEADIDX_USER_TAG = 0x80000000;
constexpr uint32_t HEADIDX_LOADED = 0x40000000;

constexpr int HEADIDX_ATTRIBUTES = 64;
constexpr uint16_t HEADIDX_NO_CHANNEL = 255;

struct HeadIndexEntry {
    char manufacturer[50];
    char name[50];
    char mode[50];
    char file_stem[160]; // of the personality file, without folder and ".hed"
    char capture_manufacturer[50];
    char capture_name[50];
    char wyg_name[80];
    char alias[80]; // stands for the name in sorting and matching when not empty
    char origin_stem[160];
    uint16_t channel_count; // element channels included
    uint16_t rdm_manufacturer;
    uint16_t rdm_model;
    uint16_t rdm_personality;
    uint32_t icon_id;
    uint32_t library_flags;
    int32_t match_score; // scratch of the fixture matcher, never stored
    uint32_t source_flags;
    uint64_t library_offset; // of the personality's records inside "heads.all", 0 = not there
    uint16_t attribute_channel[HEADIDX_ATTRIBUTES];
    uint8_t uuid[16];
};

extern HeadIndexEntry *head_index;
extern int head_index_count;
extern std::recursive_mutex head_index_lock; // held by whatever replaces or grows the array
extern std::map<int, int> head_index_hints;  // upper-case initial of a manufacturer -> its first entry
extern char head_library_path[512];          // the "heads.all" whose index was read last

// ---- Building and keeping the index --------------------------------------------------------------------

int headidx_generate(int force); // the start-up build: reads the cache unless it is stale or `force` is set
int headidx_generate_default();
int headidx_generate_from_library(const char *folder); // the number of entries
bool headidx_update_file(const char *path);
int headidx_refresh_file(const char *path); // updates the index, and rewrites the cache
bool headidx_update_local_file(const char *path);
int headidx_fill_from_file(const char *path, int position);
void headidx_fill_attribute_channels();
void headidx_mark_loaded();
bool headidx_load_folder(const char *folder);
void headidx_sort();
void headidx_build_hints();
void headidx_alloc(int count);
int headidx_compare(const HeadIndexEntry *a, const HeadIndexEntry *b);

// ---- Files of the index --------------------------------------------------------------------------------

int headidx_read_library(const char *path); // 0 = read, see HeadLibraryResult
// Gives the number of entries. `cut` tells that the file ends in the middle of one, or has none so long.
int headidx_read_csv(const char *path, bool *cut = nullptr);
int headidx_write(const char *path);
int headidx_write_records(const char *path);
int headidx_write_local_cache(const char *path, uint64_t stamp);
uint64_t headidx_read_cache(const char *path);               // the stamp, 0 when the file is missing or short
void headidx_read_record(FILE *file, HeadIndexEntry *entry); // after its type token "Pi"
void headidx_write_record(FILE *file, const HeadIndexEntry *entry);

enum HeadLibraryResult {
    HEADLIB_READ = 0,
    HEADLIB_MISSING = 1,
    HEADLIB_NO_INDEX = 2,
    HEADLIB_CANNOT_OPEN = 3,
    HEADLIB_NO_MEMORY = 4,
    HEADLIB_NO_POSITION = 5,
    HEADLIB_SHORT = 6,
};

// ---- The packed library --------------------------------------------------------------------------------

// A stream at the first record of this personality inside "heads.all", ready for rf_begin_read, or null.
// The caller closes it.
FILE *headlib_open_personality(const char *name);
bool headlib_is_whole(const QString &path); // whether the library's fixtures can be opened, but for a few
void headidx_update_done(
    const QString &file); // the end of headlib_request_update and headlib_download_update
int headidx_reset_local_heads();

// ---- Lookups -------------------------------------------------------------------------------------------

int headidx_count();
int headidx_count_alias();
HeadIndexEntry *headidx_entry(int i);
int headidx_initial_count();
int headidx_initial_position(const char *text);
const char *headidx_library_path();
void headidx_set_library_path(const char *path);
bool headidx_try_lock();
void headidx_unlock();

int pers_hed_path(const char *stem, char *out, size_t size); // "<show>/heads/<stem>.hed"; 0 when it was cut
int headidx_entry_path(const HeadIndexEntry *entry, char *out, size_t size);
int pers_locate_hed_file(const char *name, char *out, size_t size); // 1 when a file or an entry was found

HeadIndexEntry *headidx_find_by_file(const char *name);
HeadIndexEntry *headidx_find_by_file_name(const char *name);
HeadIndexEntry *headidx_find_by_names(const char *manufacturer, const char *name, const char *mode);

// `out` has room for 160 characters in these.
int headidx_find_file_folded(char *out, const char *name);
int headidx_lookup_path(const char *manufacturer, const char *name, const char *mode, char *out);
int headidx_find_by_origin(const char *name, char *out);

// Each output has the size of its field in HeadIndexEntry.
int headidx_library_names(const char *stem, char *manufacturer, char *name, char *mode, char *alias);
int headidx_capture_names(const char *stem, const char *label, char *manufacturer, char *name);

int headidx_count_modes(const Personality *personality);
int headidx_mode_count(const char *file_stem);
const char *headidx_mode_file(const char *file_stem, int n);
bool headidx_set_library_offset(const char *name, uint64_t offset);
void headidx_clear_library_offset();
int headidx_fill_visualiser_names(Personality *personality, int overwrite);
void headidx_mark_model_groups();
