#include "engine/dmxnet/artnet/artnet_nodes.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engine/dmxnet/artnet/artnet_internal.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/dmxnet/artnet/chauvet_nodes.h"

ArtNode artnet_node_table[ARTNET_NODES];
ArtNodeProg artnet_node_prog[ARTNET_NODES];

namespace
{
constexpr int PORTS_PER_REPLY = 4;
constexpr int ESTA_CHAUVET = 0x21A4;
constexpr uint8_t PORT_OUTPUT = 0x80;
constexpr uint8_t PORT_INPUT = 0x40;
constexpr uint8_t KEPT_PORT_FLAGS = 0x40;

struct NodeState {
    int port_count;
    uint64_t seen;
    ArtNodePort ports[ARTNET_NODE_PORTS];
};
NodeState states[ARTNET_NODES];

bool in_use(const ArtNode &node)
{
    return node.op_code[0] || node.op_code[1];
}

uint32_t ip_of(const ArtNode &node)
{
    uint32_t ip;
    memcpy(&ip, node.ip, 4);
    return ip;
}

int base_address(const ArtNode &node)
{
    return node.net_switch * 256 + node.sub_switch * 16;
}

bool is_own(const ArtNode &node)
{
    return net_is_own_address(ip_of(node), NET_ARTNET);
}

// Reads a reply. Its texts always end with a zero, and fields that a short reply lacks are 0.
ArtNode read_reply(const uint8_t *packet, int length)
{
    ArtNode reply = {};
    memcpy(&reply, packet, size_t(std::clamp(length, 0, ARTNET_POLL_REPLY_SIZE)));
    reply.short_name[sizeof reply.short_name - 1] = 0;
    reply.long_name[sizeof reply.long_name - 1] = 0;
    reply.node_report[sizeof reply.node_report - 1] = 0;
    return reply;
}

// Two programs of one computer answer from one address. Without a bind address only their names differ.
bool is_bound_alike(const ArtNode &node, const ArtNode &reply)
{
    constexpr uint8_t NONE[4] = {};
    return !memcmp(node.bind_ip, reply.bind_ip, 4) && (reply.bind_index || memcmp(reply.bind_ip, NONE, 4));
}

// A node with several bind indexes answers several times; all of it is one entry.
int find_entry(const ArtNode &reply)
{
    for (int i = 0; i < ARTNET_NODES; ++i) {
        const ArtNode &node = artnet_node_table[i];
        if (in_use(node) && !memcmp(node.ip, reply.ip, 4) &&
            (!strcasecmp(node.long_name, reply.long_name) || is_bound_alike(node, reply)))
            return i;
    }
    return -1;
}

int free_entry()
{
    for (int i = 0; i < ARTNET_NODES; ++i)
        if (!in_use(artnet_node_table[i]))
            return i;
    return -1;
}

void update_entry(int index, const ArtNode &reply, int ports)
{
    ArtNode &node = artnet_node_table[index];
    const int stored = node.bind_index;
    int highest = std::max<int>(stored, reply.bind_index);
    if (reply.bind_index == 1)
        highest = stored ? stored : 2;
    if (reply.bind_index <= 1)
        node = reply;
    node.bind_index = uint8_t(highest);
    if (ports <= PORTS_PER_REPLY && highest)
        states[index].port_count = highest * ports;
}

void add_entry(int index, const ArtNode &reply, int ports, uint32_t sender)
{
    artnet_node_remove(index);
    artnet_node_table[index] = reply;
    states[index].port_count = ports;
    if (get_le16(reply.esta) == ESTA_CHAUVET)
        chauvet_add_node(sender); // the reply could name anybody
}

void describe_port(ArtNodePort *port, const ArtNode &reply, int k)
{
    port->flags = uint8_t((port->flags & KEPT_PORT_FLAGS) | ANP_VALID);
    if (reply.port_types[k] & PORT_INPUT) {
        port->flags |= ANP_INPUT;
        port->address = uint32_t(base_address(reply) + reply.sw_in[k]);
    }
    if (reply.port_types[k] & PORT_OUTPUT) {
        port->flags |= ANP_OUTPUT;
        port->address = uint32_t(base_address(reply) + reply.sw_out[k]);
    }
    port->flags |= reply.good_output[k] & GOOD_DATA ? ANP_OUTPUT_DATA : 0;
    port->flags |= reply.good_output[k] & GOOD_SACN ? ANP_OUTPUT_SACN : 0;
    port->flags |= reply.good_input[k] & GOOD_DATA ? ANP_INPUT_DATA : 0;
    port->flags |= reply.good_input[k] & GOOD_SACN ? ANP_INPUT_SACN : 0;
    memcpy(port->name, reply.short_name, sizeof port->name - 1);
    port->name[sizeof port->name - 1] = 0;
}

void update_ports(int index, const ArtNode &reply, int ports)
{
    ArtNodePort *table = states[index].ports;
    int first = 0;
    while (reply.bind_index && first < ARTNET_NODE_PORTS && table[first].flags & ANP_VALID &&
           table[first].bind_index < reply.bind_index)
        ++first;
    for (int k = 0; k < ports && first + k < ARTNET_NODE_PORTS; ++k) {
        ArtNodePort &port = table[first + k];
        port.bind_index = reply.bind_index;
        if (k < PORTS_PER_REPLY) {
            describe_port(&port, reply, k);
        } else {
            port.address = table[first].address;
            port.flags = table[first].flags;
        }
    }
}

const ArtNode *entry_by_ordinal(int ordinal)
{
    for (const ArtNode &node : artnet_node_table)
        if (in_use(node) && ordinal-- == 0)
            return &node;
    return nullptr;
}
} // namespace

