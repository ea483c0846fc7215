#pragma once

#include "engine/personality/controllers/channel_levels.h"

struct Personality;

// Where one element of a head has its intensity.
struct ElementIntensity {
    // True when the element has no intensity of its own: `channel.coarse` is then the channel that links to
    // its virtual dimmer.
    bool viaVirtualDimmer = false;
    ChannelPair channel;

    ElementIntensity(const Personality &personality, int element);

    float level(const LevelReader &read, int base) const;
    void setLevel(const LevelWriter &write, int base, float level) const;
};
