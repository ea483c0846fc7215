// Setting up other Art-Net nodes: ArtAddress and ArtIpProg.

#include <algorithm>
#include <cstring>
#include <iterator>

#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/show/edits/links.h"

namespace
{
constexpr int PORTS = 4; // of one packet
constexpr uint8_t NO_CHANGE = 0x7F;
constexpr uint8_t CHANGE = 0x80;
constexpr uint8_t KEEP_PRIORITY = 255;

// Commands of ArtAddress. Those for a port count it from 0.
constexpr uint8_t COMMAND_NORMAL = 0x02;
constexpr uint8_t COMMAND_MUTE = 0x03;
constexpr uint8_t COMMAND_LOCATE = 0x04;
constexpr uint8_t COMMAND_OUTPUT = 0x20;
constexpr uint8_t COMMAND_INPUT = 0x30;
constexpr uint8_t COMMAND_ARTNET = 0x60;
constexpr uint8_t COMMAND_SACN = 0x70;

constexpr uint8_t IPPROG_QUERY = 0;
constexpr uint8_t IPPROG_SET = 0x84;
constexpr uint32_t PROG_IP = 0x1;

struct ArtAddress {
    enum At {
        NET_SWITCH = 12,
        BIND_INDEX = 13,
        SHORT_NAME = 14,
        LONG_NAME = 32,
        INPUT_SWITCHES = 96,
        OUTPUT_SWITCHES = 100,
        SUB_SWITCH = 104,
        SACN_PRIORITY = 105,
        COMMAND = 106,
        SIZE = 108,
    };
    uint8_t packet[SIZE];

    // Changes nothing until a field is set.
    ArtAddress()
    {
        artnet_start_packet(packet, ARTNET_ADDRESS);
        packet[NET_SWITCH] = NO_CHANGE;
        memset(packet + INPUT_SWITCHES, NO_CHANGE, 2 * PORTS);
        packet[SUB_SWITCH] = NO_CHANGE;
        packet[SACN_PRIORITY] = KEEP_PRIORITY;
    }
    void bind_index(int index) { packet[BIND_INDEX] = uint8_t(index); }
    void names(const char *short_name, const char *long_name)
    {
        strncpy(reinterpret_cast<char *>(packet) + SHORT_NAME, short_name ? short_name : "", 17);
        strncpy(reinterpret_cast<char *>(packet) + LONG_NAME, long_name ? long_name : "", 63);
    }
    void switches(int address)
    {
        packet[NET_SWITCH] = uint8_t(address >> 8 | CHANGE);
        packet[SUB_SWITCH] = uint8_t((address >> 4 & 0xF) | CHANGE);
    }
    void input(int port, int address) { packet[INPUT_SWITCHES + port] = uint8_t((address & 0xF) | CHANGE); }
    void output(int port, int address) { packet[OUTPUT_SWITCHES + port] = uint8_t((address & 0xF) | CHANGE); }
    void command(int command) { packet[COMMAND] = uint8_t(command); }
    int send(uint32_t ip) const { return artnet_sendto(ip, packet, sizeof packet); }
};

// A port's place among those of its bind index; -1 where one packet can't name it.
int place_in_packet(int node, int port)
{
    const ArtNodePort *entry = artnet_node_port(node, port);
    if (!entry || !artnet_node_entry(node))
        return -1;
    int place = 0;
    while (port - place > 0 && artnet_node_port(node, port - place - 1)->bind_index == entry->bind_index)
        ++place;
    return place < PORTS ? place : -1;
}

int program_addresses(uint32_t ip, ArtAddress packet, int address, int step)
{
    const ArtNode *node = artnet_find_node(ip);
    const int bind_indexes = node ? node->bind_index : 0;
    const int ports = bind_indexes ? std::clamp<int>(node->num_ports[1], 1, PORTS) : PORTS;
    int result = 0;
    for (int index = std::min(bind_indexes, 1); index <= bind_indexes; ++index) {
        packet.bind_index(index);
        packet.switches(address);
        for (int port = 0; port < ports; ++port)
            packet.output(port, address + port * step);
        result = packet.send(ip);
        address += step * ports;
    }
    return result;
}

int command_every_port(uint32_t ip, ArtAddress packet, int command)
{
    const ArtNode *node = artnet_find_node(ip);
    const int bind_indexes = node ? node->bind_index : 0;
    const int ports = bind_indexes ? std::min<int>(node->num_ports[1], PORTS) : PORTS;
    int result = 0;
    for (int index = std::min(bind_indexes, 1); index <= bind_indexes; ++index) {
        packet.bind_index(index);
        for (int port = 0; port < ports; ++port) {
            packet.command(command + port);
            result = packet.send(ip);
        }
    }
    return result;
}

struct PortCommand {
    int kind;
    uint8_t command;
};
constexpr PortCommand port_commands[] = {
    {ARTADDRESS_USE_ARTNET, COMMAND_ARTNET},
    {ARTADDRESS_USE_SACN, COMMAND_SACN},
    {7, 0xC0},
    {8, 0xD0},
    {9, 0xA0},
    {10, 0xB0},
    {11, 0x10},
    {12, 0x50},
};

void note_port_protocol(ArtNodePort *port, int kind)
{
    if (kind == ARTADDRESS_USE_ARTNET)
        port->flags &= uint8_t(~(ANP_OUTPUT_SACN | ANP_INPUT_SACN));
    else if (kind == ARTADDRESS_USE_SACN)
        port->flags |= port->flags & ANP_OUTPUT ? ANP_OUTPUT_SACN : ANP_INPUT_SACN;
}

int table_index(int ordinal)
{
    for (int node = 0; node < ARTNET_NODES; ++node)
        if (artnet_node_entry(node) && ordinal-- == 0)
            return node;
    return -1;
}

bool query_ip(int node)
{
    artnet_node_prog[node].requested |= PROG_IP;
    return artnet_send_ipprog(artnet_get_node(node, nullptr, nullptr), IPPROG_QUERY, 0, 0) > 0;
}
} // namespace

