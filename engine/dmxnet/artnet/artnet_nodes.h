#pragma once
// The Art-Net nodes on the network, as their poll replies tell, and how this console answers for itself.

#include <cstdint>

constexpr int ARTNET_NODES = 100;
constexpr int ARTNET_NODE_PORTS = 64;
constexpr int ARTNET_POLL_REPLY_SIZE = 240;
constexpr uint8_t ARTNODE_STATUS1_RDM = 0x02;

// A poll reply as it comes over the network.
struct ArtNode {
    char id[8];
    uint8_t op_code[2]; // 0 = entry not in use
    uint8_t ip[4];
    uint8_t port[2];
    uint8_t version[2];
    uint8_t net_switch;
    uint8_t sub_switch;
    uint8_t oem[2]; // high byte first
    uint8_t ubea_version;
    uint8_t status1;
    uint8_t esta[2]; // low byte first
    char short_name[18];
    char long_name[64];
    char node_report[64];
    uint8_t num_ports[2]; // high byte first
    uint8_t port_types[4];
    uint8_t good_input[4];
    uint8_t good_output[4];
    uint8_t sw_in[4];
    uint8_t sw_out[4];
    uint8_t acn_priority;
    uint8_t sw_macro;
    uint8_t sw_remote;
    uint8_t spare[3];
    uint8_t style;
    uint8_t mac[6];
    uint8_t bind_ip[4];
    uint8_t bind_index; // in the table: the highest seen of this node
    uint8_t status2;
    uint8_t filler[27];
};
static_assert(sizeof(ArtNode) == ARTNET_POLL_REPLY_SIZE);

enum ArtNodePortFlags : uint8_t {
    ANP_OUTPUT = 0x01,
    ANP_INPUT = 0x02,
    ANP_OUTPUT_DATA = 0x04,
    ANP_INPUT_DATA = 0x08,
    ANP_OUTPUT_SACN = 0x10,
    ANP_INPUT_SACN = 0x20,
    ANP_VALID = 0x80,
};

struct ArtNodePort {
    uint32_t address;
    uint8_t bind_index;
    uint8_t flags; // ArtNodePortFlags
    char name[16];
};

struct ArtNodeProg {
    uint32_t requested;
    uint32_t acknowledged;
};

extern ArtNode artnet_node_table[ARTNET_NODES];
extern ArtNodeProg artnet_node_prog[ARTNET_NODES];

// Finding nodes.
int artnet_send_poll(int node); // to one node, or to all for a number outside 0-99
int artnet_broadcast_poll();
int artnet_send_poll_reply(uint32_t ip); // 0 = broadcast
int artnet_send_poll_reply_checked(uint32_t ip);
void artnet_node_update(const uint8_t *reply, int length, uint32_t sender);
void artnet_node_remove(int node);
void artnet_nodes_clear();
void artnet_nodes_age(); // after each batch of packets: drops silent nodes and polls again

// The table. A number out of range reads as an empty entry. More ports than artnet_max_node_ports can be
// counted: those have no entry, only an address that follows from the first.
int artnet_max_nodes();
int artnet_max_node_ports();
const ArtNode *artnet_node_entry(int node);
ArtNodePort *artnet_node_port(int node, int port);
int artnet_node_port_count(int node);
int artnet_node_port_address(int node, int port);
uint64_t artnet_node_seen_tick(int node);
int artnet_node_count(bool exclude_own);
int artnet_count_nodes_at_ip(uint32_t ip);
const ArtNode *artnet_find_node(uint32_t ip);
uint64_t artnet_newest_node_tick();
uint32_t artnet_get_node(int node, bool *status1_bit7, bool *status2_bit6);
int artnet_find_nodes_by_name(const char *text, uint32_t *ip);
int artnet_node_ip_for_port_address(int address, uint32_t *ip, int ordinal);
char *artnet_node_text(int node, char *buffer, int length);
int artnet_port_universe(int node, int port); // -1 = none

// The k-th entry in use.
uint32_t artnet_node_by_ordinal_ip(int ordinal);
const char *artnet_node_by_ordinal_name(int ordinal);
int artnet_node_by_ordinal_esta(int ordinal);
int artnet_node_by_ordinal_rdm(int ordinal);

// Setting up nodes. Each gives 0 when nothing was sent.
enum ArtAddressKind {
    ARTADDRESS_PROGRAM = 1,
    ARTADDRESS_LOCATE = 3,
    ARTADDRESS_NORMAL = 4,
    ARTADDRESS_USE_ARTNET = 5,
    ARTADDRESS_USE_SACN = 6,
    ARTADDRESS_MUTE = 12,
};
int artnet_send_address(uint32_t ip, int kind, int address, const char *short_name, const char *long_name,
                        int step);
int artnet_locate_node(int node, bool on);
int artnet_set_port_address(int node, int port, int address);
int artnet_set_port_name(int node, int port);
int artnet_set_port_command(int node, int port, int kind);
int artnet_set_port_direction(int node, int port, bool input);

int artnet_send_ipprog(uint32_t ip, int command, uint32_t prog_ip, uint32_t prog_mask);
bool artnet_node_ipprog(int ordinal, uint32_t ip, uint32_t mask);
int artnet_node_ipprog_state(int node, uint32_t bits);
void artnet_node_ipprog_mark(int node, uint32_t bits, int mode);
void artnet_node_ipprog_reply(const uint8_t *packet, int length);
