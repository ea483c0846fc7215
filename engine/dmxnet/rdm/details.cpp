#include "engine/dmxnet/rdm/details.h"

#include <algorithm>
#include <cstdio>

#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/pids.h"

std::vector<RdmPersonalityDesc> rdm_personality_descs;
uint64_t rdm_personality_device;

RdmParamDesc rdm_param_descs[RDM_PARAMS_MAX];
RdmParamValue rdm_param_values[RDM_PARAMS_MAX];
int rdm_param_desc_count;
uint64_t rdm_param_device;
uint16_t rdm_browse_pid;

RdmSensorDefinition rdm_sensor_definitions[RDM_SENSORS_MAX];
RdmSensorValue rdm_sensor_values[RDM_SENSORS_MAX];
int32_t rdm_device_hours = -1;
int32_t rdm_lamp_hours = -1;
int32_t rdm_lamp_strikes = -1;
uint8_t rdm_lamp_state = RDM_LAMP_STATE_UNKNOWN;
uint64_t rdm_detail_device;

RdmSlot rdm_slots[RDM_SLOTS_MAX];
RdmSettingNames rdm_curve_names;
RdmSettingNames rdm_frequency_names;

namespace
{
struct StandardParam {
    uint16_t pid;
    RdmParamAccess access;
    uint8_t size;
    RdmDataType type;
    int32_t maximum = 0; // from 0; 0 = no range
};

const StandardParam STANDARD_PARAMS[] = {
    {PID_LANGUAGE, RDM_GET_AND_SET, 2, RDM_TYPE_WORD},
    {PID_SOFTWARE_VERSION_LABEL, RDM_GET_ONLY, 32, RDM_TYPE_ASCII},
    {PID_BOOT_SOFTWARE_VERSION_ID, RDM_GET_ONLY, 4, RDM_TYPE_DWORD},
    {PID_BOOT_SOFTWARE_VERSION_LABEL, RDM_GET_ONLY, 32, RDM_TYPE_ASCII},
    {PID_MINIMUM_LEVEL, RDM_GET_AND_SET, 5, RDM_TYPE_BYTE},
    {PID_MAXIMUM_LEVEL, RDM_GET_AND_SET, 2, RDM_TYPE_WORD},
    {PID_CURVE, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_OUTPUT_RESPONSE_TIME, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_MODULATION_FREQUENCY, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_LAMP_HOURS, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_LAMP_STRIKES, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_LAMP_STATE, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_LAMP_ON_MODE, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE, 255},
    {PID_DEVICE_POWER_CYCLES, RDM_GET_AND_SET, 4, RDM_TYPE_DWORD},
    {PID_BURN_IN, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_DISPLAY_INVERT, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE, 1},
    {PID_DISPLAY_LEVEL, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE, 255},
    {PID_PAN_INVERT, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE, 1},
    {PID_TILT_INVERT, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE, 1},
    {PID_PAN_TILT_SWAP, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE, 1},
    {PID_REAL_TIME_CLOCK, RDM_GET_AND_SET, 7, RDM_TYPE_BYTE},
    {PID_LOCK_PIN, RDM_GET_AND_SET, 4, RDM_TYPE_WORD},
    {PID_DNS_HOSTNAME, RDM_GET_AND_SET, 63, RDM_TYPE_ASCII},
    {PID_DNS_DOMAIN_NAME, RDM_GET_AND_SET, 231, RDM_TYPE_ASCII},
    {PID_POWER_STATE, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_IDENTIFY_MODE, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_PRESET_MERGEMODE, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
    {PID_POWER_ON_SELF_TEST, RDM_GET_AND_SET, 1, RDM_TYPE_BYTE},
};
} // namespace

RdmPersonalityDesc *rdm_find_personality_desc(const RdmDevice *device, int personality)
{
    if (!device)
        return nullptr;
    for (RdmPersonalityDesc &desc : rdm_personality_descs)
        if (desc.manufacturer == rdm_maker(device->uid) && desc.model_id == device->model_id &&
            desc.personality == personality)
            return &desc;
    return nullptr;
}

int rdm_add_personality_desc(const RdmDevice *device, int personality, int footprint, const char *description)
{
    if (rdm_find_personality_desc(device, personality))
        return 1;
    if (!device || rdm_personality_descs.size() >= RDM_PERSONALITY_DESCS_MAX)
        return 0;
    RdmPersonalityDesc &desc = rdm_personality_descs.emplace_back();
    desc.manufacturer = rdm_maker(device->uid);
    desc.model_id = device->model_id;
    desc.personality = uint16_t(personality);
    desc.footprint = uint16_t(footprint);
    snprintf(desc.description, sizeof desc.description, "%s", description);
    return 1;
}

RdmParamDesc *rdm_find_param_desc(int pid)
{
    for (int i = 0; i < rdm_param_desc_count; ++i)
        if (rdm_param_descs[i].pid == pid)
            return &rdm_param_descs[i];
    return nullptr;
}

bool rdm_param_has_value(const RdmParamDesc *desc)
{
    return desc && (rdm_is_maker_pid(desc->pid) || desc->data_type);
}

int rdm_param_desc_defaults(RdmParamDesc *desc, int pid)
{
    const auto known = std::ranges::find(STANDARD_PARAMS, pid, &StandardParam::pid);
    if (known == std::end(STANDARD_PARAMS))
        return 1;
    desc->command_class = known->access;
    desc->pdl_size = known->size;
    desc->data_type = known->type;
    desc->unit = desc->prefix = 0;
    if (known->maximum) {
        desc->minimum = 0;
        desc->maximum = known->maximum;
    }
    return 1;
}

void rdm_select_browse_pid(int pid)
{
    if (pid != rdm_browse_pid)
        for (RdmDevice &device : rdm_devices())
            device.param_value_valid = device.param_value[0] = 0;
    rdm_browse_pid = uint16_t(pid);
    if (pid)
        rdm_start_browse_read();
}

void rdm_step_browse_pid(int forwards)
{
    const RdmParamDesc *current = rdm_find_param_desc(rdm_browse_pid);
    if (!current)
        return rdm_select_browse_pid(rdm_param_desc_count ? rdm_param_descs[0].pid : rdm_browse_pid);
    const int step = forwards ? 1 : -1;
    for (int i = int(current - rdm_param_descs) + step; i >= 0 && i < rdm_param_desc_count; i += step)
        if (rdm_param_has_value(&rdm_param_descs[i]))
            return rdm_select_browse_pid(rdm_param_descs[i].pid);
    rdm_select_browse_pid(rdm_browse_pid);
}

void rdm_clear_parameters()
{
    std::ranges::fill(rdm_param_descs, RdmParamDesc{});
    std::ranges::fill(rdm_param_values, RdmParamValue{});
    rdm_param_desc_count = 0;
}

void rdm_clear_sensors()
{
    std::ranges::fill(rdm_sensor_definitions, RdmSensorDefinition{});
    std::ranges::fill(rdm_sensor_values, RdmSensorValue{});
    rdm_device_hours = rdm_lamp_hours = rdm_lamp_strikes = -1;
    rdm_lamp_state = RDM_LAMP_STATE_UNKNOWN;
}

void rdm_clear_slots()
{
    std::ranges::fill(rdm_slots, RdmSlot{});
}

void rdm_clear_details()
{
    rdm_clear_parameters();
    rdm_clear_sensors();
    rdm_clear_slots();
    rdm_browse_pid = 0;
    rdm_curve_names = rdm_frequency_names = {};
    rdm_personality_descs.clear();
}
