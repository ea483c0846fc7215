// Intensity, position and the simple parts of a beam.

#include "engine/foundation/vocabulary/fixture.h"
#include "sceniva/scene/decode/set_builder.h"

namespace
{

using Field = float ElementState::*;

// A value that runs evenly from one end of a range to the other.
struct Ramp {
    // `from` may be the larger one: the value then falls.
    float from = 0, to = 1;

    // Expects a fraction from 0 to 1: {20, 40} at 0.25 gives 25. With equal ends the value is
    // constant.
    float at(float fraction) const { return from + (to - from) * fraction; }
};

class LinearDecoder : public AttributeDecoder
{
public:
    LinearDecoder(DmxChannel channel, Field field, Ramp ramp) : channel(channel), field(field), ramp(ramp) {}
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        // Position 51 is a fifth of the way: 0.2 with the ramp {0, 1}, 0.8 with the inverted {1,
        // 0}.
        state.*field = ramp.at(channel.position(dmx) / 255);
    }
    // Only the members named here go through the map. A further channel member has to be added to
    // the list, or the clone would go on reading the old channel.
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &LinearDecoder::channel);
    }

private:
    DmxChannel channel;
    Field field;
    Ramp ramp;
};

// Outside of its ranges the value stays what it was.
class RangeTableDecoder : public AttributeDecoder
{
public:
    RangeTableDecoder(DmxChannel channel, Field field, RangeTable<Ramp> table)
        : channel(channel), field(field), table(std::move(table))
    {
    }
    // The byte picks the range, and the position says how far into it the value is.
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        if (const auto *entry = find_range(table, channel.byte(dmx)))
            state.*field = entry->meaning.at(entry->range.fraction(channel.position(dmx)));
    }
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &RangeTableDecoder::channel);
    }

private:
    DmxChannel channel;
    Field field;
    RangeTable<Ramp> table;
};

// What a strobe range means: the kind is fixed, the rate runs across the range, upward or
// downward.
struct Strobe {
    StrobeKind kind = STROBE_EVEN;
    Ramp rate;
};

// Has no members, as being in the range says it all. It lets closed ranges use the same RangeTable
// and lookup as the others.
struct Closed {
};

// Ranges may overlap, so that a value both closes and strobes. With several shutter channels each of them can
// close it.
class ShutterDecoder : public AttributeDecoder
{
public:
    ShutterDecoder(DmxChannel channel, RangeTable<Closed> closed, RangeTable<Strobe> strobes)
        : channel(channel), closed(std::move(closed)), strobes(std::move(strobes))
    {
    }
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        const uint8_t byte = channel.byte(dmx);
        // This only closes and never sets the shutter open, since that would undo what another
        // shutter channel has closed.
        if (find_range(closed, byte))
            state.shutterOpen = false;
        // Outside of the strobe ranges kind and rate stay as they were, so among several shutter
        // channels the last one decoded within a strobe range decides.
        if (const auto *strobe = find_range(strobes, byte)) {
            state.strobeKind = strobe->meaning.kind;
            state.strobeRate = strobe->meaning.rate.at(strobe->range.fraction(byte));
        }
    }
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &ShutterDecoder::channel);
    }

private:
    DmxChannel channel;
    RangeTable<Closed> closed;
    RangeTable<Strobe> strobes;
};

// The flags hold more than the type. Without the mask the comparisons with RANGE_TYPE_ values
// would fail as soon as another bit is set.
uint32_t type_of(const PersonRange &range)
{
    return range.flags & PERSON_RANGE_TYPE_MASK;
}

// Where there is a fine channel, its record decides, not that of the coarse one. The channel must
// exist: a coarse of -1 would become a huge index.
bool is_inverted(const SetBuilder &builder, DmxChannel channel)
{
    return builder.record(uint32_t(channel.fine >= 0 ? channel.fine : channel.coarse)).type & CHAN_INV;
}

// A range of a single value can't run: it stands for one of the ends.
Ramp ramp_over(const PersonRange &range, Ramp ramp, Ramp limits)
{
    if (range.low != range.high)
        return ramp;
    // With limits of 20 and 40, a range of only the value 0 gives a constant 20, and one of only
    // 255 a constant 40.
    const float end = range.low ? limits.to : limits.from;
    return {end, end};
}

// Iris and zoom number their ranges alike.
std::optional<Ramp> opening(const PersonRange &range, Ramp limits)
{
    // The limits are 0 and 1 for an iris, and the narrow and wide angle for a zoom. An empty
    // result means that the range says nothing about the opening.
    switch (type_of(range)) {
    case RANGE_TYPE_IRIS_OPEN:
        return Ramp{limits.to, limits.to};
    case RANGE_TYPE_IRIS_CLOSED:
        return Ramp{limits.from, limits.from};
    case RANGE_TYPE_IRIS_OC:
        // The ramp is turned round but the limits are not, so a single value 0 means `from` in
        // either direction. A true range with limits 20 and 40 starts at 40 and is at 35 after a
        // quarter.
        return ramp_over(range, {limits.to, limits.from}, limits);
    case RANGE_TYPE_IRIS_CO:
        return ramp_over(range, limits, limits);
    default:
        return {};
    }
}

std::optional<Closed> closing(const PersonRange &range)
{
    return type_of(range) == RANGE_TYPE_SHUTTER_CLOSED ? std::optional(Closed{}) : std::nullopt;
}

