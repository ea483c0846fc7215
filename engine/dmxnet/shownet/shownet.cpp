#include "engine/dmxnet/shownet/shownet.h"

#include <algorithm>
#include <cstring>

#include <netinet/in.h>

#include "engine/dmxnet/input_stats.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/shownet/shownet_levels.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/edits/links.h"

namespace
{
constexpr uint16_t DMX_MARK = 0x808F;
constexpr PortKind SHOWNET_KIND = {SHOWNET_PORT, 0, DMX_MARK, 6, true, 9, 0, UF_SHOWNET_IN};
constexpr int DATAGRAM_SIZE = 1526;
constexpr int UNIVERSES = 128; // the universe field has seven bits

constexpr int ADDRESS = 2;
constexpr int FIRST_SLOT = 6; // universe * 512 + first slot, from 1
constexpr int SLOT_COUNT = 14;
constexpr int BLOCK_START = 22;
constexpr int BLOCK_END = 24;
constexpr int SEQUENCE = 32;
constexpr int LEVELS = 47;
constexpr int FIRST_BLOCK = 11;

PortSockets sockets;
NetSettings opened_with;
uint16_t sequence;

void receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    if (length < LEVELS || packet[0] != DMX_MARK >> 8)
        return;
    uint32_t sender;
    memcpy(&sender, packet + ADDRESS, 4);
    if (sender == net_console_ip && !(net_host_flags & NET_HOST_LOOPBACK))
        return;
    const int field = get_le16(packet + FIRST_SLOT);
    const int universe = field >> 9;
    const int first = field % 512 - 1;
    if (first < 0)
        return;

    uint8_t levels[UNIVERSE_SLOTS];
    const int encoded = get_le16(packet + BLOCK_END) - get_le16(packet + BLOCK_START);
    const int input = std::clamp(encoded, 0, length - LEVELS);
    const int room = UNIVERSE_SLOTS - first;
    int count = std::min(input, room);
    if (encoded == get_le16(packet + SLOT_COUNT))
        memcpy(levels, packet + LEVELS, size_t(count));
    else
        count = shownet_expand(packet + LEVELS, input, levels, room);

    universe_take_block({universe, first, {levels, size_t(count)}, source, sender}, UF_SHOWNET_OUT,
                        UF_SHOWNET_IN, buffer);
}

// Gives the length of the levels in the packet.
int put_levels(uint8_t *packet, const uint8_t *levels, int count)
{
    uint8_t packed[SHOWNET_PACKED_MAX];
    const int length = shownet_pack(levels, count, packed);
    // Equal lengths tell the receiver that nothing is packed.
    const bool shorter = length < count;
    memcpy(packet + LEVELS, shorter ? packed : levels, size_t(shorter ? length : count));
    return shorter ? length : count;
}
} // namespace

bool shownet_needed()
{
    return universes_need_socket(UF_SHOWNET_IN, UF_SHOWNET_OUT);
}

int shownet_open_socket()
{
    const NetSettings settings = net_settings_in_use();
    const bool changed = !(settings == opened_with);
    opened_with = settings;
    if (!shownet_needed())
        return 0;
    if (!changed && sockets.count)
        return 1;
    port_sockets_close(&sockets);
    if (!net_console_ip)
        return 0;

    const uint32_t address = net_host_flags & NET_HOST_STRICT ? net_console_ip : INADDR_ANY;
    const int count = port_sockets_for_universes(std::min(universe_count, UNIVERSES));
    if (!port_sockets_open(&sockets, SHOWNET_KIND, count, address))
        return 0;
    port_sockets_share(&sockets);
    sock_set_broadcast(sockets.fds[0]);
    host_log_debug("Shownet socket opened ok.\n");
    return 1;
}

int shownet_sendto(ShownetPacket *packet)
{
    if (net_tx_inhibit || !sockets.count)
        return 0;
    memcpy(packet->data + ADDRESS, &net_console_ip, 4);
    const int sent =
        sock_sendto(sockets.fds[0], packet->destination, SHOWNET_PORT, packet->data, SHOWNET_PACKET_SIZE);
    return sent == SHOWNET_PACKET_SIZE ? sent : 0;
}

int shownet_send_dmx(const uint8_t *levels, int port_address, int count)
{
    // A higher number would arrive as another universe.
    if (port_address < 0 || port_address >= UNIVERSES) {
        dmx_count_sent(0);
        return 0;
    }
    count = std::clamp(count, 0, UNIVERSE_SLOTS);
    ShownetPacket packet = {};
    uint8_t *data = packet.data;
    put_be16(data, DMX_MARK);
    put_le16(data + FIRST_SLOT, port_address * UNIVERSE_SLOTS + 1);
    put_le16(data + SLOT_COUNT, count);
    put_le16(data + BLOCK_START, FIRST_BLOCK);
    put_le16(data + BLOCK_END, FIRST_BLOCK + put_levels(data, levels, count));
    put_be16(data + SEQUENCE, sequence);
    data[36] = 0x90;
    data[37] = 0x01;
    memcpy(data + 38, "console1", 8);

    int result = 0;
    for (const NetAddress &iface : net_iface_list(NET_SHOWNET)) {
        packet.destination = iface.address | ~iface.mask;
        result = shownet_sendto(&packet);
    }
    sequence += result > 0;
    dmx_count_sent(result);
    return result;
}

int shownet_send_all(const uint8_t *out_buffer, uint8_t *in_buffer)
{
    if (!sockets.count)
        return 0;
    if (round_is_inhibited())
        return 1;
    report_waiting_inputs(UF_SHOWNET_IN, in_buffer);
    int result = 0;
    for (int u = 0; u < universes_in_use(); ++u)
        if (universe_takes_part(u, UF_SHOWNET_OUT))
            result =
                shownet_send_dmx(out_buffer + u * UNIVERSE_SLOTS, universe_out_address(u), UNIVERSE_SLOTS);
    shownet_poll_input(in_buffer);
    return result;
}

int shownet_poll_input(uint8_t *buffer)
{
    if (universes_use(UF_SHOWNET_IN | UF_SHOWNET_OUT))
        shownet_receive(buffer);
    return 1;
}

int shownet_receive(uint8_t *buffer)
{
    if (!sockets.count)
        return 0;
    universe_index_refresh();
    port_sockets_read(&sockets, DATAGRAM_SIZE, receive_packet, buffer);
    return 1;
}

void shownet_decode(const uint8_t *packet, int length, uint8_t *buffer, uint32_t source)
{
    universe_index_refresh();
    receive_packet(packet, length, source, buffer);
}
