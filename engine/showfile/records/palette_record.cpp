#include "engine/showfile/records/palette_record.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/options.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/showfile/records/reduce_templates.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr int mode_shift = 12; // of Palette::mode in the stored flags
constexpr uint16_t flags_mask = (1 << mode_shift) - 1;
constexpr uint32_t entries_per_line = 20;

// ---- Fields that both records share ----

template <typename Fields, typename AnyPalette> void stored_flags(Fields &fields, AnyPalette &palette)
{
    if constexpr (!Fields::reading)
        fields.hex(uint16_t((palette.flags & flags_mask) | palette.mode << mode_shift));
    else if (fields.since(FV_KESTO_RKTRACK))
        fields.hex(palette.flags);
}

template <typename Fields, typename Extra> void extra_fields(Fields &fields, Extra *extra, int attribute)
{
    uint32_t dropped = 0;
    const bool kept = extra && attribute < int(std::size(extra->level));
    fields.line_end();
    if (kept) {
        fields.shortest_hex(extra->level[attribute]);
        fields.shortest_hex(extra->range_position[attribute]);
        fields.shortest_hex(extra->flags[attribute]);
    } else {
        for (int i = 0; i < 3; ++i)
            fields.shortest_hex(dropped);
    }
}

void write_extra(FieldWriter &fields, const PaletteExtra *extra)
{
    fields.line_end();
    if (!extra) {
        fields.put("0,0,");
        return;
    }
    constexpr uint32_t attributes = std::size(PaletteExtra{}.level);
    fields.put("1,");
    fields.shortest_hex(attributes);
    fields.put("0,");
    for (int attribute = 0; attribute < int(attributes); ++attribute)
        extra_fields(fields, extra, attribute);
}

PaletteExtra *read_extra(FieldReader &fields)
{
    uint32_t blocks = 0, attributes = 0;
    fields.hex(blocks);
    fields.hex(attributes);
    PaletteExtra *extra = blocks ? alloc_palette_extra() : nullptr;
    for (uint32_t block = 0; block < blocks && fields.more(); ++block) {
        fields.skip();
        for (uint32_t i = 0; i < attributes && fields.more(); ++i)
            extra_fields(fields, block ? nullptr : extra, int(std::min(i, 0xFFFFu)));
    }
    return extra;
}

template <typename Fields, typename AnyPalette> void value_fields(Fields &fields, AnyPalette &palette)
{
    fields.line_end();
    if (fields.since(FV_KESTO_PF_PARAMS))
        for (auto &value : palette.coordinates)
            fields.number(value);
    if (fields.since(FV_KESTO_PAL_OPTIONS2)) {
        fields.hex(palette.aux_word);
        fields.hex(palette.mode);
    } else if constexpr (Fields::reading) {
        palette.mode = palette.flags >> mode_shift;
    }
    if constexpr (!Fields::reading)
        write_extra(fields, palette.extra);
    else if (fields.since(FV_KESTO_PAL_DEFAULTS))
        palette.extra = read_extra(fields);
}

// ---- Reading ----

struct PaletteDraft {
    Palette palette = {}; // everything but the entries
    std::vector<ChannelEntry> entries;

    PaletteDraft() { palette.change_count = 1; }
    PaletteDraft(const PaletteDraft &) = delete;
    PaletteDraft &operator=(const PaletteDraft &) = delete;
    ~PaletteDraft() { free_palette_extra(palette.extra); }
};

enum class Place { taken, ignored, refused };

// Ids without a type or beyond the tables are passed over without a fault.
Place place_for(const Palette &palette, int replace)
{
    constexpr uint16_t beyond_tables = 0xC00;
    const int type = palette.id & PALETTE_TYPE_MASK;
    if (!type || (palette.id & beyond_tables))
        return Place::ignored;
    if (!pal_slot_by_id(palette.id))
        return Place::refused;
    if (!*pal_slot_by_id(palette.id) || replace)
        return Place::taken;
    rf_report_error("Palette data already loaded");
    return Place::refused;
}

void report_progress(int id)
{
    static constexpr const char *types[] = {"Int", "Pos", "Col", "Beam"};
    const int type = (id & PALETTE_TYPE_MASK) / PALETTE_INTENSITY - 1;
    snprintf(load_progress_text, sizeof load_progress_text, "Loaded %s Palette %i", types[type],
             id & PALETTE_INDEX_MASK);
}

