#include "engine/dmxnet/sacn/sacn.h"

#include <algorithm>
#include <bitset>
#include <cstring>
#include <iterator>
#include <span>
#include <utility>
#include <vector>

#include <arpa/inet.h>
#include <netinet/in.h>

#include "engine/dmxnet/adapter.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/level_ports.h"
#include "engine/dmxnet/output_round.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"

int sacn_socket;
SacnSource sacn_source_slots[MAX_UNIVERSES * SACN_SOURCES];
SacnUniverseStats sacn_stats[MAX_UNIVERSES];

namespace
{
constexpr PortKind SACN_KIND = {SACN_PORT, 0, 0x0010, 113, false, 0, 1, UF_SACN_IN};
constexpr int DATAGRAM_SIZE = 1526;
constexpr int MAX_PRIORITY = 200;
constexpr uint64_t SOURCE_TICKS = 67; // two seconds without a packet and a source is gone
constexpr uint16_t DEBUG_MERGE_SOURCES = 0x100;

// What the sockets were opened with. A change means to open them again.
struct Opening {
    NetSettings network;
    uint32_t address;
    int adapter;
    uint16_t type; // the option "sACN type"
    bool operator==(const Opening &) const = default;
};

// A sACN universe, as one adapter brings it.
struct Group {
    int universe; // 0 = none
    int adapter;
    bool operator==(const Group &) const = default;
};

PortSockets sockets;
Opening opened_with;
std::vector<Group> listened;
// The groups that are joined, GROUPS_PER_SOCKET for each socket in turn. An entry without a universe is free.
std::vector<Group> joined;
uint64_t stats_reset_tick; // 0 = never

bool socket_needed()
{
    if (universes_need_socket(UF_SACN_IN, UF_SACN_OUT))
        return true;
    return (option_visualiser_type & VIS_KIND) == VIS_SACN &&
           std::any_of(universe_nets, universe_nets + universes_in_use(),
                       [](uint32_t nets) { return nets & UN_VISUALISER; });
}

// A universe that goes on listening to the same address keeps its sources: without the main desk's priority a
// backup would play until that desk repeats its levels.
void forget_old_sources(bool all)
{
    static int heard_on[MAX_UNIVERSES]; // sACN universes, 0 = none
    for (int u = 0; u < MAX_UNIVERSES; ++u) {
        const int now = universe_flags[u] & UF_SACN_IN ? universe_in_address(u) + 1 : 0;
        if (std::exchange(heard_on[u], now) != now || all)
            for (SacnSource &source : std::span(&sacn_source_slots[u * SACN_SOURCES], SACN_SOURCES))
                source = {};
    }
}

uint32_t bind_address()
{
    if (net_host_flags & NET_HOST_STRICT)
        return net_iface_table[NET_IFACE_PRIMARY].address;
    if (net_host_flags & NET_HOST_SACN_ON_CONTROL)
        return net_iface_table[NET_IFACE_CONTROL].address;
    return INADDR_ANY;
}

// Adds the groups that an adapter is to bring: those of the inputs, and those of the outputs, to notice who
// else sends them.
void want_groups(int adapter, std::vector<Group> *wanted)
{
    std::bitset<0x10000> listed;
    const auto want = [&](int universe) {
        if (sacn_group(universe) && !listed[size_t(universe)]) {
            listed.set(size_t(universe));
            wanted->push_back({universe, adapter});
        }
    };
    const bool in_use = adapter == opened_with.adapter;
    for (int u = 0; u < MAX_UNIVERSES; ++u) {
        if (universe_flags[u] & UF_SACN_IN && sacn_iface_for_universe(u) == NET_IFACE_PRIMARY &&
            (in_use || level_ports.everywhere[size_t(u)]))
            want(universe_in_address(u) + 1);
        if (universe_flags[u] & UF_SACN_OUT && in_use)
            want(universe_out_address(u) + 1);
    }
}

std::vector<Group> wanted_groups()
{
    std::vector<Group> wanted;
    want_groups(opened_with.adapter, &wanted);
    for (const int adapter : level_ports.connected)
        if (adapter != opened_with.adapter)
            want_groups(adapter, &wanted);
    return wanted;
}

// The groups to listen to from this pass on. A pass can't wait until hundreds of groups are joined or left,
// so the groups of all adapters but the console's own change a few at a time.
std::vector<Group> next_groups()
{
    constexpr int CHANGES = 40;
    std::vector<Group> next = wanted_groups();
    int changes = 0;
    const auto waits = [&](const Group &group, const std::vector<Group> &there) {
        return group.adapter != opened_with.adapter && std::ranges::find(there, group) == there.end() &&
               ++changes > CHANGES;
    };
    std::vector<Group> still_joined;
    std::ranges::copy_if(listened, std::back_inserter(still_joined),
                         [&](const Group &group) { return waits(group, next); });
    std::erase_if(next, [&](const Group &group) { return waits(group, listened); });
    next.insert(next.end(), still_joined.begin(), still_joined.end());
    return next;
}

// Sockets stay open while no adapter has the console's address: other adapters still bring packets to this
// machine alone.
bool adapter_came_back()
{
    const int adapter = net_adapter();
    return adapter && adapter != opened_with.adapter;
}

int socket_of(size_t place_in_joined)
{
    return sockets.fds[place_in_joined / GROUPS_PER_SOCKET % size_t(sockets.count)];
}

void leave_old_groups()
{
    for (size_t i = 0; i < joined.size(); ++i)
        if (joined[i].universe && std::ranges::find(listened, joined[i]) == listened.end()) {
            net_adapter_leave(socket_of(i), htonl(sacn_group(joined[i].universe)), joined[i].adapter);
            joined[i] = {};
        }
}

// Each socket joins its part of the groups and hears no others.
void join_groups()
{
    port_sockets_hear_only_joined(sockets);
    leave_old_groups();
    for (const Group &group : listened) {
        if (std::ranges::find(joined, group) != joined.end())
            continue;
        const auto room = std::ranges::find(joined, Group{});
        const size_t place = size_t(room - joined.begin());
        if (room == joined.end())
            joined.push_back(group);
        else
            *room = group;
        if (!net_adapter_join(socket_of(place), htonl(sacn_group(group.universe)), group.adapter))
            host_log_debug("sACN - couldn't open requested multicast uni %i", group.universe);
    }
}

void listen_to_universes()
{
    const bool join = !(option_sacn_type & SACN_NO_JOIN);
    const auto by_port_in_use = std::ranges::count(listened, opened_with.adapter, &Group::adapter);
    port_sockets_share(&sockets, join ? Groups::own : Groups::common,
                       port_sockets_for_groups(int(by_port_in_use)));
    if (join)
        join_groups();
}

// The sockets stay open: what they hold already, and the groups that go on, aren't lost.
void follow_universes()
{
    std::vector<Group> next = next_groups();
    if (next == listened)
        return;
    listened = std::move(next);
    sacn_stats_reset();
    port_sockets_add(&sockets, port_sockets_for_groups(int(listened.size())));
    listen_to_universes();
}

bool prepare_output()
{
    sock_set_broadcast(sacn_socket); // how visualisers on this machine are reached
    if (!(option_sacn_type & SACN_TTL1))
        sock_set_multicast_ttl(sacn_socket, 8);
    return net_adapter_send_by(sacn_socket, opened_with.adapter);
}

void close_sockets()
{
    port_sockets_close(&sockets);
    joined.clear();
    sacn_socket = 0;
}

// Whether sources of the same priority are merged. The user's switch counts as it is when first asked for.
bool merges_equal_sources()
{
    if (dmxnet_program.merge_equal_sources)
        return true;
    static const bool wanted = engine_debug_flags & DEBUG_MERGE_SOURCES;
    return wanted;
}

// Changes of source don't count in the second after a reset, while the table of sources fills anew.
bool counts_changes()
{
    return !stats_reset_tick || double(engine_tick - stats_reset_tick) > TICKS_PER_SECOND;
}

void count_packet(const SacnData &data, uint32_t source)
{
    ++dmx_packets_received;
    if (data.universe >= MAX_UNIVERSES)
        return;
    SacnUniverseStats &stats = sacn_stats[data.universe];
    ++stats.packets;
    ++stats.packets_period;
    if (counts_changes()) {
        if (stats.source && stats.source != source) {
            ++stats.source_changes;
            ++stats.source_changes_period;
        }
        stats.source = source;
    }
    stats.tick = engine_tick;
}

struct Rivals {
    int highest_priority; // -1 = no other source
    int equals;           // others of the packet's priority
};

// Finds or makes the packet's entry among the universe's five, and frees those that fell silent. Gives null
// when five others are live.
SacnSource *find_source(SacnSource *sources, const SacnData &data, int priority, Rivals *rivals)
{
    SacnSource *own = nullptr;
    SacnSource *spare = nullptr;
    *rivals = {-1, 0};
    for (SacnSource *source = sources; source < sources + SACN_SOURCES; ++source) {
        if (source->in_use && !memcmp(source->cid, data.cid, SACN_CID_SIZE)) {
            own = source;
            continue;
        }
        if (source->in_use && source->expiry <= engine_tick)
            *source = {};
        if (!source->in_use) {
            spare = spare ? spare : source;
            continue;
        }
        rivals->highest_priority = std::max<int>(rivals->highest_priority, source->priority);
        rivals->equals += source->priority == priority;
    }
    if (own || !spare)
        return own;
    spare->in_use = true;
    memcpy(spare->cid, data.cid, SACN_CID_SIZE);
    return spare;
}

void keep_levels(SacnSource *source, const SacnData &data, int count)
{
    if (!source->levels)
        source->levels = std::make_unique<uint8_t[]>(UNIVERSE_SLOTS);
    memcpy(source->levels.get(), data.levels, size_t(count));
    source->slot_count = count;
}

void write_highest(const SacnSource *sources, int priority, uint8_t *levels)
{
    memset(levels, 0, UNIVERSE_SLOTS);
    for (const SacnSource *source = sources; source < sources + SACN_SOURCES; ++source)
        if (source->in_use && source->priority == priority)
            for (int slot = 0; slot < source->slot_count; ++slot)
                levels[slot] = std::max(levels[slot], source->levels[size_t(slot)]);
}

void merge(int universe, const SacnData &data, int priority, uint32_t ip, uint8_t *buffer)
{
    SacnSource *sources = &sacn_source_slots[universe * SACN_SOURCES];
    Rivals rivals;
    SacnSource *source = find_source(sources, data, priority, &rivals);
    if (!source)
        return;
    source->expiry = engine_tick + SOURCE_TICKS;
    source->ip = ip;
    source->priority = uint8_t(priority);
    // Outranked sources count as received, too: they tell by which port the console is reached.
    universe_mark_received(universe, ip);
    const int count = std::min(data.slot_count, UNIVERSE_SLOTS);
    // The levels of every source are kept, also while it is alone or outranked: a static source may not
    // repeat its levels for a second, and without them the channels would drop as soon as it has to share.
    if (merges_equal_sources())
        keep_levels(source, data, count);
    if (rivals.highest_priority > priority)
        return;

    uint8_t *levels = buffer + universe * UNIVERSE_SLOTS;
    if (rivals.equals && merges_equal_sources())
        write_highest(sources, priority, levels);
    else
        memcpy(levels, data.levels, size_t(count));
}

void apply(const SacnData &data, uint32_t source, uint8_t *buffer)
{
    const int address = data.universe - 1;
    const int priority = std::min<int>(data.priority, MAX_PRIORITY);
    for (int u = universe_first_in(address); u >= 0; u = universe_next_in(u)) {
        if (!(universe_flags[u] & UF_SACN_IN))
            continue;
        // A source of another priority than ours is no conflict.
        if (priority == option_sacn_priority)
            dmx_input_stats(u, source, data.slot_count > 1 ? data.levels[1] : 0, UF_SACN_OUT, address);
        if (universe_flags[u] & (UF_ENABLED | UF_HOT_TAKEOVER)) {
            merge(u, data, priority, source, buffer);
            break;
        }
    }
    universe_note_foreign(address, UF_SACN_OUT, UF_SACN_IN, source);
}

void receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    SacnData data;
    if (!sacn_parse_checked(packet, length, &data) || data.start_code || !data.universe)
        return;
    if (!(net_host_flags & NET_HOST_LOOPBACK) && !memcmp(data.cid, sacn_cid(), SACN_CID_SIZE))
        return;
    count_packet(data, source);
    apply(data, source, buffer);
}
} // namespace

