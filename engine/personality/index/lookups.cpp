// Searches over the head index. Most names begin with their manufacturer, so a search starts at the first
// entry of that initial.

#include "engine/personality/index/index.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index_array.h"
#include "engine/show/heads/queries.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <strings.h>
#include <unordered_map>

// ---- Plain access --------------------------------------------------------------------------------------

int headidx_count()
{
    return head_index_count;
}

int headidx_count_alias()
{
    return headidx_count();
}

// The pointer leads into the index itself, so writing through it changes the index, and it
// shouldn't be kept across a replacement of the entries. An index out of range gives null.
HeadIndexEntry *headidx_entry(int i)
{
    return i >= 0 && i < head_index_count ? &head_index[i] : nullptr;
}

const char *headidx_library_path()
{
    return head_library_path;
}

void headidx_set_library_path(const char *path)
{
    headidx_set_text(head_library_path, path);
}

// ---- Paths ---------------------------------------------------------------------------------------------

int pers_hed_path(const char *stem, char *out, size_t size)
{
    // Without a buffer there is nothing to do. Otherwise `out` is emptied first, so that a name
    // which yields no file name leaves an empty string.
    if (!out || !size)
        return 0;
    *out = 0;
    const QByteArray name = FixtureStem(fs_safe_name(QString::fromUtf8(stem)).toUtf8()).file_name();
    if (name.isEmpty())
        return 0;
    const QByteArray path = headidx_folder_file(name);
    headidx_set_text(out, size, path);
    // The terminator needs a byte too: 255 characters fit a buffer of 256, but 256 don't. `out`
    // has been written by then, so the result must be checked to know whether the path is whole.
    if (size_t(path.size()) < size)
        return 1;
    host_log_debug("Unable to patch head, file path too long.");
    return 0;
}

int headidx_entry_path(const HeadIndexEntry *entry, char *out, size_t size)
{
    return entry ? pers_hed_path(entry->file_stem, out, size) : 0;
}

// Tries the name as given, then looks for another spelling in the index. The result is 1 as soon
// as the index knows the fixture, even if no file of its own exists; `out` then holds just the
// stem with ".hed" and no folder.
int pers_locate_hed_file(const char *name, char *out, size_t size)
{
    // The result can be ignored here, since the check for existence decides.
    pers_hed_path(name, out, size);
    if (path_exists_or_resource(QString::fromUtf8(out)))
        return 1;
    char stem[sizeof HeadIndexEntry::file_stem];
    if (!headidx_find_file_folded(stem, name))
        return 0;
    // A file of its own in another spelling, or else no folder: opening that leads to the packed library.
    if (!pers_hed_path(stem, out, size) || !path_exists_or_resource(QString::fromUtf8(out)))
        headidx_set_text(out, size, QByteArray(stem) + ".hed");
    return 1;
}

// ---- Searches ------------------------------------------------------------------------------------------

static int hint_position(char initial)
{
    // The cast matters for characters above 0x7f, which are negative where char is signed. A hint
    // beyond the present count is dropped, and without a hint the search begins at 0, so a hint
    // affects the order of a search and never reads past the end.
    const auto hint = head_index_hints.find(uchar(initial));
    return hint != head_index_hints.end() && hint->second < head_index_count ? hint->second : 0;
}

// The first entry from the hint on that passes, else the first one before it. `test` also learns which part
// it is in.
template <typename Test> static HeadIndexEntry *find_from_hint(char initial, Test test)
{
    // With 100 entries and a hint of 40, the order is 40 to 99 and then 0 to 39, so no entry is
    // tested twice. When several entries pass, the hint thus decides which one is returned.
    const int start = hint_position(initial);
    for (int i = start; i < head_index_count; ++i)
        if (test(head_index[i], true))
            return &head_index[i];
    for (int i = 0; i < start; ++i)
        if (test(head_index[i], false))
            return &head_index[i];
    return nullptr;
}

// Leaves the comparison to stem_means alone, whereas headidx_find_by_file_name also demands the
// same first character, case included.
HeadIndexEntry *headidx_find_by_file(const char *name)
{
    const QByteArray stem = FixtureStem(name).text();
    if (stem.isEmpty())
        return nullptr;
    return find_from_hint(
        stem[0], [&stem](const HeadIndexEntry &entry, bool) { return stem_means(stem, entry.file_stem); });
}

HeadIndexEntry *headidx_find_by_file_name(const char *name)
{
    const QByteArray stem = FixtureStem(name).text();
    if (stem.isEmpty())
        return nullptr;
    return find_from_hint(stem[0], [&stem](const HeadIndexEntry &entry, bool) {
        // Comparing one character first spares most entries the longer comparison.
        return *entry.file_stem == stem[0] && stem_means(stem, entry.file_stem);
    });
}

static bool has_names(const HeadIndexEntry &entry, const char *manufacturer, const char *name,
                      const char *mode)
{
    return !strcasecmp(entry.manufacturer, manufacturer) && !strcasecmp(entry.name, name) &&
           !strcasecmp(entry.mode, mode);
}