int artnet_send_address(uint32_t ip, int kind, int address, const char *short_name, const char *long_name,
                        int step)
{
    if (net_tx_inhibit)
        return 0;
    ArtAddress packet;
    packet.names(short_name, long_name);
    const ArtNode *node = artnet_find_node(ip);
    packet.bind_index(node && node->bind_index ? 1 : 0);

    switch (kind) {
    case ARTADDRESS_PROGRAM:
        return program_addresses(ip, packet, address, step);
    case ARTADDRESS_USE_ARTNET:
        return command_every_port(ip, packet, COMMAND_ARTNET);
    case ARTADDRESS_USE_SACN:
        return command_every_port(ip, packet, COMMAND_SACN);
    case ARTADDRESS_LOCATE:
        packet.command(COMMAND_LOCATE);
        break;
    case ARTADDRESS_MUTE:
        packet.command(COMMAND_MUTE);
        break;
    case ARTADDRESS_NORMAL:
        packet.command(COMMAND_NORMAL);
        break;
    }
    return packet.send(ip);
}

int artnet_locate_node(int node, bool on)
{
    int result = 0;
    for (int i = 0; i < ARTNET_NODES; ++i) {
        if (!artnet_node_entry(i))
            continue;
        int kind = !on ? ARTADDRESS_NORMAL : i == node ? ARTADDRESS_LOCATE : ARTADDRESS_MUTE;
        result = artnet_send_address(artnet_get_node(i, nullptr, nullptr), kind, 0, nullptr, nullptr, 0);
    }
    return result;
}

int artnet_set_port_address(int node, int port, int address)
{
    const int place = place_in_packet(node, port);
    if (net_tx_inhibit || place < 0)
        return 0;
    ArtNodePort *entry = artnet_node_port(node, port);
    ArtAddress packet;
    packet.bind_index(entry->bind_index);
    packet.switches(address);
    packet.output(place, address);
    entry->address = uint32_t(address);
    return packet.send(artnet_get_node(node, nullptr, nullptr));
}

