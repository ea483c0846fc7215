/*
 * Finds the colour in which to show a head, and gives the colour of a gel to the selected heads.
 * For showing, head_display_colour() tries the mixed colour, then the colour wheels, then the gel
 * of a plain dimmer; white means that a step found nothing. It gets its levels through a
 * ChannelSource, so the output, a buffer and a cue all share that path. For gels, prog_apply_gel()
 * collects the selected elements that can take a colour and writes to each through give_colour().
 */
#include "sceniva/enginebuild/head_colours.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/colour/gels.h"
#include "engine/colour/rgb_space.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

namespace
{

constexpr uint32_t WHITE = 0xFFFFFF;

// Gels have red in the low byte.
uint32_t shown_colour(uint32_t gel_colour)
{
    // For example, 0x112233 becomes 0x332211.
    return (gel_colour & 0xFF) << 16 | (gel_colour & 0xFF00) | (gel_colour >> 16 & 0xFF);
}

// Reads the colour of one head from a ChannelSource.
class HeadReading
{
public:
    // Keeps references to the personality and the source, so both must outlive the reading.
    HeadReading(const HeadRecord &record, const ChannelSource &source)
        : head(int(record.head_start)), person(*record.personality), source(source)
    {
    }

    // Reads only the head's first element, which stands for the whole head.
    uint32_t mixedColour()
    {
        constexpr float most_x = 0.8f, most_y = 0.85f;
        const ControllersEntry &controllers = head_controllers_for(&person);
        const XyYColour colour = controllers_element_read_colour(
            controllers, controllers_first_element(controllers), [this](int offset) { return read(offset); },
            0);
        // Written as a negated test so that a colour that isn't a number, for which each
        // comparison is false, also ends as white.
        if (!(colour.x > 0 && colour.x < most_x && colour.y > 0 && colour.y < most_y))
            return WHITE;
        // The brightness is set to 1, so a dimmed head still shows its full colour. Strong colours
        // can then leave the range of 0 to 1, which is why each part is clamped.
        const RgbColour rgb = colour_xyY_to_rgb({colour.x, colour.y, 1}, rgbspace_default());
        const auto byte = [](float value) {
            return uint32_t(std::lround(std::clamp(value, 0.f, 1.f) * 255));
        };
        return byte(rgb.r) << 16 | byte(rgb.g) << 8 | byte(rgb.b);
    }

    uint32_t wheelColour()
    {
        int offset = person.attribute_channels[ATTRIB_COL1];
        const int second = person.attribute_channels[ATTRIB_COL2];
        // The second wheel counts only if the first is missing or at level 0. With the first at 0
        // and the second at 40, the second gives the colour. An offset that isn't below
        // channel_count means that the head has no such channel.
        if (second < person.channel_count && (offset >= person.channel_count || !read(offset).value))
            offset = second;
        if (offset >= person.channel_count)
            return WHITE;
        const char *text = rangeName(offset, read(offset).value);
        // A palette in the programmer names the colour more closely than the range of the wheel
        // does, so its name wins.
        if (const int palette = head_table[head + offset].prog_palette; pal_by_id(palette))
            text = pal_name_ptr(palette);
        // The text is tried as a gel's number first, and looked up as a name if that gives no
        // filter.
        const uint16_t gel = gel_code_parse(text);
        return shown_colour(gel && gel_code_is_filter(gel) ? gel_find(gel).colourSource1
                                                           : gel_find_by_name(text));
    }

    uint64_t fromValue() const { return had_value ? COLOUR_FROM_VALUE : 0; }

private:
    ChannelLevel read(int offset)
    {
        // Leaves had_value as it was, since no channel was read.
        if (offset >= person.channel_count || !chan_valid(head + offset))
            return {0, false};
        // A source returns the level in the low byte, with CHANNEL_HAS_VALUE above it if the level
        // is more than a default.
        const uint16_t result = source(head, offset, uint8_t(head_table[head + offset].default_value));
        had_value = result & CHANNEL_HAS_VALUE;
        return {uint8_t(result), had_value};
    }

    const char *rangeName(int offset, int level) const
    {
        // Both ends belong to the range, and the first range that fits wins.
        for (const PersonRange &range : std::span(person.ranges, person.range_count))
            if (range.channel == offset && level >= range.low && level <= range.high)
                return range.name;
        return "";
    }

    const int head;
    const Personality &person;
    const ChannelSource &source;
    bool had_value = false; // the last channel that was read had a value
};

struct GelElement {
    const HeadRecord *record;
    const ControllersEntry *controllers;
};

std::vector<GelElement> selected_colour_elements()
{
    std::vector<GelElement> elements;
    std::set<std::pair<uint32_t, int>> seen;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected) {
        // Passes over records that are subselected out, virtual dimmer records and mirrors, which
        // take no colour of their own here.
        if (record->state & (STATE_SUBSELECT_OUT | STATE_VDIM_RECORD) || record->mirror_of ||
            !sel_element_included(record))
            continue;
        const ControllersEntry &controllers = head_controllers_for(record->personality);
        // The test for a controller comes first, so `seen` holds only elements that are used. A
        // second record of the same head and element isn't added again.
        if (controllers_element_controller(controllers, record->element) &&
            seen.emplace(record->head_start, record->element).second)
            elements.push_back({record, &controllers});
    }
    return elements;
}

