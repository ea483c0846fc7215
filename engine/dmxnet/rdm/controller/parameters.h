// One request for each parameter. Each gives 1 when it was queued, and 0 without a device. A full ring
// refuses GET requests, but still takes SETs. Interface ids and IPv4 addresses are in the byte order of the
// wire.
#pragma once

#include <cstdint>

#include "engine/dmxnet/rdm/protocol/packet.h"

struct RdmDevice;

// What the three numbers mean depends on the PID: an index, a new value, or an interface id with
// its settings. encode_get and encode_set decide how many are sent and in how many bytes.
int rdm_queue_for(const RdmDevice *device, int command_class, int pid, uint32_t first = 0,
                  uint32_t second = 0, uint32_t third = 0);

// Any parameter. A value is sent in the form that the parameter's description gives.
int rdm_get_pid(const RdmDevice *device, int pid);
// The parameters that encode_set lists have their layout there, so the description only counts for
// the others.
int rdm_set_pid_value(const RdmDevice *device, int pid, uint32_t value);
// Leaves the size that is sent to encode_set, so for a described parameter it may differ from the
// size given here.
int rdm_set_pid_data(const RdmDevice *device, int pid, const void *data, int size);
int rdm_set_pid_bytes(const RdmDevice *device, int pid, const uint8_t *data, int size); // exactly these bytes

// The label is sent with a fixed length.
int rdm_queue_set_device_label(const RdmDevice *device, const char *label);
int rdm_identify_device(const RdmDevice *device, int on); // null = all devices
// A single broadcast request, which goes out once on each line.
int rdm_identify_all_off();

// The answer may come in parts. After the last one, read_supported_parameters asks for
// descriptions and values by itself.
inline int rdm_get_supported_parameters(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_SUPPORTED_PARAMETERS);
}

// The PID to be described is the argument and is sent in two bytes.
inline int rdm_get_parameter_description(const RdmDevice *device, int pid)
{
    return rdm_queue_for(device, RDM_GET, PID_PARAMETER_DESCRIPTION, pid);
}

// The reply bears the PID of whatever message was waiting, so it can't be matched with this
// request by PID.
inline int rdm_get_queued_message(const RdmDevice *device, int status_type)
{
    return rdm_queue_for(device, RDM_GET, PID_QUEUED_MESSAGE, status_type);
}

inline int rdm_get_status_messages(const RdmDevice *device, int status_type)
{
    return rdm_queue_for(device, RDM_GET, PID_STATUS_MESSAGES, status_type);
}

// One reply brings the mode, the address, the footprint and the number of sensors, so it also does
// the work of the two separate GETs for mode and address.
inline int rdm_get_device_info(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DEVICE_INFO);
}

inline int rdm_get_model_description(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DEVICE_MODEL_DESCRIPTION);
}

inline int rdm_get_manufacturer_label(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_MANUFACTURER_LABEL);
}

inline int rdm_get_device_label(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DEVICE_LABEL);
}

inline int rdm_get_factory_defaults(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_FACTORY_DEFAULTS);
}

inline int rdm_queue_set_factory_defaults(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_SET, PID_FACTORY_DEFAULTS);
}

inline int rdm_get_software_label(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_SOFTWARE_VERSION_LABEL);
}

inline int rdm_get_personality(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DMX_PERSONALITY);
}

// The mode is sent in one byte, so only values up to 255 arrive unchanged.
inline int rdm_queue_set_personality(const RdmDevice *device, int personality)
{
    return rdm_queue_for(device, RDM_SET, PID_DMX_PERSONALITY, personality);
}

// The reply also names the mode for similar devices that are in it and have no name for it yet.
inline int rdm_get_personality_description(const RdmDevice *device, int personality)
{
    return rdm_queue_for(device, RDM_GET, PID_DMX_PERSONALITY_DESCRIPTION, personality);
}

inline int rdm_get_dmx_address(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DMX_START_ADDRESS);
}

// Sent in two bytes, the high one first: address 300 goes out as 01 2C.
inline int rdm_queue_set_dmx_address(const RdmDevice *device, int address)
{
    return rdm_queue_for(device, RDM_SET, PID_DMX_START_ADDRESS, address);
}

// A long answer comes in parts, and the remaining ones are asked for as the replies arrive.
inline int rdm_get_slot_info(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_SLOT_INFO);
}

// The offset counts from the device's first slot, not from DMX address 1. A reply for a slot from
// RDM_SLOTS_MAX on is dropped.
inline int rdm_get_slot_description(const RdmDevice *device, int offset)
{
    return rdm_queue_for(device, RDM_GET, PID_SLOT_DESCRIPTION, offset);
}

