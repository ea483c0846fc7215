// The rules of the library check. People write fixture files by hand: most rules compare what a channel is
// called with the attribute that it was given.

#include "engine/personality/edit/check.h"

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/ranges.h"

#include <QByteArray>
#include <algorithm>
#include <cstring>
#include <set>
#include <strings.h>
#include <vector>

namespace
{

// Case counts here. An empty word is found in every text, which the zoom rule in check_beam_name
// relies on.
bool holds(const char *text, const char *word)
{
    return strstr(text, word);
}

template <typename... Words> bool holds_any(const char *text, Words... words)
{
    return (holds(text, words) || ...);
}

template <typename... Words> bool is_any(const char *text, Words... words)
{
    // Compares whole names, unlike holds_any: "zoom" matches "zoom" but not "zoom speed".
    return (!strcmp(text, words) || ...);
}

// The name rules that use this copy must spell their words in lower case.
QByteArray lower_name(const PersonChannel &channel)
{
    return QByteArray(channel.name).toLower();
}

// The first coarse channel of an attribute, null without one.
const PersonChannel *channel_of(const Personality &p, int attribute)
{
    // An index at or past the channel count is treated like a missing channel, so callers only
    // have to test for null.
    const int channel = p.attribute_channels[attribute];
    return channel != PERSON_NO_CHANNEL && channel < p.channel_count ? &p.channels[channel] : nullptr;
}

// The channel must point into p.channels, because its index comes from the distance to the start
// of that array.
std::span<const PersonRange> ranges_of(const Personality &p, const PersonChannel *channel)
{
    return pers_channel_ranges(&p, int(channel - p.channels));
}

uint32_t type_of(const PersonRange &range)
{
    return range.flags & PERSON_RANGE_TYPE_MASK;
}

int count_type(std::span<const PersonRange> ranges, uint32_t type)
{
    return std::count_if(ranges.begin(), ranges.end(),
                         [type](const auto &range) { return type_of(range) == type; });
}

bool has_types(std::span<const PersonRange> ranges)
{
    // True when at least one range has a type other than 0. Without ranges it is false, so an
    // empty wheel counts as untyped.
    return count_type(ranges, 0) < int(ranges.size());
}

bool is_moving_colour(const Personality &p)
{
    return channel_of(p, ATTRIB_PAN) && (channel_of(p, ATTRIB_CYAN) || channel_of(p, ATTRIB_COL1));
}

// ---- Elements and parts --------------------------------------------------------------------------------

bool grid_missing(const Personality &p, int elements)
{
    // Either a matrix of the right size or enough element records will do. For 12 elements a 4 by
    // 3 matrix passes alone, while a 5 by 2 matrix needs at least 12 records.
    return uint32_t(p.matrix_width) * p.matrix_height != uint32_t(elements) &&
           p.element_record_count < elements;
}

// Cells of functions that the grid leaves out don't count.
int count_grid_elements(const Personality &p)
{
    std::set<int> elements;
    for (int i = 0; i < p.channel_count; ++i) {
        const PersonChannel &channel = p.channels[i];
        const PersonPart &part = p.parts[channel.type2 >> PERSON_PART_SHIFT & PERSON_PART_MASK];
        // Element 0 means that the channel belongs to no element. The set counts each element
        // number once, however many channels share it.
        if (channel.element && !(part.options & HEAD_FN_OPTIONS_NO_GRID))
            elements.insert(channel.element);
    }
    return int(elements.size());
}

// The options are tried in a fixed order and only the first one that is set decides which rules
// apply. The personality is not const because the HEAD_OPTIONS_DUP branch also stores its element
// count.
uint32_t check_elements(Personality &p)
{
    uint32_t errors = 0;
    if (p.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER)) {
        char path[160];
        if (!pers_element_file_path(&p, path))
            errors |= PERSON_ERROR_EXTRA_PERSON;
        if (grid_missing(p, p.element_count))
            errors |= PERSON_ERROR_GRID;
    } else if (p.options & HEAD_OPTIONS_REPEAT) {
        if (grid_missing(p, p.element_count))
            errors = PERSON_ERROR_GRID;
    } else if (p.options & HEAD_OPTIONS_MULTI) {
        for (int i = 0; i < p.multi_patch_count; ++i) {
            const MultiPatch &part = p.multi_patch[i];
            // Each part has to be found in the index by manufacturer, short name and mode; one
            // unknown part is enough for the error.
            if (!headidx_find_by_names(part.manufacturer, part.short_name, part.mode))
                errors |= PERSON_ERROR_EXTRA_PERSON;
        }
    } else if (p.options & HEAD_OPTIONS_DUP) {
        const int elements = count_grid_elements(p);
        const int highest = pers_max_element_number(&p);
        // The grid is judged only if some element belongs in it. Records beyond the highest
        // element are an error too: 10 records with 8 as the highest number fail.
        if ((elements && grid_missing(p, elements)) || highest < p.element_record_count)
            errors = PERSON_ERROR_GRID;
        p.element_count = highest;
    } else if (p.element_record_count) {
        // Element records have no use when none of the options above is set.
        errors = PERSON_ERROR_GRID;
    }
    if (holds_any(p.mode, "Pt1", "Pt2"))
        errors |= PERSON_ERROR_EXTRA_PERSON;
    return errors;
}

