/*
 * Keeps the list of recent fixture types in memory and mirrors it in a CSV file. A use goes
 * through used_heads_touch, which settles the file name by the head index, removes what stood for
 * the same fixture and inserts the entry in sorted order. The list may grow too long in between,
 * until used_heads_write cuts it, saves it if asked and calls the callback. Loading and rechecking
 * send their entries down the same path.
 */
#include "engine/personality/match/used_heads.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/files/text_lines.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index_array.h"
#include "engine/show/heads/personality.h"

#include <QDateTime>
#include <QDir>
#include <algorithm>
#include <cinttypes>
#include <string_view>
#include <tuple>
#include <utility>

std::vector<UsedHead> used_heads;
QString used_heads_path;
std::function<void()> used_heads_changed;

constexpr size_t most_used_heads = 25;

// ---- Entries ----

void used_head_init(UsedHead *entry, const char *manufacturer, const char *short_name, const char *mode,
                    const char *file_name, int64_t time)
{
    // The file name must not be null, as its length is taken. One of three characters or fewer is
    // stored as empty.
    headidx_set_text(entry->manufacturer, manufacturer);
    headidx_set_text(entry->short_name, short_name);
    headidx_set_text(entry->mode, mode);
    headidx_set_text(entry->file_name, strlen(file_name) > 3 ? file_name : "");
    entry->time = time;
}

void used_head_copy(UsedHead *entry, const UsedHead &source)
{
    // Without this test a record copied onto itself would have its texts read and written in the
    // same place.
    if (entry != &source)
        used_head_init(entry, source.manufacturer, source.short_name, source.mode, source.file_name,
                       source.time);
}

static std::tuple<std::string_view, std::string_view, std::string_view> used_names(const UsedHead &entry)
{
    // The views point into the entry, so they are good only while it lives and stays unchanged.
    return {entry.manufacturer, entry.short_name, entry.mode};
}

bool used_heads_less(const UsedHead &a, const UsedHead &b)
{
    // The names order entries of the same time, such as those that used_heads_add_list adds
    // together.
    return a.time != b.time ? a.time > b.time : used_names(a) < used_names(b);
}

bool used_head_same(const UsedHead &a, const UsedHead &b)
{
    // If either record lacks a file name, the three names decide instead.
    return *a.file_name && *b.file_name ? !strcmp(a.file_name, b.file_name) : used_names(a) == used_names(b);
}

// ---- The list ----

// False when the library has no such fixture. Without an index a given name is believed.
static bool settle_file_name(UsedHead &entry)
{
    if (!head_index_count && *entry.file_name) {
        headidx_set_text(entry.file_name, FixtureStem(entry.file_name).file_name());
        return true;
    }
    // The file name is tried before the names. An entry with the stem "Acme_Spot" gives
    // "Acme_Spot.hed"; if none is found, the name stays as it was given.
    const HeadIndexEntry *listed = headidx_find_by_file_name(entry.file_name);
    if (!listed)
        listed = headidx_find_by_names(entry.manufacturer, entry.short_name, entry.mode);
    if (listed)
        headidx_set_text(entry.file_name, QByteArray(listed->file_stem) + ".hed");
    return listed;
}

// Dimmers and bitmaps come into a show by themselves.
static bool worth_listing(const UsedHead &entry)
{
    const std::string_view manufacturer = entry.manufacturer, name = entry.short_name, mode = entry.mode;
    return manufacturer.size() >= 2 && name.size() >= 2 && !(manufacturer == "Generic" && name == "Dimmer") &&
           !(name == "LED3Ch" && mode == "VDIM") && name.find("Bitmap") == name.npos;
}

void used_heads_touch(UsedHead entry)
{
    if (!*entry.manufacturer || !*entry.short_name)
        return;
    // Settling can change the file name, and a listed record may agree with the old one or the new
    // one, so both are compared.
    const UsedHead given = entry;
    const bool in_library = settle_file_name(entry);
    // Removal doesn't depend on the test below: a fixture that has left the library also leaves
    // the list.
    std::erase_if(used_heads, [&](const UsedHead &listed) {
        return used_head_same(listed, given) || used_head_same(listed, entry);
    });
    if (in_library && worth_listing(entry))
        used_heads.insert(std::lower_bound(used_heads.begin(), used_heads.end(), entry, used_heads_less),
                          entry);
}