HeadIndexEntry *headidx_find_by_names(const char *manufacturer, const char *name, const char *mode)
{
    // From the hint on, the manufacturer's initial must agree in case as well, which rejects most
    // entries cheaply. Before the hint, it is enough that all three names match without regard to
    // case.
    return find_from_hint(*manufacturer, [=](const HeadIndexEntry &entry, bool from_hint) {
        return (!from_hint || *entry.manufacturer == *manufacturer) &&
               has_names(entry, manufacturer, name, mode);
    });
}

int headidx_find_file_folded(char *out, const char *name)
{
    // Without the maker in the stem, the three variants are the same and the search is a plain
    // one.
    const QByteArray stem = FixtureStem(name).key();
    QByteArray variants[3] = {stem, stem, stem};
    // Fixtures of this maker moved to its two brands.
    const int maker = stem.indexOf("chauvet_");
    // Just the seven letters of the maker are replaced; the underscore and all that follows stay
    // as they were.
    if (maker >= 0) {
        variants[1].replace(maker, 7, "chauvet pro");
        variants[2].replace(maker, 7, "chauvet dj");
    }
    if (stem.isEmpty())
        return 0;
    // The hint goes by the first character of the name as given, not by that of the folded key. As
    // the whole index is searched in any case, this affects only where the search begins.
    const HeadIndexEntry *entry = find_from_hint(*name, [&](const HeadIndexEntry &entry, bool) {
        return std::any_of(std::begin(variants), std::end(variants),
                           [&](const QByteArray &variant) { return stem_means(variant, entry.file_stem); });
    });
    // `out` needs room for a whole file_stem, and it is left untouched when nothing is found.
    if (entry)
        headidx_set_text(out, sizeof HeadIndexEntry::file_stem, entry->file_stem);
    return entry != nullptr;
}

// Returns the channel count of the first match rather than a plain yes, so an entry with no
// channels gives 0 although `out` has been filled. `out` must have room for PATH_FIELD_SIZE bytes.
// The mode may be empty, the manufacturer and the name may not.
int headidx_lookup_path(const char *manufacturer, const char *name, const char *mode, char *out)
{
    *out = 0;
    if (!head_index || !*manufacturer || !*name)
        return 0;
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        if (*entry.manufacturer == *manufacturer && has_names(entry, manufacturer, name, mode)) {
            pers_hed_path(entry.file_stem, out, PATH_FIELD_SIZE);
            return entry.channel_count;
        }
    }
    host_log_debug("Failed to match <%s_%s_%s>", manufacturer, name, mode);
    return 0;
}

// Finds the fixture that was made from the named origin file. As in headidx_lookup_path the result
// is a channel count, but `out` receives a bare file name without its folder.
int headidx_find_by_origin(const char *name, char *out)
{
    *out = 0;
    const QByteArray stem = FixtureStem(name).text();
    if (stem.isEmpty())
        return 0;
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        // The first character must agree in case, the others needn't: "Spot_A" finds "SPOT_a" but
        // not "spot_a".
        if (*entry.origin_stem == stem[0] && !strcasecmp(entry.origin_stem, stem)) {
            headidx_set_text(out, PATH_FIELD_SIZE, QByteArray(entry.file_stem) + ".hed");
            return entry.channel_count;
        }
    }
    return 0;
}

// ---- Names ---------------------------------------------------------------------------------------------

int headidx_library_names(const char *file, char *manufacturer, char *name, char *mode, char *alias)
{
    *manufacturer = *name = *mode = *alias = 0;
    const QByteArray stem = FixtureStem(file).text();
    if (stem.isEmpty())
        return 0;
    const HeadIndexEntry *entry = find_from_hint(stem[0], [&stem](const HeadIndexEntry &entry, bool) {
        // The initial may also be the lower case of the one asked for: "Abc" accepts entries with
        // "A" or "a", while "abc" accepts just "a". tolower needs the cast, as it isn't defined
        // for negative characters other than EOF.
        return (*entry.file_stem == stem[0] || *entry.file_stem == tolower(uchar(stem[0]))) &&
               stem_means(stem, entry.file_stem);
    });
    if (!entry)
        return 0;
    // Whole fields are copied whatever the length of their text, so each buffer must be at least
    // as large as the entry's field, as those in visit_modes are.
    memcpy(manufacturer, entry->manufacturer, sizeof entry->manufacturer);
    memcpy(name, entry->name, sizeof entry->name);
    memcpy(mode, entry->mode, sizeof entry->mode);
    memcpy(alias, entry->alias, sizeof entry->alias);
    return 1;
}

