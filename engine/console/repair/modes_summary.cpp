/*
 * Builds a summary of all modes of one fixture, with a short text for each that shows how it
 * differs from its siblings. head_modes_summary asks the index how many modes there are, and
 * add_mode opens each file, notes its features and frees it again. The first file that opens also
 * supplies the shape, weight, pan and tilt and the wheel icons. Only when all modes are read can
 * the features they share be found, so the descriptions are made in a second pass.
 */
#include "engine/console/repair/mode_tools.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/index/index.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/ranges.h"

#include <algorithm>
#include <new>

namespace
{

bool shows_a_slot(const PersonRange &range, bool colour_wheel)
{
    constexpr uint32_t open_gobo = 0x2000006d, open_colour = 0x6000026;
    // The open position of a wheel isn't a slot worth showing, so its two icons are left out
    // first.
    if (range.icon == open_gobo || range.icon == open_colour)
        return false;
    const uint32_t type = range.flags & PERSON_RANGE_TYPE_MASK, kind = icon_kind(range.icon);
    // A colour wheel shows only fixed colours. A gobo wheel may also carry colour or user icons,
    // on fixed, rotating or indexed ranges.
    if (colour_wheel)
        return type == RANGE_TYPE_COL_FIXED && kind == ICON_COLOURS;
    return (type == RANGE_TYPE_GOBO_FIXED || type == RANGE_TYPE_GOBO_ROT || type == RANGE_TYPE_GOBO_INDEX) &&
           (kind == ICON_COLOURS || kind == ICON_USER || (kind >= ICON_FIRST_GOBO && kind <= ICON_LAST_GOBO));
}

void describe_fixture(const Personality &personality, HeadModes &summary)
{
    summary.shape = personality.body.shape;
    summary.weight = personality.body.weight;
    summary.max_pan = personality.max_pan;
    summary.max_tilt = personality.max_tilt;

    constexpr ATTRIBUTE wheels[] = {ATTRIB_COL1, ATTRIB_COL2, ATTRIB_GOBO1, ATTRIB_GOBO2, ATTRIB_GOBO3};
    // The icons of all wheels stand one after another and `end` marks the next free place. A
    // wheel's icons are found by adding the earlier counts: with counts of 7, 0 and 9, those of
    // gobo wheel 1 are at 7 to 15.
    uint32_t *end = summary.wheel_icons;
    for (size_t wheel = 0; wheel < std::size(wheels); ++wheel) {
        const int channel = personality.attribute_channels[wheels[wheel]];
        if (channel == PERSON_NO_CHANNEL)
            continue;
        for (const PersonRange &range : pers_channel_ranges(&personality, channel)) {
            // When the 100 places are full, further icons are dropped and not counted, so the
            // counts always add up to the icons stored. The comparison with ATTRIB_COL2 needs the
            // colour wheels to be numbered below the gobo wheels.
            if (end == std::end(summary.wheel_icons) || !shows_a_slot(range, wheels[wheel] <= ATTRIB_COL2) ||
                std::count(summary.wheel_icons, end, range.icon))
                continue;
            *end++ = range.icon;
            ++summary.wheel_counts[wheel];
        }
    }
}

uint32_t mode_features(const Personality &personality)
{
    const auto coarse = [&](int attribute) { return personality.attribute_channels[attribute]; };
    // attribute_channels has two halves of PERSON_ATTRIBUTES entries: the coarse channels, then
    // the fine ones in the same order.
    const auto fine = [&](int attribute) { return coarse(PERSON_ATTRIBUTES + attribute); };
    const auto has = [&](int attribute) { return coarse(attribute) != PERSON_NO_CHANNEL; };
    const auto has_fine = [&](int attribute) { return fine(attribute) != PERSON_NO_CHANNEL; };
    // With pan on channel 3, a fine pan on 4 follows it and one on 5 doesn't.
    const auto follows = [&](int attribute) { return fine(attribute) == coarse(attribute) + 1; };
    // Both axes need a fine channel. MODE_FINE_FOLLOWS is tied to this, so it is never set without
    // MODE_FINE_POSITION.
    const bool fine_position = has_fine(ATTRIB_PAN) && has_fine(ATTRIB_TILT);
    const std::pair<ModeFeature, bool> features[] = {
        {MODE_RGB, personality.options & HEAD_OPTIONS_RGB},
        {MODE_AMBER, personality.options & HEAD_OPTIONS_AMBER},
        {MODE_WHITE, personality.options & HEAD_OPTIONS_WHITE},
        {MODE_POSITION_VECTOR, has(ATTRIB_POS6)},
        {MODE_COLOUR_VECTOR, has(ATTRIB_UVLIME)},
        {MODE_BEAM_VECTOR, has(ATTRIB_CONT3)},
        {MODE_FINE_POSITION, fine_position},
        {MODE_FINE_FOLLOWS, fine_position && follows(ATTRIB_PAN) && follows(ATTRIB_TILT)},
        {MODE_FINE_COLOUR, has_fine(ATTRIB_CYAN) && has_fine(ATTRIB_MAGENTA) && has_fine(ATTRIB_YELLOW)},
        {MODE_FINE_INTENSITY, has_fine(ATTRIB_INTENSITY)},
    };
    uint32_t bits = 0;
    for (const auto &[feature, present] : features)
        bits |= present ? uint32_t(feature) : 0;
    return bits;
}

// Reads distinct_features, which therefore has to be set before the call. What all modes share
// goes unmentioned; the channel count is always given, and the element count unless it is 0.
QByteArray mode_description(const HeadMode &mode)
{
    // True only when every bit asked for is there, so several features can be tested in one call.
    const auto has = [&](uint32_t features) { return (mode.distinct_features & features) == features; };
    QByteArrayList words = {QByteArray::number(mode.channel_count) + " chans"};
    const auto add = [&](bool wanted, const QByteArray &word) {
        if (wanted)
            words += word;
    };
    add(mode.element_count, ' ' + QByteArray::number(mode.element_count) + " elements");
    // One colour word at most: white is asked before amber, and amber before plain RGB.
    add(has(MODE_WHITE) || has(MODE_AMBER) || has(MODE_RGB), has(MODE_WHITE)   ? " RGBAW"
                                                             : has(MODE_AMBER) ? " RGBA"
                                                                               : " RGB");
    // A mode with all three vector channels gets the single word "Vect" in place of three.
    const bool all_vectors = has(MODE_POSITION_VECTOR | MODE_COLOUR_VECTOR | MODE_BEAM_VECTOR);
    add(all_vectors, "Vect");
    add(!all_vectors && has(MODE_POSITION_VECTOR), "Pos Vect");
    add(!all_vectors && has(MODE_COLOUR_VECTOR), "Col Vect");
    add(!all_vectors && has(MODE_BEAM_VECTOR), "Beam Vect");
    add(has(MODE_FINE_POSITION), has(MODE_FINE_FOLLOWS) ? "Pos 16bit" : "Pos 16bit Split");
    add(has(MODE_FINE_COLOUR), "Col 16bit");
    add(has(MODE_FINE_INTENSITY), "Int 16bit");
    return words.join(", ");
}

// A file that has no path or can't be opened is passed over without raising mode_count, so the
// modes in use stay together at the front of the array.
void add_mode(HeadModes &summary, const QByteArray &file_stem)
{
    char path[PATH_FIELD_SIZE];
    Personality *personality =
        pers_hed_path(file_stem, path, sizeof path) ? pers_open_file_quiet(path) : nullptr;
    if (!personality)
        return;
    // Has to come before mode_count goes up, because 0 is what marks the first mode.
    if (!summary.mode_count)
        describe_fixture(*personality, summary);
    HeadMode &mode = summary.modes[size_t(summary.mode_count++)];
    headidx_set_text(mode.name, personality->mode);
    mode.channel_count = uint16_t(pers_channel_count(personality));
    mode.element_count = personality->element_count;
    mode.features = mode_features(*personality);
    mode.file_stem = file_stem;
    pers_free_fresh(personality);
}

} // namespace

