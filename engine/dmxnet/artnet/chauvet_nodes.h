// The Chauvet Ethernet-to-DMX nodes that Art-Net has found, with what they told of themselves.
#pragma once

#include <cstdint>
#include <vector>

constexpr unsigned CHAUVET_NODES_MAX = 1024; // anybody can send an ArtPollReply
constexpr uint16_t CHAUVET_STATUS_READ = 0x1;

// The items are the values at these places of the node's "data" list. What they mean is the node's business.
struct ChauvetNode {
    uint32_t address = 0; // IPv4, first octet in the lowest byte
    int16_t item6 = 0;
    int16_t item5 = 0;
    uint16_t version = 0; // 2.5.3 is 0x0253
    uint16_t item15 = 0;
    uint16_t item25 = 0;
    uint16_t flags = 0;
};
extern std::vector<ChauvetNode> chauvet_nodes; // in the order of their discovery

// The user name and password for these nodes, kept with the set-up's other secrets. Only nodes at the
// addresses that the user lists get them, since anybody can pose as a node.
extern char chauvet_user[64];
extern char chauvet_password[64];
extern char chauvet_password_addresses[1024]; // with blanks or commas between them
bool chauvet_may_get_password(uint32_t ip);

int chauvet_add_node(uint32_t ip); // 0 when the list is full
void chauvet_clear_nodes();
void chauvet_parse_status(ChauvetNode &node, const char *page); // `page` comes from "get_values.cgi"
