#include "engine/dmxnet/devices/net_settings.h"

#include <cstring>

#include <QHostAddress>
#include <QRandomGenerator>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/show/edits/links.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"

namespace
{

constexpr uint16_t WIRELESS_DISABLED = 0;
constexpr uint16_t WIRELESS_WPA2 = 2;
constexpr int LONGEST_SSID = 32, NEW_KEY_LENGTH = 8;
constexpr int HW_DEFAULT_SSID = 31;
constexpr int FIRST_MULTICAST_OCTET = 224;

NetIface &primary_net = net_iface_table[NET_IFACE_PRIMARY];
NetIface &control_net = net_iface_table[NET_IFACE_CONTROL];
NetIface &wireless_net = net_iface_table[NET_IFACE_WIRELESS];

uint32_t last_checked[NET_IFACE_COUNT];

uint32_t dotted(int a, int b, int c, int d)
{
    return uint32_t(a | b << 8 | c << 16) | uint32_t(d) << 24;
}

void set_network(NetIface &iface, uint32_t address, int prefix)
{
    iface.address = address;
    iface.mask = htonl(ip_prefix_to_mask(prefix));
}

int random_host()
{
    return QRandomGenerator::global()->bounded(254);
}

// "noclear" asks a console to keep the status text on its screen.
void report_conflict(const char *text)
{
    net_set_status("%s", text);
    strcpy(engine_message_text, "noclear");
}

void check_primary()
{
    const int first_octet = uint8_t(primary_net.address);
    if (first_octet && first_octet < FIRST_MULTICAST_OCTET)
        return;
    // The address in use is kept: a program that listens already would lose its multicast on an address that
    // the machine doesn't have.
    if (net_console_ip) {
        primary_net.address = net_console_ip;
        primary_net.mask = net_console_mask;
    } else {
        set_network(primary_net, dotted(2, 9, 200, random_host()), 8);
    }
    net_set_status("Invalid IP Address");
}

void check_wireless(const NetHardware &hardware)
{
    if (!option_wireless_ssid[0]) {
        qstr_to_cbuf(hw_setting_text(HW_DEFAULT_SSID), option_wireless_ssid, LONGEST_SSID + 1);
        snprintf(option_wireless_key, NEW_KEY_LENGTH + 1, "%08u",
                 QRandomGenerator::system()->bounded(100'000'000u));
        wireless_net.address = 0;
        option_wireless_encryption = WIRELESS_WPA2;
        option_wireless_channel = 1;
        option_wireless_mode = WIRELESS_DISABLED;
    }
    if (!wireless_net.address)
        set_network(wireless_net, dotted(192, 168, 200, 1), 24);
    if (strlen(option_wireless_ssid) > LONGEST_SSID) {
        qstr_to_cbuf(QString(option_wireless_ssid), option_wireless_ssid, LONGEST_SSID + 1);
        net_set_status("Wifi SSID length is greater than the maximum length of %d characters.", LONGEST_SSID);
    }
    if (!option_wireless_channel || option_wireless_channel > (hardware.wireless_5ghz ? 48 : 13))
        option_wireless_channel = 1;
}

void clear_wireless()
{
    if (option_wireless_mode != WIRELESS_DISABLED)
        report_conflict("Built in WIFI not supported on this product.");
    wireless_net.address = wireless_net.mask = 0;
    option_wireless_mode = option_wireless_channel = option_wireless_encryption = 0;
    option_wireless_ssid[0] = option_wireless_key[0] = 0;
}

bool control_net_is_on()
{
    return control_net.flags & NIF_HAS_DMX;
}

void check_control_net(bool present)
{
    if (present && control_net_is_on() && !control_net.address)
        set_network(control_net, dotted(192, 168, 250, random_host()), 24);
    if (!present || control_net.flags & (NIF_NET_MODE_2 | NIF_NET_MODE_4))
        control_net.flags &= ~NIF_HAS_DMX;
    if (!present)
        control_net.address = control_net.mask = 0;
}

bool lies_inside(uint32_t address, uint32_t mask, const NetIface &network)
{
    return ip_in_subnet(ntohl(address), ntohl(mask), ntohl(network.address), ntohl(network.mask));
}

bool networks_overlap(const NetIface &a, const NetIface &b)
{
    return a.address && b.address && (lies_inside(a.address, a.mask, b) || lies_inside(b.address, b.mask, a));
}

void check_overlaps()
{
    if (option_wireless_mode != WIRELESS_DISABLED && networks_overlap(wireless_net, primary_net)) {
        option_wireless_mode = WIRELESS_DISABLED;
        report_conflict("Wifi subnet overlaps with primary IP. Wifi has been disabled.");
    }
    if (control_net_is_on() && networks_overlap(control_net, primary_net)) {
        control_net.flags &= ~NIF_HAS_DMX;
        report_conflict("Control net subnet overlaps with primary IP. Control net has been disabled.");
    }
    if (option_wireless_mode != WIRELESS_DISABLED && control_net_is_on() &&
        networks_overlap(wireless_net, control_net)) {
        option_wireless_mode = WIRELESS_DISABLED;
        report_conflict("Wifi subnet overlaps with control IP. Wifi has been disabled.");
    }
}

} // namespace

