// Requests wait here until the pump sends them, for each device in their order.
#pragma once

#include <cstdint>
#include <deque>

constexpr int RDM_RING_SIZE = 1000; // one entry always stays free
constexpr int RDM_SET_DATA_SIZE = 231;

struct RdmRequest {
    uint64_t uid;
    uint8_t command_class;
    uint16_t pid;
    uint32_t data[3];                    // numbers; the PID tells how they are sent
    uint8_t set_size;                    // size of set_data when it is sent just as it is, else 0
    uint8_t set_data[RDM_SET_DATA_SIZE]; // a label or a block of bytes
};

extern std::deque<RdmRequest> rdm_request_ring;

// Gives the new entry, without data; null when the ring is full.
RdmRequest *rdm_queue_request(uint64_t uid, int command_class, int pid);
// Requests that nothing would repeat (the user's changes, and reading them back) may exceed RDM_RING_SIZE:
// there is room for a few to each of RDM_DEVICES_MAX devices.
RdmRequest *rdm_queue_surely(uint64_t uid, int command_class, int pid);

// Takes the oldest request that may go out now. False when there is none.
bool rdm_queue_take(RdmRequest *request, bool (*may_go_out)(const RdmRequest &));
bool rdm_queue_has(bool (*wanted)(const RdmRequest &));
void rdm_queue_clear(); // drops the questions; what the user changed still goes out
int rdm_queue_is_empty();
int rdm_queue_space();
