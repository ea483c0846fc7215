/*
 * Finds icons by name for ranges, presets and palettes. icons_auto_map must run first: it writes
 * the search keys into the icon cache and then loads the word list, whose entries are themselves
 * resolved through those keys. icon_find_by_name then tries whole names before parts, in the word
 * list and in the cache. The functions that serve a fixture type or the whole show load the list
 * once, hand out icons and clear the list again.
 */
#include "engine/personality/icons/icon_map.h"

#include <QFile>
#include <cstdio>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

#include "engine/foundation/files/files.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/icons/icon_cache.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// The kind sits in the top byte, so these are the first ids of their kinds: colours is 0x06000000.
// A search starts there and runs upwards.
constexpr uint32_t positions = icon_id_of(ICON_POSITIONS, 0), colours = icon_id_of(ICON_COLOURS, 0),
                   gobos = icon_id_of(ICON_FIRST_GOBO, 0);

// The icon is 0 when the cache has none of the listed name. Such a word stays in the list, but
// find_word passes over it.
struct MappedWord {
    QString key;
    uint32_t icon;
};
// Kept in the order of the file: when two words fit, the earlier line wins.
std::vector<MappedWord> icon_auto_map;

// Both sides of a comparison must go through this: "Congo Blue" and "congo blue" both become
// "congoblue".
QString search_key(const QString &name)
{
    return name.toLower().remove(' ');
}

uint32_t find_word(const auto &fits)
{
    for (const MappedWord &word : icon_auto_map)
        if (word.icon && fits(word.key))
            return word.icon;
    return 0;
}

// Gives the lowest fitting id from `lowest` on. The limit has no upper end: a search from
// 0x06000000 takes a built-in colour first, but goes on to split colours and gobos when none fits.
uint32_t find_icon(uint32_t lowest, const auto &fits)
{
    // The lock covers the walk, as other threads may change the cache. An id is returned and not
    // an entry, so the result can be used after the lock is gone.
    const IconLock lock = icon_cache_lock();
    const auto &icons = icon_cache_entries();
    for (auto icon = icons.lower_bound(lowest); icon != icons.end(); ++icon)
        if (fits(icon->second.search_key))
            return icon->first;
    return 0;
}

uint32_t lowest_for_attribute(uint32_t attribute)
{
    switch (attribute) {
    case ATTRIB_PAN:
    case ATTRIB_TILT:
        return positions;
    case ATTRIB_COL1:
    case ATTRIB_COL2:
    case ATTRIB_AMBER:
    case ATTRIB_UVLIME:
        return colours;
    case ATTRIB_GOBO1:
    case ATTRIB_GOBO2:
    case ATTRIB_GOBO3:
    case ATTRIB_GOBO4:
        return gobos;
    }
    // No kind is preferred for other attributes: the search covers the whole cache.
    return 0;
}

uint32_t lowest_for_preset(const Preset &preset)
{
    switch (preset.options & PRESET_OPTIONS_CLASS) {
    case PRESET_OPTIONS_POS:
        return positions;
    case PRESET_OPTIONS_COLOUR:
        return colours;
    case PRESET_OPTIONS_BEAM:
        return gobos;
    }
    return 0;
}

bool replaces_icons()
{
    constexpr int replace_key = 2;
    return key_held[replace_key];
}

// The word list must be loaded before this. `use_map` governs the presets alone; ranges go through
// icon_auto_for_range, which uses the words in either case.
void give_icons(Personality &personality, bool replace, bool use_map)
{
    for (int i = 0; i < personality.range_count; ++i)
        if (replace || !personality.ranges[i].icon)
            icon_auto_for_range(&personality, &personality.ranges[i], false);
    for (Preset *preset = personality.presets; preset; preset = preset->next)
        if (replace || !preset->icon)
            preset->icon = icon_find_by_name(preset->name, lowest_for_preset(*preset), use_map, false);
}

} // namespace

