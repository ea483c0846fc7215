// Which channels of a head belong to its body and which to each of its elements.

#include <algorithm>
#include <map>
#include <set>

#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/queries.h"
#include "sceniva/scene/decode/set_builder.h"
#include "sceniva/scene/fixture/fixture_template_spec.h"

namespace
{

using Group = std::vector<uint32_t>; // channels, from the head's first one

// Any one of these bits sends a fixture to build_repeated_cells.
constexpr uint32_t CELLS_REPEAT = HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER | HEAD_OPTIONS_REPEAT;

// From 3 with a count of 4 come 3, 4, 5 and 6. A count of 0 gives an empty group.
Group run_of_channels(uint32_t first, uint32_t count)
{
    Group group(count);
    for (uint32_t i = 0; i < count; ++i)
        group[i] = first + i;
    return group;
}

// ---- What the template has to know -----------------------------------------------------------------------

void note_body_feature(const PersonChannel &channel, FixtureTemplateSpec &spec)
{
    // Flags are set and never cleared, so calling this for one channel after another adds up what
    // the body has. Other attributes change nothing.
    switch (channel.attribute) {
    case ATTRIB_INTENSITY:
        spec.hasIntensity = true;
        break;
    case ATTRIB_ZOOM:
        spec.hasZoom = true;
        break;
    case ATTRIB_SHUT:
        spec.hasShutter = true;
        break;
    case ATTRIB_GOBO1:
    case ATTRIB_GOBO2:
    case ATTRIB_GOBO3:
    case ATTRIB_GOBO4:
        spec.hasGobo = true;
        break;
    case ATTRIB_CYAN:
    case ATTRIB_MAGENTA:
    case ATTRIB_YELLOW:
    case ATTRIB_WHITE:
    case ATTRIB_AMBER:
    case ATTRIB_UVLIME:
        spec.hasColourMix = true;
        break;
    }
}

// ---- Cells that repeat the same channels -----------------------------------------------------------------

uint32_t build_repeated_cells(const Personality &personality, FixtureTemplateSpec &spec,
                              std::vector<DecoderSet> &sets)
{
    // With HEAD_OPTIONS_REPEAT the personality itself is the cell, and there is no body with
    // channels of its own.
    const bool nothingElse = personality.options & HEAD_OPTIONS_REPEAT;
    const uint32_t own = personality.channel_count;
    const uint32_t cellChannels = nothingElse ? own : personality.element_channels;
    // Without channels there are no cells, whatever the element count says.
    const uint32_t cells = cellChannels ? personality.element_count : 0;
    // With 4 own channels and 10 cells of 3, HEAD_OPTIONS_BEFORE puts the cells at 0 to 29 and the
    // body at 30 to 33. HEAD_OPTIONS_AFTER puts the body at 0 to 3 and the cells at 4 to 33.
    const uint32_t bodyStart = channelsBeforeHead(personality);
    const uint32_t cellsStart = personality.options & HEAD_OPTIONS_AFTER && !nothingElse ? own : 0;
    const Personality &cell = personality.element_person ? *personality.element_person : personality;
    // The product is taken in 64 bits, because in 32 a large one could wrap round and pass. The 0
    // means refused, and neither spec nor sets has been touched yet.
    if (uint64_t(cells) * cellChannels + own > uint64_t(channel_count))
        return 0;

    Group body;
    if (!nothingElse) {
        body = run_of_channels(bodyStart, own);
        for (uint32_t i = 0; i < own; ++i) {
            note_body_feature(personality.channels[i], spec);
            spec.emitterStyle |= pers_mixes_colour(&personality, int(personality.channels[i].attribute));
        }
    }
    // The cell's type may describe fewer channels than a cell takes up, so the smaller count keeps
    // the index within its array.
    for (uint32_t i = 0; i < std::min<uint32_t>(cellChannels, cell.channel_count); ++i)
        spec.emitterStyle |= pers_mixes_colour(&cell, int(cell.channels[i].attribute));

    // The body's set is added even when its group is empty, so that cell i is at i + 1 among the
    // sets added here.
    sets.push_back(SetBuilder(personality, bodyStart, body, {0, int(bodyStart)}).build());
    for (uint32_t i = 0; i < cells; ++i) {
        // With the cells starting at 4 and 3 channels each, the cell with i = 2 starts at 10.
        const uint32_t first = cellsStart + i * cellChannels;
        // A fixture of nothing but cells has a controller for each of them, a cell's own type just one.
        const ColourSource colour =
            &cell == &personality ? ColourSource{int(i + 1), 0} : ColourSource{0, int(first)};
        sets.push_back(SetBuilder(cell, first, run_of_channels(first, cellChannels), colour).build());
    }
    // A fixture without cells still counts as one element, since 0 stands for a refusal.
    return std::max(cells, 1u);
}

// ---- Channels that say which element they belong to ------------------------------------------------------

// Elements of one part share what only some of them have, such as one zoom for all.
class ElementGroups
{
public:
    explicit ElementGroups(const Personality &personality);

    // Indexed by element number. Group 0, for the channels of the body, exists from the start.
    std::vector<Group> groups{1};
    // When set, sharing was broken off and the groups are incomplete.
    bool tooLong = false;

private:
    struct Shared {
        uint32_t channel;
        uint16_t element;
    };
    using Part = std::map<uint32_t, std::vector<Shared>>; // by attribute