void artnet_node_update(const uint8_t *packet, int length, uint32_t sender)
{
    const ArtNode reply = read_reply(packet, length);
    if (!in_use(reply))
        return;
    int ports = get_be16(reply.num_ports) & 0xFF;
    if (ports > PORTS_PER_REPLY && reply.bind_index)
        ports = 1; // a bound reply describes at most four

    int index = find_entry(reply);
    if (index >= 0) {
        update_entry(index, reply, ports);
    } else {
        index = free_entry();
        if (index < 0)
            return;
        add_entry(index, reply, ports, sender);
    }
    states[index].seen = std::max<uint64_t>(engine_tick, 1);
    update_ports(index, reply, ports);
}

void artnet_node_remove(int node)
{
    if (node < 0 || node >= ARTNET_NODES)
        return;
    artnet_node_table[node] = {};
    artnet_node_prog[node] = {};
    states[node] = {};
}

void artnet_nodes_clear()
{
    for (int node = 0; node < ARTNET_NODES; ++node)
        artnet_node_remove(node);
}

int artnet_max_nodes()
{
    return ARTNET_NODES;
}

int artnet_max_node_ports()
{
    return ARTNET_NODE_PORTS;
}

const ArtNode *artnet_node_entry(int node)
{
    if (node < 0 || node >= ARTNET_NODES || !in_use(artnet_node_table[node]))
        return nullptr;
    return &artnet_node_table[node];
}

ArtNodePort *artnet_node_port(int node, int port)
{
    if (node < 0 || node >= ARTNET_NODES || port < 0 || port >= ARTNET_NODE_PORTS)
        return nullptr;
    return &states[node].ports[port];
}

int artnet_node_port_count(int node)
{
    return node >= 0 && node < ARTNET_NODES ? states[node].port_count : 0;
}

int artnet_node_port_address(int node, int port)
{
    const ArtNodePort *entry = artnet_node_port(node, port);
    if (entry && entry->flags & ANP_VALID)
        return int(entry->address);
    const ArtNode *root = artnet_node_entry(node);
    return root ? base_address(*root) + root->sw_out[0] + port : 0;
}

uint64_t artnet_node_seen_tick(int node)
{
    return node >= 0 && node < ARTNET_NODES ? states[node].seen : 0;
}

int artnet_node_count(bool exclude_own)
{
    return int(
        std::count_if(std::begin(artnet_node_table), std::end(artnet_node_table),
                      [=](const ArtNode &node) { return in_use(node) && !(exclude_own && is_own(node)); }));
}

