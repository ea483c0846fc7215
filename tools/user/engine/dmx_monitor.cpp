// Shows which DMX levels arrive on this network, on which universe and from whom, and sends levels itself.
//
//   dmx_monitor                              universes 0 to 7 of every protocol
//   dmx_monitor -p sacn -u 0-399             all of one
//   dmx_monitor -p artnet -u 3 --send 255,0,128
//
// It broadcasts, so try it inside tools/stage.

#include <QCommandLineParser>
#include <QCoreApplication>
#include <chrono>
#include <cstdio>
#include <string>
#include <thread>
#include <vector>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/inputs.h"
#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/shownet/shownet.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "tools/common/dmx_network.h"

namespace
{
// Watches or sends DMX on a chosen set of universes, one round every 30 ms. add_universes gives
// each chosen address of each chosen protocol an engine universe of its own, and rows remembers
// which protocol that is. main then sets the number of universes, sizes the level buffers from it,
// opens the network and calls pass until the time is up. When watching, a round polls into input
// and compares it with shown, which holds what was last printed; when sending, it transmits
// output, filled once at the start.
struct Protocol {
    const char *name;
    uint32_t in_flag;
    uint32_t out_flag;
    int first_number; // what the protocol calls port address 0
    int addresses;
};
// The order here decides the engine universes when no protocol is named: with addresses 0 to 7,
// sacn takes universes 0 to 7, artnet 8 to 15, pathport 16 to 23 and shownet 24 to 31. sACN
// address 0 is shown as 1, so its last address, 63998, is shown as 63999.
constexpr Protocol protocols[] = {
    {"sacn", UF_SACN_IN, UF_SACN_OUT, 1, 63999},
    {"artnet", UF_ARTNET_IN, UF_ARTNET_OUT, 0, 32768},
    {"pathport", UF_PATHPORT_IN, UF_PATHPORT_OUT, 0, 128},
    {"shownet", UF_SHOWNET_IN, UF_SHOWNET_OUT, 0, 128},
};

std::vector<const Protocol *> rows; // per engine universe
// The three level buffers share one layout: the universes lie back to back, UNIVERSE_SLOTS apart,
// and slot s of universe u is at u * UNIVERSE_SLOTS + s.
std::vector<uint8_t> input;
std::vector<uint8_t> output;
// Starts as zeros, so the first levels to arrive are listed only where they are not 0.
std::vector<uint8_t> shown;
std::vector<std::string> shown_sources;

std::string ip_text(uint32_t ip)
{
    // Room for the longest address, 15 characters, and its closing zero. The return value is a
    // string of its own, so the buffer may go.
    char text[16];
    return ip_to_text(ntohl(ip), text);
}

// False if nothing matched or the engine has no universe left. Addresses beyond the end of a
// protocol are left out quietly, so 0-399 gives 128 universes for pathport.
bool add_universes(const QString &protocol, int first, int last, bool send)
{
    for (const Protocol &entry : protocols) {
        if (!protocol.isEmpty() && protocol != entry.name)
            continue;
        for (int address = first; address <= last && address < entry.addresses; ++address) {
            const int u = int(rows.size());
            // Tested before anything is added, so u stays a valid index into the engine's tables.
            if (u == MAX_UNIVERSES)
                return false;
            rows.push_back(&entry);
            // Each universe gets one protocol and one direction. That lets sources_of tell the
            // protocol from the row alone.
            universe_flags[u] = UF_ENABLED | (send ? entry.out_flag : entry.in_flag);
            universe_set_in_address(u, address);
            universe_set_out_address(u, address);
        }
    }
    return !rows.empty();
}

// sACN can have several senders at once, each with its priority, so its slots are searched for
// those that have not expired. The other protocols have one address per universe. An empty text
// means that every sACN sender has gone.
std::string sources_of(int u)
{
    if (rows[size_t(u)]->in_flag != UF_SACN_IN)
        return ip_text(universe_source[u]);
    std::string text;
    for (int i = 0; i < SACN_SOURCES; ++i) {
        const SacnSource &source = sacn_source_slots[u * SACN_SOURCES + i];
        if (source.in_use && source.expiry > engine_tick)
            text +=
                (text.empty() ? "" : ", ") + ip_text(source.ip) + " at " + std::to_string(source.priority);
    }
    return text;
}

std::string levels_text(const uint8_t *levels, const uint8_t *before)
{
    constexpr int LISTED = 16;
    std::string text;
    int changed = 0;
    for (int slot = 0; slot < UNIVERSE_SLOTS; ++slot)
        if (levels[slot] != before[slot] && ++changed <= LISTED)
            text.append(" ")
                .append(std::to_string(slot + 1))
                .append("=")
                .append(std::to_string(levels[slot]));
    return changed > LISTED ? text + " and " + std::to_string(changed - LISTED) + " more" : text;
}

// One line for each universe that changed its levels or its sources.
void show_changes()
{
    for (int u = 0; u < universe_count; ++u) {
        const uint8_t *levels = &input[size_t(u * UNIVERSE_SLOTS)];
        uint8_t *before = &shown[size_t(u * UNIVERSE_SLOTS)];
        // A tick of 0 means that nothing has arrived here yet.
        if (!universe_rx_tick[u])
            continue;
        const std::string sources = sources_of(u);
        const std::string text = levels_text(levels, before);
        if (text.empty() && sources == shown_sources[size_t(u)])
            continue;
        // Remembered only when a line is printed, so the next comparison is with what the reader
        // last saw.
        std::copy_n(levels, UNIVERSE_SLOTS, before);
        shown_sources[size_t(u)] = sources;
        printf("%-8s %5d  from %s:%s\n", rows[size_t(u)]->name,
               universe_in_address(u) + rows[size_t(u)]->first_number,
               sources.empty() ? "nobody" : sources.c_str(), text.empty() ? " same levels" : text.c_str());
    }
    // Without this, lines sent into a pipe or a file would wait in the buffer.
    fflush(stdout);
}

void show_nodes()
{
    static int known;
    const int count = artnet_node_count(true);
    if (count == known)
        return;
    known = count;
    printf("Art-Net nodes: %d\n", count);
    // Goes through every place and not just the first count ones, skipping those with an empty
    // text.
    for (int node = 0; node < artnet_max_nodes(); ++node) {
        char text[100];
        if (*artnet_node_text(node, text, sizeof text))
            printf("  %s\n", text);
    }
    fflush(stdout);
}

void pass(bool send)
{
    if (send) {
        sacn_send_all(output.data(), input.data(), 0);
        artnet_send_all(output.data(), input.data(), 0);
        pathport_send_all(output.data(), input.data());
        shownet_send_all(output.data(), input.data());
    } else {
        dmx_poll_inputs(input.data());
        show_changes();
        show_nodes();
    }
    // The tick is the clock for both the expiry of sACN sources and the --seconds limit, so it has
    // to advance in either mode.
    ++engine_tick;
}

// Every universe gets the same levels. Slots beyond the list stay 0, and a part that is no number
// counts as 0.
void fill_output(const QStringList &levels)
{
    for (int u = 0; u < universe_count; ++u)
        for (int slot = 0; slot < std::min<int>(levels.size(), UNIVERSE_SLOTS); ++slot)
            output[size_t(u * UNIVERSE_SLOTS + slot)] = uint8_t(levels[slot].toInt());
}
} // namespace

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    QCommandLineParser options;
    options.setApplicationDescription("Shows which DMX levels arrive and from whom, or sends some.");
    options.addHelpOption();
    options.addOption({{"p", "protocol"}, "sacn, artnet, pathport or shownet; all four without it", "name"});
    options.addOption({{"u", "universes"}, "Port addresses from 0, such as 3 or 0-399", "range", "0-7"});
    options.addOption({"send", "Send these levels, such as 255,0,128", "levels"});
    options.addOption({"seconds", "Stop after so long", "count", "0"});
    options.process(app);

    // A single number is both the first and the last part, so 3 means 3 to 3.
    const QStringList range = options.value("universes").split('-');
    const bool send = options.isSet("send");
    if (!add_universes(options.value("protocol"), range.first().toInt(), range.last().toInt(), send)) {
        fprintf(stderr, "That names no universe, or more than %d\n", MAX_UNIVERSES);
        return 1;
    }
    // Comes before the resizing, which goes by channel_count.
    engine_set_universes(int(rows.size()));
    input.resize(size_t(channel_count));
    output.resize(size_t(channel_count));
    shown.resize(size_t(channel_count));
    shown_sources.resize(rows.size());
    fill_output(options.value("send").split(','));

    // Set before the network is opened, so that it already holds then.
    dmxnet_program.only_watches = !send;
    open_network();
    printf("This is %s\n", ip_text(net_console_ip).c_str());
    fflush(stdout);
    // 0 seconds gives a limit of 0, which the loop takes as no limit.
    const uint64_t last = uint64_t(options.value("seconds").toInt() * TICKS_PER_SECOND);
    auto next = std::chrono::steady_clock::now();
    while (!last || engine_tick < last) {
        pass(send);
        // Counted from the last deadline and not from now, so the time a round takes does not add
        // up to a drift.
        next += std::chrono::milliseconds(30);
        std::this_thread::sleep_until(next);
    }
}
