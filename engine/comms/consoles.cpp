// Finding the consoles on the network, and telling them of this program.

#include "engine/comms/comms.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <tuple>
#include <unistd.h>

#include "engine/comms/home.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/scramble.h"
#include "engine/dmxnet/sockets.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/options.h"

ConsoleInfo console_info[CONSOLE_INFO_COUNT];
void (*comms_answer_announcement)(uint32_t ip);

namespace
{

constexpr int REACH_MASK = 0xf; // flags that keep an announcement on Art-Net
constexpr uint32_t MAY_BE_FOLLOWED = 0x41;

constexpr double SILENT_TICKS = 66.6666;
constexpr uint64_t ANNOUNCE_TICKS = 33;

// The service opens its sockets later than the first announcement goes out.
int announce_socket;

void send_by_broadcast(const uint8_t *record)
{
    if (!announce_socket)
        announce_socket = sock_open_broadcasting(htonl(INADDR_ANY), 0);
    if (!announce_socket)
        return;
    const NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    uint8_t message[COMMS_HEADER_SIZE + ARTNET_CONSOLE_ANNOUNCE_SIZE];
    comms_put_header(message, COMMS_ANNOUNCE, sizeof message);
    memcpy(message + COMMS_HEADER_SIZE, record, ARTNET_CONSOLE_ANNOUNCE_SIZE);
    net_scramble_words(message, sizeof message);
    sock_sendto(announce_socket, primary.address | ~primary.mask, COMMS_UDP_PORT, message, sizeof message);
}

// Copies a text field of fixed size, which may lack its final zero.
template <size_t size> void read_text(char (&text)[size], const uint8_t *from)
{
    memcpy(text, from, size - 1);
    text[size - 1] = 0;
}

ConsoleInfo *entry_of(uint32_t ip)
{
    for (ConsoleInfo &console : console_info)
        if (console.last_seen && console.ip == ip)
            return &console;
    return nullptr;
}

// Two consoles with the same address announce their names in turn, while a renamed console never goes back to
// its old name.
void note_name(ConsoleInfo &console)
{
    auto &[first, second] = console.names;
    const bool is_first = !strcmp(first.text, console.name), is_second = !strcmp(second.text, console.name);
    const bool takes_first = is_first || (!is_second && first.heard <= second.heard);
    auto &name = takes_first ? first : second;
    const uint64_t other_heard = (takes_first ? second : first).heard;
    const bool is_recent = name.heard && double(name.heard) + SILENT_TICKS > double(engine_tick);
    if (is_recent && !is_first && !is_second)
        return; // a third console at this address is left out
    if (is_recent && other_heard >= name.heard)
        console.shared = engine_tick;
    memcpy(name.text, console.name, sizeof name.text);
    name.heard = engine_tick;
}

// True when a console hasn't answered calls in time. The home has more time, as it may restart, or wait for
// the end of its last link.
bool is_mute(const ConsoleInfo &console)
{
    const double patience = console.ip == comms_home() ? CONSOLE_LOST_TICKS : CONSOLE_CALL_TICKS;
    return console.called && double(console.called) + patience < double(engine_tick);
}

} // namespace

void comms_announce(int flags)
{
    uint8_t record[ARTNET_CONSOLE_ANNOUNCE_SIZE] = {};
    put_le16(record, flags);
    put_le32(record + 4, net_iface_table[NET_IFACE_PRIMARY].address);
    put_le32(record + 8, net_session_id);
    put_le16(record + 12, own_product);
    artnet_send_comms_short(record);
    if (!(flags & REACH_MASK))
        send_by_broadcast(record);
}

int comms_on_console_announce(const uint8_t *record)
{
    if (comms_answer_announcement)
        comms_answer_announcement(get_le32(record + 4));
    return 1;
}

int comms_send_console_info()
{
    return 0; // only consoles have something to tell
}

