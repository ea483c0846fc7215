#include "engine/startup/startup.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include <QComboBox>
#include <QFileInfo>
#include <QNetworkInterface>
#include <QtEndian>

#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/inputs.h"
#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/time/timecode.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/status_files.h"
#include "engine/startup/network_port.h"

namespace
{

uint32_t network_word(const QHostAddress &address)
{
    return qToBigEndian(address.toIPv4Address());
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
                found.push_back({ip, network_word(entry.netmask()), interface.humanReadableName(),
                                 bool(interface.flags() & QNetworkInterface::IsRunning), interface.index()});
        }
    }
    return found;
}

void use_address(uint32_t ip, uint32_t mask, int adapter = 0)
{
    level_ports.in_use = adapter;
    net_console_ip = net_iface_table[NET_IFACE_PRIMARY].address = ip;
    net_console_mask = net_iface_table[NET_IFACE_PRIMARY].mask = mask;
}

constexpr int PATIENCE_SECONDS = 5; // the longest wait for a port that has lost its address

struct {
    QString usual;
    int lost_seconds = PATIENCE_SECONDS;
} port;

// True while levels come by the port in use.
bool levels_come()
{
    constexpr uint64_t longest_pause = 167; // ticks: who sends the same levels repeats them within 4 seconds
    return own_network_rx_tick && own_network_rx_tick + longest_pause > engine_tick;
}

void choose_level_ports(const std::vector<LocalAddress> &there)
{
    // Ports without an address stay in the list for now: one that brings levels may lose its address for a
    // moment.
    std::erase_if(level_ports.connected, [](int adapter) {
        return level_ports.everywhere.none() || QNetworkInterface::interfaceNameFromIndex(adapter).isEmpty();
    });
    for (const LocalAddress &address : there)
        if (address.connected &&
            std::ranges::find(level_ports.connected, address.adapter) == level_ports.connected.end())
            level_ports.connected.push_back(address.adapter);

    const bool port_chosen = chosen_port.name[0], by_port_in_use = levels_come();
    for (size_t u = 0; u < level_ports.everywhere.size(); ++u) {
        const auto silence = int64_t(engine_tick - universe_rx_tick[u]);
        level_ports.everywhere[u] =
            int(u) < universes_in_use() && universe_flags[u] & UF_ENABLED &&
            listens_everywhere({port_chosen, by_port_in_use, silence, level_ports.everywhere[u]});
    }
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
    dmx_open_inputs();
    timecode_send = artnet_send_timecode;
}

void pickLocalAddress()
{
    use_address(LOOPBACK_IP, LOOPBACK_MASK);
    port = {};
    level_ports = {};
    followLocalAddress();
}

bool followLocalAddress(uint32_t to_console)
{
    const std::vector<LocalAddress> there = local_addresses();
    const auto now = std::find_if(there.begin(), there.end(),
                                  [](const LocalAddress &address) { return address.ip == net_console_ip; });
    const bool is_there = now != there.end() && now->connected;
    port.lost_seconds = is_there ? 0 : std::min(port.lost_seconds + 1, PATIENCE_SECONDS);
    if (now != there.end())
        level_ports.in_use = now->adapter;
    if (is_there && (port.usual.isEmpty() || now->ip == to_console || levels_come()))
        port.usual = now->port;

    choose_level_ports(there);

    const LocalAddress *next =
        choose_address(there, {QString::fromUtf8(chosen_port.name), chosen_port.ip, to_console, port.usual,
                               net_console_ip, port.lost_seconds < PATIENCE_SECONDS});
    if (!next || (next->ip == net_console_ip && next->mask == net_console_mask))
        return false;
    use_address(next->ip, next->mask, next->adapter);
    own_network_rx_tick = 0;
    host_log_debug("Network port %s, address %s", qPrintable(next->port),
                   qPrintable(QHostAddress(qFromBigEndian(next->ip)).toString()));
    return true;
}

void choosePortOf(uint32_t ip)
{
    for (const LocalAddress &address : local_addresses())
        if (address.ip == ip) {
            qstr_to_cbuf(address.port, chosen_port.name, sizeof chosen_port.name);
            chosen_port.ip = ip;
        }
}

int fillInterfaceCombo(QComboBox *box)
{
    box->clear();
    int current = -1;
    for (const LocalAddress &address : local_addresses()) {
        const QString text = address.port + ' ' + QHostAddress(qFromBigEndian(address.ip)).toString();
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
    choosePortOf(uint32_t(value));
    net_settings_renew();
    return true;
}
