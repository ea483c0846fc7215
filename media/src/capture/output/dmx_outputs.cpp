/*
 * Opens the three kinds of output, sends universes to them and remembers which universes have been
 * lit. sendUniverses() puts each universe into a set, and darkenUniverses() takes it out again
 * once it is no longer needed and its output is open. The set has no lock, so the calls must come
 * from one thread at a time. Sockets are opened and used under `enginePassMutex`.
 */
#include "media/src/capture/output/dmx_outputs.h"

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sockets.h"
#include "media/src/base/dravik/dravik.h"
#include "media/src/base/engine_setup.h"

#include <algorithm>
#include <optional>
#include <set>

namespace ScreenCapture
{
namespace
{

bool open_network(OutputType type)
{
    static std::optional<NetSettings> tried[OUTPUT_SACN + 1];
    const QMutexLocker lock(&enginePassMutex);
    const NetSettings network = net_settings_in_use();
    // `tried` keeps the network settings of the last attempt, so a socket that failed is tried
    // again only when they change; in between, the present state of the socket is the answer. It
    // has room for the two network types alone.
    const bool isNew = std::exchange(tried[type], network) != network;
    if (type == OUTPUT_ARTNET)
        return isNew ? artnet_open_socket() : artnet_socket();
    if (isNew) {
        // The engine opens the socket only when a universe needs it.
        universe_flags[0] = UF_ENABLED | UF_SACN_IN;
        sacn_open_socket();
    }
    return sacn_socket;
}

std::set<std::pair<OutputType, int>> lit_universes;

void send_sacn(int universe, const uint8_t *levels, int options)
{
    uint8_t packet[SACN_DATA_SIZE];
    sacn_init_packet(packet, sacn_cid(), "Tolvane Ardova", SACN_DEFAULT_PRIORITY, universe, UNIVERSE_SLOTS,
                     options, 0);
    // The closing packets go on with the same counter of the universe, since receivers use the
    // number to drop packets that come out of order.
    sacn_set_sequence(packet, sacn_sequence[universe]++);
    std::copy_n(levels, UNIVERSE_SLOTS, packet + SACN_HEADER_SIZE);
    sock_sendto(sacn_socket, htonl(sacn_group(universe)), SACN_PORT, packet, sizeof packet);
}

void send_universe(OutputType type, int universe, const uint8_t *levels, int sacn_options = 0)
{
    if (type == OUTPUT_DRAVIK)
        return setDravikFrame(levels);
    const QMutexLocker lock(&enginePassMutex);
    if (type == OUTPUT_SACN)
        send_sacn(universe, levels, sacn_options);
    else
        artnet_send_dmx(levels, net_console_ip | ~net_console_mask, universe, 0, true);
}

void darken(OutputType type, int universe)
{
    constexpr int last_packets = 3; // sACN ends a universe with three packets, as one may be lost
    constexpr uint8_t dark[UNIVERSE_SLOTS] = {};
    send_universe(type, universe, dark);
    for (int i = 0; i < last_packets && type == OUTPUT_SACN; ++i)
        send_universe(type, universe, dark, SACN_OPTION_TERMINATED);
}

} // namespace

bool openOutput(OutputType type)
{
    if (type != OUTPUT_DRAVIK)
        return open_network(type);
    // The output is applied when the mode changes, not in each pass.
    if (interfaceMode.exchange(DRAVIK_OUTPUT) != DRAVIK_OUTPUT)
        applyDravikOutput();
    return dravikConnected();
}

int sendUniverses(OutputType type, int startUniverse, std::span<const uint8_t> levels)
{
    // Universes from the limit on are cut off: 6 universes from 60 on give min(6, 64 - 60) = 4.
    const int count = std::min(int(levels.size()) / UNIVERSE_SLOTS, UNIVERSE_LIMIT - startUniverse);
    for (int i = 0; i < count; ++i) {
        send_universe(type, startUniverse + i, levels.data() + i * UNIVERSE_SLOTS);
        lit_universes.emplace(type, startUniverse + i);
    }
    return count;
}

void darkenUniverses(const std::function<bool(OutputType, int)> &isInUse)
{
    std::erase_if(lit_universes, [&](const auto &lit) {
        const auto [type, universe] = lit;
        // A closed output is tried again: its cable may be back later.
        if (isInUse(type, universe) || !openOutput(type))
            return false;
        darken(type, universe);
        return true;
    });
}

} // namespace ScreenCapture