void sacn_stats_reset()
{
    for (SacnUniverseStats &stats : sacn_stats)
        stats = {};
    stats_reset_tick = engine_tick;
}

void sacn_note_output(int universe)
{
    if (universe < 0 || universe >= MAX_UNIVERSES || !counts_changes())
        return;
    SacnUniverseStats &stats = sacn_stats[universe];
    if (!stats.source || stats.source == net_iface_table[NET_IFACE_PRIMARY].address)
        return;
    ++stats.source_changes;
    ++stats.source_changes_period;
}

bool sacn_open_socket()
{
    const bool needed = socket_needed();
    if (!needed)
        net_adapter_forget_trouble();
    const int adapter = needed && net_console_ip ? net_adapter_find() : 0;
    const Opening wanted = {net_settings_in_use(), bind_address(), adapter, option_sacn_type};
    // A new address of the same adapter only concerns sending: the sockets stay open.
    if (adapter && adapter == opened_with.adapter) {
        opened_with.network.ip = wanted.network.ip;
        opened_with.network.mask = wanted.network.mask;
    }
    forget_old_sources(!net_console_ip || wanted.network != opened_with.network);
    if (needed && net_console_ip && !adapter)
        return sacn_socket;
    if (sacn_socket && adapter && wanted == opened_with) {
        net_adapter_send_by(sacn_socket, adapter);
        follow_universes();
        return true;
    }
    close_sockets();
    opened_with = wanted;
    if (needed)
        sacn_stats_reset();
    if (!adapter)
        return false;
    memset(sacn_sequence, 0, sizeof sacn_sequence);
    listened.clear();
    listened = next_groups();
    if (!port_sockets_open(&sockets, SACN_KIND, port_sockets_for_groups(int(listened.size())),
                           bind_address()))
        return false;
    sacn_socket = sockets.fds[0];
    if (!prepare_output()) {
        close_sockets();
        return false;
    }
    listen_to_universes();
    host_log_debug("sACN socket opened ok %s", port_socket_address(sacn_socket));
    return true;
}

int sacn_poll_input(uint8_t *buffer)
{
    if (!universes_use(UF_SACN_IN | UF_SACN_OUT))
        return 0;
    sacn_receive(buffer);
    return 1;
}

int sacn_receive(uint8_t *buffer)
{
    universe_index_refresh();
    // Programs change a universe's address, or look for it at other ports, without opening the socket anew.
    const bool stays = sacn_socket && listened == wanted_groups() && !adapter_came_back();
    if (!stays && !sacn_open_socket())
        return 0;
    port_sockets_read(&sockets, DATAGRAM_SIZE, receive_packet, buffer);
    return 1;
}

void sacn_receive_packet(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer)
{
    universe_index_refresh();
    receive_packet(packet, length, source, buffer);
}
