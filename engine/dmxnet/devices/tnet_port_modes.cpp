// Deals universes out to the ports of a TolvNet device.
#include <algorithm>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/settings/universes.h"

namespace
{

constexpr int HIGHEST_ID = 99;

// `address` is an Art-Net port address; sACN counts from 1.
void route(NetPort &port, NetPortDirection direction, NetPortProtocol protocol, int address)
{
    port.direction = direction;
    port.protocol = protocol;
    // The comparison adds 1 for sACN: address 4 becomes universe 5 there and stays 4 for Art-Net.
    port.universe = uint16_t(address + (protocol == NET_PORT_SACN));
}

// Modes that name no protocol count as Art-Net here. For these, the absolute start in
// tnet_configure_ports isn't lowered by one.
NetPortProtocol protocol_of(int mode)
{
    return mode == TNET_SACN_OUT || mode == TNET_SACN_IN || mode == TNET_SACN_SPLIT ? NET_PORT_SACN
                                                                                    : NET_PORT_ARTNET;
}

void reset_port(NetPort &port, int k, bool follows_mode)
{
    port.number = uint8_t(k);
    port.param_d = UNIVERSE_SLOTS;
    // Ports past `mode_ports` keep their other parameters; only the number and the slot count are
    // set for them.
    if (!follows_mode)
        return;
    port.param_a = 176;
    port.param_b = 56;
    port.param_c = 12;
    port.param_e = 33;
}

void match_console(NetPort &port, int base, int k, int ports_per_block)
{
    // With blocks of 4, ports 0 to 3 and 4 to 7 both get base to base + 3. Zero means no blocks,
    // and must not reach the modulo.
    const int universe = base + (ports_per_block ? k % ports_per_block : k);
    host_log_debug("set ports: %i %i %i %i", ports_per_block, universe_count, k, universe);
    if (universe < 0 || universe >= universes_in_use())
        return;
    // Art-Net wins when a universe has both outputs on. With neither, the port keeps its old route
    // and only the status tells of it.
    if (uni_setup_flags[universe] & UF_ARTNET_OUT)
        route(port, NET_PORT_OUTPUT, NET_PORT_ARTNET, univ_out_address(universe));
    else if (uni_setup_flags[universe] & UF_SACN_OUT)
        route(port, NET_PORT_OUTPUT, NET_PORT_SACN, univ_out_address(universe));
    else
        net_set_status("Unable to match all outputs - universes not set to Art-Net or ACN");
}

void apply_mode(NetPort &port, int k, const TolvNetProduct &product, int base, int mode, int ports_per_block)
{
    const bool follows_mode = k < product.mode_ports;
    reset_port(port, k, follows_mode);
    // Input modes are the only ones that route the further ports. On a 4+1 product with base 0,
    // ports 0 to 3 are raised by the offset of 1 to addresses 1 to 4, and port 4 gets 4 - 4 = 0,
    // so no two ports share an address.
    if (mode == TNET_SACN_IN || mode == TNET_ARTNET_IN)
        route(port, NET_PORT_INPUT, protocol_of(mode),
              base + k + (follows_mode ? product.input_offset : -product.mode_ports));
    else if (!follows_mode)
        return;
    else if (mode == TNET_SACN_OUT || mode == TNET_ARTNET_OUT)
        route(port, NET_PORT_OUTPUT, protocol_of(mode), base + k);
    else if (mode == TNET_SACN_SPLIT || mode == TNET_ARTNET_SPLIT)
        route(port, NET_PORT_OUTPUT, protocol_of(mode), base);
    else if (mode == TNET_MATCH_CONSOLE)
        match_console(port, base, k, ports_per_block);
    else if (mode == TNET_KEEP_PROTOCOLS &&
             (port.protocol == NET_PORT_ARTNET || port.protocol == NET_PORT_SACN))
        route(port, NetPortDirection(port.direction), NetPortProtocol(port.protocol), base + k);
}

} // namespace

int tnet_configure_ports(TolvNetDevice *device, int start, int mode, int ports_per_block)
{
    if (!device || !(device->flags & TD_USED))
        return 0;
    if (!(device->flags & TD_TOLVNET_MODE)) {
        net_set_status("Device is not set to TolvNet");
        return 0;
    }
    // The mode is stored and the device marked as pending before the gateway check, so a gateway
    // keeps both although its ports are left alone and the result is 0.
    device->port_mode = uint16_t(mode);
    if (!(device->flags & TD_DEVICE_OWNED))
        device->flags |= TD_PENDING;
    if (device->product == TNET_GATEWAY)
        return 0;
    tnet_port_defaults(device);

    const TolvNetProduct &product = tnet_product(device->product);
    // A plain start counts whole devices: 2 on a product with four mode ports gives base 8. An
    // absolute start is the universe itself. For sACN it counts from 1, so 5 becomes base 4 and
    // route() makes it 5 again.
    const int base = start & TNET_START_ABSOLUTE
                         ? start % TNET_START_ABSOLUTE - (protocol_of(mode) == NET_PORT_SACN)
                         : start * product.mode_ports;
    // The larger of the two counts matters for an unknown product, which has 0 ports but 4 mode
    // ports. port_count keeps the index within the device's array.
    for (int k = 0; k < std::min<int>(device->port_count, std::max(product.ports, product.mode_ports)); ++k)
        apply_mode(device->ports[k], k, product, base, mode, ports_per_block);
    // A store has one output and one input whatever the mode says. Only the directions are
    // overruled; protocol and universe stay as routed.
    if (device->product == TNET_STORE && device->port_count >= 2) {
        device->ports[0].direction = NET_PORT_OUTPUT;
        device->ports[1].direction = NET_PORT_INPUT;
    }
    tnet_resend_config(device);
    return 1;
}

int tnet_add_device(int id, int mode, int product)
{
    if (id < 0 || id > HIGHEST_ID) {
        net_set_status("Invalid ID");
        return 0;
    }
    TolvNetDevice *device = tnet_take_free_record();
    if (!device)
        return 0;
    device->product = uint16_t(product);
    if (!tnet_make_ports(device))
        return 0;
    // The flags must be set before the ports are configured, since tnet_configure_ports refuses a
    // record without the first two.
    device->flags = TD_USED | TD_TOLVNET_MODE | TD_PENDING;
    device->id = uint16_t(id);
    // The id serves as the plain start: id 3 with eight mode ports begins at base 24. The result
    // isn't checked, so a gateway is added even though it gives 0.
    tnet_configure_ports(device, id, mode, 0);
    // Sorting comes last because it can move records, after which `device` may point to another
    // one.
    tnet_sort_devices();
    return 1;
}
