#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/dmxnet/program_settings.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/universes.h"

// 400 universes that all listen by one protocol, in every state that the receivers tell apart. Time passes
// between packets, so that sources and nodes come and go.
class ReceiverFuzz
{
public:
    explicit ReceiverFuzz(uint32_t in_flag, uint32_t out_flag)
        : levels(new uint8_t[MAX_UNIVERSES * 512 + 1]())
    {
        dmxnet_program = DMXNET_SCENIVA;
        engine_set_universes(MAX_UNIVERSES);
        for (int u = 0; u < MAX_UNIVERSES; ++u) {
            universe_flags[u] = in_flag;
            universe_flags[u] |= u % 3 ? UF_ENABLED : UF_HOT_TAKEOVER;
            if (u % 5 == 0)
                universe_flags[u] |= out_flag;
            universe_subnets[u] = u % 7 ? 0u : US_SEPARATE_INPUT;
            universe_set_in_address(u, u);
            universe_set_out_address(u, u + 1);
        }
    }

    uint8_t *buffer()
    {
        engine_tick += 7;
        return levels;
    }

private:
    uint8_t *levels;
};
