// Sending universes as ArtDmx.

#include <cstring>

#include <arpa/inet.h>

#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/dmxnet/artnet/artnet_internal.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/options.h"

// 0 = no mirror; artnet_mirror_round then does nothing.
uint32_t artnet_mirror_dest;
// 0 = not armed: the round skips a universe until artnet_mirror_universe has been called for it
// directly.
uint16_t artnet_mirror_counter[MAX_UNIVERSES];
ArtNetMirrorSource artnet_mirror_sources[ARTNET_MIRROR_SOURCES];

namespace
{
constexpr uint16_t MIRROR_SETTLED = 33; // packets after a change, then none until the next one

uint8_t sequences[MAX_UNIVERSES]; // per port address, 1 to 255

uint32_t local_broadcast()
{
    return htonl(0x7FFFFFFF);
}

int next_sequence(int port_address)
{
    if (port_address < 0 || port_address >= MAX_UNIVERSES)
        return 0;
    uint8_t &sequence = sequences[port_address];
    int now = sequence;
    // After 255 comes 1, because a sequence of 0 tells an Art-Net receiver that the sender doesn't
    // number its packets.
    sequence = sequence == 255 ? 1 : uint8_t(sequence + 1);
    return now;
}

bool outside_network(uint32_t ip)
{
    // The exclusive or leaves the bits in which the two addresses differ, and the mask keeps those
    // of the network part. An `ip` of 0 is never outside.
    return ip && net_host_flags & NET_HOST_STRICT && (ip ^ net_console_ip) & net_console_mask;
}

// Sends a packet. When the network can't be reached, or this machine listens, too, a copy goes to
// 127.255.255.255 if the program wants that.
int send_or_copy(uint32_t ip, const void *packet, int length)
{
    if (outside_network(ip))
        return dmxnet_program.local_copies ? artnet_sendto(local_broadcast(), packet, length) : -1;
    // The caller gets this result even when the copy is sent as well.
    int result = artnet_sendto(ip, packet, length);
    if (dmxnet_program.local_copies && (result < 1 || net_host_flags & NET_HOST_LOOPBACK))
        artnet_sendto(local_broadcast(), packet, length);
    return result;
}

// One universe of an output round.
struct Output {
    const uint8_t *levels;
    int universe;
    int address;
    bool sequenced;

    // Output rounds send through here, so that each packet is counted once by its result.
    int send(uint32_t ip) const
    {
        int result = artnet_send_dmx(levels, ip, address, universe, sequenced);
        dmx_count_sent(result);
        return result;
    }
};

void send_visualiser_copy(int u, const uint8_t *out_buffer, bool sequenced)
{
    if (!(universe_nets[u] & UN_VISUALISER) || !option_visualiser_ip)
        return;
    // True when the universe is set to Art-Net but no regular broadcast of it is to be expected:
    // it is disabled, or its levels go to single addresses.
    const bool missed =
        universe_flags[u] & UF_ARTNET_OUT && (!(universe_flags[u] & UF_ENABLED) || universe_is_unicast(u) ||
                                              option_artnet_type & ARTNET_V4_UNICAST);
    // A visualiser set to Art-Net gets its copy in any case; one that follows the output gets it
    // only when it would miss the regular packets.
    if ((option_visualiser_type & VIS_KIND) != VIS_ARTNET &&
        !(option_visualiser_type == VIS_AS_OUTPUT && missed))
        return;
    if (!universe_send_due(u))
        return;
    const uint8_t *levels = visualiser_levels(out_buffer) + u * UNIVERSE_SLOTS;
    ++vis_packets_sent;
    if (artnet_send_visualiser(levels, visualiser_address(u), u, sequenced) < 1)
        ++vis_send_errors;
}

uint32_t broadcast_address(int universe)
{
    int iface = net_iface_for_port(int(uni_setup_nets[universe] & UN_ZONE) + 1);
    // Strict mode comes before the control option, and both override the interface of the
    // universe's zone.
    if (net_host_flags & NET_HOST_STRICT)
        iface = NET_IFACE_PRIMARY;
    else if (option_net_host & NET_HOST_ARTNET_ON_CONTROL)
        iface = NET_IFACE_CONTROL;
    // Sets every host bit: with a mask that ends in 0, a last byte of 5 becomes 255.
    return net_iface_table[iface].address | ~net_iface_table[iface].mask;
}

int send_to_listeners(const Output &output)
{
    // Stays 1 when no node listens, since having nobody to send to is no failure.
    int result = 1;
    for (int node = 0; node < ARTNET_NODES; ++node) {
        const uint32_t ip = artnet_get_node(node, nullptr, nullptr);
        if (!ip || net_is_own_address(ip, NET_ARTNET))
            continue;
        for (int port = 0; port < ARTNET_NODE_PORTS; ++port) {
            const ArtNodePort *entry = artnet_node_port(node, port);
            // Valid ports stand at the front of the list, so the first invalid one ends it.
            if (!(entry->flags & ANP_VALID))
                break;
            if (entry->flags & ANP_OUTPUT && int(entry->address) == output.address)
                result = output.send(ip);
        }
    }
    return result;
}

int send_everywhere(const Output &output, bool refresh_broadcast)
{
    const int u = output.universe;
    const bool v4 = option_artnet_type & ARTNET_V4_UNICAST;
    int result = 1;
    for (uint32_t ip : {uni_unicast_ip[u], uni_unicast_ip2[u]})
        if (ip)
            result = output.send(ip);
    if (v4)
        result = send_to_listeners(output);
    // Reads as (unicast or v4) ? refresh_broadcast : true. A plain universe is broadcast every
    // time; one that goes to single addresses is broadcast only when a refresh is due.
    if (universe_is_unicast(u) || v4 ? refresh_broadcast : true)
        result = output.send(broadcast_address(u));
    return result;
}
} // namespace

