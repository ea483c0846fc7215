// The RDM devices that were found, by whichever way they are reached.
//
// Places in the table change when it is sorted or a device goes: keep UIDs, not indexes or pointers. Adding a
// device moves no other.
#pragma once

#include <cstdint>
#include <span>

#include "engine/dmxnet/rdm/protocol/uid.h"
#include "engine/show/edits/links.h"

constexpr int RDM_DEVICES_MAX = 10000; // anybody on the network can report devices
constexpr int RDM_INTERFACES = 5;
constexpr int RDM_VALUE_SIZE = 20;
constexpr uint16_t RDM_NO_ADDRESS = 0xFFFF;
constexpr int RDM_ALL_UNIVERSES = 0xFFFF;

enum RdmDeviceFlags : uint32_t {
    // RdmDevice::route, how a device is reached: whoever finds it writes this anew.
    RDM_ROUTE_DIRECT = 1, // a DMX port of the console
    RDM_ROUTE_ARTNET = 2,
    RDM_ROUTE_RDMNET = 3,
    RDM_ROUTE_LLRP = 4,
    RDM_ROUTE_RESPONDER = 5, // one of the console's own responders
    RDM_ROUTE_MASK = 0x0F,
    RDM_UNIVERSE_KNOWN = 0x10, // the console drives the device's line; else `universe` says nothing
    RDM_FOUND_MASK = 0x1F,
    // RdmDevice::flags has what a device told, and what the console notes about the device. Whoever finds a
    // device sets only RDM_RESPONDING in it. Show files keep `route` and `flags` in one number.
    RDM_IDENTIFYING = 0x20,
    RDM_RESPONDING = 0x40,
    RDM_FACTORY_DEFAULTS = 0x80,
    RDM_CONFLICT = 0x100, // other devices or heads use some of its channels
    RDM_REPATCH_FAILED = 0x200,
    RDM_READDRESS_PENDING = 0x400, // the head follows once the device confirms an address or mode
    RDM_SENT_THERE = 0x1000,       // the device got its address from this console, not at the fixture
};

enum RdmTransferFlags : uint32_t {
    RDM_TRANSFER_CHOSEN = 0x01, // chosen by the host for the next upload
    RDM_TRANSFER_HOST_MARK = 0x02,
    RDM_ORDER_FIRST = 0x04, // the device from which the order along its line will be found
    RDM_ORDER_DONE = 0x08,
    RDM_TRANSFER_STARTED = 0x10,
};

// A new address or mode that the console told a device to take.
struct RdmEdit {
    uint16_t wanted; // 0 = none
    uint8_t unsent;  // SET requests for this value that still wait in the queue
    // Part of readdressing a whole universe: the device keeps its own head, and doesn't take over the one at
    // its new address, since the device there moves on as well.
    bool in_a_row;
    // The first GET for the value after the SET. Replies to earlier ones tell the old value.
    uint8_t asked_with; // transaction number of that GET
    uint64_t asked_at;  // engine tick; 0 = not sent yet
    uint8_t unheard;    // how many replies to GETs for the value were lost
};

// The last move of a head that followed its device. It can be undone, since the address may have been a slip.
struct RdmHeadWay {
    int from; // channel index where the head stood
    int to;   // channel index where it went; 0 = the head hasn't moved
};

