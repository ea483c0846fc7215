// Keeps the values of parameters and sensors that replies bring.

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/packet.h"

namespace
{
RdmParamValue value_in(const RdmMessage &reply, const RdmParamDesc &desc)
{
    RdmParamValue value = {{}, 1, 0, {}};
    if (reply.response_type != RDM_ACK_OVERFLOW) {
        value.sent_size = uint8_t(reply.size);
        std::copy_n(reply.data, reply.size, value.sent);
    }
    const int size = std::min(reply.size, RDM_VALUE_SIZE);
    if (desc.data_type < RDM_TYPE_WORD) {
        std::copy_n(reply.data, size, value.raw);
    } else if (desc.data_type < RDM_TYPE_DWORD) {
        for (int at = 0; at + 2 <= size; at += 2)
            put_le16(value.raw + at, reply.word(at));
    } else {
        for (int at = 0; at + 4 <= size; at += 4)
            put_le32(value.raw + at, reply.dword(at));
    }
    if (desc.pdl_size < RDM_VALUE_SIZE)
        value.raw[desc.pdl_size] = 0;
    value.raw[RDM_VALUE_SIZE - 1] = 0;
    return value;
}
} // namespace

int rdm_store_param_value(RdmDevice *device, const RdmMessage &reply)
{
    const RdmParamDesc *desc = rdm_find_param_desc(reply.pid);
    if (!rdm_param_has_value(desc))
        return 1;
    const RdmParamValue value = value_in(reply, *desc);
    if (reply.source == rdm_param_device)
        rdm_param_values[desc - rdm_param_descs] = value;
    if (reply.pid == rdm_browse_pid) {
        memcpy(device->param_value, value.raw, sizeof value.raw);
        device->param_value_valid = 1;
    }
    rdm_refresh_window();
    return 1;
}

int rdm_store_param_value_checked(RdmDevice *device, const RdmMessage &reply)
{
    return rdm_proc_state != RDM_PROC_COPY_PARAMS && rdm_store_param_value(device, reply);
}

void rdm_store_sensor_value(const RdmMessage &reply)
{
    const uint8_t sensor = reply.data[0];
    if (reply.size >= 2 && sensor < RDM_SENSORS_MAX)
        rdm_sensor_values[sensor] = {sensor, int16_t(reply.word(1)), int16_t(reply.word(3)),
                                     int16_t(reply.word(5)), int16_t(reply.word(7))};
}
