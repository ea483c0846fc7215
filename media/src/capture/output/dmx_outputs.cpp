#include "media/src/capture/output/dmx_outputs.h"

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sockets.h"
#include "media/src/base/dravik/dravik.h"
#include "media/src/base/engine_setup.h"

#include <algorithm>
#include <optional>

namespace ScreenCapture
{
namespace
{

bool open_network(OutputType type)
{
    static std::optional<NetSettings> tried[OUTPUT_SACN + 1];
    const QMutexLocker lock(&enginePassMutex);
    const NetSettings network = net_settings_in_use();
    const bool isNew = std::exchange(tried[type], network) != network;
    if (type == OUTPUT_ARTNET)
        return isNew ? artnet_open_socket() : artnet_socket();
    if (isNew) {
        universe_flags[0] = UF_ENABLED | UF_SACN_IN; // the engine opens no socket that no universe needs
        sacn_open_socket();
    }
    return sacn_socket;
}

void send_sacn(int universe, const uint8_t *levels)
{
    uint8_t packet[SACN_DATA_SIZE];
    sacn_init_packet(packet, sacn_cid(), "Tolvane Ardova", SACN_DEFAULT_PRIORITY, universe, UNIVERSE_SLOTS, 0,
                     0);
    sacn_set_sequence(packet, sacn_sequence[universe]++);
    std::copy_n(levels, UNIVERSE_SLOTS, packet + SACN_HEADER_SIZE);
    sock_sendto(sacn_socket, htonl(sacn_group(universe)), SACN_PORT, packet, sizeof packet);
}

} // namespace

bool openOutput(OutputType type)
{
    if (type != OUTPUT_DRAVIK)
        return open_network(type);
    if (interfaceMode.exchange(DRAVIK_OUTPUT) != DRAVIK_OUTPUT)
        applyDravikOutput();
    return dravikConnected();
}

int sendUniverses(OutputType type, int startUniverse, std::span<const uint8_t> levels)
{
    if (type == OUTPUT_DRAVIK) {
        setDravikFrame(levels.data());
        return 1;
    }
    const QMutexLocker lock(&enginePassMutex);
    const int count = std::min(int(levels.size()) / UNIVERSE_SLOTS, UNIVERSE_LIMIT - startUniverse);
    for (int i = 0; i < count; ++i) {
        const uint8_t *universe = levels.data() + i * UNIVERSE_SLOTS;
        if (type == OUTPUT_SACN)
            send_sacn(startUniverse + i, universe);
        else
            artnet_send_dmx(universe, net_console_ip | ~net_console_mask, startUniverse + i, 0, true);
    }
    return count;
}

} // namespace ScreenCapture
