#pragma once
// The points in which Sceniva's DMX network differs from Vendrel's. Each program sets them before it opens a
// socket.

#include <cstdint>

struct DmxNetProgram {
    const char *title;         // the name under which other programs list this node
    uint16_t artnet_oem;       // Art-Net OEM code; 0x00FF = unknown
    uint16_t artnet_esta;      // ESTA manufacturer code; 0x7FF0 = prototype
    bool merge_equal_sources;  // sACN sources of one priority are always merged
    bool local_copies;         // ArtDmx also goes to this machine where the network can't take it
    bool own_remote_ignored;   // remote control never listens to this machine
    bool announces_for_nodes;  // while a TolvNet node answers, the console announces itself
    bool only_watches = false; // other programs here get the levels, and send this one copies
};

extern DmxNetProgram dmxnet_program;

constexpr DmxNetProgram DMXNET_VENDREL = {"Tolvane Vendrel", 0x00FF, 0x7FF0, false, true, false, true};
constexpr DmxNetProgram DMXNET_SCENIVA = {"Tolvane Sceniva", 0x00FF, 0x7FF0, true, false, true, false};
