#include "engine/dmxnet/rdm/controller/numbering.h"

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/protocol/packet.h"

namespace
{
// Replies in a row that must bear the number of their request. A single match may be chance.
constexpr uint8_t SURE = 2;
} // namespace

void rdm_note_number_sent(uint64_t uid, const RdmMessage &request)
{
    RdmDevice *device = rdm_find_device(uid);
    // QUEUED_MESSAGE brings a reply about another parameter, which can't be matched.
    if (!device || request.pid == PID_QUEUED_MESSAGE)
        return;
    device->asked_pid = request.pid;
    device->asked_number = request.transaction;
}

void rdm_note_number_heard(RdmDevice *device, const RdmMessage &reply)
{
    // Replies no longer change the result once it is sure: a late or doubled one has another number, too.
    if (reply.pid == device->asked_pid && device->own_numbers < SURE)
        device->own_numbers = reply.transaction == device->asked_number ? device->own_numbers + 1 : 0;
}

bool rdm_answers_earlier_request(const RdmDevice *device, uint8_t request, uint8_t reply)
{
    return device && device->own_numbers == SURE && rdm_transactions_since(request, reply) < 0;
}
