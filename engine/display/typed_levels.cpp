/*
 * Turns what was typed for an attribute into a level. parse_attribute_value first deals with a
 * lone "-", intensities and texts without digits, then has the rest read by level_entry_mode, and
 * last flips red, green and blue and limits the result. In native mode the attribute and the
 * fixture's personality pick the unit. Colour temperatures are looked up in the names of the
 * channel's ranges, with DMX values as the fallback.
 */
#include "engine/display/typed_levels.h"

#include "engine/foundation/text/numbers.h"
#include "engine/foundation/text/percent.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"

#include <cstring>
#include <optional>

namespace
{

constexpr int full_level = 0xFFFF;
constexpr int full_level_24 = 0xFFFFFF;
constexpr int lowest_kelvin = 1000;

// 128 becomes 32768, and 255 becomes 65280, not 65535. The product is a double, so a huge typed
// number can't overflow an int before truncate_to.
int level_of_dmx(int number)
{
    return truncate_to<int>(number * 256.0);
}

// Rounds to a whole percent and limits it to 0 to 100, as it is the index into percent_to_dmx:
// 49.6 takes entry 50.
int level_of_percent(const char *text)
{
    return level_of_dmx(percent_to_dmx[int(std::clamp(std::round(text_to_float(text)), 0.0f, 100.0f))]);
}

// ---- Numbers in the names of ranges ----

bool name_is_made_of(const PersonRange &range, const char *characters)
{
    return *range.name && strspn(range.name, characters) == strlen(range.name);
}

// `number` lies between `low` and `high`, which differ.
int interpolate(int from, int to, int number, int low, int high)
{
    // 64 bits are needed: a level span of 65280 times a difference of 40000 exceeds an int.
    return from + int(int64_t(to - from) * (int64_t(number) - low) / (int64_t(high) - low));
}

// Empty when the range doesn't hold the number. With "3200>5600" over DMX 0 to 255, 4400 is
// halfway: 255 * 1200 / 2400 gives 127, so the level is 32512. With "3200K" from 0 and a next
// range "5600K" from 100, 4400 lies halfway between the two starts, at 12800.
std::optional<int> level_in_range(const PersonRange &range, const PersonRange *next, int number)
{
    const int low = text_to_int(range.name, -1);
    if (!name_is_made_of(range, "0123456789 >Kk") || low < 0 || number < low)
        return {};
    const int middle = level_of_dmx(range.low + (range.high - range.low) / 2);
    if (const char *arrow = strchr(range.name, '>')) {
        const int high = text_to_int(arrow + 1, -1);
        if (number > high)
            return {};
        // Equal ends would make interpolate divide by zero.
        return low == high ? middle : level_of_dmx(interpolate(range.low, range.high, number, low, high));
    }
    if (number == low)
        return middle;
    // number is above low here, so a next number that is no smaller also differs from low, as
    // interpolate needs.
    if (!next || !name_is_made_of(*next, "0123456789>Kk") || number > text_to_int(next->name, -1))
        return {};
    return interpolate(level_of_dmx(range.low), level_of_dmx(next->low), number, low,
                       text_to_int(next->name));
}

// ---- The attributes' own units ----

// 0 degrees is the middle.
int level_of_degrees(float degrees, int range)
{
    // With a range of 540, 0 degrees gives 32767 and 270 gives 65535. The range must not be 0,
    // which native_level checks.
    return uint16_t(truncate_to<int>((range / 2.0 + degrees) * full_level / range));
}

// A CIE coordinate where the fixture mixes by them, else percent.
int level_of_colour(const Personality &personality, int attribute, float x)
{
    float full = 100;
    if (pers_colour_mix_type(&personality) == COLOUR_MIX_CIE_XY)
        full = attribute == ATTRIB_CYAN ? personality.cie_max_x : personality.cie_max_y;
    // Without a maximum above 0 there is nothing to divide by, and the level is 0.
    return full > 0 ? truncate_to<int>(full_level * x / full) : 0;
}

int native_level(const HeadRecord &head, int attribute, int number, float x)
{
    const Personality &personality = *head.personality;
    switch (attribute) {
    case ATTRIB_PAN:
    case ATTRIB_TILT:
        // Without a range in the personality, degrees mean nothing, and the number is taken as a
        // DMX value below.
        if (const int range = attribute == ATTRIB_PAN ? personality.max_pan : personality.max_tilt)
            return level_of_degrees(x, range);
        break;
    case ATTRIB_COL1:
    case ATTRIB_COL2:
    case ATTRIB_CTC:
    case ATTRIB_CTO:
        return level_from_number(&personality, int(head.index), number);
    case ATTRIB_CYAN:
    case ATTRIB_MAGENTA:
    case ATTRIB_YELLOW:
        return level_of_colour(personality, attribute, x);
    case ATTRIB_WHITE:
        if (personality.options & (HEAD_OPTIONS_AMBER | HEAD_OPTIONS_WHITE))
            return level_of_colour(personality, attribute, x);
        break;
    case ATTRIB_AMBER:
        if (personality.options & HEAD_OPTIONS_WHITE)
            return level_of_colour(personality, attribute, x);
        break;
    }
    return level_of_dmx(number);
}

int typed_level(const HeadRecord *head, int attribute, const char *text, int current)
{
    int mode = level_entry_mode;
    // The mixed mode is settled first, so that the tests below meet percent or native.
    if (mode == LEVEL_ENTRY_PERCENT_POSITION)
        mode = attribute == ATTRIB_PAN || attribute == ATTRIB_TILT ? LEVEL_ENTRY_PERCENT : LEVEL_ENTRY_NATIVE;
    if (mode == LEVEL_ENTRY_PERCENT)
        return level_of_percent(text);
    const int number = text_to_int(text, current);
    if (mode == LEVEL_ENTRY_RAW)
        return number;
    if (mode != LEVEL_ENTRY_NATIVE)
        return level_of_dmx(number);
    return head ? native_level(*head, attribute, number, text_to_float(text)) : number;
}

bool is_rotation(int attribute)
{
    return attribute == ATTRIB_SPEED1 || attribute == ATTRIB_SPEED2 || attribute == ATTRIB_SPEED3 ||
           attribute == ATTRIB_SPEED4;
}

} // namespace

