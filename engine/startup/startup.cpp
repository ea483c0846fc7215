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
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/inputs.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sockets.h"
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
                                 bool(interface.flags() & QNetworkInterface::IsRunning)});
        }
    }
    return found;
}

void use_address(uint32_t ip, uint32_t mask)
{
    net_console_ip = net_iface_table[NET_IFACE_PRIMARY].address = ip;
    net_console_mask = net_iface_table[NET_IFACE_PRIMARY].mask = mask;
}

constexpr int PATIENCE_SECONDS = 5; // with a port that has lost its address

struct {
    QString usual;
    int lost_seconds = PATIENCE_SECONDS;
    bool silent = false;
} port;

// By the port in use, since it is. Broadcasts that another one brings are heard, too.
bool levels_come()
{
    constexpr uint64_t longest_pause = 167; // ticks: who sends the same levels repeats them within 4 seconds
    return own_network_rx_tick && own_network_rx_tick + longest_pause > engine_tick;
}

bool misses_levels(int universe)
{
    constexpr uint64_t long_silence = 1000; // ticks
    return universe_flags[universe] & UF_ENABLED && universe_rx_tick[universe] + long_silence < engine_tick;
}

// sACN and Pathport come to groups, which are joined on the port in use. Once they are joined on another one
// by any socket, Linux hands what comes there to the engine's, too.
void listen_by_other_ports(const std::vector<LocalAddress> &there, bool wanted)
{
    static int fd;
    if (!wanted)
        return sock_close(&fd);
    if (!fd)
        fd = sock_open(AF_INET, SOCK_DGRAM, 0);
    for (const LocalAddress &address : there)
        for (int u = 0; u < universes_in_use() && address.ip != net_console_ip; ++u)
            if (misses_levels(u) && universe_flags[u] & (UF_SACN_IN | UF_PATHPORT_IN))
                port_socket_join(fd,
                                 htonl(universe_flags[u] & UF_SACN_IN ? sacn_group(universe_in_address(u) + 1)
                                                                      : PATHPORT_DMX_GROUP),
                                 address.ip);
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
    followLocalAddress();
}

bool followLocalAddress(uint32_t to_console)
{
    const std::vector<LocalAddress> there = local_addresses();
    const auto now = std::find_if(there.begin(), there.end(),
                                  [](const LocalAddress &address) { return address.ip == net_console_ip; });
    const bool is_there = now != there.end() && now->connected;
    port.lost_seconds = is_there ? 0 : std::min(port.lost_seconds + 1, PATIENCE_SECONDS);
    if (is_there && (port.usual.isEmpty() || now->ip == to_console || levels_come()))
        port.usual = now->port;

    // Some may come already, because another program of this computer listens by more ports.
    bool some_missing = false;
    for (int u = 0; u < universes_in_use(); ++u)
        some_missing = some_missing || misses_levels(u);
    port.silent = !chosen_port.name[0] && !levels_come() && (port.silent || some_missing);
    listen_by_other_ports(there, port.silent);
    artnet_reply_by_route = port.silent;

    const LocalAddress *next =
        choose_address(there, {QString::fromUtf8(chosen_port.name), chosen_port.ip, to_console, port.usual,
                               net_console_ip, port.lost_seconds < PATIENCE_SECONDS});
    if (!next || (next->ip == net_console_ip && next->mask == net_console_mask))
        return false;
    use_address(next->ip, next->mask);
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
