// The slots of colour wheels, from the ranges of their channels.

#include <algorithm>

#include <QRegularExpression>

#include "engine/colour/rgb_space.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/controllers/element_colour_steps.h"
#include "engine/personality/controllers/person_reports.h"
#include "engine/personality/icons/builtin_colours.h"

namespace
{

// The top byte of an icon whose lower 24 bits are an index into builtin_colours.
constexpr uint32_t COLOUR_ICON = 0x06;

using Steps = std::vector<WheelStep>;

// Finds the first step at or after `dmx`. The search needs steps in ascending order, which
// set_step and end_colour keep by inserting at the place found here.
Steps::iterator step_at(Steps &steps, int dmx)
{
    return std::lower_bound(steps.begin(), steps.end(), dmx,
                            [](const WheelStep &step, int value) { return step.dmx < value; });
}

// Replaces a step at the same DMX value. After a range 0 to 9 has put its end at 10, a range that
// starts at 10 thus overwrites that end with its colour.
void set_step(Steps &steps, const WheelStep &step)
{
    const auto at = step_at(steps, step.dmx);
    if (at != steps.end() && at->dmx == step.dmx)
        *at = step;
    else
        steps.insert(at, step);
}

// The wheel shows no known colour from this DMX value on, unless there is a step already.
void end_colour(Steps &steps, int dmx)
{
    const auto at = step_at(steps, dmx);
    // A range up to 255 asks for an end at 256, which would wrap to 0 in the uint8_t and wipe out
    // the start of the wheel.
    if (dmx <= 255 && (at == steps.end() || at->dmx != dmx))
        steps.insert(at, WheelStep{uint8_t(dmx)});
}

// The temperature in kelvin that a name tells, 0 without one.
int named_temperature(const char *name)
{
    // The lookbehind keeps the pattern from matching the tail of a longer number.
    static const QRegularExpression temperature("(?<![0-9])([0-9]{4,5}) ?[k,K]|CT[OB] ?([0-9]{4,5})");
    const QRegularExpressionMatch match = temperature.match(QString::fromUtf8(name));
    // The last captured group is the one of the alternative that matched. Without a match the
    // index is -1, the text is null and toInt gives 0.
    return match.captured(match.lastCapturedIndex()).toInt();
}

// A slot without a filter has the icon of white, or is called so.
bool is_open(const PersonRange &range, XyPair xy)
{
    constexpr uint32_t white = 0xFFFFFF;
    static const QRegularExpression open("\\b(open|white|clear)\\b",
                                         QRegularExpression::CaseInsensitiveOption);
    // A known colour means that range_colour_xy has already checked the icon's index. A white icon
    // on a slot called "3200K" is a filter, not an open slot.
    if (colour_xy_known(xy.x, xy.y))
        return builtin_colours[range.icon & 0xFFFFFF] == white && !named_temperature(range.name);
    const uint32_t type = range.flags & PERSON_RANGE_TYPE_MASK;
    return type < RANGE_TYPE_COL_SPLIT && open.match(QString::fromUtf8(range.name)).hasMatch();
}

void add_range(Steps &steps, const PersonRange &range)
{
    const XyPair xy = range_colour_xy(range);
    const bool open = is_open(range, xy);
    if (open || colour_xy_known(xy.x, xy.y)) {
        set_step(steps, {range.low, xy.x, xy.y, open});
        end_colour(steps, range.high + 1);
    } else {
        end_colour(steps, range.low + 1);
    }
}

// False when the channel has no ranges.
bool add_ranges_of(const Personality &personality, int channel, ElementColour &colour, ChannelPair wheel)
{
    bool any = false;
    for (int i = 0; i < personality.range_count; ++i)
        if (personality.ranges[i].channel == channel) {
            // The map entry comes into being with the first range, so a wheel without ranges stays
            // absent and find_colour_wheels can test for an empty map.
            add_range(colour.wheel[wheel], personality.ranges[i]);
            any = true;
        }
    return any;
}

// Wheels that are alike often have their ranges described only once.
void add_ranges_of_twin(const Personality &personality, ElementColour &colour, const ColourChannelRef &wheel)
{
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        // The twin must share attribute and function. Its ranges are stored under the channels of
        // the wheel that lacked them, and the first twin that has ranges ends the search.
        if (i != wheel.channel.coarse && int(channel.attribute) == wheel.attribute &&
            channel_function(channel) == colour.function &&
            add_ranges_of(personality, i, colour, wheel.channel))
            return;
    }
}

} // namespace

XyPair range_colour_xy(const PersonRange &range)
{
    const uint32_t index = range.icon & 0xFFFFFF;
    if (range.icon >> 24 != COLOUR_ICON || index >= BUILTIN_COLOURS)
        return {};
    const int kelvin = named_temperature(range.name);
    // A temperature in the name takes precedence over the icon's colour. For 3200 the first value
    // is 1 - 312.5 / 600 = 0.479, and 0.5 is the neutral tint.
    const XyYColour colour = kelvin ? colour_cct_to_xyY({float(1 - 1e6 / kelvin / 600), 0.5f, 1})
                                    : colour_rgb24_to_xyY(builtin_colours[index], true);
    return {colour.x, colour.y};
}

// Works in two passes: first the ranges of the wheels' own channels, then those of twins if no
// wheel had any.
void find_colour_wheels(const Personality &personality, int element, ElementColour &colour)
{
    const std::vector<int> attributes = colour_attribute_list(colour.attributeMask);
    for (int attribute : attributes) {
        const ColourChannelRef *wheel = colour.channelOf(attribute);
        if (!wheel) {
            pers_element_error_report(personality, element,
                                      "Could not find attribute %i for this element's colour wheel.",
                                      attribute);
            return;
        }
        add_ranges_of(personality, wheel->channel.coarse, colour, wheel->channel);
    }
    // One wheel with ranges is enough to stop here; the others then stay without steps.
    if (!colour.wheel.empty())
        return;
    // channelOf can be dereferenced because the first loop returned if an attribute had no
    // channel.
    for (int attribute : attributes)
        add_ranges_of_twin(personality, colour, *colour.channelOf(attribute));
    if (colour.wheel.empty())
        pers_element_error_report(personality, element, "No colour wheel ranges found for function %i.",
                                  colour.function);
}
