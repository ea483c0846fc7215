#include "engine/dmxnet/rdm/controller/requests.h"

#include <algorithm>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"

namespace
{
void note_edit(RdmEdit *edit, int wanted)
{
    const int unsent = std::min(edit->unsent + 1, UINT8_MAX);
    *edit = {};
    edit->wanted = uint16_t(wanted);
    edit->unsent = uint8_t(unsent);
}

bool is_responding(const RdmDevice *device)
{
    return device && rdm_is_heard(*device);
}

void request_setting_names(const RdmDevice *device, RdmSettingNames *names, int count,
                           int (*get_description)(const RdmDevice *, int))
{
    if (names->device != device->uid)
        *names = {device->uid, {}};
    for (int setting = 1; setting <= count; ++setting)
        get_description(device, setting);
}

int tell_address(RdmDevice *device, int address)
{
    if (!device || address < 1 || address > UNIVERSE_SLOTS)
        return 0;
    device->flags |= RDM_READDRESS_PENDING;
    note_edit(&device->address_edit, address);
    return rdm_queue_set_dmx_address(device, address);
}

int tell_personality(RdmDevice *device, int personality, int readdress)
{
    if (!device || personality < 1 || personality > device->personality_count)
        return 0;
    if (readdress)
        device->flags |= RDM_READDRESS_PENDING;
    note_edit(&device->personality_edit, personality);
    // The mode's name is read as well: it may be needed to find the head's new fixture type.
    if (!rdm_find_personality_desc(device, personality))
        if (RdmRequest *request = rdm_queue_surely(device->uid, RDM_GET, PID_DMX_PERSONALITY_DESCRIPTION))
            request->data[0] = uint32_t(personality);
    return rdm_queue_set_personality(device, personality);
}
} // namespace

bool rdm_may_readdress()
{
    if (sync_may_edit())
        return true;
    cmd_report("Not supported in Slave mode", 1);
    return false;
}

int rdm_set_dmx_address(RdmDevice *device, int address)
{
    return rdm_may_readdress() && tell_address(device, address);
}

int rdm_set_personality(RdmDevice *device, int personality, int readdress)
{
    return rdm_may_readdress() && tell_personality(device, personality, readdress);
}

int rdm_restore_dmx_address(RdmDevice *device)
{
    return tell_address(device, device->start_address);
}

int rdm_restore_personality(RdmDevice *device)
{
    return tell_personality(device, device->personality, 1);
}

int rdm_reset_device(const RdmDevice *device, int type)
{
    return rdm_queue_reset_device(device, type);
}

int rdm_set_factory_defaults(const RdmDevice *device)
{
    return rdm_queue_set_factory_defaults(device);
}

int rdm_set_device_label(const RdmDevice *device, const char *label)
{
    return rdm_queue_set_device_label(device, label);
}

int rdm_set_curve(const RdmDevice *device, int curve)
{
    return rdm_queue_set_curve(device, curve);
}

int rdm_set_frequency(const RdmDevice *device, int setting)
{
    return rdm_queue_set_frequency(device, setting);
}

int rdm_request_parameters(const RdmDevice *device)
{
    if (!is_responding(device) || rdm_proc_state == RDM_PROC_COPY_PARAMS)
        return 0;
    rdm_clear_parameters();
    rdm_param_device = device->uid;
    rdm_get_supported_parameters(device);
    return 1;
}

int rdm_request_personalities(const RdmDevice *device, int also_known)
{
    if (!is_responding(device))
        return 0;
    rdm_personality_device = device->uid;
    for (int personality = 1; personality <= device->personality_count; ++personality)
        if (also_known || !rdm_find_personality_desc(device, personality))
            rdm_get_personality_description(device, personality);
    return 1;
}

int rdm_request_sensors(const RdmDevice *device)
{
    if (!is_responding(device))
        return 0;
    rdm_clear_sensors();
    rdm_detail_device = device->uid;
    for (int sensor = 0; sensor < device->sensor_count; ++sensor) {
        rdm_get_sensor_definition(device, sensor);
        rdm_get_sensor_value(device, sensor);
    }
    rdm_get_device_hours(device);
    rdm_get_lamp_strikes(device);
    rdm_get_lamp_hours(device);
    rdm_get_lamp_state(device);
    return 1;
}

int rdm_request_slots(const RdmDevice *device, int no_descriptions)
{
    if (!is_responding(device))
        return 0;
    rdm_clear_slots();
    rdm_get_slot_info(device);
    for (int offset = 0; !no_descriptions && offset < device->footprint; ++offset)
        rdm_get_slot_description(device, offset);
    rdm_get_default_slot_values(device);
    rdm_get_slot_info(device);
    return 1;
}

int rdm_request_curves(const RdmDevice *device)
{
    if (!is_responding(device))
        return 0;
    rdm_get_curve(device);
    rdm_get_frequency(device);
    rdm_get_factory_defaults(device);
    return 1;
}

int rdm_request_curve_descriptions(const RdmDevice *device)
{
    if (!is_responding(device))
        return 0;
    request_setting_names(device, &rdm_curve_names, device->curve_count, rdm_get_curve_description);
    return 1;
}

int rdm_request_frequency_descriptions(const RdmDevice *device)
{
    if (!is_responding(device))
        return 0;
    request_setting_names(device, &rdm_frequency_names, device->frequency_count,
                          rdm_get_frequency_description);
    return 1;
}

int rdm_request_interfaces(const RdmDevice *device)
{
    return is_responding(device) && rdm_get_interfaces(device);
}

int rdm_request_software_label(const RdmDevice *device)
{
    return is_responding(device) && rdm_get_software_label(device);
}
