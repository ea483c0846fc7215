#include <gtest/gtest.h>

#include <QByteArray>
#include <cstring>

#include "engine/dmxnet/devices/net_settings.h"
#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"
#include "tests/support/two_hosts.h"

TEST(NetSettings, AnInvalidAddressIsReplacedAndAChangedOneGetsItsUsualMask)
{
    option_ip = address("239.1.1.1");
    net_settings_changed();
    EXPECT_EQ(option_ip & address("255.255.255.0"), address("2.9.200.0"));
    EXPECT_EQ(option_subnet_mask, address("255.0.0.0"));
    EXPECT_STREQ(net_status_text, "Invalid IP Address");
    option_ip = address("192.168.0.5");
    net_settings_changed();
    EXPECT_EQ(option_subnet_mask, address("255.255.255.0"));
}

TEST(NetSettings, AProgramThatListensKeepsTheMachinesAddressAndMask)
{
    net_settings_changed(); // from address 0, before the program has picked one
    const TwoHosts hosts;
    for (const char *start : {"10.77.0.1", "0.0.0.0"}) {
        option_ip = address(start);
        net_settings_changed();
        EXPECT_EQ(option_ip, address("10.77.0.1"));
        EXPECT_EQ(option_subnet_mask, address("255.255.255.0"));
    }
}

TEST(NetSettings, OfOverlappingNetworksTheLaterOneIsSwitchedOff)
{
    const struct {
        const char *control, *wireless;
        bool controlStays, wirelessStays;
        const char *text;
    } cases[] = {
        {"192.168.2.1", "192.168.3.1", true, true, ""},
        {"192.168.2.1", "192.168.1.1", true, false,
         "Wifi subnet overlaps with primary IP. Wifi has been disabled."},
        {"192.168.1.9", "192.168.3.1", false, true,
         "Control net subnet overlaps with primary IP. Control net has been disabled."},
        {"192.168.2.1", "192.168.2.7", true, false,
         "Wifi subnet overlaps with control IP. Wifi has been disabled."},
    };
    for (const auto &c : cases) {
        option_ip = address("192.168.1.50");
        option_control_net_ip = address(c.control);
        option_wireless_ip = address(c.wireless);
        option_subnet_mask = option_control_net_mask = option_wireless_mask = address("255.255.255.0");
        net_iface_table[NET_IFACE_CONTROL].flags = NIF_HAS_DMX;
        option_wireless_mode = 3;
        strcpy(option_wireless_ssid, "Stage");
        checkNetworkSettings({true, false, true});
        EXPECT_EQ(net_iface_table[NET_IFACE_CONTROL].flags != 0, c.controlStays);
        EXPECT_EQ(option_wireless_mode != 0, c.wirelessStays);
        EXPECT_STREQ(net_status_text, c.text);
    }
    option_wireless_mode = 3;
    net_settings_changed();
    EXPECT_STREQ(net_status_text, "Built in WIFI not supported on this product.");
    EXPECT_EQ(option_wireless_ip | option_control_net_ip, 0u);
}

TEST(NetSettings, TheAccessPointsPool)
{
    const uint32_t ip = address("192.168.200.1");
    EXPECT_EQ(net_dhcp_pool_text(ip, address("255.255.255.0"), true), "PoolOffset=155\nPoolSize=99\n");
    EXPECT_EQ(net_dhcp_pool_text(ip, address("255.255.255.0"), false), "192.168.200.155,192.168.200.254");
    EXPECT_EQ(net_dhcp_pool_text(ip, address("255.255.255.240"), false), "");
}