int finish(PaletteDraft &draft)
{
    Palette *palette = alloc_palette(uint32_t(draft.entries.size()));
    if (!palette)
        return 0;
    std::stable_sort(draft.entries.begin(), draft.entries.end(), pal_cmp_entry);
    std::copy(draft.entries.begin(), draft.entries.end(), palette->entries);
    draft.palette.id |= PALETTE_REF;
    draft.palette.count = palette->count;
    if (!pal_copy_values(palette, &draft.palette)) {
        free_palette(palette);
        return 0;
    }
    palette->flags &= flags_mask;
    palette->change_count = std::max(palette->change_count, 1u);
    pal_update_attr_mask_checked(palette);

    Palette **slot = pal_slot_by_id(palette->id);
    free_palette(*slot);
    *slot = palette;
    pal_remove_duplicate_heads(palette->id);
    return 1;
}

void read_entries(FieldReader &fields, PaletteDraft &draft, uint32_t count)
{
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        ChannelEntry entry = {};
        uint16_t value = 0;
        fields.hex(entry.channel);
        fields.hex(value);
        fields.hex(entry.palette);
        entry.value = uint8_t(value);
        if (head_patched_record(entry.channel))
            draft.entries.push_back(entry);
    }
}

// Reads a channel. An empty field means the channel after `last`.
uint32_t read_next_channel(FieldReader &fields, uint32_t last)
{
    uint32_t channel = 0;
    fields.hex(channel);
    if (!channel && last)
        channel = last + 1;
    return chan_valid(channel) ? channel : 0;
}

// The marked entries have values of their own. Both lists are in ascending order, so one pass finds them.
std::vector<bool> read_marked_values(FieldReader &fields, std::vector<ChannelEntry> &entries)
{
    std::vector<bool> marked(entries.size());
    uint32_t count = 0, channel = 0;
    size_t place = 0;
    fields.hex(count);
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        uint16_t value = 0, palette = 0;
        channel = read_next_channel(fields, channel);
        fields.hex(value);
        fields.hex(palette);
        while (place < entries.size() && entries[place].channel < channel)
            ++place;
        if (place == entries.size() || entries[place].channel != channel)
            continue;
        entries[place].value = uint8_t(value);
        entries[place].palette = palette;
        marked[place] = true;
    }
    return marked;
}

// Entries without a mark get the values of the last marked entry of their kind.
void fill_from_templates(std::vector<ChannelEntry> &entries, const std::vector<bool> &marked)
{
    reduce_templates_clear();
    for (size_t i = 0; i < entries.size(); ++i) {
        ReduceTemplate *last = reduce_template_of(entries[i].channel);
        if (!last)
            continue;
        if (marked[i]) {
            last->entry = entries[i];
        } else if (last->entry.channel) {
            entries[i].value = last->entry.value;
            entries[i].palette = last->entry.palette;
        }
    }
}

} // namespace

int show_read_palette(FILE *file, int replace)
{
    FieldReader fields(file);
    PaletteDraft draft;
    uint32_t count = 0;
    fields.hex(draft.palette.id);
    fields.text(draft.palette.name);
    fields.hex(count);
    const Place place = place_for(draft.palette, replace);
    if (place != Place::taken)
        return place == Place::ignored;
    report_progress(draft.palette.id);

    read_entries(fields, draft, count);
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(draft.palette.icon);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(draft.palette.change_count);
    stored_flags(fields, draft.palette);
    value_fields(fields, draft.palette);
    return finish(draft);
}

int show_read_palette_checked(FILE *file, int replace)
{
    return show_file_version >= FV_KESTO_PF ? show_read_palette(file, replace) : 0;
}

int show_read_palette_merge(FILE *file, int replace)
{
    FieldReader fields(file);
    PaletteDraft draft;
    uint32_t count = 0, reduced = 0;
    fields.hex(draft.palette.id);
    fields.text(draft.palette.name);
    fields.hex(count);
    fields.hex(reduced);
    fields.hex(draft.palette.icon);
    const Place place = place_for(draft.palette, replace);
    if (place != Place::taken)
        return place == Place::ignored;

    fields.hex(draft.palette.change_count);
    fields.hex(draft.palette.flags);
    uint32_t channel = 0;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        channel = read_next_channel(fields, channel);
        ChannelEntry entry = {channel, 0, 0, 0};
        if (!reduced) {
            uint16_t value = 0;
            fields.hex(value);
            fields.hex(entry.palette);
            entry.value = uint8_t(value);
        }
        if (head_patched_record(channel))
            draft.entries.push_back(entry);
    }
    if (reduced) {
        const std::vector<bool> marked = read_marked_values(fields, draft.entries);
        value_fields(fields, draft.palette);
        fill_from_templates(draft.entries, marked);
    }
    return finish(draft);
}

