// The harmless least of RDM and network-settings calls that aren't built yet.

#include "engine/dmxnet/devices/net_settings.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/universes.h"

RdmDevice *rdm_add_device(uint32_t, int, int, uint64_t, uint32_t, int, int, int)
{
    return nullptr;
}

void rdm_sort_devices() {}

int rdm_receive(uint32_t, int, int, const uint8_t *, int)
{
    return 0;
}

int rdm_cable_position(uint64_t)
{
    return 0;
}

int rdm_proc_state_get()
{
    return 0;
}

int rdm_start_get_info(int)
{
    return 0;
}

int rdmresp_has_devices()
{
    return 0;
}

int rdmresp_list_uids(int, uint64_t *)
{
    return 0;
}

void rdmresp_queue_request(const uint8_t *, int, uint32_t) {}

void net_settings_changed() {}

void net_settings_apply_os() {}

const char *net_os_iface_name(int)
{
    return "";
}

void dmx_ports_refresh() {}

int rdm_get_address_mode()
{
    return 0;
}

int rdm_readdress_to_head()
{
    return 0;
}

int rdm_propose_repatch()
{
    return 0;
}
