#include "engine/startup/startup.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include <QComboBox>
#include <QFileInfo>
#include <QNetworkInterface>
#include <QtEndian>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/dmxnet/interfaces.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/shownet/shownet.h"
#include "engine/dmxnet/universes.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/timecode.h"
#include "engine/showfile/data_dir.h"

namespace
{

// Both in network byte order.
struct LocalAddress {
    uint32_t ip;
    uint32_t mask;
    QString interface_name;
};

uint32_t network_word(const QHostAddress &address)
{
    return qToBigEndian(address.toIPv4Address());
}

constexpr uint32_t first_octet(uint32_t ip)
{
    return ip & 0xff;
}

constexpr uint32_t LOOPBACK_IP = 0x0100007f, LOOPBACK_MASK = 0xff;

std::vector<LocalAddress> local_addresses()
{
    std::vector<LocalAddress> found;
    for (const QNetworkInterface &interface : QNetworkInterface::allInterfaces()) {
        if (!(interface.flags() & QNetworkInterface::IsUp))
            continue;
        for (const QNetworkAddressEntry &entry : interface.addressEntries()) {
            const uint32_t ip = network_word(entry.ip());
            if (ip && ip != LOOPBACK_IP)
                found.push_back({ip, network_word(entry.netmask()), interface.humanReadableName()});
        }
    }
    return found;
}

void use_address(uint32_t ip, uint32_t mask)
{
    net_console_ip = net_iface_table[NET_IFACE_PRIMARY].address = ip;
    net_console_mask = net_iface_table[NET_IFACE_PRIMARY].mask = mask;
}

uint8_t *new_channel_buffer(uint8_t *old)
{
    free(old);
    auto *buffer = static_cast<uint8_t *>(calloc(size_t(channel_count), 1));
    if (!buffer)
        exit(1);
    return buffer;
}

} // namespace

bool checkInstallation()
{
    const QString folders[] = {"user/firmware", datadir_show_file({}), datadir_show_file("heads"),
                               datadir_file_path("log")};
    return std::all_of(std::begin(folders), std::end(folders),
                       [](const QString &folder) { return QFileInfo(folder).isDir(); });
}

void initEngineBuffers(const std::function<void()> &set_inputs)
{
    dmx_input_buffer = new_channel_buffer(dmx_input_buffer);
    dmx_second_buffer = new_channel_buffer(dmx_second_buffer);
    for (uint32_t *table : {universe_flags, universe_subnets, universe_nets})
        std::fill_n(table, MAX_UNIVERSES, 0u);
    set_inputs();

    net_takeover_mode = 0;
    net_host_flags = 0;
    pickLocalAddress();
    artnet_open_socket();
    timecode_send = artnet_send_timecode;
    pathport_open_socket();
    shownet_open_socket();
    sacn_open_socket();
}

void pickLocalAddress()
{
    LocalAddress chosen{LOOPBACK_IP, LOOPBACK_MASK, {}};
    const auto rank = [](const LocalAddress &address) {
        const uint32_t octet = first_octet(address.ip);
        return address.ip == LOOPBACK_IP ? 0 : octet == 2 ? 3 : octet == 10 ? 2 : 1;
    };
    for (const LocalAddress &address : local_addresses())
        if (rank(address) >= rank(chosen)) // of equals the last one
            chosen = address;
    use_address(chosen.ip, chosen.mask);
}

int fillInterfaceCombo(QComboBox *box)
{
    box->clear();
    int current = -1;
    for (const LocalAddress &address : local_addresses()) {
        const QString text =
            address.interface_name + ' ' + QHostAddress(qFromBigEndian(address.ip)).toString();
        box->addItem(text, quint64(address.mask) << 32 | address.ip);
        if (address.ip == net_console_ip)
            current = box->count() - 1;
    }
    box->setCurrentIndex(current);
    return current < 0;
}

bool selectInterfaceFromCombo(QComboBox *box)
{
    const QVariant data = box->currentData();
    const quint64 value = data.toULongLong();
    if (!data.isValid())
        return false;
    use_address(uint32_t(value), uint32_t(value >> 32));
    net_settings_renew();
    return true;
}
