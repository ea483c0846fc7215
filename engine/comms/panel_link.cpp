/*
 * Exchanges small datagrams with remote panels over one broadcasting UDP socket, and keeps a table
 * of which unit holds which slot. Incoming data runs from poll through reset, which opens the
 * socket if need be, and drain to decode, which hands key lights and names to the host. The
 * functions that send keys and commands build on remote_udp_send, which fails until the socket is
 * open. Opening it again empties the slot table, so units have to be registered after that.
 */
#include "engine/comms/panel_link.h"

#include <algorithm>
#include <string>

#include <strings.h>

#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"

uint16_t remote_panels_enabled;
bool remote_direct_ids;

namespace
{

constexpr int PANEL_PORT = 6554, AUX_PORT = 6550;
constexpr int PANEL_TRAFFIC = 6;
// The limit of 253 keeps length + 2 within the single byte that carries it.
constexpr int PANEL_DATAGRAM_MAX = 1000, PANEL_DATA_MAX = 253;
constexpr int PANEL_READS_PER_POLL = 20;
constexpr char PANEL_MAGIC[] = "TolvSS";
enum PanelField { PANEL_KIND = 9, PANEL_DATA = 10 };
constexpr uint8_t KIND_KEY_LED = 0x40, KIND_NAME = 0x48;
constexpr int CLASS_KEYS = 0x40, CLASS_CONTROL = 1;
constexpr uint32_t WING_OF_SIX = 0x10, WING_SINGLE_UNIT = 0x100;
constexpr int UNITS_PER_WING = 6;

int panel_socket;
int aux_socket;
struct RemoteSlot {
    uint16_t id; // 0 = free
    uint32_t value;
} remote_slots[REMOTE_SLOTS];
std::string assembled;
int assembled_key;

// A panel has four rows of four keys. Each starts at one of the console's key codes.
constexpr int row_keys[] = {0, 10, 20, 39};

// Panel keys count from 0 to 15, row by row: 14 is row 3, column 2, so host key 39 + 2 = 41.
// Higher numbers would read past row_keys.
void take_key_led(const uint8_t *data)
{
    if (data[0] > 1 && data[1] < 16)
        host_set_key_led(row_keys[data[1] / 4] + data[1] % 4, data[2]);
}

void take_name(const uint8_t *data)
{
    // Holds twelve characters, as the last byte stays 0 to end the string. Zeros within become
    // spaces, so that they don't cut the name short.
    char name[13] = {};
    std::replace_copy(data + 1, data + sizeof name, name, uint8_t(0), uint8_t(' '));
    if (data[0] <= 3)
        host_name_changed(data[0], name);
}

int slot_on_wings(int id)
{
    for (int wing = 0; wing < SETUP_WINGS_MAX; ++wing) {
        // In 64 bits the difference is negative for ids below the wing's first one. With a first
        // id of 20 on wing 2, id 23 is unit 3 and gets slot 3 + 6 * 2 = 15.
        const int64_t unit = id - int64_t(wing_table[wing].words_2[0]);
        if (wing_table[wing].flags & WING_OF_SIX && unit >= 0 && unit < UNITS_PER_WING)
            return int(unit) + UNITS_PER_WING * wing;
        if (wing_table[wing].flags & WING_SINGLE_UNIT)
            return 0;
    }
    return REMOTE_NO_SLOT;
}

} // namespace

int remote_udp_open()
{
    std::ranges::fill(remote_slots, RemoteSlot{});
    sock_close(&panel_socket);
    const NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    const uint32_t ip = net_host_flags & NET_HOST_STRICT ? primary.address | ~primary.mask : INADDR_ANY;
    panel_socket = sock_open_broadcasting(ip, PANEL_PORT);
    return panel_socket != 0;
}

void remote_udp_reset()
{
    remote_out_reset();
    // An open socket is kept, as opening it anew would empty the slots at each poll. After a
    // failure the next poll tries again.
    if (!panel_socket)
        remote_udp_open();
}

void remote_udp_decode(const uint8_t *datagram, int length)
{
    // Bytes that a short datagram lacks read as 0, so the handlers can use fixed offsets: a name
    // ends at byte 22, within these 26.
    uint8_t start[PANEL_DATA + 16] = {};
    std::copy_n(datagram, std::min<size_t>(size_t(length), sizeof start), start);
    if (strncasecmp(reinterpret_cast<char *>(start), PANEL_MAGIC, sizeof PANEL_MAGIC - 1))
        return;
    if (start[PANEL_KIND] == KIND_KEY_LED)
        take_key_led(start + PANEL_DATA);
    else if (start[PANEL_KIND] == KIND_NAME)
        take_name(start + PANEL_DATA);
}

