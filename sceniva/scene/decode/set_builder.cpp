/*
 * Chooses the decoders for the channels of one body or element. The constructor keeps the channels
 * that the personality describes, and build() walks them in order, handing each to the function
 * for its attribute, which adds decoders back through the builder. That order is also the order of
 * decoding, which matters where several decoders write the same field. Channel numbers count from
 * the head, and record() takes off the base to find the description.
 */
#include "sceniva/scene/decode/set_builder.h"

#include <QString>

#include "engine/foundation/vocabulary/fixture.h"

namespace
{

// Wheels are looked up by their coarse byte, so build() gives no wheel decoder to channels with
// one of these flags.
constexpr uint32_t LOWER_BYTE = CHAN_16LO | CHAN_24BIT;

// Of the many things that are called effects, these multiply the beam.
bool is_beam_effect(const PersonChannel &channel)
{
    const QString name = QString::fromLatin1(channel.name).toLower();
    for (const char *word : {"prism", "glass", "flower", "refract"})
        if (name.contains(QLatin1String(word)))
            return true;
    return false;
}

} // namespace

SetBuilder::SetBuilder(const Personality &personality, uint32_t base, const std::vector<uint32_t> &channels,
                       const ColourSource &colour)
    : personality(personality), base(base), colour(colour)
{
    // An element can have more channels than its personality describes.
    for (uint32_t channel : channels)
        if (personality.channels && channel - base < personality.channel_count) {
            // The test above also drops channels below the base: the unsigned difference wraps
            // round to a huge number, which is never less than the count.
            set.channels.push_back(channel);
            // Every channel kept here counts, whether or not a decoder comes to read it: channels
            // 0, 3 and 7 need 8 bytes.
            reads(int(channel));
        }
}

std::span<const PersonRange> SetBuilder::ranges(uint32_t channel) const
{
    const PersonChannel &described = record(channel);
    // A block that reaches past the end of the table is refused as a whole: first range 10 with 3
    // ranges does not fit into 12, and the channel then has none.
    const bool known =
        personality.ranges && described.first_range + described.range_count <= personality.range_count;
    return known ? std::span(personality.ranges + described.first_range, described.range_count)
                 : std::span<const PersonRange>();
}

// The fine channel that belongs to a coarse one, or the other way round; -1 = none. A channel of the same
// element is preferred.
int SetBuilder::partner(uint32_t channel) const
{
    const int own = partner(channel, true);
    return own >= 0 ? own : partner(channel, false);
}

// Of several candidates this takes the next one after `channel`.
int SetBuilder::partner(uint32_t channel, bool sameElement) const
{
    const PersonChannel &one = record(channel);
    int found = -1;
    for (uint32_t candidate : set.channels) {
        const PersonChannel &other = record(candidate);
        // The exclusive or demands that exactly one of the two is a fine channel. This also keeps
        // a channel from being its own partner.
        const bool fits = other.attribute == one.attribute &&
                          (!sameElement || other.element == one.element) &&
                          other.type & (CHAN_16BIT | CHAN_16LO) && !(other.type & CHAN_24BIT) &&
                          (other.type ^ one.type) & CHAN_16LO;
        // A candidate before the channel gives way to the first one after it, which then stays.
        // For channel 7 and candidates 3, 9 and 12 the result is 9; with only 1 and 3 it is 1.
        if (fits && (found < 0 || (found < int(channel) && candidate > channel)))
            found = int(candidate);
    }
    return found;
}

DmxChannel SetBuilder::whole(uint32_t channel) const
{
    const uint32_t type = record(channel).type;
    // A fine channel with a partner gives nothing, so that the pair is made only once, from its
    // coarse channel. Without a partner it stands as a channel of its own.
    if (type & CHAN_24BIT || (type & CHAN_16LO && partner(channel) >= 0))
        return {};
    return {int(channel), type & CHAN_16BIT ? partner(channel) : -1};
}

DmxChannel SetBuilder::linear(uint32_t channel) const
{
    const DmxChannel found = whole(channel);
    // With 100 on the head's first channel, a fine value of 128 gives position (100 * 256 + 128) /
    // 257, about 100.1.
    return found && record(channel).type & CHAN_16LO ? DmxChannel{0, int(channel)} : found;
}

DmxChannel SetBuilder::find(uint32_t attribute) const
{
    // A channel that whole() refuses does not end the search, so a fine channel listed before its
    // coarse one does no harm.
    for (uint32_t channel : set.channels)
        if (record(channel).attribute == attribute)
            if (const DmxChannel found = whole(channel))
                return found;
    return {};
}

DecoderSet SetBuilder::build()
{
    bool intensity = false, zoom = false, colours = false, framing = false;
    for (uint32_t channel : set.channels) {
        const uint32_t attribute = record(channel).attribute;
        switch (attribute) {
        case ATTRIB_INTENSITY:
            // Once a decoder was added, later intensity channels are not tried. A failed attempt
            // leaves the chance to the next one. Zoom works the same way.
            intensity = intensity || addIntensityDecoder(*this, channel);
            break;
        case ATTRIB_SHUT:
            addShutterDecoders(*this, channel);
            break;
        case ATTRIB_IRIS:
            addIrisDecoder(*this, channel);
            break;
        case ATTRIB_PAN:
            addLinearDecoder(*this, channel, &ElementState::pan);
            break;
        case ATTRIB_TILT:
            addLinearDecoder(*this, channel, &ElementState::tilt);
            break;
        case ATTRIB_FROST1:
        case ATTRIB_FROST2:
            addLinearDecoder(*this, channel, &ElementState::frost);
            break;
        case ATTRIB_ZOOM:
            zoom = zoom || addZoomDecoder(*this, channel);
            break;
        case ATTRIB_GOBO1:
        case ATTRIB_GOBO2:
        case ATTRIB_GOBO3:
        case ATTRIB_GOBO4:
            // The coarse channel alone selects the gobo; a lower byte would be mistaken for a
            // second wheel.
            if (!(record(channel).type & LOWER_BYTE))
                addGoboWheelDecoder(*this, channel);
            break;
        case ATTRIB_FX1:
        case ATTRIB_FX2:
            if (!(record(channel).type & LOWER_BYTE) && is_beam_effect(record(channel)))
                addEffectWheelDecoder(*this, channel);
            break;
        case ATTRIB_CTC:
            // Without this option the channel adds nothing, and it does not set off the colour
            // decoders either.
            if (!(personality.options2 & HEAD_OPTIONS2_CTC))
                break;
            [[fallthrough]];
        case ATTRIB_COL1:
        case ATTRIB_COL2:
        case ATTRIB_CYAN:
        case ATTRIB_MAGENTA:
        case ATTRIB_YELLOW:
        case ATTRIB_WHITE:
        case ATTRIB_AMBER:
        case ATTRIB_UVLIME:
            // The function gets no single channel but the whole builder, so the first colour
            // channel calls it for all of them. Framing below does the same.
            if (!colours)
                addColourDecoders(*this);
            colours = true;
            break;
        default:
            // Relies on the eight frame attributes having consecutive numbers.
            if (attribute < ATTRIB_FRAME1 || attribute > ATTRIB_FRAME8)
                break;
            if (!framing)
                addFramingDecoder(*this);
            framing = true;
        }
    }
    // A member is not moved by a plain return. Moving it empties the builder, so build() can be
    // called only once.
    return std::move(set);
}
