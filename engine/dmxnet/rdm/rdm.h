#pragma once
// RDM as the DMX network sees it: where replies, devices and requests for our own patch go.

#include <cstdint>

struct RdmDevice;

// Bits of a device's route flags.
constexpr uint32_t RDM_ROUTE_ARTNET = 0x02;
constexpr uint32_t RDM_UNIVERSE_KNOWN = 0x10;
constexpr uint32_t RDM_RESPONDING = 0x40;

RdmDevice *rdm_add_device(uint32_t route_flags, int universe, int net_universe, uint64_t uid,
                          uint32_t node_ip, int node_port, int order, int interface_id);
void rdm_sort_devices();

// `packet` starts with the start code 0xCC.
int rdm_receive(uint32_t route_flags, int universe, int net_universe, const uint8_t *packet, int length);

int rdm_cable_position(uint64_t uid); // of a device in the order of its cable, from 1; 0 = not known

int rdm_proc_state_get(); // 0 = idle
int rdm_start_get_info(int universe);

// What happens when a head is selected: 0 nothing, 1 the chosen device gets the head's address, 2 the head is
// offered the device's.
int rdm_get_address_mode();
int rdm_readdress_to_head();
int rdm_propose_repatch();

constexpr int RDM_RESPONDER_MAX = 512; // devices of one universe
int rdmresp_has_devices();
int rdmresp_list_uids(int universe, uint64_t *uids);
void rdmresp_queue_request(const uint8_t *packet, int length, uint32_t reply_ip);
