// The elements (cells) of a fixture, and the parts that its numbered channels belong to.
#include <algorithm>
#include <span>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/queries.h"

constexpr uint32_t with_element_person = HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER;

// The channels of a personality whose channels carry element numbers, an empty span for all others.
static std::span<const PersonChannel> numbered_channels(const Personality *personality)
{
    // Callers that loop over the span need no null check of their own: for null, or without
    // HEAD_OPTIONS_DUP, their loops simply don't run.
    if (!personality || !(personality->options & HEAD_OPTIONS_DUP))
        return {};
    return {personality->channels, personality->channel_count};
}

// Counts from 0 and indexes `parts`. part_number counts from 1 and keeps 0 for channels outside
// elements: part bits of 2 give index 2, number 3.
static int part_index(const PersonChannel &channel)
{
    return int(channel.type2 >> PERSON_PART_SHIFT & PERSON_PART_MASK);
}

static int part_number(const PersonChannel &channel)
{
    return channel.element ? part_index(channel) + 1 : 0;
}

int pers_max_element_number(const Personality *personality)
{
    int highest = 0;
    for (const PersonChannel &channel : numbered_channels(personality))
        highest = std::max<int>(highest, channel.element);
    return highest;
}

// With numbered channels this is the highest number, not how many differ: elements 1, 2 and 5 give
// 5. Otherwise the stored count holds only if an element option is set; without one the whole
// fixture is one element.
int pers_element_count(const Personality *personality)
{
    if (!personality)
        return 0;
    if (personality->options & HEAD_OPTIONS_DUP)
        return pers_max_element_number(personality);
    const bool multi_element = personality->options & (with_element_person | HEAD_OPTIONS_REPEAT);
    return multi_element ? personality->element_count : 1;
}

int pers_element_channels(const Personality *personality)
{
    if (!personality)
        return 0;
    if (personality->options & with_element_person)
        return personality->element_channels;
    // A repeating fixture repeats its whole channel list, so that is the size of an element.
    return personality->options & HEAD_OPTIONS_REPEAT ? personality->channel_count : 0;
}

int pers_part_count(const Personality *personality)
{
    int highest = 0;
    for (const PersonChannel &channel : numbered_channels(personality))
        highest = std::max(highest, part_number(channel));
    return highest;
}

int pers_element_part_code(const Personality *personality, int element)
{
    // The first channel of the element decides. It uses part_index directly, so element 0 also
    // gets a part of 1 or more here; 0 means that no channel has the element.
    for (const PersonChannel &channel : numbered_channels(personality))
        if (channel.element == element)
            return part_index(channel) + 1;
    return 0;
}

int pers_first_element_of_part(const Personality *personality, int part)
{
    for (const PersonChannel &channel : numbered_channels(personality))
        if (part_number(channel) == part)
            return channel.element;
    return 0;
}

int pers_element_span(const Personality *personality, int part)
{
    // -1 marks a part without channels; 0 wouldn't do, as it is the element of the channels in
    // part 0. The span runs from the part's first channel to its last in list order, so elements
    // 5, 6 and 7 give 7 + 1 - 5 = 3.
    int last = -1;
    for (const PersonChannel &channel : numbered_channels(personality))
        if (part_number(channel) == part)
            last = channel.element;
    return last < 0 ? 0 : last + 1 - pers_first_element_of_part(personality, part);
}

int pers_element_channel_map(const Personality *personality, int element, uint32_t *map, int *count)
{
    if (!personality || !map || !count)
        return 0;
    std::fill_n(map, PERSON_ELEMENT_MAP_SIZE, 0);
    *count = 0;
    // The map covers all elements that share a part with `element`. For elements 3 and 4 it sets
    // entries 3 and 4, and the count is 5, one past the highest. An unknown element yields part 0,
    // which no channel matches, so the map stays empty though the result is 1.
    const int part = pers_element_part_code(personality, element);
    for (const PersonChannel &channel : numbered_channels(personality)) {
        if (part_index(channel) + 1 != part || channel.element >= PERSON_ELEMENT_MAP_SIZE)
            continue;
        map[channel.element] = 1;
        *count = std::max(*count, channel.element + 1);
    }
    return 1;
}

