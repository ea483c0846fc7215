/*
 * Sends and receives DMX levels as Pathport packets over multicast, and answers requests for info.
 * Input runs from pathport_receive, which opens or reopens the sockets, through port_sockets_read
 * to receive_packet, which walks the PDUs and hands blocks of levels to universe_take_block.
 * Output runs from pathport_send_all through pathport_send_dmx to send_to_group, and a full round
 * ends by reading input. The sockets, joined_on and also_heard belong together:
 * pathport_open_socket starts them afresh, and follow_level_ports then adds further adapters.
 */
#include "engine/dmxnet/pathport/pathport.h"

#include <algorithm>
#include <cstring>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/dmxnet/adapter.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/options.h"

PathportCounts pathport_counts;

namespace
{
// Repeats the packet layout for the dealing of packets: the mark is the type of the first PDU at
// byte 20, and the universe field is at 20 + 10 = 30, above 9 bits for the slot. It must change
// together with FIRST_PDU and receive_dmx.
constexpr PortKind PATHPORT_KIND = {PATHPORT_PORT, 20, 0x0100, 30, false, 9, 0, UF_PATHPORT_IN, true};
constexpr int DATAGRAM_SIZE = 1526;
constexpr int UNIVERSES = 128; // the universe field has seven bits

constexpr uint32_t GROUP_DMX = 0xEFFFED01;    // 239.255.237.1
constexpr uint32_t GROUP_CONFIG = 0xEFFFED02; // 239.255.237.2
constexpr uint32_t GROUP_ALL = 0xEFFFEDFF;    // 239.255.237.255
constexpr uint32_t EVERYONE = 0xFFFFFFFF;

constexpr uint16_t PROTOCOL = 0xED01;
constexpr uint16_t VERSION = 0x0200;
constexpr uint16_t PDU_DMX = 0x0100;
constexpr uint16_t PDU_INFO_REQUEST = 0x0301;
constexpr uint16_t PDU_INFO = 0x0302;

// Offsets in a packet, and from the start of a PDU.
constexpr int SOURCE = 12;
constexpr int DESTINATION = 16;
constexpr int FIRST_PDU = 20;
constexpr int PDU_HEADER = 4;
constexpr int PDU_LEVELS = 12;

constexpr int INFO_SIZE = 36;
constexpr double INFO_TICKS = 66.6666;

PortSockets sockets;
NetSettings opened_with;
int joined_on;               // the adapter on which all groups are joined
std::vector<int> also_heard; // adapters on which the group of the levels is joined, too
uint16_t sequence;
uint64_t info_tick;

// The console's id is its address as a number; on the wire it stands with its last octet first.
uint32_t own_id()
{
    return net_console_ip;
}

int send_to_group(uint32_t group, const void *data, int length, int flags)
{
    return sock_sendto(sockets.fds[0], htonl(group), PATHPORT_PORT, data, length, flags);
}

int send_raw(uint32_t group, const void *data, int length)
{
    return sockets.count && send_to_group(group, data, length, MSG_DONTROUTE) > 0 ? length : 1;
}

// Leaves bytes 6 to 11 alone, so callers pass a zeroed buffer. `pdu_length` doesn't count the four
// bytes of the PDU's header.
void start_packet(uint8_t *packet, uint32_t group, uint16_t pdu_type, int pdu_length)
{
    put_be16(packet, PROTOCOL);
    put_be16(packet + 2, VERSION);
    put_le16(packet + 4, sequence++);
    put_be32(packet + SOURCE, own_id());
    put_be32(packet + DESTINATION, group);
    put_be16(packet + FIRST_PDU, pdu_type);
    put_be16(packet + FIRST_PDU + 2, pdu_length);
}

// Reads joined_on, which must be set before. On failure some groups may stay joined;
// pathport_open_socket then closes the sockets, which ends those memberships.
bool join_groups()
{
    if (!net_adapter_send_by(sockets.fds[0], joined_on))
        return false;
    for (int i = 0; i < sockets.count; ++i)
        for (uint32_t group : {GROUP_ALL, GROUP_CONFIG, GROUP_DMX})
            if (!net_adapter_join(sockets.fds[i], htonl(group), joined_on))
                return false;
    return true;
}

std::vector<int> wanted_besides()
{
    std::vector<int> wanted;
    for (int u = 0; u < universes_in_use() && wanted.empty(); ++u)
        if (universe_flags[u] & UF_PATHPORT_IN && level_ports.everywhere[size_t(u)])
            wanted = level_ports.connected;
    // This adapter has all three groups from join_groups. Left in the list, it would lose the
    // group of the levels as soon as follow_level_ports drops the old list.
    std::erase(wanted, joined_on);
    return wanted;
}

void follow_level_ports()
{
    std::vector<int> wanted = wanted_besides();
    if (wanted == also_heard)
        return;
    for (const int fd : std::span(sockets.fds, size_t(sockets.count))) {
        for (const int adapter : also_heard)
            net_adapter_leave(fd, htonl(GROUP_DMX), adapter);
        for (const int adapter : wanted)
            net_adapter_join(fd, htonl(GROUP_DMX), adapter);
    }
    also_heard = std::move(wanted);
}

bool is_for_us(uint32_t destination)
{
    return destination == own_id() || destination == GROUP_ALL || destination == GROUP_DMX ||
           destination == GROUP_CONFIG || destination == EVERYONE;
}

// One block of levels. `length` is what the PDU holds of it.
void receive_dmx(const uint8_t *pdu, int length, uint8_t *buffer, uint32_t source, uint32_t source_id)
{
    ++pathport_counts.dmx_blocks;
    if (length < PDU_LEVELS || net_tx_inhibit)
        return;
    // A field of 1034 gives universe 2 and first slot 10. The count is the smallest of what the
    // sender states, what is left of the universe and what arrived: a PDU cut to 100 bytes yields
    // at most 88 levels.
    const int field = get_be16(pdu + 10);
    const int universe = field >> 9;
    const int first = field % 512;
    const int count = std::min({int(get_be16(pdu + 6)), UNIVERSE_SLOTS - first, length - PDU_LEVELS});
    universe_take_block({universe, first, {pdu + PDU_LEVELS, size_t(count)}, source, source_id},
                        UF_PATHPORT_OUT, UF_PATHPORT_IN, buffer);
}

// One packet can ask hundreds of times. The answer goes to everybody, so one a tick is enough.
void answer_info_request()
{
    ++pathport_counts.info_requests;
    // pathport_send_info stores the current tick, so further requests within it fail this test.
    // While info_tick is 0, the answer goes out whatever the tick.
    if (!info_tick || info_tick != engine_tick)
        pathport_send_info();
}

void receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    if (length < FIRST_PDU || get_be16(packet) != PROTOCOL)
        return;
    const uint32_t source_id = get_be32(packet + SOURCE);
    // Multicast can come back to its sender. Without this test the console could take its own
    // output for input.
    if (source_id == own_id())
        return;
    ++pathport_counts.packets;
    if (!is_for_us(get_be32(packet + DESTINATION)))
        return;

