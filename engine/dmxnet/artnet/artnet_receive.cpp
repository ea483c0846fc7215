// Reads the Art-Net socket and hands each packet to what deals with its OpCode.

#include <algorithm>
#include <cstring>

#include "engine/show/edits/sync.h"
#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/dmxnet/artnet/artnet_rdm.h"
#include "engine/dmxnet/artnet/artnet_internal.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"

// Indexed by port address, not by universe, as is artnet_stats.
uint32_t artnet_universe_rx_count[MAX_UNIVERSES];
ArtNetSourceStats artnet_stats[MAX_UNIVERSES];

namespace
{
constexpr int MIRROR_OFFSET = 128;
constexpr double SECOND = TICKS_PER_SECOND;
// 33.3333 ticks a second, times five.
constexpr double FIVE_SECONDS = 166.6665;

uint64_t stats_reset_tick; // 0 = never
uint64_t second_tick;
uint64_t five_seconds_tick;

// Changes of source don't count in the second after a reset, while the table of sources fills anew.
bool counts_changes()
{
    return !stats_reset_tick || double(engine_tick - stats_reset_tick) > SECOND;
}

void count_change(ArtNetSourceStats *stats)
{
    ++stats->source_changes;
    ++stats->source_changes_period;
}

void count_packet(int address, uint32_t source)
{
    // Addresses from MAX_UNIVERSES up, which mirrored packets may use, have no entry in the
    // tables.
    if (address >= MAX_UNIVERSES)
        return;
    ++artnet_universe_rx_count[address];
    ArtNetSourceStats &stats = artnet_stats[address];
    ++stats.packets_period;
    if (counts_changes()) {
        // A source of 0 means none is known, so the first sender after a reset or a silence isn't
        // a change. Two senders that take turns on one address count with each packet.
        if (stats.source && stats.source != source)
            count_change(&stats);
        stats.source = source;
    }
    stats.tick = engine_tick;
}

// `levels` points into the received packet, so this may not outlive the handling of that packet.
struct DmxPacket {
    int address;
    const uint8_t *levels;
    int count; // of the levels that came, at most 512
};

void apply(const DmxPacket &dmx, uint32_t source, uint8_t *buffer)
{
    for (int u = universe_first_in(dmx.address); u >= 0; u = universe_next_in(u)) {
        if (!(universe_flags[u] & UF_ARTNET_IN))
            continue;
        // Noted for disabled universes, too, as long as the search gets to them. The test of the
        // count keeps a packet with a single level from being read past its end.
        dmx_input_stats(u, source, dmx.count > 1 ? dmx.levels[1] : 0, UF_ARTNET_OUT, dmx.address);
        if (universe_flags[u] & (UF_ENABLED | UF_HOT_TAKEOVER)) {
            // Writes just the levels that came: after a packet of 100, slots 101 to 512 keep their
            // earlier values. The first universe that accepts them ends the search, so others on
            // the same address get nothing.
            memcpy(buffer + u * UNIVERSE_SLOTS, dmx.levels, size_t(dmx.count));
            return;
        }
    }
}

bool from_mirror(uint32_t source)
{
    // An entry whose count is 0 is unused, whatever address it still holds.
    return std::any_of(std::begin(artnet_mirror_sources), std::end(artnet_mirror_sources),
                       [=](const ArtNetMirrorSource &mirror) { return mirror.count && mirror.ip == source; });
}

// Hands a mirrored universe to the host. Gives the address it stands for, or -1 when that was all.
int take_mirrored(const DmxPacket &dmx)
{
    // Unlike in apply(), slots that didn't come are handed over as 0.
    uint8_t levels[UNIVERSE_SLOTS] = {};
    memcpy(levels, dmx.levels, size_t(dmx.count));
    // The counterpart of artnet_mirror_universe, which adds MIRROR_BASE to the universe before
    // sending.
    if (dmx.address >= MIRROR_BASE) {
        host_net_message(levels, dmx.address - MIRROR_BASE);
        ++mirror_packets_received;
        return -1;
    }
    // Folds the upper range down: 130 becomes 2, while 5 stays 5.
    const int address = dmx.address < MIRROR_OFFSET ? dmx.address : dmx.address - MIRROR_OFFSET;
    host_net_message(levels, address);
    return address;
}

void receive_dmx(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    if (length < DMX_HEADER)
        return;
    const int came = std::min(length - DMX_HEADER, UNIVERSE_SLOTS);
    // The address is stored low byte first, the length high byte first. The smaller of the claimed
    // and the arrived length counts, so a packet that claims 512 but brings 100 gives 100.
    const DmxPacket dmx = {get_le16(packet + 14), packet + DMX_HEADER,
                           std::min<int>(get_be16(packet + 16), came)};
    count_packet(dmx.address, source);
    apply(dmx, source, buffer);

    int address = dmx.address;
    // By now the levels are in the buffer already; a mirror source changes what is reported
    // further on, not what apply() did.
    if (from_mirror(source))
        address = take_mirrored(dmx);
    if (address < 0)
        return;
    ++dmx_packets_received;
    universe_note_foreign(address, UF_ARTNET_OUT, UF_ARTNET_IN, source);
}

bool accepts_own(int op_code)
{
    // Without loopback every packet of our own is ignored. With it, these three kinds pass, but
    // our own levels still don't come back as input.
    return net_host_flags & NET_HOST_LOOPBACK &&
           (op_code == ARTNET_POLL || op_code == ARTNET_POLL_REPLY || op_code == ARTNET_TIMECODE);
}

void receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    // The length is tested first, so that neither the ID nor the OpCode is read past the end of a
    // short packet.
    if (length < ARTNET_OP_CODE_AT + 2 || memcmp(packet, ARTNET_ID, sizeof ARTNET_ID))
        return;
    const int op_code = get_le16(packet + ARTNET_OP_CODE_AT);
    if (net_is_own_address(source, NET_ARTNET) && !accepts_own(op_code))
        return;
    switch (op_code) {
    case ARTNET_DMX:
        return receive_dmx(packet, length, source, buffer);
    case ARTNET_POLL:
        artnet_send_poll_reply_checked(source);
        return;
    case ARTNET_POLL_REPLY:
        return artnet_node_update(packet, length, source);
    case ARTNET_CONSOLE_ANNOUNCE:
        return artnet_receive_console_announce(packet, length);
    case ARTNET_CONSOLE_INFO:
        return artnet_receive_console_info(packet, length);
    case ARTNET_TEXT:
        return artnet_receive_text(packet, length);
    case ARTNET_TOD_REQUEST:
        return artnet_receive_tod_request(packet, length, source);
    case ARTNET_TOD_DATA:
        return artnet_receive_tod_data(packet, length, source);
    case ARTNET_TOD_CONTROL:
        return artnet_receive_tod_control(packet, length, source);
    case ARTNET_RDM:
        return artnet_receive_rdm(packet, length, source);
    case ARTNET_IP_PROG_REPLY:
        return artnet_node_ipprog_reply(packet, length);
    }
}