// The _SF types take the rate as given and the _FS types turn it round: with 0.2 to 20, both are
// at 10.1 in the middle, but the latter begin at 20. Other types give an empty result.
std::optional<Strobe> strobing(const PersonRange &range, Ramp rate)
{
    const Ramp falling = {rate.to, rate.from};
    switch (type_of(range)) {
    case RANGE_TYPE_SHUTTER_STROBE_SF:
        return Strobe{STROBE_EVEN, rate};
    case RANGE_TYPE_SHUTTER_STROBE_FS:
        return Strobe{STROBE_EVEN, falling};
    case RANGE_TYPE_SHUTTER_RND_STROBE_SF:
        return Strobe{STROBE_RANDOM, rate};
    case RANGE_TYPE_SHUTTER_RND_STROBE_FS:
        return Strobe{STROBE_RANDOM, falling};
    case RANGE_TYPE_SHUTTER_PULSE_SF:
        return Strobe{STROBE_PULSE, rate};
    case RANGE_TYPE_SHUTTER_PULSE_FS:
        return Strobe{STROBE_PULSE, falling};
    default:
        return {};
    }
}

// Fills in what the personality leaves at 0. A missing end is put 20 from the known one, but not
// below 1: only a maximum of 50 gives 30 to 50, only a maximum of 15 gives 1 to 15, only a minimum
// of 10 gives 10 to 30.
Ramp beam_angles(const Personality &personality)
{
    const float narrow = personality.zoom_min, wide = personality.zoom_max;
    if (narrow != 0 && wide != 0)
        return {narrow, wide};
    if (wide != 0)
        return {std::max(wide - 20, 1.0f), wide};
    if (narrow != 0)
        return {narrow, narrow + 20};
    const auto has = [&personality](int attribute) {
        return personality.attribute_channels[attribute] != PERSON_NO_CHANNEL;
    };
    // With neither end known, the attributes decide: a fixture without pan that has ATTRIB_COL1 or
    // ATTRIB_CYAN gets 1 to 20, others 20 to 40.
    return has(ATTRIB_PAN) || (!has(ATTRIB_COL1) && !has(ATTRIB_CYAN)) ? Ramp{20, 40} : Ramp{1, 20};
}

} // namespace

// Returns false, and adds nothing, when the builder finds no linear channel here. is_inverted is
// asked only after that check, as it needs a channel that exists.
bool addLinearDecoder(SetBuilder &builder, uint32_t channel, float ElementState::*field)
{
    const DmxChannel whole = builder.linear(channel);
    if (whole)
        builder.add<LinearDecoder>(whole, field, is_inverted(builder, whole) ? Ramp{1, 0} : Ramp{0, 1});
    return bool(whole);
}

bool addIntensityDecoder(SetBuilder &builder, uint32_t channel)
{
    if (builder.ranges(channel).empty())
        return addLinearDecoder(builder, channel, &ElementState::intensity);
    // Only ranges of this type dim. In the others the decoder leaves the intensity alone.
    const auto dimmer = [](const PersonRange &range) -> std::optional<Ramp> {
        if (type_of(range) != RANGE_TYPE_INT_INT)
            return {};
        return ramp_over(range, {0, 1}, {0, 1});
    };
    builder.add<RangeTableDecoder>(DmxChannel{int(channel)}, &ElementState::intensity,
                                   builder.table(channel, dimmer));
    return true;
}

bool addIrisDecoder(SetBuilder &builder, uint32_t channel)
{
    // Such a channel gets no iris decoder, with or without ranges.
    if (builder.record(channel).type & CHAN_16LO)
        return false;
    if (builder.ranges(channel).empty())
        return addLinearDecoder(builder, channel, &ElementState::iris);
    const DmxChannel whole = builder.whole(channel);
    if (whole)
        builder.add<RangeTableDecoder>(whole, &ElementState::iris,
                                       builder.table(channel, [](const PersonRange &range) {
                                           return opening(range, {0, 1});
                                       }));
    return bool(whole);
}

bool addZoomDecoder(SetBuilder &builder, uint32_t channel)
{
    // The same angles serve both cases: without ranges the beam runs from narrow to wide, with
    // ranges they are the limits of closed and open.
    const Ramp angles = beam_angles(builder.personality);
    const DmxChannel whole = builder.whole(channel);
    if (!whole)
        return false;
    if (builder.ranges(channel).empty())
        builder.add<LinearDecoder>(builder.linear(channel), &ElementState::beamAngle, angles);
    else
        builder.add<RangeTableDecoder>(
            DmxChannel{int(channel)}, &ElementState::beamAngle,
            builder.table(channel, [angles](const PersonRange &range) { return opening(range, angles); }));
    return true;
}

void addShutterDecoders(SetBuilder &builder, uint32_t channel)
{
    const Personality &personality = builder.personality;
    // Each end that is 0 is replaced by itself: slow 0 and fast 10 give 0.2 to 10.
    const Ramp rate = {personality.strobe_slow ? personality.strobe_slow : 0.2f,
                       personality.strobe_fast ? personality.strobe_fast : 20};
    const auto closed = builder.table(channel, closing);
    const auto strobes =
        builder.table(channel, [rate](const PersonRange &range) { return strobing(range, rate); });
    // A channel with neither kind of range would change nothing, so it gets no decoder.
    if (!closed.empty() || !strobes.empty())
        builder.add<ShutterDecoder>(DmxChannel{int(channel)}, closed, strobes);
}