// A whole name counts more than a part: else "Blue" would get the icon for the word "congo blue". Every name
// contains an empty one, which finds none.
uint32_t icon_find_by_name(const char *name, uint32_t lowest, bool use_map, bool exact_only)
{
    const QString key = search_key(name);
    const auto is_key = [&](const QString &other) { return other == key; };
    // An icon from the word list is taken whatever its kind: `lowest` limits only the searches in
    // the cache.
    uint32_t icon = use_map ? find_word(is_key) : 0;
    if (!icon && !key.isEmpty())
        icon = find_icon(lowest, is_key);
    if (icon || exact_only)
        return icon;
    if (use_map)
        icon = find_word([&](const QString &word) { return word.indexOf(key) > 0; });
    // Here the word is a part of the name: "Dark Blue" becomes "darkblue" and gets the icon of the
    // word "blue".
    if (!icon && use_map)
        icon = find_word([&](const QString &word) { return key.contains(word); });
    // The last try turns it round: the name is a part of an icon's name, so "blue" can find
    // "congoblue".
    if (!icon && !key.isEmpty())
        icon = find_icon(lowest, [&](const QString &other) { return other.contains(key); });
    return icon;
}

// ---- The word list ---------------------------------------------------------------------------------------

int icon_map_load(const char *path)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path, "r"), fclose);
    if (!file)
        return 0;
    constexpr int longest_key = 159;
    char line[10000], word[sizeof line], icon[sizeof line];
    while (fgets(line, sizeof line, file.get())) {
        line[strcspn(line, "\n")] = 0;
        *word = *icon = 0;
        const int second = csv_next_field(line, 0, word, sizeof word);
        csv_next_field(line, second, icon, sizeof icon);
        // The icon's name must match whole and without the word list, which is still being filled.
        // Keys are cut to 159 characters, names that are looked up are not, so a longer name can't
        // equal its own entry.
        icon_auto_map.push_back(
            {search_key(word).left(longest_key), icon_find_by_name(icon, 0, false, true)});
    }
    return 1;
}

void icon_map_clear()
{
    icon_auto_map.clear();
}

// On failure the list is left empty and 0 tells the callers to change nothing.
int icons_auto_map()
{
    {
        // The block ends the lock before the list is read from disk. Until then the entries are
        // used by reference, so it has to be held throughout.
        const IconLock lock = icon_cache_lock();
        for (auto &[id, icon] : icon_cache_entries()) {
            // Only the name is needed here, so the pictures aren't loaded.
            if (icon.name.isEmpty())
                icon_load_file(&icon, false);
            icon.search_key = search_key(icon.name);
        }
    }
    const QString list = fs_join2(fs_join2(datadir_show_folder(), "icons"), "autoiconmap.csv");
    if (icon_map_load(QFile::encodeName(list)))
        return 1;
    icon_map_clear();
    return 0;
}

// ---- Giving icons ----------------------------------------------------------------------------------------

int icon_auto_for_range(Personality *personality, PersonRange *range, bool load_map_first)
{
    // give_icons passes false for `load_map_first`, since its caller has read the list once for
    // all ranges.
    if (!personality || !range || (load_map_first && !icons_auto_map()))
        return 0;
    // A range whose channel number lies outside the fixture type has no attribute to go by and is
    // searched for among all icons.
    const uint32_t lowest = range->channel < personality->channel_count
                                ? lowest_for_attribute(personality->channels[range->channel].attribute)
                                : 0;
    // A search that finds nothing writes 0 over the icon the range had.
    range->icon = icon_find_by_name(range->name, lowest, true, false);
    return range->icon != 0;
}

int icons_auto_for_personality(Personality *personality)
{
    if (!personality || !icons_auto_map())
        return 0;
    give_icons(*personality, replaces_icons(), true);
    icon_map_clear();
    return 1;
}

int icons_auto_for_all()
{
    if (!icons_auto_map())
        return 0;
    // Fixture types only have gaps filled here, even with the key held; the key counts for the
    // palettes below. The word list serves the ranges alone in this function.
    for (Personality *personality = personalities; personality; personality = personality->next)
        give_icons(*personality, false, false);
    constexpr std::pair<int, uint32_t> tables[] = {{1, positions}, {2, colours}, {3, gobos}};
    for (const auto &[table, lowest] : tables)
        for (Palette *palette : palette_tables[table])
            if (palette && (replaces_icons() || !palette->icon))
                palette->icon = icon_find_by_name(palette->name, lowest, false, false);
    icon_map_clear();
    return 1;
}
