// Finds in which order devices sit along a DMX cable, with the help of line equipment of two kinds: segment
// splitters ("nano" devices, each with a "lamp" behind it) tell what lies behind them, and relay devices cut
// the line one after another. The result is each device's `order`.
#pragma once

#include <cstdint>

struct RdmDevice;
struct RdmMessage;

// Readies the splitters, then starts a discovery. The text is for the user; null without the option.
const char *rdm_request_device_order(int universe);
void rdm_start_prepare_discovery();
int rdm_request_relay_order();
int rdm_chauvet_devices_found(); // always 0: no procedure is started yet

// Broadcasts to the splitters on every port.
void rdm_nano_prepare();
void rdm_nano_expose(int variant);
void rdm_nano_isolate(int isolate); // sends PID_NANO_ISOLATE or, with 0, PID_NANO_CONNECT

// A host that offers these checks gives rdm_proc_start their first step.
constexpr int RDM_SPLITTER_ORDER_FIRST_STEP = 11;
constexpr int RDM_RELAY_ORDER_FIRST_STEP = 12;

void rdm_prepare_discovery();
void rdm_nano_order_step();
void rdm_relay_order_step();

// Replies and their absence. The first gives 0 for a reply that isn't about the order.
int rdm_dor_receive(uint32_t route_flags, int universe, int net_universe, const RdmMessage &reply);
void rdm_dor_got_device_info(uint64_t uid);
void rdm_dor_got_count(const RdmMessage &reply);
void rdm_dor_timeout();

void rdm_set_relay(const RdmDevice *line, int closed); // every relay on the line of this device
void rdm_get_relay_count(const RdmDevice *device);

// ---- What both procedures share ----

// The line that is put in order.
extern uint32_t dor_node_ip;
extern uint8_t dor_node_port;
extern int dor_interface;
extern int dor_retries;
// The four arguments of "%i.%i.%i.%i" and the line's port.
#define DOR_LINE_PARTS                                                                                       \
    uint8_t(dor_node_ip), uint8_t(dor_node_ip >> 8), uint8_t(dor_node_ip >> 16), uint8_t(dor_node_ip >> 24), \
        dor_node_port

void rdm_dor_mark_first_devices(uint16_t maker, int universe); // the first device of `maker` in each universe
RdmDevice *rdm_dor_next_first_device();                        // gives each marked device once, then null
void rdm_dor_take_line(const RdmDevice &device);
void rdm_dor_forget_line();
bool rdm_dor_waited(); // true on every 34th call
void rdm_dor_finish();
