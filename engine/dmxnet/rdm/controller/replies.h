// Every RDM reply comes in here, whichever way it took, and fills the device table and its details.
#pragma once

#include <QByteArray>
#include <cstdint>

struct RdmDevice;
struct RdmMessage;

// `packet` starts with the start code. The route counts only for a device that isn't known yet. Both give 0
// for what isn't a whole RDM message.
int rdm_receive(uint32_t route_flags, int universe, int net_universe, const uint8_t *packet, int length);
int rdm_parse_response(uint32_t route_flags, int universe, int net_universe, const uint8_t *packet,
                       int length);

// The next three take the data of acknowledged requests. The first gives the value as text for the log.
QByteArray rdm_take_get_reply(RdmDevice *device, const RdmMessage &reply);
void rdm_take_set_reply(RdmDevice *device, const RdmMessage &reply);
void rdm_after_status_reply(RdmDevice *device);

// Keeps the value of a described parameter. The second does nothing while values are copied among devices.
int rdm_store_param_value(RdmDevice *device, const RdmMessage &reply);
int rdm_store_param_value_checked(RdmDevice *device, const RdmMessage &reply);
void rdm_store_sensor_value(const RdmMessage &reply);