void end_second()
{
    for (ArtNetSourceStats &stats : artnet_stats) {
        // Readers get the finished period, so they don't see a count that is still growing.
        stats.packets_last_period = stats.packets_period;
        stats.packets_period = 0;
    }
    second_tick = engine_tick;
}

void end_five_seconds()
{
    for (int i = 0; i < MAX_UNIVERSES; ++i) {
        ArtNetSourceStats &stats = artnet_stats[i];
        stats.source_changes_last_period = stats.source_changes_period;
        stats.source_changes_period = 0;
        // Forgetting a silent source means that whoever sends next on the address isn't counted as
        // a change.
        if (double(engine_tick - stats.tick) > FIVE_SECONDS)
            stats.source = 0;
        if (double(engine_tick - universe_rx_tick[i]) > FIVE_SECONDS)
            universe_source[i] = 0;
    }
    five_seconds_tick = engine_tick;
}
} // namespace

void artnet_stats_reset()
{
    for (ArtNetSourceStats &stats : artnet_stats)
        stats = {};
    memset(artnet_universe_rx_count, 0, sizeof artnet_universe_rx_count);
    // Starts the second in which counts_changes() says no.
    stats_reset_tick = engine_tick;
}

void artnet_note_output(int address, uint32_t ip)
{
    if (address < 0 || address >= MAX_UNIVERSES || !counts_changes())
        return;
    // The stored source is compared but not replaced, so each further output to a different `ip`
    // counts again.
    if (artnet_stats[address].source && artnet_stats[address].source != ip)
        count_change(&artnet_stats[address]);
}

int artnet_receive(uint8_t *buffer)
{
    if (!artnet_socket())
        return 0;
    // Once for the whole pass, since apply() looks up universes in this index for every packet.
    universe_index_refresh();
    port_sockets_read(artnet_sockets(), DATAGRAM_MAX, receive_packet, buffer);
    // Needs to follow the last packet: it sorts the devices once and resets the limit on UIDs for
    // the next pass.
    artnet_finish_tod_data();
    if (double(engine_tick - second_tick) > SECOND)
        end_second();
    if (double(engine_tick - five_seconds_tick) > FIVE_SECONDS)
        end_five_seconds();
    // Comes after reading, so poll replies that were waiting in the socket are handled before
    // silent nodes are removed.
    artnet_nodes_age();
    return 1;
}

int artnet_poll_input(uint8_t *buffer)
{
    artnet_receive(buffer);
    return 1;
}

// Treats one packet that didn't come through artnet_receive as a pass of its own, with the same
// steps before and after.
void artnet_receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    universe_index_refresh();
    receive_packet(packet, length, source, buffer);
    artnet_finish_tod_data();
}
