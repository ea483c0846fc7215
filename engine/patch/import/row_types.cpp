/*
 * Turns a row of a patch list into a loaded fixture type. find first derives a file name in the
 * way the list's layout calls for and loads that. If this fails it tries a match on maker, type
 * and channel count, or the plain dimmer for a one-channel row. The object remembers the last row
 * and its type, so the layout is fixed for its lifetime.
 */
#include "engine/patch/import/row_types.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/text/abbreviation.h"
#include "engine/foundation/text/text.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/personality/match/visualiser_names.h"

namespace
{

QByteArray hed_name(QByteArray stem)
{
    text_append_once(stem, ".hed");
    return stem;
}

QByteArray matched_name(const char *manufacturer, const PatchImportRow &row)
{
    char stem[HEADMAP_STEM_SIZE];
    return headmap_match(stem, manufacturer, row.type, "", row.channels) ? hed_name(stem) : QByteArray();
}

QByteArray plain_name(const PatchImportRow &row)
{
    // The file ending is found in any case, and what follows it is dropped: "Spot.GDTF" becomes
    // "Spot.hed".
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
        // The label ends at the first bracket: "Spot 700 (Mode 2)" is looked up as "Spot 700". An
        // unknown label still serves as a file name.
        const QByteArray label = row.type.split('(')[0].trimmed();
        return hed_name(headidx_find_by_label(stem, label, row.channels) ? QByteArray(stem) : label);
    }
    if (layout == LAYOUT_STAGE_POSITIONS)
        return matched_name(row.manufacturer, row);
    if (layout == LAYOUT_USER_ID || (layout == LAYOUT_SYMBOLS && row.channels))
        return matched_name("", row);
    if (layout != LAYOUT_HOOKUP || !row.channels)
        return plain_name(row);
    if (headmap_match_or_generic(stem, row.manufacturer, row.type, row.channels))
        return hed_name(stem);
    return hed_name(row.channels == 1 ? "Generic_Dimmer" : row.type);
}

Personality *load_named(const QByteArray &name)
{
    char path[PATH_FIELD_SIZE];
    return !name.isEmpty() && pers_locate_hed_file(name, path, sizeof path) ? pers_load_file(path) : nullptr;
}

} // namespace

Personality *RowTypes::find(PatchImportRow &row, const PatchImportRow *next)
{
    // Only a type found by its file name is remembered. Fallbacks run again for each row, because
    // a head that becomes a dimmer needs its own name.
    if (last_type && row.type == last_row.type && row.manufacturer == last_row.manufacturer &&
        row.mode == last_row.mode && row.channels == last_row.channels)
        return last_type;
    // Copied before the channel count is guessed, so that the next row of a run, which also has no
    // count, still compares equal.
    last_row = row;
    lookup_name = file_name_of_row(layout, row);
    // Addresses 101 and 117 give 16 channels; a lower next address gives 0. The guess comes too
    // late for the file name and serves the fallbacks below.
    if (!row.channels && row.mode.isEmpty() && next && row.address)
        row.channels = std::max(next->address - row.address, 0);
    if ((last_type = load_named(lookup_name)))
        return last_type;

    if (lookup_name.isEmpty())
        lookup_name = row.type;
    if (row.channels != 1)
        return load_named(matched_name(row.manufacturer, row));
    qstr_to_cbuf(abbreviate_name(QString::fromUtf8(row.type), sizeof row.name - 1), row.name,
                 sizeof row.name);
    return load_named("Generic_Dimmer");
}
