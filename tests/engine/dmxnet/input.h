#pragma once

#include <cstdint>
#include <vector>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/settings/universes.h"

// An input buffer of so many universes. Universe u listens to port address u by the protocol of the flag.
struct Input {
    Input(int universes, uint32_t in_flag)
    {
        engine_set_universes(universes);
        levels.resize(size_t(channel_count));
        for (int u = 0; u < universes; ++u) {
            universe_flags[u] = UF_ENABLED | in_flag;
            universe_set_in_address(u, u);
        }
    }
    uint8_t *buffer() { return levels.data(); }
    // Slots count from 1.
    int at(int universe, int slot) const { return levels[size_t(universe * UNIVERSE_SLOTS + slot - 1)]; }

    std::vector<uint8_t> levels;
};
