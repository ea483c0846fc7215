#include "engine/dmxnet/output_round.h"

#include <arpa/inet.h>

#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

int first_universe_of_round(uint64_t round, int universes, int reduced_rate)
{
    constexpr int BLOCK = 6;
    if (!(reduced_rate & RATE_MIXED_ORDER))
        return 0;
    if (universes > 2 * BLOCK)
        return int(round % uint64_t(universes / BLOCK)) * BLOCK;
    return round & 1 ? 0 : universes / 2;
}

bool universe_refresh_due(int universe)
{
    return engine_tick % 33 == uint64_t(universe % 33);
}

bool universe_send_due(int universe)
{
    return host_universe_dirty(universe) || universe_refresh_due(universe);
}

namespace
{
bool is_held_back(int universe)
{
    return net_takeover_mode == TAKEOVER_INHIBIT_OUTPUTS && universe_flags[universe] & UF_ENABLED &&
           universe_flags[universe] & UF_HOT_TAKEOVER;
}

void report_waiting_input(int universe, uint32_t in_flag, const uint8_t *in_buffer)
{
    const uint32_t flags = universe_flags[universe];
    if (!(flags & UF_ENABLED) && flags & UF_HOT_TAKEOVER && flags & in_flag)
        host_universe_input_data(universe, in_buffer + universe * UNIVERSE_SLOTS); // may enable it
}
} // namespace

bool universe_takes_part(int universe, uint32_t out_flag)
{
    return universe_flags[universe] & out_flag &&
           (universe_flags[universe] & UF_ENABLED || universe_subnets[universe] & US_SEPARATE_INPUT);
}

bool universe_goes_out(int universe, uint32_t out_flag, uint32_t in_flag, const uint8_t *in_buffer)
{
    if (is_held_back(universe)) {
        host_universe_input_seen(universe, 0);
        return false;
    }
    report_waiting_input(universe, in_flag, in_buffer);
    return universe_takes_part(universe, out_flag);
}

bool round_is_inhibited()
{
    for (int u = 0; u < universes_in_use(); ++u) {
        if (!is_held_back(u))
            continue;
        host_universe_input_seen(u, 0);
        return true;
    }
    return false;
}

void report_waiting_inputs(uint32_t in_flag, const uint8_t *in_buffer)
{
    for (int u = 0; u < universes_in_use(); ++u)
        report_waiting_input(u, in_flag, in_buffer);
}

bool universe_is_unicast(int universe)
{
    return uni_unicast_ip[universe] || uni_unicast_ip2[universe];
}

int visualiser_address(int universe)
{
    int address = option_visualiser_type & VIS_SEQUENTIAL ? universe : universe_out_address(universe);
    return address + int(option_visualiser_offset);
}

uint32_t visualiser_ip(int universe)
{
    return uni_setup_subnets[universe] & US_VIS_LOCAL ? htonl(0x7FFFFFFF) : option_visualiser_ip;
}

const uint8_t *visualiser_levels(const uint8_t *out_buffer)
{
    bool master =
        net_session_mode && ms_state == MS_STATE_MASTER && comms_state_flags & COMMS_STATE_SECOND_BUFFER;
    return master && dmx_second_buffer ? dmx_second_buffer : out_buffer;
}