// ---- Clashes -------------------------------------------------------------------------------------------

// Two channels with one key in one element fight for it, unless they are different bytes of one value.
// Elements may repeat a channel under its own name.
template <typename Key> bool clashes(const Personality &p, int i, Key key)
{
    constexpr uint32_t width = CHAN_16BIT | CHAN_16LO | CHAN_24BIT;
    const PersonChannel &channel = p.channels[i];
    const uint32_t own_width = channel.type & width;
    for (int j = 0; j < p.channel_count; ++j) {
        const PersonChannel &other = p.channels[j];
        const uint32_t other_width = other.type & width;
        // A CHAN_16BIT and a CHAN_16LO channel with one key are passed over as two bytes of one
        // value. Two CHAN_16BIT channels clash, and so does either kind with a channel that has no
        // width bit.
        if (j == i || key(other) != key(channel) || other.element != channel.element ||
            (own_width != other_width && own_width && other_width))
            continue;
        return !(p.options & HEAD_OPTIONS_DUP) || strcasecmp(other.name, channel.name);
    }
    return false;
}

uint32_t check_clashes(const Personality &p)
{
    uint32_t errors = 0;
    for (int i = 0; i < p.channel_count; ++i) {
        const PersonChannel &channel = p.channels[i];
        // Element numbers on channels are accepted only with HEAD_OPTIONS_DUP.
        if (channel.element && !(p.options & HEAD_OPTIONS_DUP))
            errors |= PERSON_ERROR_ATTRIB_CLASH;
        // ATTRIB_RESERVED may stand on several channels without a clash.
        if (channel.attribute != ATTRIB_RESERVED &&
            clashes(p, i, [](const PersonChannel &c) { return c.attribute; }))
            errors |= PERSON_ERROR_ATTRIB_CLASH;
        // A code of 0 means that none is set, so such channels are not compared with each other.
        if (channel.type2 & PERSON_CHANNEL_CODE_MASK &&
            clashes(p, i, [](const PersonChannel &c) { return c.type2 & PERSON_CHANNEL_CODE_MASK; }))
            errors |= PERSON_ERROR_ENC_CLASH;
        if (channel.attribute == ATTRIB_INTENSITY && channel.type & CHAN_LTP)
            errors |= PERSON_ERROR_DIMMER_LTP;
    }
    return errors;
}

// ---- Names against attributes --------------------------------------------------------------------------

