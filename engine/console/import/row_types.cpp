/*
 * Finds and loads the fixture type for what a row says about its lamp. A file name that suits the
 * layout is tried first, then a match in the index; a single channel falls back on a plain dimmer.
 * The constructor needs the whole list, since the gaps between addresses tell how many channels a
 * head can have when the list doesn't. Answers are kept by type, manufacturer, mode and channel
 * count, so equal rows are searched for once.
 */
#include "engine/console/import/row_types.h"

#include <set>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/text/abbreviation.h"
#include "engine/foundation/text/text.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/personality/match/name_score.h"
#include "engine/personality/match/visualiser_names.h"

namespace
{

QByteArray hed_name(QByteArray stem)
{
    text_append_once(stem, ".hed");
    return stem;
}

// Whether the fixture can be the row's. Only a row of one channel is checked here: the search allows any size
// for it, and has checked larger rows.
bool size_fits(const HeadIndexEntry *entry, const PatchImportRow &row)
{
    // A row without a channel count has 0 here, and accepts an entry of any size.
    return entry && (row.channels != 1 || entry->channel_count == 1);
}

const HeadIndexEntry *match(const char *manufacturer, const PatchImportRow &row)
{
    char stem[HEADMAP_STEM_SIZE];
    const HeadIndexEntry *entry = headmap_match(stem, manufacturer, row.type, row.mode, row.channels);
    return size_fits(entry, row) ? entry : nullptr;
}

// Whether people would call the two the same, apart from a mode, a wattage and the like.
bool is_meant_by(const Personality &type, const PatchImportRow &row)
{
    // Either key may be the longer one, so extra words in the list or in the library do no harm.
    // An empty key is contained in every other, and counts as meant.
    const std::string wanted = headmap_key(row.type), name = headmap_key(type.short_name);
    return wanted.find(name) != wanted.npos || name.find(wanted) != name.npos;
}

bool has_name_of_row(const HeadIndexEntry &entry, const PatchImportRow &row)
{
    // Stricter than is_meant_by: the keys must be equal, with or without the manufacturer in
    // front. search relies on this before it prefers a single-channel match to a plain dimmer.
    const std::string wanted = headmap_key(row.type), name = headmap_key(entry.name);
    return wanted == name || wanted == headmap_key(entry.manufacturer) + name;
}

QByteArray matched_name(const char *manufacturer, const PatchImportRow &row)
{
    // An empty name makes load_named return null, and search then goes on to its own match.
    const HeadIndexEntry *entry = match(manufacturer, row);
    return entry ? hed_name(entry->file_stem) : QByteArray();
}

QByteArray plain_name(const PatchImportRow &row)
{
    // What follows the extension is dropped too, and the case of the name is kept: "Spot.GDTF x"
    // becomes "Spot.hed".
    if (const int end = row.type.toLower().indexOf(".gdtf"); end >= 0)
        return row.type.left(end) + ".hed";
    if (row.type.contains(".hed"))
        return row.type;
    if (row.type == "Generic Dimmer")
        return "Generic_Dimmer.hed";
    if (row.manufacturer.isEmpty())
        return row.type + ".hed";
    return FixtureStem(row.manufacturer, row.type, row.mode).file_name();
}

QByteArray file_name_of_row(PatchLayout layout, const PatchImportRow &row)
{
    char stem[HEADMAP_STEM_SIZE];
    if (layout == LAYOUT_CHANNEL_REPORT || layout == LAYOUT_POSITION_COLUMNS) {
        // The label ends at the first bracket: "Wash (wide)" is looked up as "Wash". If the index
        // has no such label, the label itself serves as the file name.
        const QByteArray label = row.type.split('(')[0].trimmed();
        return hed_name(headidx_find_by_label(stem, label, row.channels) ? QByteArray(stem) : label);
    }
    if (layout == LAYOUT_STAGE_POSITIONS)
        return matched_name(row.manufacturer, row);
    if (layout == LAYOUT_USER_ID || (layout == LAYOUT_SYMBOLS && row.channels))
        return matched_name("", row);
    if (layout != LAYOUT_HOOKUP || !row.channels)
        return plain_name(row);
    // The stem found here hasn't been checked against a row of one channel, so its entry is
    // fetched for size_fits. If that fails, the type itself is used as the file name.
    if (headmap_match_or_generic(stem, row.manufacturer, row.type, row.channels) &&
        size_fits(headidx_find_by_file_name(stem), row))
        return hed_name(stem);
    return hed_name(row.type);
}

Personality *load_named(const QByteArray &name)
{
    char path[PATH_FIELD_SIZE];
    return !name.isEmpty() && pers_locate_hed_file(name, path, sizeof path) ? pers_load_file(path) : nullptr;
}

} // namespace

RowTypes::RowTypes(const PatchList &list) : layout(list.layout)
{
    std::set<int> addresses;
    for (const PatchImportRow &row : list.rows)
        addresses.insert(row.address);
    for (const PatchImportRow &row : list.rows) {
        // upper_bound skips rows at the same address, which would otherwise give a gap of 0. Equal
        // heads at 1 and 17, with the next address at 41, have gaps of 16 and 24, and their room
        // is 16. The head at the highest address tells nothing.
        const auto next = addresses.upper_bound(row.address);
        if (row.address <= 0 || next == addresses.end())
            continue;
        int &room = rooms.try_emplace(wanted_by(row), *next - row.address).first->second;
        room = std::min(room, *next - row.address);
    }
}

RowTypes::Wanted RowTypes::wanted_by(const PatchImportRow &row)
{
    return {row.type, row.manufacturer, row.mode, row.channels};
}

RowTypes::Found RowTypes::search(const PatchImportRow &row, int room) const
{
    const QByteArray lookup_name = file_name_of_row(layout, row);
    if (Personality *type = load_named(lookup_name))
        return {type, false, lookup_name};
    const HeadIndexEntry *entry = match(row.manufacturer, row);
    // Without a channel count, a next address directly after this one also shows a single channel.
    // A room of 0 means that no gap is known.
    const bool is_single = row.channels == 1 || (!row.channels && room == 1);
    if (is_single && !(entry && has_name_of_row(*entry, row)))
        return {load_named("Generic_Dimmer"), true, lookup_name};
    // The mode is left to the room only when the list gives neither a mode nor a channel count.
    if (entry && !row.channels && row.mode.isEmpty())
        entry = headmap_mode_in_room(entry, row.type, room);
    return {entry ? load_named(entry->file_stem) : nullptr, false,
            lookup_name.isEmpty() ? row.type : lookup_name};
}

Personality *RowTypes::find(PatchImportRow &row)
{
    const Wanted wanted = wanted_by(row);
    const auto [found, is_new] = known.try_emplace(wanted);
    // A failed search is remembered as well, as a null type. `rooms` yields 0 for a kind of head
    // without a known gap.
    const Found &answer = is_new ? found->second = search(row, rooms[wanted]) : found->second;
    if (is_new && answer.type && !answer.stands_in && !is_meant_by(*answer.type, row))
        likened.push_back(row.type.toStdString() + " taken for " + answer.type->short_name);
    lookup_name = answer.lookup_name;
    // This stands outside the search because each row has its own name, even when the answer was
    // already known. A name from the list is kept.
    if (answer.stands_in && !row.name[0])
        qstr_to_cbuf(abbreviate_name(QString::fromUtf8(row.type), sizeof row.name - 1), row.name,
                     sizeof row.name);
    return answer.type;
}