void comms_update_console_info(const uint8_t *record)
{
    const uint32_t ip = get_le32(record);
    ConsoleInfo *console = entry_of(ip);
    if (!console)
        console = std::find_if(std::begin(console_info), std::end(console_info),
                               [](const ConsoleInfo &entry) { return !entry.last_seen; });
    if (console == std::end(console_info) && ip && ip == comms_home()) { // a full table still takes the home
        console = std::find_if(std::begin(console_info), std::end(console_info),
                               [](const ConsoleInfo &entry) { return entry.ip != show_data_sync_ip; });
        *console = {};
    }
    if (!ip || console == std::end(console_info))
        return;
    console->last_seen = std::max<uint64_t>(engine_tick, 1);
    console->ip = ip;
    console->flags = get_le32(record + 4);
    console->hardware = get_le16(record + 8);
    console->version = get_le16(record + 10);
    console->session = get_le32(record + 12);
    console->user = get_le16(record + 16);
    console->ready = get_le16(record + 18);
    read_text(console->name, record + 20);
    read_text(console->show_file, record + 36);
    note_name(*console);
    console->show = get_le32(record + 204);
}

void comms_drop_silent_consoles(double ticks)
{
    for (ConsoleInfo &console : console_info)
        if (double(console.last_seen) + ticks < double(engine_tick))
            console = {};
}

void comms_age_console_table()
{
    static bool announced;
    static uint64_t announce_tick;
    comms_drop_silent_consoles(SILENT_TICKS);
    if (!option_remote_access || (announced && engine_tick - announce_tick < ANNOUNCE_TICKS))
        return;
    announced = true;
    announce_tick = engine_tick;
    comms_announce(0);
}

uint32_t comms_find_console_ip()
{
    // All visualisers shall find the same console, so the lowest address comes first. Consoles of other
    // subnets come later, as they hardly answer, and those that were called in vain come last, by turns.
    const auto order = [](const ConsoleInfo &console) {
        return std::tuple(!console.ip, is_mute(console) ? console.called : 0,
                          ((console.ip ^ net_console_ip) & net_console_mask) != 0, ntohl(console.ip));
    };
    ConsoleInfo first = {};
    for (const ConsoleInfo &console : console_info)
        if (console.last_seen && console.flags & MAY_BE_FOLLOWED && order(console) < order(first))
            first = console;
    return first.ip;
}

int comms_console_label(uint32_t address, char *buffer)
{
    const ConsoleInfo *console = entry_of(address);
    if (!console) {
        buffer[0] = 0;
        return 0;
    }
    sprintf(buffer, "%s %i.%i.%i.%i", console->name, address & 0xff, address >> 8 & 0xff,
            address >> 16 & 0xff, address >> 24);
    return 1;
}

const ConsoleInfo *comms_console_info(uint32_t address)
{
    return entry_of(address);
}

bool comms_address_is_shared(const ConsoleInfo &console)
{
    return console.shared && double(console.shared) + CONSOLE_LOST_TICKS > double(engine_tick);
}

void comms_note_call(uint32_t address, bool answered)
{
    ConsoleInfo *console = entry_of(address);
    if (console && answered)
        console->called = 0;
    else if (console && (!console->called || (is_mute(*console) && !show_data_sync_ip)))
        // A console called in vain once more goes behind the others.
        console->called = std::max<uint64_t>(engine_tick, 1);
}

bool comms_is_mute(uint32_t address)
{
    const ConsoleInfo *console = entry_of(address);
    return console && is_mute(*console);
}

void comms_forget_console_show(uint32_t address)
{
    if (ConsoleInfo *console = entry_of(address))
        console->show_file[0] = 0;
}

int comms_is_known_console(uint32_t address)
{
    const ConsoleInfo *console = entry_of(address);
    return console && (!net_session_id || console->session == net_session_id);
}

int comms_console_has_show(uint32_t session, int user, uint32_t address)
{
    constexpr double heard_lately = 166.6665;
    const ConsoleInfo *console = entry_of(address);
    return console && double(engine_tick) < double(console->last_seen) + heard_lately &&
           console->session == session && console->user == user && console->ready;
}

void comms_console_name(uint32_t address, char (&name)[sizeof ConsoleInfo::name])
{
    char host[256] = "";
    const ConsoleInfo *console = entry_of(address);
    if (!console && address && address == net_iface_table[NET_IFACE_PRIMARY].address)
        gethostname(host, sizeof host - 1);
    snprintf(name, sizeof name, "%.16s", console ? console->name : host);
}
