// Finding Art-Net nodes, and being found.

#include <cstring>

#include "engine/dmxnet/artnet/artnet_internal.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/options.h"

namespace
{
// At the rate of FIVE_SECONDS in artnet_receive.cpp (166.6665 ticks) this is 2.5 seconds.
constexpr double POLL_TICKS = 83.33325;
// Three times POLL_TICKS, so that one lost reply doesn't remove a node.
constexpr double SILENT_TICKS = 249.99975;

constexpr uint8_t STATUS2_WIDE_ADDRESSES = 0x08;
constexpr uint8_t STYLE_CONTROLLER = 1;
constexpr uint8_t PORT_FROM_NETWORK = 0x80;
constexpr uint8_t PORT_TO_NETWORK = 0x40;

// Shared by polls to one node and to the whole network: either kind puts off the next round of
// artnet_nodes_age.
uint64_t last_poll_tick;

bool answers_rdm(int universe)
{
    // Compares the whole mode field, because universe_subnets also holds other flags, such as
    // US_SEPARATE_INPUT.
    return (universe_subnets[universe] & US_MODE) == US_MODE_RDM_RESPONDER;
}

ArtNode empty_reply()
{
    // The zero fill matters: fields that aren't set here or by the callers go out as 0, and the
    // names get their end marker from it.
    ArtNode reply = {};
    memcpy(reply.id, ARTNET_ID, sizeof reply.id);
    put_le16(reply.op_code, ARTNET_POLL_REPLY);
    put_le16(reply.port, ARTNET_PORT);
    reply.version[1] = ARTNET_VERSION;
    put_be16(reply.oem, dmxnet_program.artnet_oem);
    put_le16(reply.esta, dmxnet_program.artnet_esta);
    // Copies at most one byte less than the field holds, so a long title is cut and still ends in
    // 0.
    memcpy(reply.short_name, dmxnet_program.title,
           strnlen(dmxnet_program.title, sizeof reply.short_name - 1));
    memcpy(reply.long_name, dmxnet_program.title, strnlen(dmxnet_program.title, sizeof reply.long_name - 1));
    reply.style = STYLE_CONTROLLER;
    reply.status2 = STATUS2_WIDE_ADDRESSES;
    return reply;
}

// The first four universes in one reply, as older programs expect it.
ArtNode four_port_reply()
{
    ArtNode reply = empty_reply();
    memcpy(reply.ip, &net_console_ip, 4);
    reply.num_ports[1] = 4;
    for (int u = 0; u < 4; ++u) {
        reply.port_types[u] = PORT_FROM_NETWORK | PORT_TO_NETWORK;
        reply.good_input[u] = GOOD_DATA;
        reply.good_output[u] = GOOD_DATA;
        // Art-Net names directions from the network's side: what this console sends is an input to
        // the network, so the out address goes into sw_in and the in address into sw_out.
        reply.sw_in[u] = uint8_t(universe_out_address(u));
        reply.sw_out[u] = uint8_t(universe_in_address(u));
        // The flag stands for the whole reply, so one responder among the four universes sets it.
        if (answers_rdm(u))
            reply.status1 |= ARTNODE_STATUS1_RDM;
    }
    return reply;
}

void describe_input(ArtNode *reply, int universe)
{
    const uint32_t flags = universe_flags[universe];
    const int address = universe_in_address(universe);
    reply->port_types[0] = PORT_FROM_NETWORK;
    // Splits the port address into 7 bits of net, 4 of subnet and 4 of universe: 0x123 gives net
    // 1, subnet 2 and sw_out 3.
    reply->net_switch = uint8_t(address >> 8);
    reply->sub_switch = uint8_t(address >> 4 & 0xF);
    reply->sw_out[0] = uint8_t(address & 0xF);
    // Hot takeover counts as good data even when the universe isn't enabled, matching apply() in
    // artnet_receive.cpp, which takes levels for either flag.
    reply->good_output[0] = uint8_t((flags & UF_SACN_IN ? GOOD_SACN : 0) |
                                    (flags & (UF_ENABLED | UF_HOT_TAKEOVER) ? GOOD_DATA : 0));
}

void describe_output(ArtNode *reply, int universe)
{
    const uint32_t flags = universe_flags[universe];
    const int address = universe_out_address(universe);
    reply->port_types[0] = PORT_TO_NETWORK;
    reply->net_switch = uint8_t(address >> 8);
    reply->sub_switch = uint8_t(address >> 4 & 0xF);
    reply->sw_in[0] = uint8_t(address & 0xF);
    reply->good_input[0] =
        uint8_t((flags & UF_SACN_OUT ? GOOD_SACN : 0) | (flags & UF_ENABLED ? GOOD_DATA : 0));
}

ArtNode universe_reply(int universe)
{
    ArtNode reply = empty_reply();
    const int zone = int(uni_setup_nets[universe] & UN_ZONE);
    // Zones count from 0 and interface ports from 1. broadcast_address() in artnet_send.cpp picks
    // its interface the same way.
    const uint32_t ip = net_iface_table[net_iface_for_port(zone + 1)].address;
    memcpy(reply.ip, &ip, 4);
    memcpy(reply.bind_ip, &ip, 4);
    // The replies share one bind_ip, so the index tells them apart: universe 0 is 1, universe 1 is
    // 2.
    reply.bind_index = uint8_t(universe + 1);
    reply.num_ports[1] = 1;
    // Stays for a universe that neither receives nor sends, whose address fields remain 0. When
    // both directions are set, input wins below.
    reply.port_types[0] = PORT_TO_NETWORK;
    if (universe_flags[universe] & (UF_ARTNET_IN | UF_SACN_IN))
        describe_input(&reply, universe);
    else if (universe_flags[universe] & (UF_ARTNET_OUT | UF_SACN_OUT))
        describe_output(&reply, universe);
    if (answers_rdm(universe))
        reply.status1 |= ARTNODE_STATUS1_RDM;
    return reply;
}

// The address of this computer from which `ip` is reached; 0 = none.
uint32_t address_towards(uint32_t ip)
{
    int fd = sock_open(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address = sock_address(ip, ARTNET_PORT);
    socklen_t length = sizeof address;
    auto *generic = reinterpret_cast<sockaddr *>(&address);
    // Connecting a UDP socket sends nothing. It makes the system choose a route, and getsockname
    // then overwrites `address` with the local end of it, in network byte order.
    const bool found = !connect(fd, generic, length) && !getsockname(fd, generic, &length);
    sock_close(&fd);
    return found ? address.sin_addr.s_addr : 0;
}

bool replies_per_universe()
{
    if (option_artnet_type & ARTNET_V4_UNICAST)
        return true;
    // A single universe with these three flags switches the whole answer to one reply per
    // universe.
    for (int u = 0; u < universes_in_use(); ++u)
        if (universe_flags[u] & UF_HOT_TAKEOVER && universe_flags[u] & UF_ARTNET_IN &&
            universe_subnets[u] & US_SEPARATE_INPUT)
            return true;
    return false;
}

// Takes the reply by value, so the changed addresses stay out of the caller's copy. `own` 0 keeps
// the addresses already in it.
int send_reply(uint32_t ip, uint32_t own, ArtNode reply)
{
    if (own) {
        memcpy(reply.ip, &own, 4);
        memcpy(reply.bind_ip, &own, 4);
    }
    return artnet_sendto(ip, &reply, sizeof reply);
}
} // namespace

int artnet_send_poll(int node)
{
    if (option_artnet_type & ARTNET_NO_POLL || net_tx_inhibit)
        return 0;
    uint8_t packet[14];
    artnet_start_packet(packet, ARTNET_POLL);
    artnet_sendto(artnet_get_node(node, nullptr, nullptr), packet, sizeof packet);
    // Set whether or not the packet went out. While polls are off it stands still, so
    // artnet_nodes_age checks the nodes on every call once the interval has passed.
    last_poll_tick = engine_tick;
    return 1;
}

int artnet_broadcast_poll()
{
    artnet_send_poll(-1);
    return 1;
}

int artnet_send_poll_reply(uint32_t ip)
{
    if (option_artnet_type & ARTNET_NO_POLL)
        return 0;
    // While levels may come by any port, who asked is told the address by which he reaches this computer, in
    // place of the console's.
    const uint32_t own = level_ports.everywhere.any() && ip ? address_towards(ip) : 0;
    if (!replies_per_universe())
        return send_reply(ip, own, four_port_reply());
    // The caller gets the result of the last universe's reply, or 0 when no universe is in use.
    int result = 0;
    for (int u = 0; u < universes_in_use(); ++u)
        result = send_reply(ip, own, universe_reply(u));
    return result;
}

// Adds the test of net_tx_inhibit, which artnet_send_poll_reply itself doesn't make.
int artnet_send_poll_reply_checked(uint32_t ip)
{
    return net_tx_inhibit ? 0 : artnet_send_poll_reply(ip);
}

void artnet_nodes_age()
{
    if (double(engine_tick - last_poll_tick) <= POLL_TICKS)
        return;
    for (int node = 0; node < ARTNET_NODES; ++node) {
        // A tick of 0 means the entry was never seen, so there is nothing to remove.
        uint64_t seen = artnet_node_seen_tick(node);
        if (seen && double(engine_tick - seen) > SILENT_TICKS)
            artnet_node_remove(node);
    }
    // Comes after the removal, so each node has had the full interval since the last poll to
    // answer.
    artnet_broadcast_poll();
}
