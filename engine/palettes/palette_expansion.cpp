// Entries for heads that weren't recorded. Each operation gathers them and stores them at once, so that its
// cost grows with the rig and not with its square.

#include "engine/palettes/palette_expansion.h"

#include <algorithm>
#include <vector>

#include "engine/personality/controllers/head_controllers.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/settings/options.h"

namespace
{

// "Expand Heads in Palettes"
enum ExpandOption { EXPAND_NONE = 0, EXPAND_SAME_TYPE = 2, EXPAND_ALL_COLOUR_BEAM = 4, EXPAND_ALL = 5 };

bool is_colour_or_beam(int id)
{
    return pal_type(id) == PALETTE_COLOUR || pal_type(id) == PALETTE_BEAM;
}

// The first entry of each type, attribute and width.
class SameTypeTable
{
public:
    // Goes through the entries in their order and fills a place only while it is empty, so among
    // heads of one type the first patched entry wins. A `required_state` of 0 admits every patched
    // channel, while STATE_IN_PROGRAMMER narrows the sources down to what is in the programmer.
    SameTypeTable(const Palette &palette, uint32_t required_state)
    {
        for (const ChannelEntry &entry : pal_entries(&palette)) {
            const HeadRecord *channel = head_patched_record(entry.channel);
            if (channel && (channel->state & required_state) == required_state && !entries[place(*channel)])
                entries[place(*channel)] = &entry;
        }
        // Channels without a usable type or attribute may have written to the shared place above.
        // Emptied again, it makes entry_for give them null instead of a value from an unrelated
        // channel.
        entries.back() = nullptr;
    }

    // The pointer leads into the palette's own entries, so the table has to be read before new
    // entries are stored in that palette.
    const ChannelEntry *entry_for(const HeadRecord &channel) const { return entries[place(channel)]; }

private:
    static constexpr size_t places = (PERSON_MAX_ID + 1) * PERSON_ATTRIBUTES * 2;

    // Channels without a proper type or attribute share the last place, which stays empty.
    static size_t place(const HeadRecord &channel)
    {
        if (channel.personality->id > PERSON_MAX_ID || !attribute_valid(channel.attribute))
            return places;
        // Coarse and fine channels lie side by side and never serve each other. If there were 100
        // attributes, type 2 with attribute 7 would have place 414 for coarse and 415 for fine.
        return (size_t(channel.personality->id) * PERSON_ATTRIBUTES + size_t(channel.attribute)) * 2 +
               chan_is_fine(channel.chan_type);
    }

    std::vector<const ChannelEntry *> entries = std::vector<const ChannelEntry *>(places + 1);
};

// A head that takes over a value takes over its link only where the linked palette gives it the same. Else it
// would jump to another value with the next change there. A link of half a colour mix is none.
void keep_true_links(std::vector<ChannelEntry> &copies)
{
    // A copy without a link counts as true, so it doesn't cost the rest of its head their links.
    const auto is_true = [](const ChannelEntry &copy) {
        const ChannelEntry *linked =
            copy.palette ? pal_own_entry(pal_by_id(copy.palette), copy.channel) : nullptr;
        return !copy.palette || (linked && linked->value == copy.value);
    };
    const auto head_of = [](const ChannelEntry &copy) { return head_table[copy.channel].head_start; };
    // Takes the copies in runs of one head, which needs the copies of a head to stand next to each
    // other. One untrue link clears those of the whole run: if cyan agrees with its linked palette
    // at 120 but magenta has 40 where the palette says 50, both lose their link and keep their
    // values.
    for (auto first = copies.begin(); first != copies.end();) {
        const auto end = std::find_if(
            first, copies.end(), [&](const ChannelEntry &copy) { return head_of(copy) != head_of(*first); });
        if (!std::all_of(first, end, is_true))
            std::for_each(first, end, [](ChannelEntry &copy) { copy.palette = 0; });
        first = end;
    }
}

// The other elements of a head follow its first one when a value is looked up.
template <typename Wanted>
int copy_within_types(Palette **slot, const SameTypeTable &table, const AttribMask &attributes, Wanted wanted)
{
    // The copies are gathered first and merged in one go, since the merge changes the entries that
    // `table` points to. The merge also replaces entries that a channel already has, so `wanted`
    // alone decides whether a head's own values survive.
    std::vector<ChannelEntry> copies;
    for (const HeadRecord *channel = patched_channels; channel; channel = channel->next_patched) {
        if (channel->element > 1 || !bit_test(uint16_t(channel->attribute), attributes))
            continue;
        if (const ChannelEntry *source = table.entry_for(*channel); source && wanted(*channel))
            copies.push_back({channel->index, source->value, 0, source->palette});
    }
    keep_true_links(copies);
    return pal_merge_entries(slot, copies);
}

} // namespace

int pal_colour_element(const HeadRecord &channel)
{
    // `driven` lists offsets within the head, hence the comparison with head_offset. A channel
    // that several elements share counts for the first of them.
    const ControllersEntry &controllers = head_controllers_for(channel.personality);
    for (int element = 0; element < int(controllers.colourControllers.size()); ++element)
        if (const auto &driven = controllers_element_entry(controllers, element);
            std::ranges::find(driven, channel.head_offset) != driven.end())
            return element;
    return -1;
}

bool pal_wheel_stays(const HeadRecord &channel, bool has_colour)
{
    // A head with a cyan channel keeps its wheel in any case. Without one, the wheel stays only if
    // there is a colour and the head's colour controllers drive this very channel.
    return (channel.attribute == ATTRIB_COL1 || channel.attribute == ATTRIB_COL2) &&
           (head_attribute_channel(int(channel.head_start), ATTRIB_CYAN) ||
            (has_colour && pal_colour_element(channel) >= 0));
}

