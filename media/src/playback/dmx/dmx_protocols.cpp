/*
 * Looks the protocols up in a constant table, so the pointers that it gives out stay valid for the
 * whole run.
 */
#include "media/src/playback/dmx/dmx_protocols.h"

#include <iterator>

static constexpr DmxProtocolInfo protocols[] = {
    {"Art-Net", 0, 255, 0},
    {"sACN", 1, 256, 1},
    {"Pathport", 0, 255, 0},
    {"Dravik", 0, 0, 0},
};

const DmxProtocolInfo *dmxProtocolName(unsigned index)
{
    return &protocols[index < std::size(protocols) ? index : 0];
}

unsigned dmxProtocolCount()
{
    return std::size(protocols);
}
