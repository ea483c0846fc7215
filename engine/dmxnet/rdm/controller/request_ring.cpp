#include "engine/dmxnet/rdm/controller/request_ring.h"

#include <algorithm>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/protocol/packet.h"

std::deque<RdmRequest> rdm_request_ring;

RdmRequest *rdm_queue_request(uint64_t uid, int command_class, int pid)
{
    return rdm_queue_space() ? rdm_queue_surely(uid, command_class, pid) : nullptr;
}

RdmRequest *rdm_queue_surely(uint64_t uid, int command_class, int pid)
{
    constexpr size_t REQUESTS_MAX = 6 * RDM_DEVICES_MAX;
    if (rdm_request_ring.size() >= REQUESTS_MAX)
        return nullptr;
    return &rdm_request_ring.emplace_back(RdmRequest{uid, uint8_t(command_class), uint16_t(pid), {}, 0, {}});
}

bool rdm_queue_take(RdmRequest *request, bool (*may_go_out)(const RdmRequest &))
{
    const auto oldest = std::ranges::find_if(rdm_request_ring, may_go_out);
    if (oldest == rdm_request_ring.end())
        return false;
    *request = *oldest;
    rdm_request_ring.erase(oldest);
    return true;
}

bool rdm_queue_has(bool (*wanted)(const RdmRequest &))
{
    return std::ranges::any_of(rdm_request_ring, wanted);
}

void rdm_queue_clear()
{
    std::erase_if(rdm_request_ring,
                  [](const RdmRequest &request) { return request.command_class != RDM_SET; });
}

int rdm_queue_is_empty()
{
    return rdm_request_ring.empty();
}

int rdm_queue_space()
{
    return std::max(RDM_RING_SIZE - 1 - int(rdm_request_ring.size()), 0);
}