    // Gives the element the part's channels for each attribute that it has none of. If only
    // element 1 of a part has a zoom, elements 2 and 3 get that zoom but keep their own reds.
    void share(uint16_t element, const Part &part);

    const Personality &personality;
    size_t total = 0; // of shared channels
};

ElementGroups::ElementGroups(const Personality &personality) : personality(personality)
{
    std::map<uint32_t, Part> parts;
    std::map<uint32_t, std::set<uint16_t>> elementsOfPart;
    for (uint32_t i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        if (channel.element > personality.channel_count)
            continue; // elements can't outnumber channels: the file is faulty
        // Numbers may have gaps: elements 1 and 4 alone leave groups 2 and 3 empty.
        if (channel.element >= groups.size())
            groups.resize(channel.element + 1u);
        groups[channel.element].push_back(i);
        // Channels of the body stay in group 0 and take no part in the sharing.
        if (!channel.element)
            continue;
        const uint32_t part = channel.type2 >> PERSON_PART_SHIFT & PERSON_PART_MASK;
        parts[part][channel.attribute].push_back({i, channel.element});
        elementsOfPart[part].insert(channel.element);
    }
    // Sharing waits until all channels are sorted in. Earlier, an element could be given an
    // attribute whose own channel comes later in the list.
    for (const auto &[part, elements] : elementsOfPart)
        for (uint16_t element : elements)
            share(element, parts[part]);
}

void ElementGroups::share(uint16_t element, const Part &part)
{
    Group &group = groups[element];
    const Group own = group;
    for (const auto &[attribute, channels] : part) {
        // The attribute is copied under another name because a C++17 lambda can't capture a
        // structured binding.
        const auto carries = [&, a = attribute](uint32_t c) {
            return personality.channels[c].attribute == a;
        };
        if (std::any_of(own.begin(), own.end(), carries))
            continue;
        // Counted before anything is added, so the groups can't grow far beyond the limit. The
        // total never shrinks, so once tooLong is set, later calls leave it set.
        total += channels.size();
        tooLong = total > size_t(channel_count);
        if (tooLong)
            return;
        for (const Shared &shared : channels)
            if (shared.element != element)
                group.push_back(shared.channel);
    }
}

uint32_t build_numbered_elements(const Personality &personality, FixtureTemplateSpec &spec,
                                 std::vector<DecoderSet> &sets)
{
    const ElementGroups elements(personality);
    if (elements.tooLong)
        return 0;
    for (uint32_t i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        const bool mixes = pers_mixes_colour(&personality, int(channel.attribute));
        spec.emitterStyle |= mixes;
        // Colour channels of the body count for emitterStyle but not here.
        spec.elementColourMix |= mixes && channel.element;
        if (!channel.element)
            note_body_feature(channel, spec);
    }
    // The position among the sets added here is the element number, with the body at 0. That
    // number also picks the colour controller.
    for (size_t i = 0; i < elements.groups.size(); ++i)
        sets.push_back(SetBuilder(personality, 0, elements.groups[i], {int(i), 0}).build());
    // This is the highest element number, gaps included: elements 1 and 4 give 4. With body
    // channels only it is 1.
    return uint32_t(std::max<size_t>(elements.groups.size() - 1, 1));
}

// ---- Fixtures with one element ---------------------------------------------------------------------------

uint32_t build_single_element(const Personality &personality, FixtureTemplateSpec &spec,
                              std::vector<DecoderSet> &sets)
{
    const Group all = run_of_channels(0, personality.channel_count);
    // The second set leaves out pan and tilt, which only the first one reads.
    Group light;
    for (uint32_t channel : all) {
        const PersonChannel &described = personality.channels[channel];
        spec.emitterStyle |= pers_mixes_colour(&personality, int(described.attribute));
        if (described.attribute != ATTRIB_PAN && described.attribute != ATTRIB_TILT)
            light.push_back(channel);
    }
    sets.push_back(SetBuilder(personality, 0, all, {}).build());
    // The `true` is besideBody: addColourDecoders then adds only the wheels that the first set's
    // controller doesn't cover, so no wheel is decoded twice.
    sets.push_back(SetBuilder(personality, 0, light, {0, 0, true}).build());
    return 1;
}

} // namespace

// HEAD_OPTIONS_REPEAT wins over HEAD_OPTIONS_BEFORE, as there is no separate head then. Otherwise
// 10 elements of 3 channels before the head give 30.
uint32_t channelsBeforeHead(const Personality &personality)
{
    const bool before =
        personality.options & HEAD_OPTIONS_BEFORE && !(personality.options & HEAD_OPTIONS_REPEAT);
    return before ? uint32_t(personality.element_count) * personality.element_channels : 0;
}

// Appends the body's set first, then those of the elements, and returns the number of elements, or
// 0 when the channels are too many. The tests are in order of precedence: a fixture that also has
// HEAD_OPTIONS_DUP is still built from repeated cells.
uint32_t buildDecoderSets(const Personality &personality, FixtureTemplateSpec &spec,
                          std::vector<DecoderSet> &sets)
{
    if (personality.options & CELLS_REPEAT)
        return build_repeated_cells(personality, spec, sets);
    if (personality.options & HEAD_OPTIONS_DUP)
        return build_numbered_elements(personality, spec, sets);
    return build_single_element(personality, spec, sets);
}
