/*
 * Sends universes of levels over the visualiser link in two packet layouts. wyg_send_universes
 * serves the universes flagged UF_WYG_OUT, and vislink_send_console_universes serves the marked
 * ones, either to the address from comms_master_ip or to the visualiser that polled. Both paths
 * ask is_due first, so a steady universe costs little traffic, and both fill in the levels with
 * put_levels. Nothing leaves while the link socket is closed, and only the master path opens it
 * here.
 */
#include "engine/comms/vislink/console_half.h"

#include <algorithm>
#include <cstring>

#include "engine/comms/comms.h"
#include "engine/comms/vislink/link_socket.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/settings/interfaces.h"

// Non-zero makes vislink_send_console_universes send the universe and lets vislink_universe_source
// give out its levels.
uint16_t vislink_universe_marks[MAX_UNIVERSES];
uint16_t second_output_on;
uint16_t second_output_mode;
uint32_t net_unicast_ip;

namespace
{

// Remembers the last pass, so that VIS_VIEW_UP is cleared once when the output ends and not on
// later idle passes.
bool wyg_output_active;

bool second_buffer_is_output()
{
    return second_output_on && second_output_mode & SECOND_OUTPUT_FOR_VISUALISERS;
}

// A universe that hasn't changed is sent once a second, each universe in a tick of its own.
bool is_due(int universe, bool of_second_buffer)
{
    // The remainder spreads the steady universes over 33 ticks: universe 40 has its turn when
    // engine_tick % 33 is 7.
    constexpr uint64_t round = 33;
    // The second buffer is tested as a whole, so a change anywhere makes all its universes due.
    return (of_second_buffer ? host_any_universe_dirty() : host_universe_dirty(universe)) ||
           engine_tick % round == uint64_t(universe) % round;
}

// Writes the slot count into the two bytes before `at`, so the packet needs room on both sides of
// it.
void put_levels(uint8_t *at, const uint8_t *buffer, int universe)
{
    put_le16(at - 2, UNIVERSE_SLOTS);
    memcpy(at, buffer + universe * UNIVERSE_SLOTS, UNIVERSE_SLOTS);
}

// net_unicast_ip overrides everything. A universe's own unicast address counts only while
// UF_ENABLED is off; otherwise the inverted mask sets all host bits, which gives the subnet's
// broadcast address.
uint32_t wyg_destination(int universe)
{
    const uint32_t own = uni_unicast_ip[universe] ? uni_unicast_ip[universe] : uni_unicast_ip2[universe];
    if (net_unicast_ip)
        return net_unicast_ip;
    return own && !(universe_flags[universe] & UF_ENABLED) ? own : net_console_ip | ~net_console_mask;
}

// `universe` picks the place in the buffer and `header_universe` is the number the receiver sees.
// Returns the bytes sent, or 0 when nothing was due or the send failed.
int send_link_universe(const uint8_t *buffer, int universe, uint32_t address, int port, uint32_t flags,
                       int header_universe)
{
    // Any non-zero flags count as "second buffer" for is_due. The null test matters because
    // dmx_second_buffer is passed in unchecked.
    if (!buffer || universe < 0 || universe >= universes_in_use() || !vislink_socket() ||
        !is_due(universe, flags))
        return 0;
    uint8_t packet[VISLINK_LEVELS_AT + UNIVERSE_SLOTS + 1] = {};
    vislink_put_header(packet, VISLINK_UNIVERSE, sizeof packet);
    put_le16(packet + VISLINK_UNIVERSE_AT, header_universe);
    put_le32(packet + VISLINK_FLAGS_AT, flags);
    put_levels(packet + VISLINK_LEVELS_AT, buffer, universe);
    return std::max(sock_sendto(vislink_socket(), address, port, packet, sizeof packet), 0);
}

// The XOR leaves the bits in which the two addresses differ, and the mask keeps those of the
// network part: zero means the same subnet.
bool reaches_by_dmx(int universe, uint32_t address)
{
    constexpr uint32_t protocols = UF_ARTNET_OUT | UF_PATHPORT_OUT | UF_SACN_OUT;
    const NetIface &iface = net_iface_table[net_iface_for_port(int(uni_setup_nets[universe] & UN_ZONE))];
    return universe_flags[universe] & UF_ENABLED && universe_flags[universe] & protocols &&
           !((address ^ iface.address) & iface.mask);
}

} // namespace

void wyg_send_universes(const uint8_t *buffer)
{
    if (!universes_use(UF_WYG_OUT)) {
        if (wyg_output_active)
            vis_view_flags &= ~VIS_VIEW_UP;
        wyg_output_active = false;
        return;
    }
    wyg_output_active = true;
    vis_view_flags |= VIS_VIEW_UP;
    // Here the buffer's existence decides, not second_output_on; without a second buffer the
    // caller's levels go out.
    const bool second = dmx_second_buffer && second_output_mode & SECOND_OUTPUT_FOR_VISUALISERS;
    for (int universe = 0; universe < universes_in_use() && vislink_socket(); ++universe) {
        if (!(universe_flags[universe] & UF_WYG_OUT) || !is_due(universe, second))
            continue;
        // This layout has no flags, so the levels start at 14 and put_levels writes their count at
        // 12.
        constexpr int levels_at = 14;
        uint8_t packet[levels_at + UNIVERSE_SLOTS + 1] = {};
        vislink_put_header(packet, VISLINK_WYG_UNIVERSE, sizeof packet);
        put_le16(packet + VISLINK_UNIVERSE_AT, universe);
        put_levels(packet + levels_at, second ? dmx_second_buffer : buffer, universe);
        // A failed send ends the pass; the remaining universes wait until they are due again.
        if (sock_sendto(vislink_socket(), wyg_destination(universe), VISLINK_PORT, packet, sizeof packet) < 0)
            return;
    }
}

void vislink_send_console_universes(const uint8_t *buffer)
{
    const uint32_t linked = comms_master_ip();
    if (linked ? !vislink_open_socket() : !vislink_vis_present())
        return;
    for (int u = 0; u < universes_in_use(); ++u) {
        if (!vislink_universe_marks[u])
            continue;
        // Without a master the visualiser gets the second buffer. A master gets the second buffer
        // if that is the output, else the plain levels, but only for universes that its subnet
        // doesn't already receive by a DMX protocol.
        if (!linked)
            vislink_send_universe(dmx_second_buffer, u, vislink_vis_address(),
                                  VISLINK_TO_SECOND_BUFFER | VISLINK_BY_CONSOLE, u);
        else if (second_buffer_is_output())
            vislink_send_universe(dmx_second_buffer, u, linked, VISLINK_TO_SECOND_BUFFER, u);
        else if (!reaches_by_dmx(u, linked))
            vislink_send_universe(buffer, u, linked, 0, u);
    }
}

int vislink_send_universe(const uint8_t *buffer, int universe, uint32_t address, uint32_t flags,
                          int header_universe)
{
    return send_link_universe(buffer, universe, address, VISLINK_PORT, flags, header_universe);
}

int vislink_send_universe_to(const uint8_t *buffer, int universe, uint32_t address, int header_universe)
{
    return send_link_universe(buffer, universe, address, VISLINK_POLL_PORT, 0, header_universe);
}

const uint8_t *vislink_universe_source(int universe)
{
    const uint8_t *buffer = second_buffer_is_output() ? dmx_second_buffer : output_levels;
    // The range is tested before the marks are indexed, so any number may be asked for.
    const bool marked = universe >= 0 && universe < universes_in_use() && vislink_universe_marks[universe];
    return marked && buffer ? buffer + universe * UNIVERSE_SLOTS : nullptr;
}