// A channel that is called like an attribute is right with another one only beside a channel that has the
// attribute and the name.
bool is_misplaced(const Personality &p, const PersonChannel &channel, int attribute, const char *word)
{
    // Example: "Focus 2" with some other attribute passes if the ATTRIB_FOCUS channel has "Focus"
    // in its name. The owner's name is compared as it is written, so the word needs its capital.
    if (int(channel.attribute) == attribute)
        return false;
    const PersonChannel *owner = channel_of(p, attribute);
    return !owner || !holds(owner->name, word);
}

uint32_t check_beam_name(const Personality &p, const PersonChannel &channel, const char *name)
{
    uint32_t errors = 0;
    // A name with a slash can stand for two functions on one channel, such as "iris/frost", so the
    // frost and iris rules leave it alone.
    const bool combined = holds(name, "/");
    if (holds(name, "focus") && is_misplaced(p, channel, ATTRIB_FOCUS, "Focus"))
        errors |= PERSON_ERROR_ATTRIB_FOCUS;
    // The empty word fits every owner: a channel called "zoom" may have another attribute as soon
    // as any channel has ATTRIB_ZOOM.
    if (is_any(name, "zoom") && is_misplaced(p, channel, ATTRIB_ZOOM, ""))
        errors |= PERSON_ERROR_ATTRIB_ZOOM;
    if (holds(name, "frost") && !combined && is_misplaced(p, channel, ATTRIB_FROST1, "Frost"))
        errors |= PERSON_ERROR_ATTRIB_FROST;
    if (holds(name, "iris") && !combined && is_misplaced(p, channel, ATTRIB_IRIS, "Iris"))
        errors |= PERSON_ERROR_ATTRIB_IRIS;
    if (is_any(name, "prism", "prism 1", "prism 2") && is_misplaced(p, channel, ATTRIB_FX1, "Prism"))
        errors |= PERSON_ERROR_ATTRIB_PRISM;
    // No other channel can excuse this one, unlike in the rules above: the attribute has to be
    // ATTRIB_SPEED4 itself.
    if (is_any(name, "prism r", "prism_r", "prismro") && channel.attribute != ATTRIB_SPEED4)
        errors |= PERSON_ERROR_ATTRIB_PRISM_ROT;
    return errors;
}

uint32_t check_colour_name(const Personality &p, const PersonChannel &channel, const char *name)
{
    uint32_t errors = 0;
    const uint32_t a = channel.attribute;
    const bool fade = holds(name, "fade");
    // Names such as "cool white" or "warm white" may describe a shade and not the white emitter,
    // so they are excused from the white rules about attributes.
    const bool shade = holds_any(name, "cool", "warm");
    if ((holds(name, "temp") || is_any(name, "kelvin", "cto", "ctc", "ctb")) && a != ATTRIB_CTC &&
        a != ATTRIB_CTO && !fade)
        errors |= PERSON_ERROR_ATTRIB_COL;
    // A name with both "green" and "mag" is taken for a correction between the two and belongs on
    // ATTRIB_CTO, except for a fade channel.
    if (holds(name, "green") && holds(name, "mag") && a != ATTRIB_CTO && !fade)
        errors |= PERSON_ERROR_ATTRIB_COL;

    const bool white = holds(name, "white");
    const bool amber = holds(name, "amber");
    // The attribute and the option are separate rules. Amber on ATTRIB_AMBER without
    // HEAD_OPTIONS_AMBER gives PERSON_ERROR_COL_TYPES, while amber on another attribute gives
    // PERSON_ERROR_ATTRIB_COL.
    if (amber && a == ATTRIB_AMBER) {
        if (!(p.options & HEAD_OPTIONS_AMBER))
            errors |= PERSON_ERROR_COL_TYPES;
        if (white && !shade)
            errors |= PERSON_ERROR_ATTRIB_COL;
    } else {
        if (amber)
            errors |= PERSON_ERROR_ATTRIB_COL;
        if (white && a == ATTRIB_WHITE && !(p.options & HEAD_OPTIONS_WHITE))
            errors |= PERSON_ERROR_COL_TYPES;
        // White may also sit on ATTRIB_CYAN. A plain "white" on ATTRIB_MAGENTA is reported, but
        // "warm white" there is not.
        if (white && a != ATTRIB_WHITE && a != ATTRIB_CYAN && !shade)
            errors |= PERSON_ERROR_ATTRIB_COL;
    }
    // The same split as for amber: a wrong attribute gives one error, and the right attribute
    // without its option gives the other.
    if (holds_any(name, "uv", "lime")) {
        if (a != ATTRIB_UVLIME)
            errors |= PERSON_ERROR_ATTRIB_COL;
        else if (!(p.options2 & HEAD_OPTIONS2_UVLIME))
            errors |= PERSON_ERROR_COL_TYPES;
    }
    return errors;
}

