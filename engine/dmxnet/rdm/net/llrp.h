// LLRP (ANSI E1.33): reaches devices by multicast, without a broker and whatever their IP address, so that
// their network settings can be put right.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/dmxnet/rdm/net/pdu.h"

constexpr size_t LLRP_TARGETS_MAX = 2000;

struct LlrpTarget {
    uint64_t uid;
    AcnCid cid;
};
extern std::vector<LlrpTarget> llrp_targets; // in the order of their first answers
extern int llrp_socket;                      // 0 = closed

// Call llrp_poll once a tick. The socket follows the option "LLRP mode" and the network settings; `force`
// opens the socket anew.
void llrp_poll(int force);
int llrp_open(int force); // 0 when the socket is wanted and not open
int llrp_receive();
void llrp_receive_datagram(AcnBytes datagram, uint32_t source);
void llrp_clear_targets();

// Asks all devices to answer, and has them read a second later. 0 while that is under way.
int llrp_probe_start();

// Each gives 0 when nothing was sent.
int llrp_send(AcnBytes pdu, uint32_t vector, const AcnCid &destination);
int llrp_send_probe(uint64_t lower, uint64_t upper, std::span<const uint64_t> known);
int llrp_send_rdm_to(const uint8_t *packet, int length, const AcnCid &target);
int llrp_send_rdm(const uint8_t *packet, int length, uint64_t uid);