NetHardware net_hardware()
{
    return {hw_net_option_present(0) != 0, hw_net_option_present(1) != 0, hw_net_option_present(2) != 0};
}

void net_fix_mask(uint32_t address, uint32_t *mask, uint32_t last_address)
{
    *mask |= dotted(255, 0, 0, 0);
    // The mask that the operating system has for this address is right, whatever is usual.
    if (!address || !last_address || address == last_address || net_os_address_count(address, *mask))
        return;
    uint32_t number = ntohl(*mask);
    ip_default_mask(ntohl(address), &number);
    *mask = htonl(number);
}

void checkNetworkSettings(const NetHardware &hardware)
{
    constexpr int networks[] = {NET_IFACE_PRIMARY, NET_IFACE_CONTROL, NET_IFACE_WIRELESS};
    for (const int i : networks)
        net_fix_mask(net_iface_table[i].address, &net_iface_table[i].mask, last_checked[i]);
    check_primary();
    if (hardware.wireless)
        check_wireless(hardware);
    else
        clear_wireless();
    check_control_net(hardware.control_net);
    check_overlaps();
    for (const int i : networks)
        last_checked[i] = net_iface_table[i].address;
}

void net_settings_changed()
{
    checkNetworkSettings(net_hardware());
}

int net_check_settings_ok()
{
    net_settings_changed();
    return 1;
}

void net_settings_apply_os() {}

void net_apply_settings(bool restart_comms)
{
    net_iface_usage_update();
    net_settings_changed();
    tnet_open_sockets(true);
    host_universes_changed();
    if (restart_comms) {
        comms_close_all();
        comms_reopen();
    }
    zrep_open_socket(1);
}

void net_control_route_update(const NetHardware &hardware)
{
    if (!hardware.control_net)
        return;
    if (!control_net_is_on() || control_net.flags & NIF_NET_MODE_2) {
        control_net_live.address = 0;
        return;
    }
    control_net_live = {0, control_net.address, 0};
    if (!control_net.address || !control_net.mask)
        return;
    control_net_live.mask = control_net.mask;
    if (lies_inside(option_gateway, control_net.mask, control_net))
        control_net_live.gateway = option_gateway;
}

QByteArray net_dhcp_pool_text(uint32_t address, uint32_t mask, bool as_settings)
{
    const uint32_t hosts = ~ntohl(mask);
    if (hosts < 16)
        return {};
    const uint32_t size = hosts <= 201 ? hosts / 2 : 100;
    if (as_settings)
        return QString("PoolOffset=%1\nPoolSize=%2\n").arg(hosts - size).arg(size - 1).toLocal8Bit();
    const uint32_t broadcast = ntohl(address) | hosts;
    return (QHostAddress(broadcast - size).toString() + ',' + QHostAddress(broadcast - 1).toString())
        .toLatin1();
}
