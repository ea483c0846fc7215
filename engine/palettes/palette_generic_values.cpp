// The values of a palette that belong to no head.

#include <utility>

#include "engine/palettes/palette_expansion.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/mirrored.h"

static void take_generic_value(PaletteExtra &extra, const Palette &palette, const HeadRecord &channel,
                               int value)
{
    // The fine byte counts only if the palette holds an entry for it; otherwise it is 0.
    const ChannelEntry *fine =
        channel.chan_type & CHAN_16BIT ? pal_ordered_entry(&palette, channel.fine_channel) : nullptr;
    // The level has 16 bits: a coarse value of 128 with a fine value of 64 gives 32832.
    const int level = value << 8 | (fine ? fine->value : 0);
    const int attribute = channel.attribute;
    const uint32_t type = head_range_position(int(channel.index), value, &extra.range_position[attribute]);
    extra.flags[attribute] = uint16_t(PALETTE_EXTRA_PRESENT | type);
    // A value inside a typed range is kept as it is, together with its position in the range. Only
    // a plain level is passed through mirrored_level, with the fixture type it came from.
    extra.level[attribute] = uint32_t(type ? level : mirrored_level(*channel.personality, attribute, level));
}

int pal_build_extra(Palette *palette)
{
    // The storage is allocated on first use and stays with the palette even if no value is found.
    // A null or empty palette and a failed allocation all give 0.
    if (!palette || !palette->count || (!palette->extra && !(palette->extra = alloc_palette_extra())))
        return 0;
    AttribMask found = {};
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *channel = head_patched_record(entry.channel);
        if (!channel || !attribute_valid(channel->attribute) || chan_is_fine(channel->chan_type) ||
            is_place_of_colour(*channel))
            continue;
        // A generic value that is already there is kept, so of several heads the first one counts.
        // To renew a value after an edit, call pal_forget_generic_values for its attribute first,
        // as recording does.
        if (!pal_has_generic_value(palette, channel->attribute))
            take_generic_value(*palette->extra, *palette, *channel, entry.value);
        // Noted even if the value was there before, so the result tells whether the entries
        // support any generic value and not whether something changed.
        bit_set(uint16_t(channel->attribute), found);
    }
    // A colour that the palette already has is not replaced by one worked out from its heads.
    const bool needs_xy = pal_type(palette->id) == PALETTE_COLOUR && !(palette->flags & PALETTE_XY);
    return (needs_xy && pal_derive_xy(palette)) || mask64_differs(found, {});
}

void pal_build_extra_all()
{
    for (Palette *palette : pal_all())
        if (pal_build_extra(palette))
            sync_palette_changed(palette);
}

// The colour that an element shows with the palette. Colour channels without an entry stand at their default.
// No colour without any entry.
static XyYColour colour_of_element(const Palette *palette, const ControllersEntry &controllers, int element,
                                   int head)
{
    // Set by `read` while the controllers ask for their channels, so it has its final value only
    // after controllers_element_read_colour returned. Without it, an element standing wholly at
    // its defaults would pass for a recorded colour.
    bool holds_any = false;
    const auto read = [&](int channel) {
        const ChannelEntry *entry = pal_own_entry(palette, uint32_t(channel));
        const HeadRecord *record = head_patched_record(channel);
        holds_any |= entry != nullptr;
        return ChannelLevel(entry ? entry->value : record ? uint8_t(record->default_value) : uint8_t(0));
    };
    const XyYColour colour = controllers_element_read_colour(controllers, element, read, head);
    return holds_any ? colour : XyYColour{};
}

static XyYColour colour_of_entries(const Palette *palette)
{
    // The entries are sorted by channel, so those of a head follow each other and the exchange
    // lets only the first one through. Each head is thus worked out once, however many channels it
    // has in the palette.
    uint32_t head = 0;
    for (const ChannelEntry &entry : pal_entries(palette)) {
        const HeadRecord *channel = head_patched_record(entry.channel);
        if (!channel || std::exchange(head, channel->head_start) == channel->head_start)
            continue;
        const ControllersEntry &controllers = head_controllers_for(channel->personality);
        for (int element = 0; element < int(controllers.colourControllers.size()); ++element) {
            const XyYColour colour = colour_of_element(palette, controllers, element, int(head));
            // The first element with a known colour decides for the whole palette; colours of
            // further heads are neither mixed in nor compared.
            if (colour_xy_known(colour.x, colour.y))
                return colour;
        }
    }
    return {};
}

XyYColour pal_colour(const Palette *palette)
{
    if (pal_type(palette->id) != PALETTE_COLOUR)
        return {};
    const float *given = palette->coordinates;
    // With PALETTE_XY set, the stored colour wins over the entries, even if these changed since.
    return palette->flags & PALETTE_XY ? XyYColour{given[0], given[1], given[2]} : colour_of_entries(palette);
}

int pal_derive_xy(Palette *palette)
{
    const XyYColour colour = colour_of_entries(palette);
    if (!colour_xy_known(colour.x, colour.y))
        return 0;
    // From here on pal_colour returns this stored colour, until drop_xy_colour clears the flag. If
    // no colour is found, coordinates and flag stay untouched.
    std::ranges::copy(std::initializer_list<float>{colour.x, colour.y, colour.Y}, palette->coordinates);
    palette->flags |= PALETTE_XY;
    return 1;
}

static void drop_xy_colour(Palette &palette)
{
    // Position palettes keep their aiming target in the same coordinates, so these may be cleared
    // for colour palettes only.
    if (pal_type(palette.id) != PALETTE_COLOUR)
        return;
    palette.coordinates[0] = palette.coordinates[1] = 0;
    palette.flags &= ~PALETTE_XY;
}

void pal_forget_generic_values(Palette *palette, const AttribMask &attributes)
{
    // Clearing the flags is enough to make a value absent; pal_build_extra can then fill it again
    // from the entries.
    for (uint16_t attribute = 0; palette->extra && attribute < PERSON_ATTRIBUTES; ++attribute)
        if (bit_test(attribute, attributes))
            palette->extra->flags[attribute] = 0;
    // A colour can't be forgotten by halves: if cyan alone changed, x and y no longer fit and go
    // as a whole.
    if (mask64_intersects(attributes, attrib_mask_colour))
        drop_xy_colour(*palette);
}

int pal_drop_extra(Palette *palette)
{
    if (!palette)
        return 0;
    // Has to be read before the exchange below sets the pointer to null.
    const bool had_extra = palette->extra;
    free_palette_extra(std::exchange(palette->extra, nullptr));
    drop_xy_colour(*palette);
    return had_extra;
}

void pal_drop_extra_all()
{
    for (Palette *palette : pal_all())
        if (pal_drop_extra(palette))
            sync_palette_changed(palette);
}
