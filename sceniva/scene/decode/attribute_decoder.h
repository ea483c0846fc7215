#pragma once
// The base of all decoders. Channels are counted from the head's first one.

#include <cstdint>
#include <map>
#include <memory>

#include "sceniva/scene/decode/dmx_ranges.h"
#include "sceniva/scene/element_state.h"

using ChannelMap = std::map<int, int>; // from the old channel to the new one

// Reads some channels and writes what they mean. It never changes, so the copies of a set share it.
class AttributeDecoder
{
public:
    virtual ~AttributeDecoder() = default;
    virtual void decode(const uint8_t *dmx, ElementState &state) const = 0;
    // The same decoder on other channels. Throws std::out_of_range when the map lacks one that it reads. The
    // channels of a colour or framing controller move together, with the one that they are counted from.
    virtual std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const = 0;

protected:
    // A copy of `decoder` in which these members, its channels, went through the map.
    template <class Decoder, class... Members>
    static std::unique_ptr<AttributeDecoder> remappedCopy(const Decoder &decoder, const ChannelMap &map,
                                                          Members... channels)
    {
        auto copy = std::make_unique<Decoder>(decoder);
        (remap((*copy).*channels, map), ...);
        return copy;
    }
    static void remap(int &channel, const ChannelMap &map)
    {
        if (channel >= 0)
            channel = map.at(channel);
    }
    static void remap(DmxChannel &channel, const ChannelMap &map)
    {
        remap(channel.coarse, map);
        remap(channel.fine, map);
    }
};