static void touch_personality(const Personality &personality, int64_t time)
{
    UsedHead entry;
    used_head_init(&entry, personality.manufacturer, personality.short_name, personality.mode,
                   personality.file_stem, time);
    used_heads_touch(entry);
}

void used_heads_add(const Personality *personality)
{
    if (personality)
        touch_personality(*personality, QDateTime::currentMSecsSinceEpoch());
    used_heads_write(true);
}

void used_heads_add_list(const Personality *first)
{
    const int64_t now = QDateTime::currentMSecsSinceEpoch();
    for (const Personality *personality = first; personality; personality = personality->next)
        touch_personality(*personality, now);
    used_heads_write(true);
}

void used_heads_recheck()
{
    // The old list is moved out first, because touching inserts into `used_heads` and would
    // invalidate the iterators of a loop over it. Entries keep their times.
    for (const UsedHead &entry : std::exchange(used_heads, {}))
        used_heads_touch(entry);
    used_heads_write(true);
}

int used_heads_count()
{
    return int(used_heads.size());
}

UsedHead used_heads_at(int index)
{
    return index >= 0 && index < used_heads_count() ? used_heads[size_t(index)] : UsedHead{};
}

void used_heads_clear()
{
    // Neither the file nor the callback learns of this until used_heads_write is called.
    used_heads.clear();
}

void used_heads_set_callback(std::function<void()> callback)
{
    used_heads_changed = std::move(callback);
}

// ---- The file ----

static bool write_used_heads_file()
{
    ReplaceFile file(used_heads_path);
    if (!file.stream())
        return false;
    fputs("V1.1\n", file.stream());
    // The time is written in hexadecimal, 1000 ms as 3e8, and touch_line reads it with base 16.
    for (const UsedHead &entry : used_heads)
        fprintf(file.stream(), "%s,%s,%s,%" PRIx64 ",%s\n", entry.manufacturer, entry.short_name, entry.mode,
                uint64_t(entry.time), entry.file_name);
    return file.finish();
}

void used_heads_write(bool to_file)
{
    // The list is sorted, so the oldest entries are cut off. The minimum keeps a shorter list from
    // being filled up with empty records.
    used_heads.resize(std::min(used_heads.size(), most_used_heads));
    if (to_file && !used_heads_path.isEmpty() && !write_used_heads_file())
        used_heads_path.clear();
    if (used_heads_changed)
        used_heads_changed();
}

// The line behind the version, or 0 when there is no version that can be read.
static size_t first_entry_line(const std::vector<QByteArray> &lines)
{
    // Lines before the version are passed over. "V1.1" and "V1" are accepted, the latter because a
    // missing second number counts as 1; "V1.0" and "V2.0" give 0.
    for (size_t i = 0; i < lines.size(); ++i) {
        const QByteArray line = lines[i].trimmed();
        const QList<QByteArray> version = line.mid(1).split('.');
        if (line.startsWith('V') && version[0].toInt() > 0)
            return version[0].toInt() == 1 && version.value(1, "1").toInt() >= 1 ? i + 1 : 0;
    }
    return 0;
}

static void touch_line(const QByteArray &line)
{
    // The file name is the fifth field and may be missing. A time that can't be read becomes 0,
    // which sorts the entry to the end.
    QList<QByteArray> fields = line.split(',');
    if (fields.size() < 4)
        return;
    for (QByteArray &field : fields)
        field = field.trimmed();
    UsedHead entry;
    used_head_init(&entry, fields[0], fields[1], fields[2], fields.value(4),
                   fields[3].toLongLong(nullptr, 16));
    used_heads_touch(entry);
}

void used_heads_load(const QString &folder)
{
    const QDir directory(folder);
    if (folder.isEmpty() || !directory.exists() || !directory.isReadable())
        return;
    // Set before the file is read, so that a later write can create a file that doesn't exist yet.
    used_heads_path = directory.absoluteFilePath("used_heads.csv");
    const TextLines file = text_lines_read(used_heads_path);
    const size_t first = first_entry_line(file.lines);
    if (!first)
        return;
    // Comment lines don't count towards the limit, but lines that touch_line drops do.
    for (size_t i = first, taken = 0; i < file.lines.size() && taken < most_used_heads; ++i) {
        if (file.lines[i].trimmed().startsWith('#'))
            continue;
        touch_line(file.lines[i]);
        ++taken;
    }
    used_heads_write(false);
}
