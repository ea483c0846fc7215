// Which channels carry the colour of each element, and how the element makes its colour from them.

#include "engine/personality/controllers/element_colour.h"

#include <algorithm>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/controllers/element_colour_steps.h"
#include "engine/personality/controllers/person_reports.h"

namespace
{

// In the order in which attributes are looked at.
constexpr struct {
    int attribute;
    uint32_t bit;
} COLOUR_ATTRIBUTES[COLOUR_ATTRIBUTE_COUNT] = {
    {ATTRIB_CYAN, COLOUR_BIT_CYAN},     {ATTRIB_MAGENTA, COLOUR_BIT_MAGENTA},
    {ATTRIB_YELLOW, COLOUR_BIT_YELLOW}, {ATTRIB_AMBER, COLOUR_BIT_AMBER},
    {ATTRIB_WHITE, COLOUR_BIT_WHITE},   {ATTRIB_UVLIME, COLOUR_BIT_UVLIME},
    {ATTRIB_COL1, COLOUR_BIT_COL1},     {ATTRIB_COL2, COLOUR_BIT_COL2},
    {ATTRIB_CTO, COLOUR_BIT_CTO},       {ATTRIB_CTC, COLOUR_BIT_CTC},
};

constexpr uint32_t COLOUR_BITS_CMY = COLOUR_BIT_CYAN | COLOUR_BIT_MAGENTA | COLOUR_BIT_YELLOW;

// Channels of one attribute share a single entry, named after the first of them. If two channels
// claim the same half of the pair, the later offset overwrites the earlier one.
void add_channel(ElementColour &colour, const PersonChannel &channel, int offset)
{
    auto known =
        std::find_if(colour.channels.begin(), colour.channels.end(),
                     [&](const ColourChannelRef &ref) { return ref.attribute == int(channel.attribute); });
    if (known == colour.channels.end()) {
        known = colour.channels.insert(known, {int(channel.attribute), {}, channel.name});
    }
    // The pair has no place for a 24-bit channel, but its attribute has been entered above by now
    // and so still counts in bits_of_element.
    if (channel.type & CHAN_24BIT)
        return;
    (channel.type & CHAN_16LO ? known->channel.fine : known->channel.coarse) = offset;
}

// The channel table describes one element and is laid out again for each further one, so offsets
// step by channel_count: with 3 channels, channel 1 of element 2 lies at (2 - 1) * 3 + 1 = 4. The
// loop numbers the elements from 1, whatever element number the channels carry.
ElementColourMap repeated_elements(const Personality &personality)
{
    ElementColourMap elements;
    for (int element = 1; element <= personality.element_count; ++element)
        for (int i = 0; i < personality.channel_count; ++i) {
            const PersonChannel &channel = personality.channels[i];
            if (!colour_attribute_bit(channel.attribute))
                continue;
            ElementColour &colour = elements[uint16_t(element)];
            colour.function = channel_function(channel);
            add_channel(colour, channel, (element - 1) * personality.channel_count + i);
        }
    return elements;
}

// Here the element numbers come from the channels themselves, and an offset is the position in the
// channel table.
ElementColourMap own_elements(const Personality &personality)
{
    ElementColourMap elements;
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        if (!colour_attribute_bit(channel.attribute))
            continue;
        const int function = channel_function(channel);
        const auto [found, added] = elements.try_emplace(channel.element);
        ElementColour &colour = found->second;
        // try_emplace leaves an existing element as it is, so `added` tells its first channel from
        // the later ones. A conflict is reported but doesn't stop anything: the function of the
        // last colour channel stays.
        if (!added && colour.function != function)
            pers_element_error_report(personality, channel.element, "Element has more than 1 function");
        colour.function = function;
        add_channel(colour, channel, i);
    }
    return elements;
}

ElementColourMap colour_channels(const Personality &personality)
{
    // Tested first, so repetition wins if one of the other two options is set as well.
    if (personality.options & HEAD_OPTIONS_REPEAT)
        return repeated_elements(personality);
    // The elements of these fixtures are described by a personality of their own.
    if (personality.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER))
        return {};
    return own_elements(personality);
}

// The bits of the attributes that the element has.
uint32_t bits_of_element(const ElementColour &colour)
{
    uint32_t bits = 0;
    for (const ColourChannelRef &ref : colour.channels)
        bits |= colour_attribute_bit(uint32_t(ref.attribute));
    return bits;
}

// The attributes beside red, green and blue that the options make emitters.
uint32_t optional_emitters(const Personality &personality)
{
    uint32_t bits = 0;
    if (personality.options & HEAD_OPTIONS_AMBER)
        bits |= COLOUR_BIT_AMBER;
    if (personality.options & HEAD_OPTIONS_WHITE)
        bits |= COLOUR_BIT_WHITE;
    if (personality.options2 & HEAD_OPTIONS2_UVLIME)
        bits |= COLOUR_BIT_UVLIME;
    if (personality.options2 & HEAD_OPTIONS2_ADITIONAL_EMITTER1)
        bits |= COLOUR_BIT_COL1;
    if (personality.options2 & HEAD_OPTIONS2_ADITIONAL_EMITTER2)
        bits |= COLOUR_BIT_COL2;
    return bits;
}

