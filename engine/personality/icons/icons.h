// Icons: small pictures of colours, gobos, heads and cues, and the cache that holds them.
//
// An icon id has its kind in the top byte and a number within the kind below. Each icon lies in a file of its
// own, "icon0a000001.ac2", in the folder "icons" of the show, the data directory or the resources.
#pragma once

#include "engine/foundation/files/cipher.h"

#include <QByteArray>
#include <QIcon>
#include <QPoint>
#include <QString>
#include <cstdint>
#include <cstdio>
#include <mutex>

class QPainter;

enum IconKind : uint32_t {
    ICON_ATTRIBUTES = 0x01,
    ICON_ATTRIBUTE_VALUES = 0x02,
    ICON_FX = 0x03,
    ICON_LAMPS = 0x04,
    ICON_POSITIONS = 0x05,
    ICON_COLOURS = 0x06, // the built-in colours, see the personality library
    ICON_SPLIT_COLOURS = 0x07,
    ICON_MIXED_COLOURS = 0x08,
    ICON_CURVES = 0x09,
    ICON_FIRST_GOBO = 0x0A, // the gobo kinds, see icon_kind_name
    ICON_LAST_GOBO = 0x1F,
    ICON_MEDIA = 0x20,
    ICON_HEADS = 0x21,
    ICON_MENU_TABS = 0x22,
    ICON_ACTIONS = 0x23,
    ICON_PLOT_SYMBOLS = 0x24,
    ICON_USER = 0x29,           // belong to the show
    ICON_USER_SNAPSHOTS = 0x2A, // cue snapshots; the number is a user slot
    ICON_IMPORTED = 0x2B,
};

constexpr int ICON_USER_SLOTS = 5000;

constexpr uint32_t icon_id_of(uint32_t kind, uint32_t number)
{
    return kind << 24 | number;
}

constexpr uint32_t icon_kind(uint32_t id)
{
    return id >> 24;
}

struct IconCacheEntry {
    uint32_t id = 0;
    uint64_t last_used = 0; // engine tick
    bool circular = false;  // drawn inside a disc
    bool colour = false;
    bool duplicate = false; // an icon of the same kind with a lower number has the same name
    QString name;
    QIcon image; // null until the file was read
    QIcon second_image;
    QString search_key; // the name in lower case without blanks
};

// ---- Ids and names -------------------------------------------------------------------------------------

const char *icon_kind_name(uint32_t kind); // null for a kind without a name
bool icon_is_circular(uint32_t id);
bool icon_is_colour(uint32_t id);

QString icon_file_base_name(uint32_t id);
QString icon_file_name(uint32_t id); // in the show's folder
QString icon_legacy_file_name(const IconCacheEntry *entry);
uint32_t icon_id_from_path(const QString &path);
uint32_t icon_id_from_file_name(const QString &name);
QString icon_name_from_file_name(const QString &name);

// ---- The cache -----------------------------------------------------------------------------------------

// Several threads use the cache. Each call locks it for itself; hold this lock for as long as you use an
// entry.
using IconLock = std::unique_lock<std::recursive_mutex>;
IconLock icon_cache_lock();

void icon_cache_insert(uint32_t id, const IconCacheEntry &entry);
IconCacheEntry *icon_cache_find(uint32_t id);
IconCacheEntry *icon_get(uint32_t id); // never null; the images are empty, ready to be filled
void icon_touch(IconCacheEntry *entry);
int icon_cache_remove(uint32_t id);
void icon_cache_clear();
void icons_forget_pictures();            // pictures are read from their files again
uint32_t icon_nth_show_icon(int n);      // n from 0; 0 after the last
const char *icon_name_text(uint32_t id); // valid until this thread's next call
uint32_t icon_first_free_id(uint32_t start);
void icons_mark_duplicates();
uint32_t icon_duplicate_first(uint32_t id); // the icon that a duplicate repeats, or 0

// Fills the cache with the ids of the icon files: of one folder, or of all places with null.
void icons_build_index(const char *folder);
void icons_reload();

// ---- Slots of user snapshots ---------------------------------------------------------------------------

void icon_user_ids_clear();
void icon_user_ids_rebuild(); // marks the slots that the show uses
bool icon_user_id_in_use(uint32_t id);
uint32_t icon_alloc_user_id(); // 0 when all slots are taken

// ---- Files ---------------------------------------------------------------------------------------------

bool icon_format_valid(int code);
int icon_stream_version();

QString icon_find_file(const IconCacheEntry *entry); // empty when there is none
bool icon_file_exists(const IconCacheEntry *entry);
void icon_load_file(IconCacheEntry *entry, bool with_images);
int icon_decode_file(IconCacheEntry *entry, const QByteArray &file, bool with_images);
QByteArray icon_encode_file(const IconCacheEntry *entry, const QByteArray &salt = cipher_salt());
// Into a folder, or with an empty one into the show's. 0 when the file could not be written.
int icon_save_file(const IconCacheEntry *entry, const QString &folder);

// The older form, a record file.
int icon_read_record_file(const char *path);
int icon_read_record(FILE *file); // call this after the record's "I" was read
int icon_read_legacy_name(const char *path, char *name);
int icon_write_record_file(const char *path, const IconCacheEntry *entry);
constexpr int ICON_LEGACY_NAME_SIZE = 16;

// ---- Drawing -------------------------------------------------------------------------------------------

// Adds a framed variant of each picture, which is drawn in the disabled mode.
void icon_make_framed(QIcon *icon);
void icon_entry_make_framed(IconCacheEntry *entry);

// Both give 0 when nothing is to be drawn: no entry, or icons are switched off. `styled` draws a disc behind
// a circular icon.
int icon_paint(QPainter *painter, const QPoint &position, int width, int height, IconCacheEntry *entry,
               bool highlight, bool styled, QIcon::Mode mode);
int icon_paint_scaled(QPainter *painter, const QPoint &position, int width, int height, IconCacheEntry *entry,
                      bool highlight, bool styled, QIcon::Mode mode);
