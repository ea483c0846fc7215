// The order on a cable by relay devices. First the relays count how often the line was opened while they
// could hear it. Then the line is opened relay by relay, to see behind which each other device answers.

#include <algorithm>
#include <vector>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"

namespace
{
enum RelayStep {
    RELAY_FINISH = 1,
    RELAY_OPEN_NEXT = 2,
    RELAY_AWAIT_OTHER = 3,
    RELAY_ASK_OTHER = 4,
    RELAY_CLOSE_FOR_OTHERS_AGAIN = 5,
    RELAY_CLOSE_FOR_OTHERS = 6,
    RELAY_AWAIT_COUNT = 7,
    RELAY_ASK_COUNT = 8,
    RELAY_OPEN_ALL = 9,
    RELAY_CLOSE_AGAIN = 10,
    RELAY_NEXT_UNIVERSE = 11,
    RELAY_MARK_UNIVERSES = RDM_RELAY_ORDER_FIRST_STEP,
};

int dor_universe;
int dor_relay_count;
int dor_cable_index; // openings still to make, later the segment that is looked at
int dor_cable;       // the order that devices of this segment get
bool dor_first_found;

std::vector<RdmDevice *> universe_devices()
{
    std::vector<RdmDevice *> devices;
    for (RdmDevice &device : rdm_devices())
        if (device.universe == dor_universe)
            devices.push_back(&device);
    return devices;
}

int device_index(const RdmDevice *device)
{
    return device ? int(device - rdm_device_table) : -1;
}

void switch_relays(int closed, RelayStep next)
{
    const std::vector<RdmDevice *> line = universe_devices();
    rdm_set_relay(line.empty() ? nullptr : line[0], closed);
    rdm_proc_step = next;
}

// The next wanted device of the universe, starting with the one that the step is at.
template <typename Wanted> RdmDevice *next_device(Wanted wanted)
{
    for (; RdmDevice *device = rdm_proc_device(); rdm_proc_next_device())
        if (device->universe == dor_universe && wanted(*device))
            return device;
    return nullptr;
}

void pass_to_next_device(RelayStep step)
{
    rdm_proc_next_device();
    rdm_proc_step = step;
}

void start_next_universe()
{
    const RdmDevice *relay = rdm_dor_next_first_device();
    if (!relay) {
        rdm_proc_step = RELAY_FINISH;
        return;
    }
    dor_universe = relay->universe;
    for (RdmDevice *device : universe_devices())
        device->order = 0; // an order from an earlier run would count as found
    dor_cable_index = dor_relay_count = rdm_count_devices_of_maker(relay->universe);
    rdm_dor_take_line(*relay);
    switch_relays(1, RELAY_CLOSE_AGAIN);
}

void open_for_counting()
{
    RDM_LOG("RDM cable index count %i", dor_cable_index);
    switch_relays(0, --dor_cable_index > 0 ? RELAY_OPEN_ALL : RELAY_ASK_COUNT);
    rdm_proc_rewind();
}

// Turns the relays' counts into their order: the first relay on the line has counted most. Gives the number
// of relays with a count.
int reverse_counts()
{
    int counted = 0, lowest = UINT16_MAX;
    const std::vector<RdmDevice *> devices = universe_devices();
    for (const RdmDevice *device : devices) {
        if (device->order) {
            ++counted;
            lowest = std::min<int>(lowest, device->order);
        }
    }
    for (RdmDevice *device : devices)
        if (device->order)
            device->order = uint16_t(lowest + counted - device->order);
    return counted;
}

void ask_next_count()
{
    if (const RdmDevice *relay =
            next_device([](const RdmDevice &device) { return rdm_maker(device.uid) == RDM_MAKER_RELAY; })) {
        RDM_LOG("RDM get counts index %i", device_index(relay));
        rdm_proc_wait = dor_retries = 0;
        rdm_proc_step = RELAY_AWAIT_COUNT;
        return rdm_get_relay_count(relay);
    }
    const int counted = reverse_counts(), devices = int(universe_devices().size());
    RDM_LOG("RDM Found %i of %i", counted, devices);
    if (counted == devices)
        rdm_proc_step = RELAY_NEXT_UNIVERSE;
    else
        rdm_proc_step = RELAY_CLOSE_FOR_OTHERS;
}

void look_at_segment(int closed, int cable_index, int cable)
{
    switch_relays(closed, RELAY_ASK_OTHER);
    dor_cable_index = cable_index;
    dor_cable = cable;
    dor_first_found = false;
    rdm_proc_rewind();
}

void ask_next_other()
{
    if (const RdmDevice *other =
            next_device([](const RdmDevice &device) { return !(device.transfer_flags & RDM_ORDER_DONE); })) {
        rdm_get_device_info(other);
        rdm_proc_wait = 0;
        rdm_proc_step = RELAY_AWAIT_OTHER;
    } else if (dor_relay_count < dor_cable_index) {
        rdm_proc_step = RELAY_NEXT_UNIVERSE;
    } else {
        rdm_proc_step = RELAY_OPEN_NEXT;
    }
}

RdmDevice *asked_device(uint64_t uid)
{
    RdmDevice *device = rdm_proc_device();
    return device && device->uid == uid ? device : nullptr;
}
} // namespace