void artnet_reset_sequences()
{
    // Sets each byte to 1, so the first packet after a reset carries 1 and not 0.
    memset(sequences, 1, sizeof sequences);
}

int artnet_send_dmx_packet(const uint8_t *levels, uint32_t ip, int port_address, int physical, bool sequenced)
{
    uint8_t packet[DMX_HEADER + UNIVERSE_SLOTS];
    artnet_start_packet(packet, ARTNET_DMX);
    packet[12] = uint8_t(sequenced ? next_sequence(port_address) : 0);
    packet[13] = uint8_t(physical);
    put_le16(packet + 14, port_address);
    // Always announces and sends all the slots, so `levels` must hold UNIVERSE_SLOTS bytes.
    put_be16(packet + 16, UNIVERSE_SLOTS);
    memcpy(packet + DMX_HEADER, levels, UNIVERSE_SLOTS);
    const int result = send_or_copy(ip, packet, sizeof packet);

    // `physical` serves as index into the universe tables below, so its range is tested first. Out
    // of range, the output is noted without looking at flags.
    const bool known = physical >= 0 && physical < MAX_UNIVERSES;
    if (!known ||
        !(universe_flags[physical] & UF_HOT_TAKEOVER && universe_subnets[physical] & US_SEPARATE_INPUT))
        artnet_note_output(port_address, ip);
    return result;
}

int artnet_send_dmx(const uint8_t *levels, uint32_t ip, int port_address, int physical, bool sequenced)
{
    return artnet_socket() ? artnet_send_dmx_packet(levels, ip, port_address, physical, sequenced) : 0;
}

int artnet_send_visualiser(const uint8_t *levels, int port_address, int universe, bool sequenced)
{
    const uint32_t ip = visualiser_ip(universe);
    return ip ? artnet_send_dmx(levels, ip, port_address, universe, sequenced) : 0;
}

int artnet_send_universe(int universe, const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate)
{
    if (net_tx_inhibit || universe < 0 || universe >= MAX_UNIVERSES)
        return 0;
    const bool sequenced = !(reduced_rate & RATE_NO_SEQUENCE);
    // Comes before the tests below, because the visualiser may want a universe that doesn't go out
    // itself.
    send_visualiser_copy(universe, out_buffer, sequenced);
    // 1 also means that there was nothing to send; 0 is kept for inhibited sending and a bad
    // universe number.
    if (!universe_goes_out(universe, UF_ARTNET_OUT, UF_ARTNET_IN, in_buffer))
        return 1;
    if (reduced_rate & RATE_CHANGES_ONLY && !universe_send_due(universe))
        return 1;
    const bool refresh_broadcast = universe_refresh_due(universe) &&
                                   !(option_artnet_type & ARTNET_UNICAST_ONLY) &&
                                   !(reduced_rate & RATE_NO_REFRESH_BROADCAST);
    const Output output = {out_buffer + universe * UNIVERSE_SLOTS, universe, universe_out_address(universe),
                           sequenced};
    return send_everywhere(output, refresh_broadcast);
}

int artnet_send_all(const uint8_t *out_buffer, uint8_t *in_buffer, int reduced_rate)
{
    static uint64_t round;
    if (artnet_output_pending)
        return 0;
    const int count = universes_in_use();
    // The start moves from round to round. With no universes in use the loop doesn't run, so there
    // is no division by a `count` of 0.
    const int first = first_universe_of_round(round++, count, reduced_rate);
    for (int i = 0; i < count; ++i)
        artnet_send_universe((first + i) % count, out_buffer, in_buffer, reduced_rate);
    // Each round of output also reads the input, with the same upkeep of statistics and nodes.
    artnet_receive(in_buffer);
    return 1;
}

void artnet_mirror_universe(int universe, const uint8_t *out_buffer)
{
    if (universe < 0 || universe >= MAX_UNIVERSES)
        return;
    uint16_t &counter = artnet_mirror_counter[universe];
    if (universe_send_due(universe)) {
        // Adds 1 up to 34 and then stops, so the counter can't run over. A universe that is due is
        // sent at any count.
        counter += counter <= MIRROR_SETTLED;
    } else {
        // Without a change every third call sends: from 1 the counter sends at 3, 6 and so on up
        // to 33, which is 11 packets. At 34 it falls silent.
        if (counter > MIRROR_SETTLED || ++counter % 3)
            return;
    }
    ++mirror_packets_sent;
    if (artnet_send_dmx(out_buffer + universe * UNIVERSE_SLOTS, artnet_mirror_dest, MIRROR_BASE + universe,
                        universe, true) < 1)
        ++mirror_send_errors;
}

void artnet_mirror_universe_if_armed(int universe, const uint8_t *out_buffer)
{
    if (universe >= 0 && universe < MAX_UNIVERSES && artnet_mirror_counter[universe])
        artnet_mirror_universe(universe, out_buffer);
}

void artnet_mirror_round(const uint8_t *out_buffer)
{
    static uint64_t round;
    if (!artnet_mirror_dest)
        return;
    const int count = universes_in_use();
    // Starts a quarter further on each round: 10 universes start at 0, 2, 4 and 6. With fewer than
    // 4 the start is always 0.
    const int first = int(round++ % 4) * (count / 4);
    for (int i = 0; i < count; ++i)
        artnet_mirror_universe_if_armed((first + i) % count, out_buffer);
}
