#include "engine/dmxnet/universe_index.h"

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/input_stats.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/universes.h"

namespace
{
// Chains of universes with the same address. They hold universe + 1, so that 0 ends a chain.
struct AddressChains {
    uint16_t first[0x10000];
    uint16_t next[MAX_UNIVERSES];
    uint16_t address[MAX_UNIVERSES];

    void clear(int count)
    {
        for (int u = 0; u < count; ++u)
            first[address[u]] = 0;
    }
    void fill(int count, int (*address_of)(int))
    {
        for (int u = count - 1; u >= 0; --u) { // backwards, so that the lowest comes first
            address[u] = uint16_t(address_of(u));
            next[u] = first[address[u]];
            first[address[u]] = uint16_t(u + 1);
        }
    }
};
AddressChains inputs;
AddressChains outputs;

unsigned changes;

// The universe words as they were when the chains were made.
int known_count;
uint32_t known_flags[MAX_UNIVERSES];
uint32_t known_subnets[MAX_UNIVERSES];
uint32_t known_nets[MAX_UNIVERSES];
} // namespace

void universe_index_refresh()
{
    int count = universes_in_use();
    size_t bytes = size_t(count) * sizeof(uint32_t);
    if (count == known_count && !memcmp(known_flags, universe_flags, bytes) &&
        !memcmp(known_subnets, universe_subnets, bytes) && !memcmp(known_nets, universe_nets, bytes))
        return;

    ++changes;
    inputs.clear(known_count);
    outputs.clear(known_count);
    known_count = count;
    memcpy(known_flags, universe_flags, bytes);
    memcpy(known_subnets, universe_subnets, bytes);
    memcpy(known_nets, universe_nets, bytes);
    inputs.fill(count, universe_in_address);
    outputs.fill(count, universe_out_address);
}

unsigned universe_index_changes()
{
    return changes;
}

int universe_first_in(int address)
{
    return inputs.first[address & 0xFFFF] - 1;
}

int universe_next_in(int universe)
{
    return inputs.next[universe] - 1;
}

int universe_first_out(int address)
{
    return outputs.first[address & 0xFFFF] - 1;
}

int universe_next_out(int universe)
{
    return outputs.next[universe] - 1;
}

void universe_note_foreign(int address, uint32_t out_flag, uint32_t in_flag, uint32_t source)
{
    int sending = universe_first_out(address);
    while (sending >= 0 && !(universe_flags[sending] & out_flag))
        sending = universe_next_out(sending);

    int separate = universe_first_in(address);
    while (separate >= 0 &&
           !(universe_flags[separate] & in_flag && universe_subnets[separate] & US_SEPARATE_INPUT))
        separate = universe_next_in(separate);

    int universe = sending < 0 || (separate >= 0 && separate < sending) ? separate : sending;
    if (universe < 0)
        return;
    universe_foreign_tick[universe] = engine_tick;
    host_universe_input_seen(universe, source);
}

void universe_take_block(const DmxBlock &block, uint32_t out_flag, uint32_t in_flag, uint8_t *buffer)
{
    for (int u = universe_first_in(block.address); u >= 0; u = universe_next_in(u)) {
        if (!(universe_flags[u] & in_flag) || !(universe_flags[u] & (UF_ENABLED | UF_HOT_TAKEOVER)))
            continue;
        dmx_input_stats(u, block.source_ip, block.levels.empty() ? 0 : block.levels[0], out_flag,
                        block.address);
        std::ranges::copy(block.levels, buffer + u * UNIVERSE_SLOTS + block.first_slot);
        break;
    }
    ++dmx_packets_received;
    universe_note_foreign(block.address, out_flag, in_flag, block.sender);
}