    for (int at = FIRST_PDU; at + PDU_HEADER <= length;) {
        const uint8_t *pdu = packet + at;
        // The size is at least 4 even when the stated length is 0, so the loop moves on. PDUs of
        // other types are stepped over, and a block of levels that claims more than the packet
        // holds is cut to the rest.
        const int size = PDU_HEADER + get_be16(pdu + 2);
        const int type = get_be16(pdu);
        if (type == PDU_INFO_REQUEST) {
            answer_info_request();
        } else if (type == PDU_DMX) {
            receive_dmx(pdu, std::min(size, length - at), buffer, source, source_id);
        }
        at += size;
    }
}
} // namespace

const PathportDevice *pathport_device_record()
{
    static const PathportDevice record = {own_id(), EVERYONE};
    return &record;
}

// Gives -1 for an id that stands for everybody or for a multicast group (top four bits 0xE),
// otherwise 1 or 0.
int pathport_is_own_id(uint32_t id)
{
    if (id == EVERYONE || id >> 28 == 0xE)
        return -1;
    return id == own_id();
}

bool pathport_needed()
{
    return universes_need_socket(UF_PATHPORT_IN, UF_PATHPORT_OUT);
}

// Gives 1 also when no universe needs Pathport and the sockets were closed, so a 1 doesn't promise
// an open socket.
int pathport_open_socket()
{
    const NetSettings settings = net_settings_in_use();
    const bool changed = !(settings == opened_with);
    opened_with = settings;
    if (!pathport_needed()) {
        port_sockets_close(&sockets);
        return 1;
    }
    const int adapter = net_console_ip ? net_adapter_find() : 0;
    const bool unplugged = net_console_ip && !adapter;
    if (sockets.count && (unplugged || (!changed && adapter == joined_on)))
        return 1;
    port_sockets_close(&sockets);
    if (!adapter)
        return 0;
    // join_groups reads joined_on, and new sockets have none of the memberships that also_heard
    // lists.
    joined_on = adapter;
    also_heard.clear();

    // The sockets aren't bound to the console's own address: Linux gives such sockets no multicast.
    const int count = port_sockets_for_universes(std::min(universe_count, UNIVERSES));
    if (!port_sockets_open(&sockets, PATHPORT_KIND, count, INADDR_ANY))
        return 0;
    port_sockets_share(&sockets);
    port_sockets_hear_only_joined(sockets);
    sock_set_broadcast(sockets.fds[0]);
    // Multicast starts with a TTL of 1 on Linux, which ends at the first router.
    if (!(option_sacn_type & SACN_TTL1))
        sock_set_multicast_ttl(sockets.fds[0], 8);
    if (!join_groups()) {
        port_sockets_close(&sockets);
        return 0;
    }
    host_log_debug("Pathport socket opened ok.\n");
    return 1;
}

