// The protocols that DMX can come by, for the settings. Their order is that of DmxProtocol.
#pragma once

struct DmxProtocolInfo {
    const char *name;
    int firstUniverse; // as the protocol counts them
    int lastUniverse;
    int universeBase; // how it calls the engine's first universe
};

const DmxProtocolInfo *dmxProtocolName(unsigned index); // the first one for an unknown index
unsigned dmxProtocolCount();