int headidx_capture_names(const char *stem, const char *label, char *manufacturer, char *name)
{
    *manufacturer = *name = 0;
    // Normally the first entry of that stem with a capture name is taken. For the generic dimmer
    // it is only the fallback, and the search goes on for one that suits the label.
    const HeadIndexEntry *found = nullptr;
    const bool dimmer = !strcmp(stem, "Generic Dimmer") || !strcmp(stem, "Generic_Dimmer");
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        if (!*entry.capture_name || !stem_means(stem, entry.file_stem))
            continue;
        if (!found)
            found = &entry;
        if (!dimmer)
            break;
        // The generic dimmer stands for many lamps: `label`, the head's own name, says which.
        if (QByteArray(entry.capture_name).left(15) == label) {
            // At most 15 characters of the capture name are compared: the label "Floor Lamp Type"
            // picks "Floor Lamp Type 12". A longer label can't match and leaves the fallback in
            // place.
            found = &entry;
            break;
        }
    }
    if (!found)
        return 0;
    memcpy(manufacturer, found->capture_manufacturer, sizeof found->capture_manufacturer);
    memcpy(name, found->capture_name, sizeof found->capture_name);
    return 1;
}

// An empty text never clears a field, even with `overwrite`; without it, a field that is already
// filled stays.
static void fill_field(char *field, size_t size, const char *text, bool overwrite)
{
    if (*text && (overwrite || !*field))
        headidx_set_text(field, size, text);
}

int headidx_fill_visualiser_names(Personality *personality, int overwrite)
{
    if (!personality || pers_is_generic_dimmer(personality))
        return 0;
    // With all three names present and no wish to overwrite them, the search can be spared.
    if (!overwrite && *personality->capture_manufacturer && *personality->capture_name &&
        *personality->wyg_name)
        return 0;
    const int channels = pers_channel_count(personality);
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        // The channel count must agree as well as the stem. The first such entry ends the search
        // and gives 1, even if its own names are empty and nothing was filled in.
        if (!*entry.file_stem || entry.channel_count != channels ||
            !stem_means(personality->file_stem, entry.file_stem))
            continue;
        fill_field(personality->capture_manufacturer, sizeof personality->capture_manufacturer,
                   entry.capture_manufacturer, overwrite);
        fill_field(personality->capture_name, sizeof personality->capture_name, entry.capture_name,
                   overwrite);
        fill_field(personality->wyg_name, sizeof personality->wyg_name, entry.wyg_name, overwrite);
        return 1;
    }
    return 0;
}

// ---- Models and their modes ----------------------------------------------------------------------------

int headidx_count_modes(const Personality *personality)
{
    // The null test sits in the loop condition, so no personality gives 0. Each entry with the
    // same manufacturer and name adds one, whatever its mode.
    int count = 0;
    for (int i = 0; personality && i < head_index_count; ++i)
        count += !strcasecmp(head_index[i].manufacturer, personality->manufacturer) &&
                 !strcasecmp(head_index[i].name, personality->short_name);
    return count;
}

// Takes two passes, because the flags of an entry depend on all modes of its model, which are
// known only after the whole index has been counted. Flags are added here and never removed.
void headidx_mark_model_groups()
{
    struct Model {
        int modes = 0;
        bool cie_xy = false;
        std::unordered_map<int, int> with_channels; // modes by channel count
    };
    std::unordered_map<std::string, Model> models;
    // Unlike in headidx_count_modes, case counts here: two spellings of a name make two models.
    const auto key = [](const HeadIndexEntry &entry) {
        return std::string(entry.manufacturer) + "::" + entry.name;
    };
    for (int i = 0; i < head_index_count; ++i) {
        Model &model = models[key(head_index[i])];
        ++model.modes;
        ++model.with_channels[head_index[i].channel_count];
        model.cie_xy |= (head_index[i].source_flags & HEADIDX_CIE_XY) != 0;
    }
    for (int i = 0; i < head_index_count; ++i) {
        HeadIndexEntry &entry = head_index[i];
        const Model &model = models[key(entry)];
        // A single mode with HEADIDX_CIE_XY marks all modes of its model.
        if (model.cie_xy)
            entry.source_flags |= HEADIDX_MODEL_CIE_XY;
        // With modes of 8, 8 and 16 channels, the two with 8 get the flag and the one with 16
        // doesn't. A model with one mode gets it too. The lookup by `at` can't fail, since the
        // first pass entered the channel count of every entry.
        if (model.modes == 1 || model.with_channels.at(entry.channel_count) > 1)
            entry.source_flags |= HEADIDX_SAME_CHANNELS;
    }
}

// ---- Places in the packed library ----------------------------------------------------------------------

bool headidx_set_library_offset(const char *name, uint64_t offset)
{
    // An offset of 0 stands for no place in the library, so it is refused before any search. The
    // result tells whether an entry was found and changed.
    HeadIndexEntry *entry = offset ? headidx_find_by_file_name(name) : nullptr;
    if (entry)
        entry->library_offset = offset;
    return entry;
}

void headidx_clear_library_offset()
{
    for (int i = 0; i < head_index_count; ++i)
        head_index[i].library_offset = 0;
}
