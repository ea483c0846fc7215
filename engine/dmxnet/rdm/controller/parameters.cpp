/*
 * Puts requests into the ring, from which rdm_send_request later encodes them. Each function gets
 * an entry for the device's UID and then fills it: numbers go to data, text and bytes to set_data.
 * The PID later decides which of the two is read.
 */
#include "engine/dmxnet/rdm/controller/parameters.h"

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/device_table.h"

int rdm_queue_for(const RdmDevice *device, int command_class, int pid, uint32_t first, uint32_t second,
                  uint32_t third)
{
    const auto queue = command_class == RDM_SET ? rdm_queue_surely : rdm_queue_request;
    RdmRequest *request = device ? queue(device->uid, command_class, pid) : nullptr;
    if (!request)
        return 0;
    request->data[0] = first;
    request->data[1] = second;
    request->data[2] = third;
    return 1;
}

int rdm_get_pid(const RdmDevice *device, int pid)
{
    return rdm_queue_for(device, RDM_GET, pid);
}

int rdm_set_pid_value(const RdmDevice *device, int pid, uint32_t value)
{
    return rdm_queue_for(device, RDM_SET, pid, value);
}

int rdm_set_pid_data(const RdmDevice *device, int pid, const void *data, int size)
{
    RdmRequest *request = device ? rdm_queue_surely(device->uid, RDM_SET, pid) : nullptr;
    if (!request)
        return 0;
    // Longer data is cut off without a sign to the caller.
    std::copy_n(static_cast<const uint8_t *>(data), std::min(size, RDM_SET_DATA_SIZE), request->set_data);
    return 1;
}

int rdm_set_pid_bytes(const RdmDevice *device, int pid, const uint8_t *data, int size)
{
    if (!rdm_set_pid_data(device, pid, data, size))
        return 0;
    // Relies on the entry that was just queued being the last in the ring, so nothing may be
    // queued in between. A size above zero makes encode_set send the bytes as they are.
    rdm_request_ring.back().set_size = uint8_t(std::min(size, RDM_SET_DATA_SIZE));
    return 1;
}

int rdm_queue_set_device_label(const RdmDevice *device, const char *label)
{
    // The closing zero isn't counted.
    return rdm_set_pid_data(device, PID_DEVICE_LABEL, label, int(strlen(label)));
}

int rdm_identify_device(const RdmDevice *device, int on)
{
    // Null means a broadcast here, whereas the other functions refuse it.
    RdmRequest *request =
        rdm_queue_surely(device ? device->uid : RDM_BROADCAST, RDM_SET, PID_IDENTIFY_DEVICE);
    if (request)
        request->data[0] = on != 0;
    return request != nullptr;
}

int rdm_identify_all_off()
{
    return rdm_identify_device(nullptr, 0);
}