void rdm_set_relay(const RdmDevice *line, int closed)
{
    const uint8_t data = closed == 1;
    if (rdm_send(line, rdm_new_transaction(), RDM_SET, PID_RELAY, &data, 1,
                 rdm_maker_broadcast(RDM_MAKER_RELAY)))
        RDM_LOG("RDM set relay %s", data ? "closed" : "open");
}

void rdm_get_relay_count(const RdmDevice *device)
{
    rdm_send(device, rdm_new_transaction(), RDM_GET, PID_RELAY_COUNT, nullptr, 0);
}

void rdm_relay_order_step()
{
    switch (rdm_proc_step) {
    case RELAY_MARK_UNIVERSES:
        rdm_dor_mark_first_devices(RDM_MAKER_RELAY, rdm_proc_universe);
        rdm_proc_step = RELAY_NEXT_UNIVERSE;
        return;
    case RELAY_NEXT_UNIVERSE:
        return start_next_universe();
    case RELAY_CLOSE_AGAIN:
        return switch_relays(1, RELAY_OPEN_ALL);
    case RELAY_OPEN_ALL:
        return open_for_counting();
    case RELAY_ASK_COUNT:
        return ask_next_count();
    case RELAY_AWAIT_COUNT:
        if (!rdm_dor_waited())
            return;
        RDM_LOG("RDM wait count timeout index %i", device_index(rdm_proc_device()));
        return pass_to_next_device(RELAY_ASK_COUNT);
    case RELAY_CLOSE_FOR_OTHERS:
        RDM_LOG("RDM Finding others on IP %i.%i.%i.%i port %i", DOR_LINE_PARTS);
        return switch_relays(1, RELAY_CLOSE_FOR_OTHERS_AGAIN);
    case RELAY_CLOSE_FOR_OTHERS_AGAIN:
        return look_at_segment(1, 0, 0);
    case RELAY_ASK_OTHER:
        return ask_next_other();
    case RELAY_AWAIT_OTHER:
        if (rdm_dor_waited())
            pass_to_next_device(RELAY_ASK_OTHER);
        return;
    case RELAY_OPEN_NEXT:
        return look_at_segment(0, dor_cable_index + 1, dor_cable + 1);
    default:
        rdm_dor_finish();
    }
}

void rdm_dor_got_count(const RdmMessage &reply)
{
    RdmDevice *device = asked_device(reply.source);
    if (rdm_proc_state != RDM_PROC_RELAY_ORDER || rdm_proc_step != RELAY_AWAIT_COUNT || !device)
        return;
    if (reply.response_type == RDM_NACK) {
        RDM_LOG("RDM DOR UID %04X-%08X No relay", RDM_UID_PARTS(reply.source));
    } else {
        device->order = reply.word(0);
        device->transfer_flags |= RDM_ORDER_DONE;
        RDM_LOG("RDM DOR UID %04X-%08X Got count %i", RDM_UID_PARTS(reply.source), device->order);
    }
    pass_to_next_device(RELAY_ASK_COUNT);
}

void rdm_dor_got_device_info(uint64_t uid)
{
    RdmDevice *device = asked_device(uid);
    if (rdm_proc_step != RELAY_AWAIT_OTHER || !device)
        return;
    RDM_LOG("RDM DOR UID %04X-%08X Got Dev Info cable index %i", RDM_UID_PARTS(uid), dor_cable_index);
    if (!std::exchange(dor_first_found, true)) {
        ++dor_cable;
        for (RdmDevice *behind : universe_devices())
            if (behind->transfer_flags & RDM_ORDER_DONE && behind->order >= dor_cable)
                ++behind->order;
    }
    device->transfer_flags |= RDM_ORDER_DONE;
    device->order = uint16_t(dor_cable);
    rdm_proc_step = RELAY_ASK_OTHER;
}

void rdm_dor_timeout()
{
    constexpr int RESENDS = 2;
    if (rdm_proc_step == RELAY_AWAIT_OTHER)
        return pass_to_next_device(RELAY_ASK_OTHER);
    if (rdm_proc_step != RELAY_AWAIT_COUNT)
        return;
    if (dor_retries >= RESENDS)
        return pass_to_next_device(RELAY_ASK_COUNT);
    const RdmDevice *relay = rdm_proc_device();
    RDM_LOG("RDM timeout index %i", device_index(relay));
    ++dor_retries;
    rdm_proc_wait = 0;
    rdm_get_relay_count(relay);
}