uint32_t check_speed_name(const Personality &p, const PersonChannel &channel, const char *name)
{
    uint32_t errors = 0;
    const uint32_t a = channel.attribute;
    if (a != ATTRIB_POS6 && (holds(name, "p/t speed") || is_any(name, "p/t time", "prismro")))
        errors |= PERSON_ERROR_POS_SPEED;
    // The rule for colour speed holds only for fixtures that have a pan channel.
    if (a != ATTRIB_COL_SPEED && is_any(name, "col speed", "col time") && channel_of(p, ATTRIB_PAN))
        errors |= PERSON_ERROR_COL_SPEED;
    // Beam timing has two accepted attributes, so the name is reported only if the channel has
    // neither.
    if (a != ATTRIB_CONT3 && a != ATTRIB_CONT4 && is_any(name, "beam time", "beam timing"))
        errors |= PERSON_ERROR_BEAM_SPEED;
    return errors;
}

uint32_t check_names(const Personality &p)
{
    uint32_t errors = 0;
    for (int i = 0; i < p.channel_count; ++i) {
        const PersonChannel &channel = p.channels[i];
        // The copy has to live in a variable, because the three checks receive a pointer into it.
        const QByteArray name = lower_name(channel);
        errors |= check_beam_name(p, channel, name) | check_colour_name(p, channel, name) |
                  check_speed_name(p, channel, name);
    }
    return errors;
}

// ---- Range types ---------------------------------------------------------------------------------------

constexpr uint32_t IRIS_FIXED = 0x1000, IRIS_CLOSING = 0x3000, IRIS_OPENING = 0x4000;

// Locating a fixture, and starting it, has to leave its iris open.
bool iris_open_at(const Personality &p, const PersonChannel *iris, uint8_t value)
{
    // A value that no range covers counts as not open.
    const PersonRange *range = pers_range_for_value(&p, int(iris - p.channels), value);
    if (!range)
        return false;
    switch (type_of(*range)) {
    case IRIS_FIXED:
        return true;
    case IRIS_CLOSING:
        // A closing iris is open at the low end, with one step of tolerance: in a range from 10 to
        // 100 the values 10 and 11 pass.
        return value <= range->low + 1;
    case IRIS_OPENING:
        // An opening iris is the mirror image: in a range from 10 to 100 the values 99 and 100
        // pass.
        return value >= range->high - 1;
    default:
        return false;
    }
}

uint32_t check_iris(const Personality &p)
{
    const PersonChannel *iris = channel_of(p, ATTRIB_IRIS);
    // A channel with the iris attribute but another name may do something else, so it is not
    // judged.
    if (!iris || !holds_any(iris->name, "Iris", "iris"))
        return 0;
    const auto ranges = ranges_of(p, iris);
    // Three things are needed together: a closing or opening range, an open locate value and an
    // open default value. Only the low byte of each value is looked up.
    const bool sound = (count_type(ranges, IRIS_CLOSING) || count_type(ranges, IRIS_OPENING)) &&
                       iris_open_at(p, iris, iris->locate_value & 0xFF) &&
                       iris_open_at(p, iris, iris->default_value & 0xFF);
    return sound ? 0u : PERSON_ERROR_IRIS_TYPES;
}

