/*
 * Takes universe packets from consoles and copies their levels into a DMX buffer. A packet marked
 * as by console is placed by its sender: the address holds a slot, and the slot shifts the
 * universe. Slots are given out as packets arrive, and silent ones are freed only when a newcomer
 * finds none. vislink_send_poll(), called again and again, announces this visualiser and, once
 * after the mode is turned on, sorts the slots by address.
 */
#include "sceniva/scene/link/console_link.h"

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/sockets.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "sceniva/scene/engine/dmx_inputs.h"

namespace
{

constexpr double LOST_TICKS = 333.333; // a silent console gives its slot to another one
constexpr double SORT_TICKS = 33.3333; // for the first consoles to be heard
constexpr uint64_t POLL_TICKS = 5;

struct ConsoleSlot {
    uint32_t address; // 0 = free
    // The engine tick of its latest levels.
    uint64_t heard;
};

struct {
    ConsoleSlot consoles[CONSOLE_SLOTS];
    // Keeps the log to one line until a slot is freed, instead of one for each packet turned away.
    bool full_reported;
    int universes; // a console's, 0 = multi-console mode off
    uint16_t net_id;
    uint64_t poll_tick;
    uint64_t sort_tick; // 0 = they are sorted
} console_link;

// Where a universe's levels go; null when it has no place.
uint8_t *place_of(const uint8_t *packet, uint32_t source, uint8_t *main_buffer)
{
    int universe = get_le16(packet + VISLINK_UNIVERSE_AT);
    if (universe >= universe_count)
        return nullptr;
    const uint32_t flags = get_le32(packet + VISLINK_FLAGS_AT);
    uint8_t *buffer =
        flags & (VISLINK_TO_SECOND_BUFFER | VISLINK_BY_CONSOLE) ? dmx_second_buffer : main_buffer;
    if (flags & VISLINK_BY_CONSOLE) {
        int slot;
        // Address 0 marks a free slot, so a packet without a source would be taken for one.
        if (!source || !vislink_find_slot(source, &slot))
            return nullptr;
        console_link.consoles[slot].heard = engine_tick;
        // With 4 universes a console, universe 1 of slot 2 becomes 2 * 4 + 1 = 9. The sum can pass
        // the end, hence the second check below.
        universe += slot * console_link.universes;
    }
    return universe < universe_count ? buffer + universe * UNIVERSE_SLOTS : nullptr;
}

void free_lost_slots()
{
    for (int i = 0; i < CONSOLE_SLOTS; ++i) {
        ConsoleSlot &slot = console_link.consoles[i];
        // A console last heard at tick 1000 is kept through 1333 and lost from 1334.
        if (double(slot.heard) + LOST_TICKS >= double(engine_tick))
            continue;
        slot = {};
        console_link.full_reported = false;
        host_log_debug("MC SWYG - freed up lost console %i", i);
    }
}

} // namespace

int vislink_receive(uint8_t *main_buffer)
{
    if (!vislink_open_socket())
        return 0;
    uint8_t packet[VISLINK_PACKET_MAX];
    uint32_t source;
    int count = 0;
    // The limit keeps a steady stream of packets from holding up the engine's pass.
    for (int length; count < VISLINK_PACKETS_A_PASS &&
                     (length = sock_recvfrom(vislink_socket(), packet, sizeof packet, &source)) >= 0;
         ++count) {
        // Short packets and other types are skipped but still counted. The length check keeps the
        // copy below within what was received.
        if (length < VISLINK_LEVELS_AT + UNIVERSE_SLOTS ||
            get_le16(packet + VISLINK_TYPE_AT) != VISLINK_UNIVERSE)
            continue;
        if (uint8_t *place = place_of(packet, source, main_buffer))
            memcpy(place, packet + VISLINK_LEVELS_AT, UNIVERSE_SLOTS);
    }
    return count > 0;
}

int vislink_find_slot(uint32_t address, int *slot)
{
    for (int i = 0; i < CONSOLE_SLOTS; ++i) {
        if (console_link.consoles[i].address == address) {
            *slot = i;
            return 1;
        }
    }
    // First packet from this address. Sorting can move a console, so a slot number should be
    // looked up anew and not kept.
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
    // Freed too late for this call: the packet is dropped, and a later one gets the slot.
    free_lost_slots();
    return 0;
}

void vislink_sort_slots()
{
    // Free slots come last, since their address 0 becomes the highest.
    std::stable_sort(
        std::begin(console_link.consoles), std::end(console_link.consoles),
        [](const ConsoleSlot &a, const ConsoleSlot &b) { return a.address - 1 < b.address - 1; });
}

int vislink_send_poll()
{
    if (!console_link.universes)
        return 0;
    // After a poll at tick 100 the next goes out at 106. Sorting waits for a call without a poll.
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
    if (!vislink_socket())
        return 0;
    uint8_t packet[VISLINK_POLL_SIZE] = {};
    vislink_put_header(packet, VISLINK_POLL, sizeof packet);
    put_le16(packet + VISLINK_NET_ID_AT, net_id);
    // Setting the host bits gives the broadcast address of the console network.
    const int sent = sock_sendto(vislink_socket(), net_console_ip | ~net_console_mask, VISLINK_POLL_PORT,
                                 packet, sizeof packet);
    return std::max(sent, 0);
}

void vislink_set_console_universes(int universes, uint16_t net_id)
{
    console_link.universes = universes;
    console_link.net_id = net_id;
    host_log_debug("Set Vis MC %i unis, net id %i", universes, net_id);
    if (!universes) {
        // Mode off: the main buffer is shown and there is no preview.
        vis_set_dmx_buffer(dmx_input_buffer);
        vis_set_preview_dmx_buffer(nullptr);
        return;
    }
    // Mode on: the consoles' buffer is shown, and the main one becomes the preview.
    vis_set_dmx_buffer(dmx_second_buffer);
    vis_set_preview_dmx_buffer(dmx_input_buffer);
    std::fill(std::begin(console_link.consoles), std::end(console_link.consoles), ConsoleSlot{});
    console_link.full_reported = false;
    // At least 1, since 0 would mean already sorted.
    console_link.sort_tick = std::max<uint64_t>(engine_tick, 1);
}

uint32_t vislink_console_address(int slot)
{
    return slot >= 0 && slot < CONSOLE_SLOTS ? console_link.consoles[slot].address : 0;
}
