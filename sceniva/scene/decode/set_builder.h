#pragma once
// Builds one DecoderSet. The functions below add the decoders of one feature each.

#include <memory>
#include <optional>
#include <span>

#include "engine/show/heads/personality.h"
#include "sceniva/scene/decode/attribute_decoder.h"
#include "sceniva/scene/decode/decoder_set.h"
#include "sceniva/scene/decode/dmx_ranges.h"

// Where the colour controller of a set's channels stands: those of cells are counted from the cell, the
// others from the head.
struct ColourSource {
    int element = 0; // of the personality
    int firstChannel = 0;
    bool besideBody = false; // the body shows the colour already; only what it leaves out counts
};

class SetBuilder
{
public:
    // The channels are those of the head from `base` on, in the order of the personality's.
    SetBuilder(const Personality &personality, uint32_t base, const std::vector<uint32_t> &channels,
               const ColourSource &colour);

    DecoderSet build();

    const Personality &personality;
    const uint32_t base;
    const ColourSource colour;

    const std::vector<uint32_t> &channels() const { return set.channels; }
    const PersonChannel &record(uint32_t channel) const { return personality.channels[channel - base]; }
    std::span<const PersonRange> ranges(uint32_t channel) const;
    // The channel with its fine one. Nothing for a fine channel that has a coarse one.
    DmxChannel whole(uint32_t channel) const;
    // Like whole(), for a value that runs over the whole channel. A fine channel without a coarse one only
    // refines the head's first channel.
    DmxChannel linear(uint32_t channel) const;
    DmxChannel find(uint32_t attribute) const; // the first whole one

    template <class Decoder, class... Arguments> void add(Arguments &&...arguments)
    {
        set.decoders.push_back(std::make_shared<const Decoder>(std::forward<Arguments>(arguments)...));
    }
    void reads(int channel) { set.byteCount = std::max(set.byteCount, uint32_t(channel + 1)); }

    // A table of the channel's ranges for which `classify` gives a meaning.
    template <class Classify> auto table(uint32_t channel, const Classify &classify) const
    {
        using Meaning = typename decltype(classify(std::declval<const PersonRange &>()))::value_type;
        RangeTable<Meaning> result;
        for (const PersonRange &range : ranges(channel))
            if (const auto meaning = classify(range))
                result.push_back({{range.low, range.high}, *meaning});
        return result;
    }

private:
    int partner(uint32_t channel) const;
    int partner(uint32_t channel, bool sameElement) const;

    DecoderSet set;
};

// Each returns whether it added something.
bool addLinearDecoder(SetBuilder &builder, uint32_t channel, float ElementState::*field);
bool addIntensityDecoder(SetBuilder &builder, uint32_t channel);
bool addIrisDecoder(SetBuilder &builder, uint32_t channel);
bool addZoomDecoder(SetBuilder &builder, uint32_t channel);
void addShutterDecoders(SetBuilder &builder, uint32_t channel);
void addGoboWheelDecoder(SetBuilder &builder, uint32_t channel);
void addEffectWheelDecoder(SetBuilder &builder, uint32_t channel);
void addColourDecoders(SetBuilder &builder);
void addFramingDecoder(SetBuilder &builder);
