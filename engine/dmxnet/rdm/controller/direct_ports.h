// The console's own DMX ports that carry RDM. Their drivers register here, and hand every reply, or the lack
// of one, to rdm_direct_discovery.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

// Sends a packet (`kind` is 1). Called without a packet, it tells whether the port serves RDM.
using RdmPortSender = std::function<int(int port, const uint8_t *packet, int length, int kind)>;

struct RdmPortHandler {
    int interface_id;
    RdmPortSender handler;
    int first_port;
    int last_port;
};
extern std::vector<RdmPortHandler> rdm_port_handlers;

// Replaces the handler that the interface had.
void rdm_register_port_handler(int interface_id, RdmPortSender handler, int first_port, int last_port);
void rdm_clear_port_handlers();

// A port's number is that of its universe.
struct RdmDirectPort {
    int interface_id;
    int universe;
    auto operator<=>(const RdmDirectPort &) const = default;
};
std::vector<RdmDirectPort> rdm_direct_ports(); // only ports that serve RDM now

// While a port is searched only the packets of that search go out.
int rdm_direct_port_send(int interface_id, int universe, const uint8_t *packet, int length, bool discovery);
void rdm_direct_mute(int interface_id, int universe, uint64_t uid, bool unmute);
void rdm_direct_disc_branch(int interface_id, int universe, uint64_t lower, uint64_t upper);