// ---- Writing ----

namespace
{

void end_line_after(FieldWriter &fields, uint32_t written)
{
    if (written % entries_per_line == 0)
        fields.line_end();
}

// Leaves the field empty when the reader finds the value without it.
void write_unless(FieldWriter &fields, uint32_t value, uint32_t expected)
{
    if (value == expected)
        fields.put(",");
    else
        fields.shortest_hex(value);
}

// The palette's id in a record, without the bit that marks references.
uint16_t stored_id(const Palette &palette)
{
    return palette.id & ~PALETTE_REF;
}

bool needs_own_values(const ChannelEntry &entry)
{
    if (!head_patched_record(entry.channel))
        return false;
    ReduceTemplate *last = reduce_template_of(entry.channel);
    if (last && last->entry.value == entry.value && last->entry.palette == entry.palette)
        return false; // also when the first entry of a kind is all 0: the reader starts from 0, too
    if (last)
        last->entry = entry;
    return true;
}

} // namespace

int show_write_palette_full(FILE *file, const Palette *palette)
{
    FieldWriter fields(file);
    fields.put("F,");
    fields.hex(stored_id(*palette));
    fields.text(palette->name);
    fields.shortest_hex(palette->count);
    fields.line_end();
    uint32_t written = 0;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        fields.shortest_hex(entry.channel);
        fields.shortest_hex(entry.value);
        fields.shortest_hex(entry.palette);
        end_line_after(fields, ++written);
    }
    fields.hex(palette->icon);
    fields.line_end();
    fields.hex(palette->change_count);
    fields.line_end();
    stored_flags(fields, *palette);
    value_fields(fields, *palette);
    fields.end_record();
    return 1;
}

int show_write_palette_reduced(FILE *file, const Palette *palette)
{
    if (!palette)
        return 0;
    FieldWriter fields(file);
    fields.put("f,");
    fields.hex(stored_id(*palette));
    fields.text(palette->name);
    fields.shortest_hex(palette->count);
    fields.put("1,");
    fields.hex(palette->icon);
    fields.hex(palette->change_count);
    stored_flags(fields, *palette);
    fields.line_end();

    reduce_templates_clear();
    std::vector<ChannelEntry> marked;
    uint32_t last = 0, written = 0;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        write_unless(fields, entry.channel, last ? last + 1 : 0);
        last = entry.channel;
        end_line_after(fields, ++written);
        if (needs_own_values(entry))
            marked.push_back(entry);
    }
    fields.line_end();
    fields.shortest_hex(uint32_t(marked.size()));
    fields.line_end();
    last = written = 0;
    for (const ChannelEntry &entry : marked) {
        write_unless(fields, entry.channel, last ? last + 1 : 0);
        last = entry.channel;
        write_unless(fields, entry.value, 0);
        write_unless(fields, entry.palette, 0);
        end_line_after(fields, ++written);
    }
    value_fields(fields, *palette);
    fields.end_record();
    return 1;
}

int show_write_palette(FILE *file, const Palette *palette)
{
    if (!palette)
        return 0;
    return option_show_format & SHOW_FORMAT_REDUCED ? show_write_palette_reduced(file, palette)
                                                    : show_write_palette_full(file, palette);
}

static int write_table(FILE *file, PaletteType type)
{
    for (const Palette *palette : palette_tables[type / PALETTE_INTENSITY - 1])
        show_write_palette(file, palette);
    return 1;
}

int show_write_intensity_palettes(FILE *file)
{
    return write_table(file, PALETTE_INTENSITY);
}

int show_write_position_palettes(FILE *file)
{
    return write_table(file, PALETTE_POSITION);
}

int show_write_colour_palettes(FILE *file)
{
    return write_table(file, PALETTE_COLOUR);
}

int show_write_beam_palettes(FILE *file)
{
    return write_table(file, PALETTE_BEAM);
}
