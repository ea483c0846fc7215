#include "sceniva/scene/link/console_link.h"

#include <algorithm>
#include <cstring>

#include <netinet/in.h>

#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "sceniva/scene/engine/dmx_inputs.h"

namespace
{

constexpr int LINK_PORT = 4912;
constexpr int POLL_PORT = 4913;

constexpr double OPEN_TICKS = 66.6666; // between two attempts
constexpr double LOST_TICKS = 333.333; // a silent console gives its slot to another one
constexpr double SORT_TICKS = 33.3333; // for the first consoles to be heard
constexpr uint64_t POLL_TICKS = 5;

constexpr int TYPE_UNIVERSE = 8;
constexpr int TYPE_POLL = 9;

// A universe's levels.
constexpr int UNIVERSE_AT = 10;
constexpr int FLAGS_AT = 12;
constexpr int LEVELS_AT = 34;
constexpr int UNIVERSE_PACKET_LEAST = LEVELS_AT + UNIVERSE_SLOTS;
constexpr uint32_t TO_SECOND_BUFFER = 0x1;
constexpr uint32_t BY_CONSOLE = 0x2;

constexpr int POLL_SIZE = 36;
constexpr int NET_ID_AT = 32;

struct ConsoleSlot {
    uint32_t address; // 0 = free
    uint64_t heard;
};

struct {
    int socket;
    NetSettings opened_with;
    uint64_t open_tick;
    ConsoleSlot consoles[CONSOLE_SLOTS];
    bool full_reported;
    int universes; // a console's, 0 = multi-console mode off
    uint16_t net_id;
    uint64_t poll_tick;
    uint64_t sort_tick; // 0 = they are sorted
} console_link;

bool bind_to(uint32_t ip)
{
    sockaddr_in own = {};
    own.sin_family = AF_INET;
    own.sin_port = htons(LINK_PORT);
    own.sin_addr.s_addr = ip;
    return !bind(console_link.socket, reinterpret_cast<const sockaddr *>(&own), sizeof own);
}

bool bind_socket()
{
    const uint16_t flags = console_link.opened_with.host_flags;
    return bind_to(flags & NET_HOST_STRICT ? console_link.opened_with.ip : htonl(INADDR_ANY)) ||
           (flags & NET_HOST_LOOPBACK && bind_to(htonl(INADDR_LOOPBACK)));
}

// Where a universe's levels go; null when it has no place.
uint8_t *place_of(const uint8_t *packet, uint32_t source, uint8_t *main_buffer)
{
    int universe = get_le16(packet + UNIVERSE_AT);
    if (universe >= universe_count)
        return nullptr;
    const uint32_t flags = get_le32(packet + FLAGS_AT);
    uint8_t *buffer = flags & (TO_SECOND_BUFFER | BY_CONSOLE) ? dmx_second_buffer : main_buffer;
    if (flags & BY_CONSOLE) {
        int slot;
        if (!source || !vislink_find_slot(source, &slot))
            return nullptr;
        console_link.consoles[slot].heard = engine_tick;
        universe += slot * console_link.universes;
    }
    return universe < universe_count ? buffer + universe * UNIVERSE_SLOTS : nullptr;
}

void free_lost_slots()
{
    for (int i = 0; i < CONSOLE_SLOTS; ++i) {
        ConsoleSlot &slot = console_link.consoles[i];
        if (double(slot.heard) + LOST_TICKS >= double(engine_tick))
            continue;
        slot = {};
        console_link.full_reported = false;
        host_log_debug("MC SWYG - freed up lost console %i", i);
    }
}

} // namespace

int vislink_open_socket()
{
    const NetSettings settings = net_settings_in_use();
    if (settings != console_link.opened_with) {
        console_link.opened_with = settings;
        sock_close(&console_link.socket);
    }
    if (console_link.socket > 0)
        return 1;
    if (double(engine_tick) < double(console_link.open_tick) + OPEN_TICKS)
        return 0;
    console_link.open_tick = engine_tick;

    console_link.socket = sock_open(AF_INET, SOCK_DGRAM, 0);
    if (console_link.socket <= 0) {
        console_link.socket = 0;
        return 0;
    }
    sock_set_reuseaddr(console_link.socket);
    if (!bind_socket()) {
        sock_close(&console_link.socket);
        return 0;
    }
    sock_set_broadcast(console_link.socket);
    sock_set_nonblocking(console_link.socket);
    sock_set_buffers(console_link.socket);
    host_log_debug("Opened Wyg socket");
    return 1;
}