// Needs an open socket, which pathport_send_dmx_checked tests for.
bool pathport_send_dmx(const uint8_t *levels, int port_address, int count)
{
    count = std::clamp(count, 0, UNIVERSE_SLOTS);
    // A higher number would arrive as another universe.
    if (port_address < 0 || port_address >= UNIVERSES) {
        dmx_count_sent(0);
        return false;
    }
    uint8_t packet[FIRST_PDU + PDU_LEVELS + UNIVERSE_SLOTS] = {};
    uint8_t *pdu = packet + FIRST_PDU;
    start_packet(packet, GROUP_DMX, PDU_DMX, count + PDU_LEVELS - PDU_HEADER);
    put_be16(pdu + 4, 0x0101);
    put_be16(pdu + 6, count);
    pdu[8] = uint8_t(port_address + 1);
    // Universe and first slot share one number, here with slot 0. With 512 slots, address 127
    // gives 65024, while 128 would give 65536, which is 0 in 16 bits.
    put_be16(pdu + 10, port_address * UNIVERSE_SLOTS);
    memcpy(pdu + PDU_LEVELS, levels, size_t(count));

    const int length = FIRST_PDU + PDU_LEVELS + count;
    const int sent = send_to_group(GROUP_DMX, packet, length, 0);
    dmx_count_sent(sent);
    return sent == length;
}

bool pathport_send_dmx_checked(const uint8_t *levels, int port_address, int count)
{
    return sockets.count && pathport_send_dmx(levels, port_address, count);
}

void pathport_send_info()
{
    const PathportDevice *device = pathport_device_record();
    uint8_t packet[INFO_SIZE] = {};
    start_packet(packet, GROUP_CONFIG, PDU_INFO, INFO_SIZE - FIRST_PDU - PDU_HEADER);
    put_be32(packet + 24, device->id);
    put_be32(packet + 28, device->mask);
    put_be32(packet + 32, device->id);
    if (sockets.count)
        send_to_group(GROUP_CONFIG, packet, sizeof packet, MSG_DONTROUTE);
    info_tick = engine_tick;
}

// Gives 0 when sending is off or no universe takes part, 1 when the round is inhibited, otherwise
// the result for the last universe sent. The early returns skip the input, too.
int pathport_send_all(const uint8_t *out_buffer, uint8_t *in_buffer)
{
    if (net_tx_inhibit || !sockets.count)
        return 0;
    if (round_is_inhibited())
        return 1;
    report_waiting_inputs(UF_PATHPORT_IN, in_buffer);
    int result = 0;
    for (int u = 0; u < universes_in_use(); ++u) {
        if (!universe_takes_part(u, UF_PATHPORT_OUT))
            continue;
        // The info goes out only along with levels: before the first universe, then again once 67
        // ticks have passed.
        if (!info_tick || double(engine_tick - info_tick) > INFO_TICKS)
            pathport_send_info();
        result = pathport_send_dmx(out_buffer + u * UNIVERSE_SLOTS, universe_out_address(u), UNIVERSE_SLOTS);
    }
    pathport_poll_input(in_buffer);
    return result;
}

int pathport_poll_input(uint8_t *buffer)
{
    // The output flag counts as well, so that a console which only sends can still answer requests
    // for info.
    if (universes_use(UF_PATHPORT_IN | UF_PATHPORT_OUT))
        pathport_receive(buffer);
    return 1;
}

int pathport_receive(uint8_t *buffer)
{
    const int adapter = net_adapter();
    // Groups are joined per adapter, so another adapter than joined_on calls for a new start. With
    // adapter 0, open sockets stay.
    const bool came_back = adapter && adapter != joined_on;
    if ((!sockets.count || came_back) && !pathport_open_socket())
        return 0;
    follow_level_ports();
    universe_index_refresh();
    port_sockets_read(&sockets, DATAGRAM_SIZE, receive_packet, buffer);
    return 1;
}

void pathport_parse(const uint8_t *packet, int length, uint8_t *buffer, uint32_t source)
{
    universe_index_refresh();
    receive_packet(packet, length, source, buffer);
}

int pathport_send_raw_1(const void *data, int length)
{
    return send_raw(GROUP_DMX, data, length);
}

int pathport_send_raw_2(const void *data, int length)
{
    return send_raw(GROUP_CONFIG, data, length);
}

int pathport_send_raw_all(const void *data, int length)
{
    return send_raw(GROUP_ALL, data, length);
}
