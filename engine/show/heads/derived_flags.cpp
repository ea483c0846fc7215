/*
 * Splits a personality's file name into its texts and recomputes what follows from its channel
 * list. pers_derive_flags runs the steps in a fixed order: colour kind, channel types, attribute
 * tables, parts. The types must come before the tables and parts, which sort channels into coarse
 * and fine by the type bits. The results are written into the personality itself, and
 * pers_refresh_derived does the same after forgetting the stored colour kind.
 */
#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"

// What the heads of a fixture type take from its personality: the channels' flags and the attribute tables.

int pers_split_file_name(Personality *personality, const char *stem)
{
    if (!personality || !stem || !*stem)
        return 0;

    // The stem is split from the right, so extra underscores stay with the manufacturer: "a_b_c_d"
    // gives "a_b", "c" and "d". With one underscore, "a_b" is manufacturer and name with an empty
    // mode; with none, the stem is the mode and the other two are "test".
    std::string_view manufacturer = "test", name = "test", mode = stem;
    const size_t last = mode.rfind('_');
    if (last != std::string_view::npos) {
        const std::string_view front = mode.substr(0, last);
        mode.remove_prefix(last + 1);
        const size_t middle = front.rfind('_');
        if (middle == std::string_view::npos) {
            manufacturer = front;
            name = mode;
            mode = {};
        } else {
            manufacturer = front.substr(0, middle);
            name = front.substr(middle + 1);
        }
    }
    // A stem of one or two underscores only, such as "_", leaves three empty texts; the
    // personality then keeps what it had.
    if (manufacturer.empty() && name.empty() && mode.empty())
        return 0;

    const auto store = [](char *field, size_t size, std::string_view text) {
        // The explicit length is needed because a string_view need not end in a zero. snprintf
        // cuts a text that doesn't fit and still terminates it.
        snprintf(field, size, "%.*s", int(text.size()), text.data());
    };
    // `stem` may point into the personality whose texts are written here.
    const std::string manufacturer_text(manufacturer), name_text(name), mode_text(mode);
    store(personality->manufacturer, sizeof personality->manufacturer, manufacturer_text);
    store(personality->short_name, sizeof personality->short_name, name_text);
    store(personality->mode, sizeof personality->mode, mode_text);
    return 1;
}

namespace
{

// The const of the personality doesn't reach the channels behind its pointer, so callers may
// change them through this span.
std::span<PersonChannel> channels_of(const Personality &personality)
{
    return {personality.channels, personality.channel_count};
}

uint8_t colour_kind(const Personality &personality)
{
    uint8_t kind = 0;
    for (const PersonChannel &channel : channels_of(personality)) {
        // A mixing channel decides at once, a wheel only if none follows, so a fixture with both
        // counts as mixing whatever the channel order.
        if (channel.attribute == ATTRIB_CYAN || channel.attribute == ATTRIB_MAGENTA)
            return GEL_COL_MIX;
        if (channel.attribute == ATTRIB_COL1)
            kind = GEL_COL_WHEEL;
    }
    return kind;
}

// Takes `flag` from the channels that lack a partner: another channel of their attribute with `partner`.
void require_partner(Personality &personality, uint32_t flag, uint32_t partner)
{
    // Partners are counted in a pass of their own because a partner may come later in the list
    // than the channel that needs it.
    int partners[PERSON_ATTRIBUTES] = {};
    for (const PersonChannel &channel : channels_of(personality))
        if (channel.attribute < PERSON_ATTRIBUTES && (channel.type & partner))
            ++partners[channel.attribute];
    for (PersonChannel &channel : channels_of(personality)) {
        // A channel can't be its own partner, so it is taken out of the count: when the count
        // equals `own`, no other channel has `partner`. One coarse pan with one CHAN_16LO pan has
        // count 1 and own 0, and keeps its flag.
        const int own = channel.type & partner ? 1 : 0;
        if (channel.attribute >= PERSON_ATTRIBUTES || partners[channel.attribute] == own)
            channel.type &= ~flag;
    }
}

void derive_channel_types(Personality &personality)
{
    // Pan and tilt are marked 16-bit on trial; the first require_partner call takes the flag back
    // where no CHAN_16LO channel exists. An 8-bit pan thus ends as it began.
    for (PersonChannel &channel : channels_of(personality))
        if ((channel.attribute == ATTRIB_PAN || channel.attribute == ATTRIB_TILT) &&
            !(channel.type & CHAN_16LO))
            channel.type |= CHAN_16BIT;
    // The order matters: CHAN_16LO and CHAN_24BIT are checked against the CHAN_16BIT flags that
    // survived the first call.
    require_partner(personality, CHAN_16BIT, CHAN_16LO);
    require_partner(personality, CHAN_16LO, CHAN_16BIT);
    require_partner(personality, CHAN_24BIT, CHAN_16BIT);

    for (PersonChannel &channel : channels_of(personality)) {
        // The old class is cleared before the new one is set, so a changed attribute leaves no
        // trace of its former class.
        channel.type = (channel.type & ~(CHAN_CLASS_MASK | CHAN_RGB)) | attribute_class(channel.attribute);
        if (attribute_is_rgb(personality, channel.attribute))
            channel.type |= CHAN_RGB;
    }
}

void derive_attribute_tables(Personality &personality)
{
    // Start from empty tables, since the loop below only fills in attributes that occur.
    std::fill(std::begin(personality.attribute_channels), std::end(personality.attribute_channels),
              PERSON_NO_CHANNEL);
    std::fill(std::begin(personality.attribute_counts), std::end(personality.attribute_counts), 0);
    std::fill(std::begin(personality.code_attributes), std::end(personality.code_attributes), 255);

    // The channel of the lowest element stands for an attribute.
    const auto enter = [&](int slot, int offset) {
        // The comparison is strict, so among channels of the same element the first stays. Offsets
        // 3, 7 and 9 with elements 2, 1 and 1 give 7.
        uint16_t &entry = personality.attribute_channels[slot];
        if (entry == PERSON_NO_CHANNEL ||
            personality.channels[offset].element < personality.channels[entry].element)
            entry = uint16_t(offset);
    };
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        if (channel.attribute >= PERSON_ATTRIBUTES)
            continue;
        if (!chan_is_fine(channel.type)) {
            enter(int(channel.attribute), i);
            personality.code_attributes[channel.type2 & PERSON_CHANNEL_CODE_MASK] =
                uint8_t(channel.attribute);
            ++personality.attribute_counts[channel.attribute];
        } else if (channel.type & CHAN_16LO) {
            // The second half of attribute_channels holds the low bytes, at the attribute plus
            // PERSON_ATTRIBUTES. pers_feature_code looks there to tell whether an attribute is
            // fine.
            enter(PERSON_ATTRIBUTES + int(channel.attribute), i);
        }
    }
}