struct RdmDevice {
    uint64_t uid;
    uint32_t route;   // RdmDeviceFlags, within RDM_FOUND_MASK
    uint32_t flags;   // RdmDeviceFlags outside RDM_FOUND_MASK
    int interface_id; // the interface with the device's direct port
    int universe;     // the console's, from 0
    int net_universe; // the number of the device's line in Art-Net or sACN
    uint32_t node_ip;
    uint64_t gateway; // UID of the RDMnet gateway that the device is behind
    uint16_t endpoint;
    uint16_t model_id;
    uint16_t product_category;
    uint32_t software_version;
    uint16_t footprint;
    uint8_t personality; // from 1
    uint8_t personality_count;
    uint16_t start_address; // or RDM_NO_ADDRESS
    RdmEdit address_edit;
    RdmEdit personality_edit;
    RdmHeadWay head_way;
    uint64_t stand_in;      // the spare that took over its head while it was silent
    uint16_t order;         // along the cable, 0 = unknown
    uint64_t last_seen;     // engine tick
    uint16_t asked_pid;     // parameter of the last request
    uint8_t asked_number;   // transaction number of the last request
    uint8_t own_numbers;    // first replies in a row that bore the transaction of their request
    uint64_t messages_from; // engine tick before which its queued messages wait
    uint8_t messages_in_a_row;
    uint8_t parts_in_a_row; // replies in a row that brought parts of one list
    uint8_t sensor_count;
    uint8_t curve;
    uint8_t curve_count;
    uint8_t frequency;
    uint8_t frequency_count;
    char manufacturer_label[40];
    char model_description[40];
    char personality_description[40];
    char device_label[33];
    char software_label[33];
    uint8_t node_port;
    uint8_t param_value[RDM_VALUE_SIZE]; // value of rdm_browse_pid
    uint8_t param_value_valid;
    uint32_t iface_id[RDM_INTERFACES]; // in the byte order in which the device sent them
    uint8_t iface_dhcp[RDM_INTERFACES];
    uint8_t iface_netmask[RDM_INTERFACES];
    uint32_t iface_address[RDM_INTERFACES];
    uint32_t transfer_flags; // RdmTransferFlags
};

extern RdmDevice *rdm_device_table;
extern int rdm_device_count;

inline std::span<RdmDevice> rdm_devices()
{
    return {rdm_device_table, size_t(rdm_device_count)};
}

inline RdmDevice *rdm_device_at(int index)
{
    return index >= 0 && index < rdm_device_count ? &rdm_device_table[index] : nullptr;
}

inline uint32_t rdm_route(const RdmDevice &device)
{
    return device.route & RDM_ROUTE_MASK;
}

// A device that answers can be asked and readdressed.
inline bool rdm_is_heard(const RdmDevice &device)
{
    return device.flags & RDM_RESPONDING;
}

// True while a device's address may go to no other one. A device that is switched off keeps its address,
// unless a spare has taken over its head.
inline bool rdm_holds_address(const RdmDevice &device)
{
    return rdm_is_heard(device) || !device.stand_in;
}

// An RDMnet gateway sends all parts of a long reply by itself; elsewhere each is asked for.
inline bool rdm_sends_all_parts(const RdmDevice &device)
{
    return rdm_route(device) == RDM_ROUTE_RDMNET;
}

// Splitters answer RDM, but are no fixtures.
inline bool rdm_is_splitter(const RdmDevice &device)
{
    return rdm_maker(device.uid) == RDM_MAKER_SPLITTER;
}

inline bool rdm_on_universe(const RdmDevice &device, int universe)
{
    return universe == RDM_ALL_UNIVERSES || device.universe == universe;
}

// The next three give null for UID 0, and for a new device when the table is full. `route_flags` are a route,
// with RDM_RESPONDING when the device was heard.
RdmDevice *rdm_find_device(uint64_t uid);
RdmDevice *rdm_find_or_add_device(uint32_t route_flags, uint64_t uid, int universe, int net_universe);
// Adds a device, or replaces the route of a known one.
RdmDevice *rdm_add_device(uint32_t route_flags, int universe, int net_universe, uint64_t uid,
                          uint32_t node_ip, int node_port, int order, int interface_id);

int rdm_append_device(uint64_t uid); // gives the device's index; -1 when the table is full
int rdm_remove_device(int index);
int rdm_clear_device(int index);
void rdm_sort_devices(); // by universe, node, port, place on the cable and UID
void rdm_clear_table();  // with all that is known of the devices

int rdm_count_devices_of_maker(int universe); // relay devices
int rdm_count_responding();
int rdm_max_order(int interface_id, uint32_t node_ip, int node_port);
int rdm_devices_complete(); // 1 when every fixture has told its names and footprint