// 0 stands for the first channel as well as for no match.
int pers_find_element_channel(const Personality *personality, int element)
{
    const auto channels = numbered_channels(personality);
    for (size_t i = 0; i < channels.size(); ++i)
        if (channels[i].element == element)
            return int(i);
    return 0;
}

std::set<int> pers_part_numbers(const Personality *personality)
{
    std::set<int> numbers;
    // Runs over all channels whether or not they are numbered, so a fixture without element
    // numbers yields the set with just 0, and null an empty set.
    for (int i = 0; personality && i < personality->channel_count; ++i)
        numbers.insert(part_number(personality->channels[i]));
    return numbers;
}

// ---- Part types ------------------------------------------------------------------------------------------

int pers_channel_part_type(const Personality *personality, int channel)
{
    if (!personality || channel < 0 || channel >= personality->channel_count)
        return 0;
    return int(personality->parts[part_index(personality->channels[channel])].type);
}

// Gives a position from 1, the form that pers_part_type_at takes, or 0 if no part up to last_part
// has the type.
int pers_find_part_type(const Personality *personality, uint32_t type)
{
    for (int i = 0; personality && i <= personality->last_part && i < PERSON_PARTS; ++i)
        if (personality->parts[i].type == type)
            return i + 1;
    return 0;
}

int pers_part_type_at(const Personality *personality, int position)
{
    if (!personality || position < 1 || position > std::min(personality->last_part + 1, PERSON_PARTS))
        return 0;
    return int(personality->parts[position - 1].type);
}

const char *pers_part_type_name(uint32_t type)
{
    switch (type) {
    case HEAD_FN_TYPE_UNDEFINED:
        return "Undefined";
    case HEAD_FN_TYPE_MAIN_RGB:
        return "RGB Main";
    case HEAD_FN_TYPE_MAIN_STROBE:
        return "Strobe";
    case HEAD_FN_TYPE_CANDY:
        return "RGB Candy";
    default:
        return "";
    }
}

int pers_assign_part_roles(Personality *personality)
{
    // For null the part count is 0, so the test below returns before it touches the personality.
    // One part with a type already set stops the whole assignment, so existing roles aren't
    // overwritten.
    const int parts = pers_part_count(personality);
    if (!parts || std::any_of(personality->parts, personality->parts + PERSON_PARTS,
                              [](const PersonPart &part) { return part.type != 0; }))
        return 0;

    const auto channels = numbered_channels(personality);
    const auto coarse = [](const PersonChannel &channel) {
        return !(channel.type & (CHAN_16LO | CHAN_24BIT));
    };
    // The shutter may be anywhere in the fixture, even outside the elements.
    const bool has_shutter = std::any_of(channels.begin(), channels.end(), [&](const PersonChannel &channel) {
        return coarse(channel) && channel.attribute == ATTRIB_SHUT;
    });
    bool has_main = false;
    bool has_strobe = false;
    for (int number = 1; number <= parts; ++number) {
        const auto part_has = [&](uint32_t attribute) {
            return std::any_of(channels.begin(), channels.end(), [&](const PersonChannel &channel) {
                return part_number(channel) == number && coarse(channel) && channel.attribute == attribute;
            });
        };
        uint32_t &type = personality->parts[number - 1].type;
        if (part_has(ATTRIB_CYAN) && part_has(ATTRIB_MAGENTA) && part_has(ATTRIB_YELLOW)) {
            // The first part with all three colours is the main one, later ones are candy. With a
            // shutter present, parts of RGB, white and RGB become main, strobe and candy.
            type = has_main ? HEAD_FN_TYPE_CANDY : HEAD_FN_TYPE_MAIN_RGB;
            has_main = true;
        } else if ((part_has(ATTRIB_INTENSITY) || part_has(ATTRIB_SHUT) || part_has(ATTRIB_WHITE)) &&
                   has_shutter && parts > 1 && !has_strobe) {
            // Only the first such part becomes the strobe; others keep type 0. A fixture of a
            // single part gets none.
            type = HEAD_FN_TYPE_MAIN_STROBE;
            has_strobe = true;
        }
    }
    return has_main || has_strobe;
}

int chan_flags_low3(const uint32_t *flags)
{
    return int(*flags & 7);
}

// Bits above the lowest three stay as they are, and a larger value is cut: 9 is stored as 1.
void chan_set_flags_low3(uint32_t *flags, int value)
{
    *flags = (*flags & ~7u) | (uint32_t(value) & 7u);
}
