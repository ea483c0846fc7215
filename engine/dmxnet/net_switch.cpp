#include "engine/dmxnet/net_switch.h"

#include <cstdio>
#include <fstream>
#include <string>

#include "engine/dmxnet/devices/os_queries.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/interfaces.h"

namespace
{
constexpr int SWITCH_PORTS = 4;
constexpr uint32_t CARRIER_FLAGS = 0xFF;
constexpr int TEXT_SIZE = 32;

struct PortState {
    int state;
    const char *text;
};
constexpr PortState port_states[] = {
    {0, "Down"},      {10, "Up 10M (hd)"},  {11, "Up 10M"},  {100, "Up 100M (hd)"},
    {101, "Up 100M"}, {1000, "Up 1G (hd)"}, {1001, "Up 1G"},
};

void set_usage(NetIface *iface, bool enabled)
{
    iface->usage = enabled ? iface->usage | NIU_ENABLED : iface->usage & ~NIU_ENABLED;
}

void set_carrier(NetIface *iface, uint32_t flags, bool enabled)
{
    iface->flags = (iface->flags & ~CARRIER_FLAGS) | flags;
    set_usage(iface, enabled);
}

void set_switch_port(int index, bool managed)
{
    NetIface &iface = net_iface_table[index];
    const bool present = managed && index < host_switch_port_count();
    uint32_t flags = index == NET_IFACE_PRIMARY ? uint32_t(NIF_ALL_DMX) : 0;
    if (present)
        flags |= NIF_SWITCH_PORT;
    set_carrier(&iface, flags, present || (!managed && index == NET_IFACE_PRIMARY));
    iface.switch_port = present ? uint32_t(index) : 0;
}

// `which` counts as in net_os_iface_name.
bool link_is_up(int which)
{
    std::string state;
    std::ifstream(std::string("/sys/class/net/") + net_os_iface_name(which) + "/operstate") >> state;
    return state == "up";
}
} // namespace

void net_switch_detect()
{
    const bool managed = host_switch_managed();
    for (int i = 0; i < SWITCH_PORTS; ++i)
        set_switch_port(i, managed);

    NetIface &control = net_iface_table[NET_IFACE_CONTROL];
    control.flags |= NIF_CONTROL;
    set_usage(&control, true);

    NetIface &wireless = net_iface_table[NET_IFACE_WIRELESS];
    if (hw_net_option_present(0)) {
        wireless.flags |= NIF_USED_DMX;
        set_usage(&wireless, true);
    } else {
        set_carrier(&wireless, 0, false);
    }
    host_log_debug("Network switch is %s", managed ? "managed" : "unmanaged");
}

void net_port_name(char *buffer, int port)
{
    buffer[0] = 0;
    if (port >= 0 && port < SWITCH_PORTS)
        snprintf(buffer, TEXT_SIZE, "Net Switch %i", port + 1);
    else if (port == NET_IFACE_CONTROL)
        snprintf(buffer, TEXT_SIZE, "USB Net");
    else if (port == NET_IFACE_WIRELESS)
        snprintf(buffer, TEXT_SIZE, "WIFI");
}

bool net_port_status_text(char *buffer, int port)
{
    buffer[0] = 0;
    if (port == NET_IFACE_CONTROL || port == NET_IFACE_WIRELESS) {
        const bool up = link_is_up(port == NET_IFACE_CONTROL ? 1 : 2);
        snprintf(buffer, TEXT_SIZE, up ? "Up" : "Down");
        return up;
    }
    if (port < 0 || port >= SWITCH_PORTS || !host_switch_managed() || port >= host_switch_port_count())
        return false;
    const int state = host_switch_port_state(port + 1);
    const char *text = "Up";
    for (const PortState &entry : port_states)
        if (entry.state == state)
            text = entry.text;
    snprintf(buffer, TEXT_SIZE, "%s", text);
    return state != 0;
}