int remote_udp_receive()
{
    uint8_t datagram[PANEL_DATAGRAM_MAX];
    uint32_t source;
    const int length = sock_recvfrom(panel_socket, datagram, sizeof datagram, &source);
    // Own broadcasts can come back and are skipped. They still count as read, or the drain would
    // stop at them.
    if (length > 0 && !net_is_own_address(source, NET_SYNC_AND_REMOTE))
        remote_udp_decode(datagram, length);
    return length >= 0;
}

void remote_udp_drain()
{
    for (int i = 0; i < PANEL_READS_PER_POLL && remote_udp_receive(); ++i) {
    }
}

void remote_udp_poll()
{
    if (!remote_panels_enabled)
        return;
    remote_udp_reset();
    remote_udp_drain();
}

bool remote_udp_send(int message_class, int kind, const void *data, int length)
{
    if (!panel_socket || length < 0 || length > PANEL_DATA_MAX)
        return false;
    std::string datagram = PANEL_MAGIC;
    datagram += {'P', char(message_class), char(length + 2), char(kind)};
    datagram.append(length ? static_cast<const char *>(data) : "", size_t(length));
    datagram += {0, 'v', 'l', 'o', 'T'};
    int sent = 0;
    for (const NetAddress &iface : net_iface_list(PANEL_TRAFFIC))
        sent = sock_sendto(panel_socket, iface.address | ~iface.mask, PANEL_PORT, datagram.data(),
                           int(datagram.size()));
    return sent > 0;
}

bool remote_udp_send_pair(int a, int b)
{
    const uint8_t data[] = {uint8_t(a), uint8_t(b)};
    return remote_udp_send(CLASS_KEYS, 128, data, sizeof data);
}

bool remote_udp_send_key(int key, bool on)
{
    for (int row = 0; row < 4; ++row) {
        const int column = key - row_keys[row];
        if (column < 0 || column > 4)
            continue;
        // The two turns of the row cancel out for columns 0 to 3: key 21 is row 2, column 1, so
        // button 5, and is sent as 1 + 2 * 4 = 9.
        const int button = (3 - row) * 4 + column;
        const uint8_t data[] = {uint8_t(button % 4 + (3 - button / 4) * 4), uint8_t(on ? 0 : 0xFF)};
        return remote_udp_send(CLASS_KEYS, 132, data, sizeof data);
    }
    return false;
}

bool remote_udp_send_156()
{
    return remote_udp_send(CLASS_CONTROL, 156, nullptr, 0);
}

bool remote_udp_send_152()
{
    const uint8_t data = 2;
    return remote_udp_send(CLASS_CONTROL, 152, &data, 1);
}

int remote_slot_register(uint8_t id, uint32_t value)
{
    const int slot = remote_direct_ids ? id : slot_on_wings(id);
    if (slot < 0 || slot >= REMOTE_SLOTS)
        return REMOTE_NO_SLOT;
    remote_slots[slot] = {id, value};
    return slot;
}

int remote_slot_of(int id)
{
    // Free slots hold id 0, so a search for 0 can hit one and must not count.
    const RemoteSlot *found = std::ranges::find(remote_slots, id, &RemoteSlot::id);
    return id && found != std::end(remote_slots) ? int(found - remote_slots) : REMOTE_NO_SLOT;
}

bool remote_slot_used(int slot)
{
    return slot >= 0 && slot < REMOTE_SLOTS && remote_slots[slot].id;
}

bool remote_wings_present()
{
    return std::ranges::any_of(
        wing_table, [](const WingSetup &wing) { return wing.flags & (WING_OF_SIX | WING_SINGLE_UNIT); });
}

int remote_out_append(const void *data, int length, int key)
{
    if (length < 0 || length >= PANEL_DATAGRAM_MAX)
        return 0;
    // Data that would go beyond 1000 bytes starts anew, too: 500 bytes after 600 leave just the
    // 500, while 400 would be added.
    if (key != assembled_key || assembled.size() + size_t(length) > PANEL_DATAGRAM_MAX)
        assembled.clear();
    assembled_key = key;
    assembled.append(static_cast<const char *>(data), size_t(length));
    return 1;
}

void remote_out_reset()
{
    assembled.clear();
}

bool remote_set_flag(int value)
{
    return !value;
}

int aux_udp_open()
{
    if (!aux_socket)
        aux_socket = sock_open_broadcasting(INADDR_ANY, AUX_PORT);
    return aux_socket != 0;
}