void give_colour(const GelElement &element, const XyYColour &colour, ColourWriteCache &cache)
{
    constexpr float brightest_mix = 0.5f;
    const int head = int(element.record->head_start);
    std::set<int> written;
    const auto write = [&written](int channel, uint8_t level, int) {
        prog_set_channel(channel, level, nullptr, 0);
        written.insert(channel);
    };
    controllers_element_write_colour(*element.controllers, element.record->element, colour, write, head,
                                     cache, brightest_mix);
    // Channels of the element that the new colour doesn't use are cleared, or their old levels
    // would stay in the mix.
    for (int offset : controllers_element_entry(*element.controllers, element.record->element))
        if (!written.contains(head + offset))
            prog_clear_channel(head + offset);
}

} // namespace

// Returns 0 if nothing is patched at `head`. Otherwise the low 24 bits are red, green and blue,
// from the top down, and COLOUR_FROM_VALUE may be added.
uint64_t head_display_colour(int head, const ChannelSource &source)
{
    constexpr uint16_t generic_dimmer = 1;
    const HeadRecord *record = head_patched_record(head);
    if (!record)
        return 0;
    HeadReading reading(*record, source);
    // A head that mixes to white goes on to its wheels, which may still colour the light.
    if (const uint32_t colour = reading.mixedColour(); colour != WHITE)
        return colour | COLOUR_FROM_VALUE;
    if (const uint32_t colour = reading.wheelColour(); colour != WHITE)
        return colour | reading.fromValue();
    if (record->personality->id == generic_dimmer && record->gel && gel_code_is_filter(record->gel))
        return shown_colour(gel_find(record->gel).colourSource1) | COLOUR_FROM_VALUE;
    return WHITE | reading.fromValue();
}

uint64_t head_colour_output(int head)
{
    return head_display_colour(head, [](int first, int offset, uint8_t) {
        // The output has 16 bits, of which the upper byte is the level: 0x80FF reads as 0x80.
        return uint16_t(CHANNEL_HAS_VALUE | uint8_t(channel_output[first + offset] >> 8));
    });
}

uint64_t head_colour_buffer(int head, int first_buffer)
{
    const uint8_t *levels = first_buffer ? output_levels : second_output_levels;
    return head_display_colour(head, [levels](int first, int offset, uint8_t) {
        // Channels count from 1 and the buffer from 0, so channel 1 is levels[0].
        return uint16_t(CHANNEL_HAS_VALUE | levels[first + offset - 1]);
    });
}

uint64_t cue_colour(int cue_id)
{
    const Scene *cue = cue_id >= 0 && cue_id <= CUE_MAX ? cue_table[cue_id] : nullptr;
    if (!cue)
        return 0;
    const std::span entries(cue->channels, cue->channel_count);
    const ChannelSource source = [entries](int first, int offset, uint8_t otherwise) {
        const auto channel = uint32_t(first + offset);
        // A binary search, so the cue's channels must be in rising order. In a cue with channels 5
        // and 9, a search for 7 stops at 9, and 7 gets its default without the flag.
        const auto entry = std::ranges::lower_bound(entries, channel, {}, &ChannelEntry::channel);
        return uint16_t(entry != entries.end() && entry->channel == channel ? CHANNEL_HAS_VALUE | entry->value
                                                                            : otherwise);
    };
    // The first head with a colour from a value stands for the whole cue. If there is none the
    // result is 0, as for a cue that doesn't exist.
    for (const ChannelEntry &entry : entries)
        if (const uint64_t colour = head_display_colour(int(entry.channel), source);
            colour & COLOUR_FROM_VALUE)
            return colour;
    return 0;
}

int prog_apply_gel(uint16_t gel, const GelSpread &levels, int second_colour)
{
    const GelRecord &record = gel_find(gel);
    // A gel without a second colour gives its first one instead.
    const uint32_t packed =
        second_colour && record.colourSource1 ? record.colourSource1 : record.colourSource0;
    // Zero means no colour, and the programmer isn't touched.
    if (!packed)
        return 0;
    const auto part = [packed](int shift) { return float(packed >> shift & 0xFF) / 255; };
    XyYColour colour = colour_rgb_to_xyY({part(0), part(8), part(16)}, rgbspace_default());
    if (record.flags & GEL_HAS_XY) {
        const XyPair xy = record.xy[second_colour != 0];
        colour = {xy.x, xy.y, colour.Y};
    } else {
        // The usual weights of red, green and blue for brightness: a pure red gets 0.2126, a white
        // 1.
        colour.Y = 0.2126f * part(0) + 0.7152f * part(8) + 0.0722f * part(16);
    }

    const std::vector<GelElement> elements = selected_colour_elements();
    const int count = int(elements.size());
    // From 0 to 1 over five elements, include_end gives 0, 0.25, 0.5, 0.75 and 1; without it the
    // last is 0.8. At least 1, or a single element with include_end would divide by zero.
    const int steps = std::max(levels.include_end ? count - 1 : count, 1);
    ColourWriteCache cache;
    ProgrammerEdit edit;
    for (int i = 0; i < count; ++i) {
        // A spread changes only the brightness; x and y stay those of the gel.
        if (levels.spread)
            colour.Y = std::lerp(levels.start, levels.end, float(i) / float(steps));
        give_colour(elements[size_t(i)], colour, cache);
    }
    prog_changed();
    sync_programmer_changed();
    return count;
}

int sel_head_channel_level(int personality_id, int offset)
{
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (!record->head_offset && !(record->state & STATE_SUBSELECT_OUT) &&
            record->personality->id == personality_id)
            return offset >= 0 && offset < record->personality->channel_count
                       ? uint8_t(channel_output[record->index + uint32_t(offset)] >> 8)
                       : 0;
    return 0;
}
