#include <netinet/in.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_internal.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/sockets.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"

bool artnet_output_pending = true;

namespace
{
constexpr PortKind ARTNET_KIND = {ARTNET_PORT, 8, 0x0050, 14, true, 0, 0, UF_ARTNET_IN};

PortSockets sockets;
NetSettings opened_with;

uint32_t bind_address()
{
    if (net_host_flags & NET_HOST_STRICT)
        return net_console_ip;
    if (net_host_flags & NET_HOST_ARTNET_ON_CONTROL)
        return net_iface_table[NET_IFACE_CONTROL].address;
    return INADDR_ANY;
}
} // namespace

int artnet_open_socket()
{
    const NetSettings settings = net_settings_in_use();
    if (sockets.count && settings == opened_with)
        return 1;
    opened_with = settings;
    port_sockets_close(&sockets);
    artnet_nodes_clear();
    if (!net_console_ip || net_iface_list(NET_ARTNET).empty())
        return 0;

    if (!port_sockets_open(&sockets, ARTNET_KIND, port_sockets_for_universes(universe_count), bind_address()))
        return 0;
    port_sockets_share(&sockets);
    sock_set_broadcast(sockets.fds[0]);
    host_log_debug("Art-Net sock opened ok %s", port_socket_address(sockets.fds[0]));

    artnet_output_pending = false;
    artnet_reset_sequences();
    artnet_stats_reset();
    return 1;
}

int artnet_socket()
{
    return sockets.count ? sockets.fds[0] : 0;
}

PortSockets *artnet_sockets()
{
    return &sockets;
}

int artnet_sendto(uint32_t ip, const void *data, int length)
{
    if (!sockets.count)
        return 0;
    if (!ip) {
        int result = 0;
        for (const NetAddress &iface : net_iface_list(NET_ARTNET))
            result = artnet_sendto(iface.address | ~iface.mask, data, length);
        return result;
    }
    return sock_sendto(sockets.fds[0], ip, ARTNET_PORT, data, length);
}
