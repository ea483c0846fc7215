#pragma once
// By which network ports of this computer levels are heard: by the one with the console's address, and for
// universes that have long been missing there by the others, too.

#include <bitset>
#include <vector>

#include "engine/show/settings/universes.h"

// Ports go by the system's numbers.
struct LevelPorts {
    int in_use = 0;                             // the port with the console's address; 0 = not known
    std::vector<int> connected = {};            // all ports that may bring levels
    std::bitset<MAX_UNIVERSES> everywhere = {}; // the engine's universes that all of these may bring
    bool operator==(const LevelPorts &) const = default;
};

// The programs set level_ports once a second. The protocols then join their groups accordingly.
extern LevelPorts level_ports;