uint32_t check_beam_types(const Personality &p)
{
    uint32_t errors = 0;
    const PersonChannel *shutter = channel_of(p, ATTRIB_SHUT);
    if (shutter && holds_any(shutter->name, "Shutter", "Strobe", "shut", "strobe")) {
        const auto ranges = ranges_of(p, shutter);
        // A shutter needs a range of type 0x1000 and also one of type 0x3000 or 0x4000; either
        // kind alone is reported.
        if (!(count_type(ranges, 0x3000) || count_type(ranges, 0x4000)) || !count_type(ranges, 0x1000))
            errors |= PERSON_ERROR_SHUT_TYPES;
    }
    const PersonChannel *intensity = channel_of(p, ATTRIB_INTENSITY);
    // An intensity channel without ranges passes. Once it has ranges, one of them must be of type
    // 0x1000.
    if (intensity && !ranges_of(p, intensity).empty() && !count_type(ranges_of(p, intensity), 0x1000))
        errors |= PERSON_ERROR_DIMMER_LTP;
    const PersonChannel *zoom = channel_of(p, ATTRIB_ZOOM);
    // Zoom needs both ranges and angles: it is reported if it has no ranges, or if its two limits
    // are 0.
    if (zoom && holds_any(zoom->name, "zoom", "Zoom") &&
        (ranges_of(p, zoom).empty() || (p.zoom_min == 0 && p.zoom_max == 0)))
        errors |= PERSON_ERROR_ZOOM_TYPES;
    return errors;
}

// ---- Gobo and colour wheels ----------------------------------------------------------------------------

constexpr uint32_t GOBO_ROTATING = 0x2000, GOBO_SHAKING = 0x3000, GOBO_INDEXED = 0x8000;
constexpr uint32_t ICON_OPEN_SLOT = 0x200008B;

// Whether the rotating gobos of a wheel have the same pictures as the indexed ones, in the same or the
// opposite order. One of the two runs may have the open slot before its first gobo. `icons` is the caller's
// copy: an open slot is passed over by levelling the first pair.
bool gobo_pictures_match(std::span<const PersonRange> ranges, std::vector<uint32_t> &icons)
{
    const int count = int(ranges.size());
    int first_rotating = -1, last_rotating = -1, first_indexed = -1, last_indexed = -1;
    for (int i = 0; i < count; ++i) {
        if (type_of(ranges[i]) == GOBO_ROTATING) {
            first_rotating = first_rotating < 0 ? i : first_rotating;
            last_rotating = i;
        } else if (type_of(ranges[i]) == GOBO_INDEXED) {
            first_indexed = first_indexed < 0 ? i : first_indexed;
            last_indexed = i;
        }
    }

    // Rotating A B C at 0 to 2 and indexed C B A at 3 to 5 show the reversed case: A differs from
    // the icon at 3 but equals the one at 5, so the walk compares 0 with 5, 1 with 4 and 2 with 3.
    int from = first_rotating, with = first_indexed, step = 1;
    if (icons[first_rotating] == icons[first_indexed]) {
        // forward
    } else if (icons[first_rotating] == icons[last_indexed]) {
        with = last_indexed;
        step = -1;
    } else {
        // With rotating open, A, B at 0 to 2 and indexed A, B at 3 and 4, the walk starts at 1
        // against 3, and then compares 2 with 4.
        if (icons[first_rotating] == ICON_OPEN_SLOT && first_rotating + 1 < count) {
            from = first_rotating + 1;
        } else if (icons[first_indexed] == ICON_OPEN_SLOT && first_indexed + 1 < count) {
            with = first_indexed + 1;
        } else if (icons[last_indexed] == ICON_OPEN_SLOT && last_indexed > 0) {
            with = last_indexed - 1;
            step = -1;
        } else {
            return false;
        }
        // The write lands in the vector of check_gobo_wheel, which is searched for placeholders
        // afterwards. The ranges themselves keep their icons.
        icons[from] = icons[with];
        // An icon of 0 is no picture, so a pair that starts with it can't count as a match.
        if (!icons[from])
            return false;
    }
    // The walk goes through every index up to the last rotating range, so ranges of other types in
    // between are compared too. It ends early without a mismatch when the other side leaves the
    // array.
    for (; from <= last_rotating && with >= 0 && with < count; ++from, with += step)
        if (icons[from] != icons[with])
            return false;
    return true;
}