int vislink_receive(uint8_t *main_buffer)
{
    if (!vislink_open_socket())
        return 0;
    int received = 0;
    for (;;) {
        uint8_t packet[1000];
        sockaddr_in source = {};
        socklen_t size = sizeof source;
        const ssize_t length = recvfrom(console_link.socket, packet, sizeof packet, 0,
                                        reinterpret_cast<sockaddr *>(&source), &size);
        if (length < 0)
            return received;
        received = 1;
        if (length < UNIVERSE_PACKET_LEAST || get_le16(packet + 6) != TYPE_UNIVERSE)
            continue;
        if (uint8_t *place = place_of(packet, source.sin_addr.s_addr, main_buffer))
            memcpy(place, packet + LEVELS_AT, UNIVERSE_SLOTS);
    }
}

int vislink_find_slot(uint32_t address, int *slot)
{
    for (int i = 0; i < CONSOLE_SLOTS; ++i) {
        if (console_link.consoles[i].address == address) {
            *slot = i;
            return 1;
        }
    }
    return vislink_assign_slot(address, slot);
}

int vislink_assign_slot(uint32_t address, int *slot)
{
    for (int i = 0; i < CONSOLE_SLOTS; ++i) {
        if (console_link.consoles[i].address)
            continue;
        console_link.consoles[i] = {address, engine_tick};
        *slot = i;
        host_log_debug("Received MC SWYG from %i.%i.%i.%i - assigned to console %i", address & 0xff,
                       address >> 8 & 0xff, address >> 16 & 0xff, address >> 24, i);
        return 1;
    }
    if (!console_link.full_reported)
        host_log_debug("No free MC SWYG");
    console_link.full_reported = true;
    free_lost_slots();
    return 0;
}

void vislink_sort_slots()
{
    // A free slot's address becomes the highest one.
    std::stable_sort(
        std::begin(console_link.consoles), std::end(console_link.consoles),
        [](const ConsoleSlot &a, const ConsoleSlot &b) { return a.address - 1 < b.address - 1; });
}

int vislink_send_poll()
{
    if (!console_link.universes)
        return 0;
    if (console_link.poll_tick + POLL_TICKS < engine_tick) {
        vislink_broadcast_poll(console_link.net_id);
        console_link.poll_tick = engine_tick;
        return 1;
    }
    if (console_link.sort_tick && double(engine_tick) > double(console_link.sort_tick) + SORT_TICKS) {
        vislink_sort_slots();
        console_link.sort_tick = 0;
    }
    return 0;
}

int vislink_broadcast_poll(uint16_t net_id)
{
    if (console_link.socket <= 0)
        return 0;
    uint8_t packet[POLL_SIZE] = {'S', 'W', 'Y', 'G', 1, 0, TYPE_POLL, 0, POLL_SIZE};
    put_le16(packet + NET_ID_AT, net_id);
    const int sent = sock_sendto(console_link.socket, net_console_ip | ~net_console_mask, POLL_PORT, packet,
                                 sizeof packet);
    return std::max(sent, 0);
}

void vislink_set_console_universes(int universes, uint16_t net_id)
{
    console_link.universes = universes;
    console_link.net_id = net_id;
    host_log_debug("Set Vis MC %i unis, net id %i", universes, net_id);
    if (!universes) {
        vis_set_dmx_buffer(dmx_input_buffer);
        vis_set_preview_dmx_buffer(nullptr);
        return;
    }
    vis_set_dmx_buffer(dmx_second_buffer);
    vis_set_preview_dmx_buffer(dmx_input_buffer);
    std::fill(std::begin(console_link.consoles), std::end(console_link.consoles), ConsoleSlot{});
    console_link.full_reported = false;
    console_link.sort_tick = std::max<uint64_t>(engine_tick, 1);
}

uint32_t vislink_console_address(int slot)
{
    return slot >= 0 && slot < CONSOLE_SLOTS ? console_link.consoles[slot].address : 0;
}