int artnet_set_port_name(int node, int port)
{
    const ArtNodePort *entry = artnet_node_port(node, port);
    if (net_tx_inhibit || !entry || !entry->bind_index || !artnet_node_entry(node))
        return 0;
    ArtAddress packet;
    packet.bind_index(entry->bind_index);
    packet.names(entry->name, nullptr);
    return packet.send(artnet_get_node(node, nullptr, nullptr));
}

int artnet_set_port_command(int node, int port, int kind)
{
    const int place = place_in_packet(node, port);
    const auto *command = std::find_if(std::begin(port_commands), std::end(port_commands),
                                       [=](const PortCommand &entry) { return entry.kind == kind; });
    if (net_tx_inhibit || place < 0 || command == std::end(port_commands))
        return 0;
    ArtNodePort *entry = artnet_node_port(node, port);
    note_port_protocol(entry, kind);
    ArtAddress packet;
    packet.bind_index(entry->bind_index);
    packet.command(command->command + place);
    return packet.send(artnet_get_node(node, nullptr, nullptr));
}

int artnet_set_port_direction(int node, int port, bool input)
{
    const int place = place_in_packet(node, port);
    if (net_tx_inhibit || place < 0)
        return 0;
    ArtNodePort *entry = artnet_node_port(node, port);
    const int address = int(entry->address);
    ArtAddress packet;
    packet.bind_index(entry->bind_index);
    packet.switches(address);
    if (input)
        packet.input(place, address);
    else
        packet.output(place, address);
    packet.command((input ? COMMAND_INPUT : COMMAND_OUTPUT) + place);
    entry->flags = uint8_t((entry->flags & ~(ANP_INPUT | ANP_OUTPUT)) | (input ? ANP_INPUT : ANP_OUTPUT));
    return packet.send(artnet_get_node(node, nullptr, nullptr));
}

int artnet_send_ipprog(uint32_t ip, int command, uint32_t prog_ip, uint32_t prog_mask)
{
    if (net_tx_inhibit)
        return 0;
    uint8_t packet[34];
    artnet_start_packet(packet, ARTNET_IP_PROG);
    packet[14] = uint8_t(command);
    memcpy(packet + 16, &prog_ip, 4);
    memcpy(packet + 20, &prog_mask, 4);
    return artnet_sendto(ip, packet, sizeof packet);
}

bool artnet_node_ipprog(int ordinal, uint32_t ip, uint32_t mask)
{
    const int node = table_index(ordinal);
    if (node < 0 || net_tx_inhibit)
        return false;
    if (ip)
        return artnet_send_ipprog(artnet_get_node(node, nullptr, nullptr), IPPROG_SET, ip, mask) > 0;
    // Without an address this only asks, and once: programming a node to 0.0.0.0 would lose it.
    return !(artnet_node_prog[node].requested & PROG_IP) && query_ip(node);
}

int artnet_node_ipprog_state(int node, uint32_t bits)
{
    if (node < 0 || node >= ARTNET_NODES)
        return 1;
    const ArtNodeProg &prog = artnet_node_prog[node];
    if (!bits)
        return prog.requested ? 2 : prog.acknowledged ? 1 : 0;
    if ((prog.requested & bits) == bits)
        return (prog.acknowledged & bits) != bits;
    if (bits == PROG_IP && artnet_node_entry(node) && !net_tx_inhibit)
        query_ip(node);
    return 2;
}

void artnet_node_ipprog_mark(int node, uint32_t bits, int mode)
{
    if (node < 0 || node >= ARTNET_NODES)
        return;
    ArtNodeProg &prog = artnet_node_prog[node];
    if (mode == 2)
        prog.requested &= ~bits;
    else
        prog.requested |= bits;
    if (mode == 0)
        prog.acknowledged |= bits;
    else
        prog.acknowledged &= ~bits;
}

void artnet_node_ipprog_reply(const uint8_t *packet, int length)
{
    if (length < 20)
        return;
    uint32_t ip;
    memcpy(&ip, packet + 16, 4);
    for (int node = 0; node < ARTNET_NODES; ++node)
        if (artnet_node_entry(node) && artnet_get_node(node, nullptr, nullptr) == ip &&
            artnet_node_prog[node].requested & PROG_IP)
            artnet_node_prog[node].acknowledged |= PROG_IP;
}
