#include "engine/dmxnet/rdm/controller/request_ring.h"

RdmRequest rdm_request_ring[RDM_RING_SIZE];
int rdm_request_head;
int rdm_request_tail;

RdmRequest *rdm_queue_request(uint64_t uid, int command_class, int pid)
{
    if (!rdm_queue_space())
        return nullptr;
    RdmRequest *request = &rdm_request_ring[rdm_request_head];
    *request = {uid, uint8_t(command_class), uint16_t(pid), {}, {}};
    rdm_request_head = (rdm_request_head + 1) % RDM_RING_SIZE;
    return request;
}

RdmRequest rdm_queue_take()
{
    const int oldest = rdm_request_tail;
    rdm_request_tail = (oldest + 1) % RDM_RING_SIZE;
    return rdm_request_ring[oldest];
}

void rdm_queue_clear()
{
    rdm_request_head = rdm_request_tail = 0;
}

int rdm_queue_is_empty()
{
    return rdm_request_head == rdm_request_tail;
}

int rdm_queue_space()
{
    return (rdm_request_tail - rdm_request_head - 1 + RDM_RING_SIZE) % RDM_RING_SIZE;
}
