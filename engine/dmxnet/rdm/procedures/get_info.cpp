// Reads what the device list shows of every device. What devices of one model share is asked only once.

#include <cstdio>
#include <cstring>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
enum InfoStep {
    INFO_LABELS = 1,
    INFO_AWAIT_NAMES = 2,
    INFO_PERSONALITY = 3,
    INFO_MODEL = 4,
    INFO_MANUFACTURER = 5,
    INFO_DEVICE_AGAIN = 6,
    INFO_AWAIT_DEVICES = 7,
    INFO_DEVICE = 8,
};

// Where a step goes on after a visit to one device, and whether in the same pass.
enum class Visit { next_device, next_device_next_pass, same_device_next_pass };

// A step waits for late device information, but for no more than PASSES passes in all.
Visit wait_for_device_info()
{
    constexpr int PASSES = 10;
    return rdm_proc_wait++ < PASSES ? Visit::same_device_next_pass : Visit::next_device;
}

bool is_limited_to_network_setup(const RdmDevice &device)
{
    return rdm_route(device) == RDM_ROUTE_LLRP && !llrp_carries_all_rdm();
}

bool was_heard(const RdmDevice &device)
{
    return device.last_seen >= rdm_proc_start_tick;
}

Visit ask_device_info_again(RdmDevice &device)
{
    if (!(device.flags & RDM_RESPONDING) || ((device.model_id || device.footprint) && was_heard(device)))
        return Visit::next_device;
    RDM_LOG("RDM UID %04X-%08X No response to Get Info - resending", RDM_UID_PARTS(device.uid));
    rdm_get_device_info(&device);
    return Visit::next_device_next_pass;
}

Visit get_manufacturer(RdmDevice &device)
{
    for (const RdmDevice &other : rdm_devices()) {
        if (rdm_maker(other.uid) == rdm_maker(device.uid) && other.manufacturer_label[0]) {
            memmove(device.manufacturer_label, other.manufacturer_label, sizeof other.manufacturer_label);
            return Visit::next_device;
        }
    }
    rdm_get_manufacturer_label(&device);
    return Visit::next_device_next_pass;
}

Visit get_model(RdmDevice &device)
{
    constexpr uint16_t MODEL_OF_MANY_NAMES = 0x00AE; // several products of this maker report it
    if (!device.model_id)
        return wait_for_device_info();
    const bool shared = rdm_maker(device.uid) != RDM_MAKER_RELAY || device.model_id != MODEL_OF_MANY_NAMES;
    for (const RdmDevice &other : rdm_devices()) {
        if (shared && rdm_maker(other.uid) == rdm_maker(device.uid) && other.model_id == device.model_id &&
            other.model_description[0]) {
            memmove(device.model_description, other.model_description, sizeof other.model_description);
            return Visit::next_device;
        }
    }
    rdm_get_model_description(&device);
    return Visit::next_device_next_pass;
}

Visit get_personality(RdmDevice &device)
{
    if (!device.personality_count)
        return wait_for_device_info();
    if (is_limited_to_network_setup(device))
        return Visit::next_device;
    if (const RdmPersonalityDesc *desc = rdm_find_personality_desc(&device, device.personality)) {
        snprintf(device.personality_description, sizeof device.personality_description, "%s",
                 desc->description);
        return Visit::next_device;
    }
    rdm_get_personality_description(&device, device.personality);
    return Visit::next_device_next_pass;
}

Visit get_label(RdmDevice &device)
{
    const RdmPersonalityDesc *desc = rdm_find_personality_desc(&device, device.personality);
    if (device.personality_count && desc && !(desc->flags & RDM_MODEL_HAS_NO_LABEL))
        rdm_get_device_label(&device);
    if (rdm_route(device) == RDM_ROUTE_LLRP)
        rdm_get_interfaces(&device);
    return Visit::next_device;
}

Visit visit_for_info(RdmDevice &device)
{
    if (!rdm_on_universe(device, rdm_proc_universe) || rdm_is_splitter(device))
        return Visit::next_device;
    switch (rdm_proc_step) {
    case INFO_DEVICE:
        rdm_get_device_info(&device);
        return Visit::next_device_next_pass;
    case INFO_DEVICE_AGAIN:
        return ask_device_info_again(device);
    case INFO_MANUFACTURER:
        return get_manufacturer(device);
    case INFO_MODEL:
        return get_model(device);
    case INFO_PERSONALITY:
        return get_personality(device);
    case INFO_LABELS:
        return get_label(device);
    }
    return Visit::next_device;
}

// True when all devices have been visited. A large rig has more devices than the ring has room for requests,
// and takes several passes.
bool visit_all_for_info()
{
    constexpr int REQUESTS_OF_A_VISIT = 2;
    while (RdmDevice *device = rdm_proc_device()) {
        if (rdm_queue_space() < REQUESTS_OF_A_VISIT)
            return false;
        const Visit visit = visit_for_info(*device);
        if (visit != Visit::same_device_next_pass)
            rdm_proc_next_device();
        if (visit != Visit::next_device)
            return false;
    }
    return true;
}

// Devices that were asked twice in vain count as not responding.
void note_silent_devices()
{
    for (RdmDevice &device : rdm_devices())
        if (rdm_on_universe(device, rdm_proc_universe) && !rdm_is_splitter(device) && !was_heard(device))
            device.flags &= ~RDM_RESPONDING;
}

void request_details_of_first_device()
{
    for (const RdmDevice &device : rdm_devices()) {
        if (rdm_is_splitter(device) || is_limited_to_network_setup(device))
            continue;
        rdm_request_personalities(&device, 0);
        rdm_request_sensors(&device);
        rdm_request_curves(&device);
        return;
    }
}
} // namespace

void rdm_begin_get_info()
{
    rdm_proc_start(RDM_PROC_GET_INFO, INFO_DEVICE);
}

int rdm_start_get_info(int universe)
{
    if (rdm_proc_state != RDM_PROC_IDLE && rdm_proc_state != RDM_PROC_CHECK_STATUS)
        return 0;
    rdm_begin_get_info();
    rdm_proc_universe = uint16_t(universe);
    rdm_last_poll_tick = engine_tick;
    return 1;
}

void rdm_get_info_step()
{
    rdm_proc_step_tick = engine_tick;
    if (rdm_queued_msg_pending)
        return;
    const bool awaiting = rdm_proc_step == INFO_AWAIT_DEVICES || rdm_proc_step == INFO_AWAIT_NAMES;
    if (!(awaiting ? rdm_proc_replies_in() : visit_all_for_info()))
        return;
    if (rdm_proc_step == INFO_AWAIT_NAMES)
        note_silent_devices();
    rdm_proc_wait = 0;
    rdm_proc_rewind();
    if (--rdm_proc_step || !rdm_device_count)
        return;
    request_details_of_first_device();
    if (rdm_check_patch_pending)
        rdm_begin_check_patch();
}
