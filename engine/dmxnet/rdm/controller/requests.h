// What a user asks of a device. Nothing waits here: the replies fill the table and its details later.
#pragma once

struct RdmDevice;

// False on a console that follows another one: it can't move heads, so devices stay, too. Tells the user.
bool rdm_may_readdress();

// Each gives 1 when all was queued. After a new address, or a new mode with `readdress`, the device's head
// follows as soon as the device confirms.
int rdm_set_dmx_address(RdmDevice *device, int address);
int rdm_set_personality(RdmDevice *device, int personality, int readdress);
// The next two send a device back to the address or mode that the table has, after it has changed by itself.
int rdm_restore_dmx_address(RdmDevice *device);
int rdm_restore_personality(RdmDevice *device);
int rdm_reset_device(const RdmDevice *device, int type);
int rdm_set_factory_defaults(const RdmDevice *device);
int rdm_set_device_label(const RdmDevice *device, const char *label);
int rdm_set_curve(const RdmDevice *device, int curve);
int rdm_set_frequency(const RdmDevice *device, int setting);

// Each reads one group of details anew. 0 for a device that isn't responding.
int rdm_request_parameters(const RdmDevice *device);
int rdm_request_personalities(const RdmDevice *device, int also_known);
int rdm_request_sensors(const RdmDevice *device);
int rdm_request_slots(const RdmDevice *device, int no_descriptions);
int rdm_request_curves(const RdmDevice *device);
int rdm_request_curve_descriptions(const RdmDevice *device);
int rdm_request_frequency_descriptions(const RdmDevice *device);
int rdm_request_interfaces(const RdmDevice *device);
int rdm_request_software_label(const RdmDevice *device);
