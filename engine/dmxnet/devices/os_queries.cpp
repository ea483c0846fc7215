#include "engine/dmxnet/devices/os_queries.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include <sys/utsname.h>

#include <QNetworkInterface>
#include <QtEndian>

#include "engine/show/settings/interfaces.h"

const char *net_iface_os_pattern(int index)
{
    thread_local char text[16];
    if (index > NET_IFACE_PRIMARY && index < NET_IFACE_CONTROL) {
        snprintf(text, sizeof text, "eth0.%i", net_iface_table[index].link);
        return text;
    }
    return index == NET_IFACE_PRIMARY    ? "eth0"
           : index == NET_IFACE_CONTROL  ? "ardovausb+"
           : index == NET_IFACE_WIRELESS ? "wlan+"
                                         : "";
}

const char *net_os_iface_name(int which)
{
    constexpr const char *names[] = {"eth0", "ardovausb0", "wlan0"};
    return which >= 0 && which < int(std::size(names)) ? names[which] : "";
}

bool readMacAddress(char (&text)[33])
{
    constexpr size_t mac_length = 17;
    std::string word;
    std::ifstream(std::string("/sys/class/net/") + net_os_iface_name(0) + "/address") >> word;
    snprintf(text, sizeof text, "%s", word.size() >= mac_length ? word.c_str() : "");
    return text[0];
}

void net_sync_primary_mask()
{
    NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    for (const QNetworkInterface &interface : QNetworkInterface::allInterfaces())
        for (const QNetworkAddressEntry &entry : interface.addressEntries())
            if (entry.ip() == QHostAddress(qFromBigEndian(primary.address)))
                primary.mask = qToBigEndian(entry.netmask().toIPv4Address());
}

int net_port_link_text(char *buffer)
{
    strcpy(buffer, "    "); // between the empty texts of two links
    return 0;
}

const char *sys_os_version_text(bool long_form)
{
    static const auto texts = [] {
        utsname system;
        if (uname(&system))
            return std::pair<std::string, std::string>("0.0.0", "0.0.0");
        return std::pair(std::string(system.release), std::string(system.release) + ' ' + system.version);
    }();
    return (long_form ? texts.second : texts.first).c_str();
}

uint32_t sys_os_version()
{
    static const uint32_t version = [] {
        unsigned number[4] = {};
        sscanf(sys_os_version_text(false), "%u.%u.%u.%u", &number[0], &number[1], &number[2], &number[3]);
        return number[0] << 24 | number[1] << 16 | std::min(number[2], 255u) << 8 | std::min(number[3], 255u);
    }();
    return version;
}

const SysReadings &sys_hw_readings()
{
    static constexpr SysReadings none = {
        {SYS_NO_READING, SYS_NO_READING, SYS_NO_READING, SYS_NO_READING, SYS_NO_READING}};
    return none;
}

bool sys_disk_space(uint64_t *free, uint64_t *total)
{
    *free = *total = 0;
    return false;
}