bool pal_colours_by_wheel(const Palette *palette, const HeadRecord &channel)
{
    const auto holds = [&](int attribute) {
        return pal_own_entry(palette, uint32_t(head_attribute_channel(int(channel.head_start), attribute)));
    };
    // An entry for cyan rules this out even if a wheel has an entry too.
    return (holds(ATTRIB_COL1) || holds(ATTRIB_COL2)) && !holds(ATTRIB_CYAN);
}

int pal_expands_to_other_heads(int id)
{
    // EXPAND_NONE never expands, and the two values named first do so for all palette types. What
    // remains, such as EXPAND_ALL_COLOUR_BEAM, gives 1 for a colour palette and 0 for a position.
    return option_expand_palettes == EXPAND_SAME_TYPE || option_expand_palettes == EXPAND_ALL ||
           (option_expand_palettes != EXPAND_NONE && is_colour_or_beam(id));
}

int pal_fill_same_type(int id, const AttribMask &attributes, int all_heads)
{
    Palette **slot = pal_slot_by_id(id);
    if (!slot || !*slot)
        return 0;
    copy_within_types(slot, SameTypeTable(**slot, 0), attributes,
                      [slot](const HeadRecord &channel) { return !pal_ordered_entry(*slot, channel.index); });
    if (all_heads || option_expand_palettes == EXPAND_ALL ||
        (option_expand_palettes == EXPAND_ALL_COLOUR_BEAM && is_colour_or_beam(id))) {
        // pal_expand_by_extra does nothing without these values, so they have to be built before
        // it.
        pal_build_extra(*slot);
        pal_expand_by_extra(slot);
    }
    pal_update_attr_mask(*slot);
    return 1;
}

void pal_fill_same_type_all(const AttribMask &attributes)
{
    // Colour and beam palettes are filled here even if the option says not to expand. The others
    // follow the option.
    for (const Palette *palette : pal_all())
        if (is_colour_or_beam(palette->id) || pal_expands_to_other_heads(palette->id))
            pal_fill_same_type(palette->id, attributes, 0);
}

int pal_merge_programmer(int id, const AttribMask &attributes)
{
    Palette **slot = pal_slot_by_id(id);
    if (!slot || !*slot)
        return 0;
    // Sources are in the programmer and receivers are not, so no channel can be both. An entry
    // that a receiver holds is overwritten, unlike in pal_fill_same_type. The attribute mask isn't
    // updated here; reach_other_heads does that after the call.
    return copy_within_types(
        slot, SameTypeTable(**slot, STATE_IN_PROGRAMMER), attributes,
        [](const HeadRecord &channel) { return !(channel.state & STATE_IN_PROGRAMMER); });
}

// Stores entries for the `wanted` channels, with the values that a look-up gives without them.
template <typename Wanted> static int store_stand_ins(Palette **slot, Wanted wanted)
{
    std::vector<ChannelEntry> added;
    {
        const PaletteLookups lookups;
        for (const HeadRecord *channel = patched_channels; channel; channel = channel->next_patched)
            if (channel->element < 2 && wanted(*channel) && !pal_ordered_entry(*slot, channel->index))
                if (const int level = pal_stand_in_level(*slot, *channel); level >= 0)
                    added.push_back({channel->index, uint8_t(level), 0, 0});
    }
    return pal_merge_entries(slot, added);
}

static bool makes_colour(const HeadRecord &channel)
{
    // Both conditions are needed: a channel can belong to the colour class without being driven by
    // a colour controller.
    return pal_type_of_attribute(channel.attribute) == PALETTE_COLOUR && pal_colour_element(channel) >= 0;
}

int pal_expand_by_extra(Palette **slot)
{
    return slot && *slot && (*slot)->extra && store_stand_ins(slot, [slot](const HeadRecord &channel) {
               return pal_has_generic_value(*slot, channel.attribute) || makes_colour(channel);
           });
}

int pal_expand_by_colour(Palette **slot)
{
    // Needs no `extra`, unlike pal_expand_by_extra, and leaves attributes with a generic value
    // alone unless they make colour.
    return slot && *slot && store_stand_ins(slot, makes_colour);
}

int pal_spread_to_elements(int channel, Palette **slot)
{
    if (!head_patched_record(channel) || !slot || !*slot)
        return 0;
    // `channel` may be any channel of the head, since the search begins at the start of the head.
    const auto records = head_records(int(head_table[channel].head_start));
    std::vector<ChannelEntry> added;
    for (const HeadRecord &first : records) {
        const ChannelEntry *source = first.element == 1 ? pal_own_entry(*slot, first.index) : nullptr;
        if (!source)
            continue;
        std::vector<ChannelEntry> copies;
        // The span begins with `first` itself, which the test for later elements leaves out. Link
        // and value are both passed on.
        for (const HeadRecord &later : records.subspan(first.head_offset))
            if (later.element > 1 && is_same_kind(later, first))
                copies.push_back({later.index, source->value, 0, source->palette});
        // The later elements get their copies together or not at all. If element 3 has an entry of
        // its own, elements 2 and 4 get nothing for this kind of channel, so a pattern across the
        // elements isn't half overwritten.
        if (std::ranges::none_of(
                copies, [&](const ChannelEntry &copy) { return pal_own_entry(*slot, copy.channel); }))
            added.insert(added.end(), copies.begin(), copies.end());
    }
    return pal_merge_entries(slot, added);
}
