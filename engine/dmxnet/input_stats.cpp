#include "engine/dmxnet/input_stats.h"

#include <cstring>
#include <ctime>

#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/foundation/time/engine_tick.h"

uint64_t universe_rx_tick[MAX_UNIVERSES];
uint64_t universe_rx_start_tick[MAX_UNIVERSES];
uint8_t universe_sample[MAX_UNIVERSES];
uint64_t universe_sample_tick[MAX_UNIVERSES];
uint64_t universe_longest_interval[MAX_UNIVERSES];
uint32_t universe_source[MAX_UNIVERSES];
uint32_t universe_conflicts[MAX_UNIVERSES];
uint64_t universe_conflict_tick[MAX_UNIVERSES];
uint64_t universe_foreign_tick[MAX_UNIVERSES];
uint64_t universe_output_tick[MAX_UNIVERSES];
uint64_t own_network_rx_tick;

uint32_t dmx_packets_sent;
uint32_t dmx_packets_received;
uint32_t vis_packets_sent;
uint32_t mirror_packets_sent;
uint32_t mirror_packets_received;
uint32_t dmx_send_errors;
uint32_t mirror_send_errors;
uint32_t vis_send_errors;
NetSecond net_last_second;

namespace
{
struct Counter {
    uint32_t *now;
    uint32_t NetSecond::*last;
};
constexpr Counter counters[] = {
    {&dmx_packets_sent, &NetSecond::dmx_sent},
    {&dmx_packets_received, &NetSecond::dmx_received},
    {&vis_packets_sent, &NetSecond::vis_sent},
    {&mirror_packets_sent, &NetSecond::mirror_sent},
    {&mirror_packets_received, &NetSecond::mirror_received},
    {&dmx_send_errors, &NetSecond::dmx_errors},
    {&mirror_send_errors, &NetSecond::mirror_errors},
    {&vis_send_errors, &NetSecond::vis_errors},
};

constexpr double RESTART_TICKS = 1999.998; // a minute without packets

template <typename T> void zero(T (&table)[MAX_UNIVERSES])
{
    memset(table, 0, sizeof table);
}

// The first enabled universe that this console sends on `address`.
int sending_universe(int address, uint32_t out_flag)
{
    for (int u = universe_first_out(address); u >= 0; u = universe_next_out(u)) {
        bool listens_apart = universe_flags[u] & UF_HOT_TAKEOVER && universe_subnets[u] & US_SEPARATE_INPUT;
        if (universe_flags[u] & out_flag && universe_flags[u] & UF_ENABLED && !listens_apart)
            return u;
    }
    return -1;
}
// True when the current packet came by the network port that has the console's address. The sender's address
// only counts where the system doesn't tell the port: another port may lead to a network with the same
// numbers, and a sACN console may have an address of any network.
bool comes_by_port_in_use(uint32_t source)
{
    const int adapter = port_datagram_adapter();
    return adapter && level_ports.in_use ? adapter == level_ports.in_use
                                         : !((source ^ net_console_ip) & net_console_mask);
}
} // namespace

void dmx_count_sent(int result)
{
    ++dmx_packets_sent;
    if (result < 1)
        ++dmx_send_errors;
}

void universe_mark_received(int u, uint32_t source)
{
    if (double(engine_tick - universe_rx_tick[u]) > RESTART_TICKS)
        universe_rx_start_tick[u] = engine_tick;
    universe_rx_tick[u] = engine_tick;
    if (comes_by_port_in_use(source))
        own_network_rx_tick = engine_tick;
}

void dmx_input_stats(int u, uint32_t source, int sample, uint32_t out_flag, int address)
{
    if (u < 0 || u >= MAX_UNIVERSES)
        return;
    universe_mark_received(u, source);

    if (universe_sample[u] != uint8_t(sample)) {
        universe_sample[u] = uint8_t(sample);
        uint64_t interval = engine_tick - universe_sample_tick[u];
        if (universe_sample_tick[u] && interval > universe_longest_interval[u])
            universe_longest_interval[u] = interval;
        universe_sample_tick[u] = engine_tick;
    }

    if (universe_source[u] && universe_source[u] != source)
        ++universe_conflicts[u];
    universe_source[u] = source;

    if (universe_conflict_tick[u] && double(engine_tick - universe_conflict_tick[u]) <= TICKS_PER_SECOND)
        return;
    universe_index_refresh();
    int own = sending_universe(address, out_flag);
    if (own < 0)
        return;
    ++universe_conflicts[u];
    ++universe_conflicts[own];
    universe_conflict_tick[u] = engine_tick;
    universe_conflict_tick[own] = engine_tick;
}

void net_stats_reset()
{
    // Both ticks tell the user whether a universe is alive, so a reset clears them only in the first second.
    if (double(engine_tick) < TICKS_PER_SECOND) {
        zero(universe_rx_tick);
        zero(universe_foreign_tick);
    }
    zero(universe_rx_start_tick);
    zero(universe_sample);
    zero(universe_sample_tick);
    zero(universe_longest_interval);
    zero(universe_output_tick);
    net_stats_clear_sources();
    for (const Counter &counter : counters)
        *counter.now = 0;
    net_last_second = {};
}

void net_stats_clear_sources()
{
    zero(universe_source);
    zero(universe_conflicts);
    zero(universe_conflict_tick);
}

void net_stats_per_second()
{
    static time_t last_second;
    time_t now = time(nullptr);
    if (now == last_second)
        return;
    last_second = now;
    for (const Counter &counter : counters) {
        net_last_second.*counter.last = *counter.now;
        *counter.now = 0;
    }
}

void net_stats_mark_output(int universe, int on)
{
    if (universe < 0 || universe >= MAX_UNIVERSES)
        return;
    if (on)
        universe_output_tick[universe] = engine_tick;
    else
        universe_foreign_tick[universe] = 0;
}
