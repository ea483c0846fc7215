// Requests wait here until the pump sends them, strictly in their order.
#pragma once

#include <cstdint>

constexpr int RDM_RING_SIZE = 1000; // one entry always stays free
constexpr int RDM_SET_DATA_SIZE = 100;

struct RdmRequest {
    uint64_t uid;
    uint8_t command_class;
    uint16_t pid;
    uint32_t data[3];                    // numbers; the PID tells how they are sent
    uint8_t set_data[RDM_SET_DATA_SIZE]; // a label or a block of bytes
};

extern RdmRequest rdm_request_ring[RDM_RING_SIZE];
extern int rdm_request_head; // the next one to write
extern int rdm_request_tail; // the next one to send

// Gives the new entry, without data; null when the ring is full.
RdmRequest *rdm_queue_request(uint64_t uid, int command_class, int pid);
RdmRequest rdm_queue_take(); // the oldest of a ring that isn't empty
void rdm_queue_clear();
int rdm_queue_is_empty();
int rdm_queue_space();