void derive_parts(Personality &personality)
{
    // Per part and attribute: the coarse channels outside elements, and those inside.
    uint16_t outside[PERSON_PARTS][PERSON_ATTRIBUTES] = {};
    uint16_t inside[PERSON_PARTS][PERSON_ATTRIBUTES] = {};
    std::vector<std::pair<int, int>> elements;
    personality.last_part = 0;
    for (const PersonChannel &channel : channels_of(personality)) {
        const int part = chan_part(channel);
        personality.last_part = std::max<uint16_t>(personality.last_part, uint16_t(part));
        // Fine channels are included too; sorting and removing duplicates then leaves each pair of
        // part and element once. Element 0 counts like the others: elements 0, 1 and 2 in a part
        // make 3.
        elements.emplace_back(part, channel.element);
        if (!chan_is_fine(channel.type) && channel.attribute < PERSON_ATTRIBUTES)
            ++(channel.element ? inside : outside)[part][channel.attribute];
    }
    std::sort(elements.begin(), elements.end());
    elements.erase(std::unique(elements.begin(), elements.end()), elements.end());

    for (int n = 0; n <= personality.last_part; ++n) {
        PersonPart &part = personality.parts[n];
        // Channels inside elements win over those outside: 3 inside and 1 outside give 3, not 4.
        for (int a = 0; a < PERSON_ATTRIBUTES; ++a)
            part.attribute_counts[a] = inside[n][a] ? inside[n][a] : outside[n][a];
        // Cyan also stands for a part without colour. Otherwise the first attribute of the list
        // that occurs wins, so white goes before amber.
        part.main_attribute = ATTRIB_CYAN;
        for (int attribute :
             {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW, ATTRIB_WHITE, ATTRIB_AMBER, ATTRIB_UVLIME}) {
            if (part.attribute_counts[attribute]) {
                part.main_attribute = uint16_t(attribute);
                break;
            }
        }
        part.element_count = uint16_t(std::count_if(elements.begin(), elements.end(),
                                                    [n](const auto &entry) { return entry.first == n; }));
    }
}

} // namespace

void pers_derive_flags(Personality *personality)
{
    if (!personality)
        return;
    // The maximum never lowers a stored kind; only pers_refresh_derived can do that.
    personality->colour_kind = std::max(personality->colour_kind, colour_kind(*personality));
    derive_channel_types(*personality);
    derive_attribute_tables(*personality);
    derive_parts(*personality);
}

int pers_refresh_derived(Personality *personality)
{
    if (!personality)
        return 0;
    // Without this reset the maximum would hold on to a kind whose channels have since been
    // removed.
    personality->colour_kind = 0;
    pers_derive_flags(personality);
    return 1;
}