bool is_placeholder_gobo(uint32_t icon)
{
    // Zero is in the list, so a range without an icon is reported like one with a placeholder
    // picture.
    static constexpr uint32_t placeholders[] = {0,         0x2000018, 0x2000023, 0x2000025,
                                                0x2000026, 0x2000027, 0x2000028};
    return std::find(std::begin(placeholders), std::end(placeholders), icon) != std::end(placeholders);
}

uint32_t check_gobo_wheel(std::span<const PersonRange> ranges)
{
    uint32_t errors = 0;
    if (!has_types(ranges))
        errors |= PERSON_ERROR_GOBO_TYPES;

    std::vector<uint32_t> icons;
    for (const PersonRange &range : ranges)
        icons.push_back(range.icon);
    const int rotating = count_type(ranges, GOBO_ROTATING);
    const int indexed = count_type(ranges, GOBO_INDEXED);
    const int shaking = count_type(ranges, GOBO_SHAKING);
    // The counts are tested first, because gobo_pictures_match needs a range of both types.
    if (rotating && indexed && !gobo_pictures_match(ranges, icons))
        errors |= PERSON_ERROR_GOBO_ICONS;
    // A type that doesn't occur is left out: 7 rotating, 7 indexed and 0 shaking pass, but 7
    // rotating and 6 indexed don't.
    const auto differ = [](int a, int b) { return a && b && a != b; };
    if (differ(rotating, indexed) || differ(rotating, shaking) || differ(indexed, shaking))
        errors |= PERSON_ERROR_GOBO_TYPES;
    if (std::any_of(icons.begin(), icons.end(), is_placeholder_gobo))
        errors |= PERSON_ERROR_GOBO_ICONS;
    // Visits the four types 0x4000, 0x5000, 0x6000 and 0x7000; each may occur once on a wheel at
    // most.
    for (uint32_t spinning = 0x4000; spinning <= 0x7000; spinning += 0x1000)
        if (count_type(ranges, spinning) > 1)
            errors |= PERSON_ERROR_GOBO_TYPES;
    return errors;
}

bool is_placeholder_colour(uint32_t icon)
{
    return icon == 0 || (icon >= 0x1000005 && icon <= 0x1000008) || (icon >= 0x20000D2 && icon <= 0x20000D5);
}

uint32_t check_wheels(const Personality &p)
{
    uint32_t errors = 0;
    for (const int attribute : {ATTRIB_GOBO1, ATTRIB_GOBO2, ATTRIB_GOBO3}) {
        const PersonChannel *wheel = channel_of(p, attribute);
        if (wheel && holds_any(wheel->name, "Gob", "gob"))
            errors |= check_gobo_wheel(ranges_of(p, wheel));
    }
    for (const int attribute : {ATTRIB_COL1, ATTRIB_COL2}) {
        const PersonChannel *wheel = channel_of(p, attribute);
        if (!wheel)
            continue;
        const QByteArray name = lower_name(*wheel);
        // A channel with a colour wheel attribute is judged only if its name looks like a wheel:
        // "Colour Wheel" holds "whe" and "Col1" holds "ol1", while "Macro" is passed over.
        if (!holds_any(name, "whe", "ol1", "ol2") && !is_any(name, "col", "color", "colour"))
            continue;
        const auto ranges = ranges_of(p, wheel);
        if (!has_types(ranges))
            errors |= PERSON_ERROR_COL_TYPES;
        if (std::any_of(ranges.begin(), ranges.end(),
                        [](const auto &range) { return is_placeholder_colour(range.icon); }))
            errors |= PERSON_ERROR_COL_ICONS;
    }
    return errors;
}