inline int rdm_get_default_slot_values(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DEFAULT_SLOT_VALUE);
}

// A definition is only kept for sensors below RDM_SENSORS_MAX.
inline int rdm_get_sensor_definition(const RdmDevice *device, int sensor)
{
    return rdm_queue_for(device, RDM_GET, PID_SENSOR_DEFINITION, sensor);
}

inline int rdm_get_sensor_value(const RdmDevice *device, int sensor)
{
    return rdm_queue_for(device, RDM_GET, PID_SENSOR_VALUE, sensor);
}

// A SET of a sensor's value carries just the sensor number. It makes the device reset the values
// it has recorded, and sets no reading.
inline int rdm_reset_sensor(const RdmDevice *device, int sensor)
{
    return rdm_queue_for(device, RDM_SET, PID_SENSOR_VALUE, sensor);
}

inline int rdm_get_curve(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_CURVE);
}

inline int rdm_queue_set_curve(const RdmDevice *device, int curve)
{
    return rdm_queue_for(device, RDM_SET, PID_CURVE, curve);
}

// The name goes into a table that all devices share, so names of another model's curves replace it
// under the same number.
inline int rdm_get_curve_description(const RdmDevice *device, int curve)
{
    return rdm_queue_for(device, RDM_GET, PID_CURVE_DESCRIPTION, curve);
}

inline int rdm_get_frequency(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_MODULATION_FREQUENCY);
}

// The number of a setting in the device's own list, not a frequency in hertz. It is sent in one
// byte.
inline int rdm_queue_set_frequency(const RdmDevice *device, int setting)
{
    return rdm_queue_for(device, RDM_SET, PID_MODULATION_FREQUENCY, setting);
}

inline int rdm_get_frequency_description(const RdmDevice *device, int setting)
{
    return rdm_queue_for(device, RDM_GET, PID_MODULATION_FREQUENCY_DESCRIPTION, setting);
}

// The answer goes into a global, not into the device, so ask again after turning to another
// device.
inline int rdm_get_device_hours(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_DEVICE_HOURS);
}

inline int rdm_get_lamp_hours(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_LAMP_HOURS);
}

inline int rdm_get_lamp_strikes(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_LAMP_STRIKES);
}

inline int rdm_get_lamp_state(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_LAMP_STATE);
}

// The answer makes the console ask for the DHCP mode and address of the interfaces it stores.
inline int rdm_get_interfaces(const RdmDevice *device)
{
    return rdm_queue_for(device, RDM_GET, PID_LIST_INTERFACES);
}

// Takes the id from the device's iface_id, not the index in that array.
inline int rdm_get_iface_dhcp(const RdmDevice *device, uint32_t iface)
{
    return rdm_queue_for(device, RDM_GET, PID_IPV4_DHCP_MODE, iface);
}

// The id goes out as it is stored, followed by the mode in one byte.
inline int rdm_set_iface_dhcp(const RdmDevice *device, uint32_t iface, int mode)
{
    return rdm_queue_for(device, RDM_SET, PID_IPV4_DHCP_MODE, iface, mode);
}

inline int rdm_get_iface_address(const RdmDevice *device, uint32_t iface)
{
    return rdm_queue_for(device, RDM_GET, PID_IPV4_CURRENT_ADDRESS, iface);
}

// The prefix is the number of leading one bits in the mask: 24 stands for 255.255.255.0.
inline int rdm_set_iface_static_address(const RdmDevice *device, uint32_t iface, uint32_t ip, int prefix)
{
    return rdm_queue_for(device, RDM_SET, PID_IPV4_STATIC_ADDRESS, iface, ip, prefix);
}

// A new DHCP mode or static address is only pending in the device until this request applies it,
// so it has to be queued after them.
inline int rdm_apply_iface_config(const RdmDevice *device, uint32_t iface)
{
    return rdm_queue_for(device, RDM_SET, PID_INTERFACE_APPLY_CONFIGURATION, iface);
}

// Null gives 0 here and never a broadcast, unlike rdm_identify_device. The number isn't turned
// into 0 or 1 either, so pass one of these.
inline int rdm_set_identify(const RdmDevice *device, int on)
{
    return rdm_queue_for(device, RDM_SET, PID_IDENTIFY_DEVICE, on);
}

// The type is sent in one byte.
inline int rdm_queue_reset_device(const RdmDevice *device, int type)
{
    return rdm_queue_for(device, RDM_SET, PID_RESET_DEVICE, type);
}