int artnet_count_nodes_at_ip(uint32_t ip)
{
    return int(std::count_if(std::begin(artnet_node_table), std::end(artnet_node_table),
                             [=](const ArtNode &node) { return in_use(node) && ip_of(node) == ip; }));
}

const ArtNode *artnet_find_node(uint32_t ip)
{
    for (const ArtNode &node : artnet_node_table)
        if (in_use(node) && ip_of(node) == ip)
            return &node;
    return nullptr;
}

uint64_t artnet_newest_node_tick()
{
    uint64_t newest = 0;
    for (int i = 0; i < ARTNET_NODES; ++i)
        if (in_use(artnet_node_table[i]) && !is_own(artnet_node_table[i]))
            newest = std::max(newest, states[i].seen);
    return newest;
}

uint32_t artnet_get_node(int node, bool *status1_bit7, bool *status2_bit6)
{
    const ArtNode *entry = artnet_node_entry(node);
    if (status1_bit7)
        *status1_bit7 = entry && entry->status1 & 0x80;
    if (status2_bit6)
        *status2_bit6 = entry && entry->status2 & 0x40;
    return entry ? ip_of(*entry) : 0;
}

int artnet_find_nodes_by_name(const char *text, uint32_t *ip)
{
    int count = 0;
    *ip = 0;
    for (const ArtNode &node : artnet_node_table) {
        if (!in_use(node) || !strcasestr(node.short_name, text))
            continue;
        ++count;
        *ip = ip_of(node);
    }
    return count;
}

int artnet_node_ip_for_port_address(int address, uint32_t *ip, int ordinal)
{
    int count = 0;
    *ip = 0;
    for (int i = 0; i < ARTNET_NODES; ++i) {
        const ArtNode &node = artnet_node_table[i];
        if (!in_use(node) || is_own(node))
            continue;
        for (int port = 0; port < states[i].port_count; ++port) {
            bool described = port < PORTS_PER_REPLY && node.port_types[port];
            int out = described ? node.sw_out[port] : node.sw_out[0] + port;
            if (base_address(node) + out != address)
                continue;
            if (count++ == ordinal)
                *ip = ip_of(node);
        }
    }
    return count;
}

char *artnet_node_text(int node, char *buffer, int length)
{
    if (length < 1)
        return buffer;
    buffer[0] = 0;
    const ArtNode *entry = artnet_node_entry(node);
    if (!entry)
        return buffer;
    const uint8_t *ip = entry->ip;
    const int address = base_address(*entry) + entry->sw_out[0];
    if (length > 49)
        snprintf(buffer, size_t(length), "%i.%i.%i.%i uni %i Esta %04x %s", ip[0], ip[1], ip[2], ip[3],
                 address, get_be16(entry->oem), entry->short_name);
    else
        snprintf(buffer, size_t(length), "%i.%i.%i.%i uni %i", ip[0], ip[1], ip[2], ip[3], address);
    return buffer;
}

int artnet_port_universe(int node, int port)
{
    const ArtNodePort *entry = artnet_node_port(node, port);
    if (!entry || !(entry->flags & ANP_OUTPUT))
        return -1;
    for (int u = 0; u < MAX_UNIVERSES; ++u)
        if (uni_setup_flags[u] & UF_ARTNET_OUT && univ_out_address(u) == int(entry->address))
            return u;
    return -1;
}

uint32_t artnet_node_by_ordinal_ip(int ordinal)
{
    const ArtNode *node = entry_by_ordinal(ordinal);
    return node ? ip_of(*node) : 0;
}

const char *artnet_node_by_ordinal_name(int ordinal)
{
    const ArtNode *node = entry_by_ordinal(ordinal);
    return node ? node->short_name : "";
}

int artnet_node_by_ordinal_esta(int ordinal)
{
    const ArtNode *node = entry_by_ordinal(ordinal);
    return node ? get_le16(node->esta) : 0;
}

int artnet_node_by_ordinal_rdm(int ordinal)
{
    const ArtNode *node = entry_by_ordinal(ordinal);
    return node ? node->status1 >> 1 & 1 : 0;
}