// ---- Colour systems, values, physical data -------------------------------------------------------------

uint32_t check_colour_system(const Personality &p)
{
    uint32_t errors = 0;
    const PersonChannel *temperature = channel_of(p, ATTRIB_CTC);
    if (temperature && holds_any(lower_name(*temperature), "ctc", "cct", "kelvin") &&
        ranges_of(p, temperature).empty())
        errors |= PERSON_ERROR_COL_TYPES;

    const PersonChannel *first = channel_of(p, ATTRIB_CYAN);
    const PersonChannel *wheel = channel_of(p, ATTRIB_COL1);
    // With the option set, the channels for ATTRIB_CYAN and ATTRIB_MAGENTA must both exist.
    // Without it, a mode that holds "CIE" or a channel called just "X" suggests that the option
    // was forgotten.
    if (p.options2 & HEAD_OPTIONS2_CIE_XY) {
        if (!first || !channel_of(p, ATTRIB_MAGENTA))
            errors |= PERSON_ERROR_ATTRIB_COL;
    } else if (holds(p.mode, "CIE") || (first && !strcasecmp(first->name, "X")) ||
               (wheel && !strcasecmp(wheel->name, "X"))) {
        errors |= PERSON_ERROR_ATTRIB_COL;
    }
    return errors;
}

uint32_t check_range_values(const Personality &p)
{
    for (int i = 0; i < p.range_count; ++i) {
        const PersonRange &range = p.ranges[i];
        // Only neighbours on the same channel are compared, so the ranges of a channel have to
        // stand together and in rising order. After 0 to 10, a range from 10 to 20 is reported and
        // one from 11 to 20 passes; a linked range may overlap.
        const bool follows = i && range.channel == p.ranges[i - 1].channel;
        if (range.low > range.high ||
            (follows && !(range.flags & PERSON_RANGE_LINKED) && p.ranges[i - 1].high >= range.low))
            return PERSON_ERROR_RANGE_VALS;
    }
    return 0;
}

uint32_t check_physical_data(const Personality &p)
{
    uint32_t errors = 0;
    if (p.max_pan > 1000 || p.max_tilt > 1000 || p.zoom_max > 360)
        errors |= PERSON_ERROR_PARAMS;
    // Height, weight and zoom angles are demanded only of fixtures that have pan and a colour
    // system.
    if (is_moving_colour(p)) {
        if (!p.body.overall_height)
            errors |= PERSON_ERROR_PARAMS;
        if (p.body.weight == 0)
            errors |= PERSON_ERROR_WEIGHT;
        if (p.zoom_min == 0 && p.zoom_max == 0)
            errors |= PERSON_ERROR_BEAM_SHAPE;
    }
    // Automatic patching has to reach the end of a universe, and not to pass it.
    const int end = p.start_max + pers_channel_count(&p);
    // With 12 channels, a highest start of 501 gives 513, the first address past the universe, and
    // passes. An end of 480 is reported because it stops short, while ends up to 450 are accepted.
    if (p.start_min >= p.start_max || end > 513 || (end != 513 && end > 450))
        errors |= PERSON_ERROR_DMX;
    return errors;
}

} // namespace

// Returns 0 for null or a personality without channels and leaves its error bits as they were;
// otherwise 1, even if errors were found.
int pers_check(Personality *personality)
{
    if (!personality || !personality->channel_count)
        return 0;
    Personality &p = *personality;
    // The assignment drops the bits of an earlier check. The operands of | are evaluated in no
    // fixed order, so no check may rely on what another one has written.
    p.error_bits = check_elements(p) | check_clashes(p);
    // Media servers are judged only by their elements and clashes; the rules about names, ranges
    // and physical data are left out.
    if (!p.media_server_kind)
        p.error_bits |= check_names(p) | check_iris(p) | check_beam_types(p) | check_wheels(p) |
                        check_colour_system(p) | check_range_values(p) | check_physical_data(p);
    return 1;
}