std::unique_ptr<HeadModes> head_modes_summary(const char *file_stem)
{
    const int count = headidx_mode_count(file_stem);
    if (!count)
        return nullptr;
    auto summary = std::make_unique<HeadModes>();
    // This form of new gives null in place of throwing, so the message below can be shown. The
    // brackets at the end zero the plain fields of each mode.
    summary->modes.reset(new (std::nothrow) HeadMode[size_t(count)]());
    if (!summary->modes) {
        host_error_message("Out of memory for head mode data");
        return nullptr;
    }
    for (int i = 0; i < count; ++i)
        add_mode(*summary, headidx_mode_file(file_stem, i));

    // Covers the modes that were read, which may be fewer than the index names. If none could be
    // read, the summary is still returned, with a mode_count of 0.
    const std::span modes(summary->modes.get(), size_t(summary->mode_count));
    // Starts with all bits set, so that the first mode's features pass through unchanged. Features
    // 0x41 and 0x1 leave 0x1 in common, which makes 0x40 distinct for the first mode and nothing
    // for the second. A single mode has no distinct features.
    uint32_t common = UINT32_MAX;
    for (const HeadMode &mode : modes)
        common &= mode.features;
    for (HeadMode &mode : modes) {
        mode.distinct_features = mode.features & ~common;
        mode.description = mode_description(mode);
    }
    return summary;
}