// A DMX value of 255 typed for red is 65280 and is returned as 255, because the level stands for
// cyan. A lone "-" turns 0x4000 into 0xBFFF, save for the rotation speeds of a patched head, where
// chan_invert_value decides.
int parse_attribute_value(int head, int attribute, const char *text, int current)
{
    const HeadRecord *record = head_patched_record(head);
    const uint32_t type = record ? record->chan_type : 0;
    if (!strcmp(text, "-"))
        return record && is_rotation(attribute) ? chan_invert_value(head, current) : full_level - current;
    if (attribute == ATTRIB_INTENSITY)
        return type & CHAN_INV ? full_level - level_of_percent(text) : level_of_percent(text);
    if (!strpbrk(text, "0123456789"))
        return current;

    int level = typed_level(record, attribute, text, current);
    // These three attributes hold cyan, magenta and yellow also where they drive red, green and blue.
    if (record && attribute_is_rgb(*record->personality, uint32_t(attribute)))
        level = full_level - std::clamp(level, 0, full_level);
    // 300 typed as a DMX value is 76800 and is cut to 65535. A 24-bit channel may go up to
    // 0xFFFFFF.
    return int(std::min<uint32_t>(uint32_t(level), type & CHAN_24BIT ? full_level_24 : full_level));
}

int level_from_number(const Personality *personality, int head, int number)
{
    return personality && number >= lowest_kelvin ? range_value_from_number(personality, head, number)
                                                  : level_of_dmx(number);
}

// The first range that yields a level wins. If none does, 3200 comes back as 819200, which
// parse_attribute_value then limits.
int range_value_from_number(const Personality *personality, int head, int number)
{
    const HeadRecord *record = head_patched_record(head);
    if (!personality || !record)
        return level_of_dmx(number);
    const auto ranges = pers_channel_ranges(personality, record->head_offset);
    for (size_t i = 0; i < ranges.size(); ++i)
        if (const auto level =
                level_in_range(ranges[i], i + 1 < ranges.size() ? &ranges[i + 1] : nullptr, number))
            return *level;
    return level_of_dmx(number);
}