// The XY, HSI and CTC options are tested in this order, and each ends the choice even when its
// channels are missing. The kind then stays COLOUR_SETUP_NONE; the element doesn't fall through to
// a mix or a wheel.
void choose_by_options(const Personality &personality, int element, ElementColour &colour)
{
    const uint32_t bits = bits_of_element(colour);
    // Wants every bit of `wanted`; testing for non-zero would accept one channel of a pair.
    const auto has = [bits](uint32_t wanted) { return (bits & wanted) == wanted; };
    const bool hue_channels = has(COLOUR_BIT_CYAN | COLOUR_BIT_MAGENTA);

    if (personality.options2 & HEAD_OPTIONS2_CIE_XY) {
        if (hue_channels || has(COLOUR_BIT_COL1 | COLOUR_BIT_COL2))
            colour.kind = COLOUR_SETUP_XY;
        else
            pers_element_error_report(
                personality, element,
                "The XY Option is set but element does not have CYAN and MAGENTA attributes for X and Y.");
        return;
    }
    if (personality.options & HEAD_OPTIONS_HSI) {
        if (hue_channels)
            colour.kind = COLOUR_SETUP_HSI;
        else
            pers_element_error_report(personality, element,
                                      "The HSI Option is set but element does not have CYAN and MAGENTA "
                                      "attributes for Hue and Saturation.");
        return;
    }
    if (personality.options2 & HEAD_OPTIONS2_CTC) {
        if (has(COLOUR_BIT_CTC)) {
            colour.kind = COLOUR_SETUP_CTC;
            colour.attributeMask = bits & (COLOUR_BIT_CTC | COLOUR_BIT_CTO);
        } else {
            pers_element_error_report(
                personality, element,
                "The CTC Option is set but element does not have a CTC or CTO attribute.");
        }
        return;
    }

    const bool additive = personality.options & HEAD_OPTIONS_RGB;
    const uint32_t optional = bits & optional_emitters(personality);
    // An optional emitter makes the element additive even without the RGB option: cyan, magenta,
    // yellow and white with HEAD_OPTIONS_WHITE give the mask 0x010 | 0x007 = 0x017. With the RGB
    // option, one of the three basic attributes is enough. This test precedes the wheel's, so a
    // COL1 that the options declare an emitter isn't taken for a wheel.
    if (optional || (additive && bits & COLOUR_BITS_CMY)) {
        colour.kind = COLOUR_SETUP_EMITTERS;
        colour.attributeMask |= optional | (bits & COLOUR_BITS_CMY);
    } else if (!additive && has(COLOUR_BITS_CMY)) {
        colour.kind = COLOUR_SETUP_CMY;
        colour.attributeMask = COLOUR_BITS_CMY;
    } else if (!additive && has(COLOUR_BIT_COL1)) {
        colour.kind = COLOUR_SETUP_WHEEL;
        colour.attributeMask = bits & (COLOUR_BIT_COL1 | COLOUR_BIT_COL2);
    }
}

} // namespace

uint32_t colour_attribute_bit(uint32_t attribute)
{
    for (const auto &known : COLOUR_ATTRIBUTES)
        if (uint32_t(known.attribute) == attribute)
            return known.bit;
    return 0;
}

// The result follows the rows of the table, not the values of the bits: 0x300 gives ATTRIB_CTO
// before ATTRIB_CTC.
std::vector<int> colour_attribute_list(uint32_t mask)
{
    std::vector<int> attributes;
    for (const auto &known : COLOUR_ATTRIBUTES)
        if (mask & known.bit)
            attributes.push_back(known.attribute);
    return attributes;
}

// The pointer leads into `channels` and dangles once that vector reallocates or is destroyed.
const ColourChannelRef *ElementColour::channelOf(int attribute) const
{
    for (const ColourChannelRef &ref : channels)
        if (ref.attribute == attribute)
            return &ref;
    return nullptr;
}

// The function that the element's channels belong to decides, if it has every channel of it. Else the options
// of the whole fixture do.
void choose_colour_kind(const Personality &personality, int element, ElementColour &colour,
                        const FunctionSummary &function)
{
    if (function.kind != COLOUR_SETUP_NONE) {
        // Merged before the test, so an incomplete function still leaves its bits behind when the
        // options decide. The emitter branch of choose_by_options adds to them, while the CMY, CTC
        // and wheel branches replace them.
        colour.attributeMask |= function.mask;
        if ((bits_of_element(colour) & function.mask) == function.mask) {
            colour.kind = function.kind;
            return;
        }
        pers_element_error_report(personality, element,
                                  "Element does not have all the attributes specified in the function %d.",
                                  colour.function);
    }
    choose_by_options(personality, element, colour);
}

// Works in passes over one map: gather the channels, choose each kind, then fill in emitters or
// wheels, which depend on the kind. Function numbers index the summaries directly, so that table
// has to reach the highest number in use.
ElementColourMap pers_element_colour_setup(const Personality &personality)
{
    if (!personality.channels || personality.channel_count == 0)
        return {};
    ElementColourMap elements = colour_channels(personality);
    const std::vector<FunctionSummary> functions = colour_function_summaries(personality);

    for (auto &[element, colour] : elements)
        choose_colour_kind(personality, element, colour, functions[size_t(colour.function)]);
    // Relies on the enum values: emitters, CMY and HSI are 1 to 3, and a kind inserted between
    // them would be included.
    for (auto &[element, colour] : elements)
        if (colour.kind >= COLOUR_SETUP_EMITTERS && colour.kind <= COLOUR_SETUP_HSI)
            find_colour_emitters(personality, element, colour, functions[size_t(colour.function)]);
    for (auto &[element, colour] : elements)
        if (colour.kind == COLOUR_SETUP_WHEEL)
            find_colour_wheels(personality, element, colour);
    return elements;
}
