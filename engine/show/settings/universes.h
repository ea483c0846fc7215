#pragma once
// What every DMX protocol shares: which universe goes where, and the console's own network settings.
// IPv4 words are in network byte order (first octet in the lowest byte).

#include <cstdint>

constexpr int MAX_UNIVERSES = 400;
constexpr int UNIVERSE_SLOTS = 512;

// Flags word. Bits 0-3 are the output universe, bits 4-7 the input universe of the port address.
enum UniverseFlags : uint32_t {
    UF_SHOWNET_IN = 0x00001000,
    UF_SACN_OUT = 0x00002000,
    UF_SACN_IN = 0x00004000,
    UF_LUMENRADIO_OUT = 0x00010000,
    UF_RKUSB_OUT = 0x00020000,
    UF_RKDIRECT_OUT = 0x00040000,
    UF_SHOWNET_OUT = 0x00080000,
    UF_ARTNET_IN = 0x00100000,
    UF_PATHPORT_IN = 0x00800000,
    UF_ARTNET_OUT = 0x01000000,
    UF_RKWING_OUT = 0x04000000,
    UF_PATHPORT_OUT = 0x08000000,
    UF_HOT_TAKEOVER = 0x20000000, // while not enabled, the universe listens on its protocol's input
    UF_CITP_VIS = 0x40000000,
    UF_ENABLED = 0x80000000,
};
constexpr uint32_t UF_ALL_OUTPUTS = 0x09082000;
constexpr uint32_t UF_ALL_INPUTS = 0x0090D000;

// Nets word. Bits 0-3 are the zone, bits 8-15 the output net, bits 16-23 the input net.
constexpr uint32_t UN_ZONE = 0x0000000F;
constexpr uint32_t UN_VISUALISER = 0x01000000; // also send to the visualiser's address

// Subnets word. Bits 24-27 are the output sub-net, bits 28-31 the input sub-net.
constexpr uint32_t US_VIS_LOCAL = 0x00000001; // the visualiser runs on this machine
constexpr uint32_t US_LUMENRADIO = 0x00000002;
constexpr uint32_t US_MODE = 0x00000078;
constexpr uint32_t US_MODE_RDM_RESPONDER = 0x00000060; // the console answers RDM for its own patch
constexpr uint32_t US_DRAVIK = 0x00200000;
constexpr uint32_t US_SEPARATE_INPUT = 0x00400000; // the input address is kept apart from the output address

// Live copy: what senders and receivers act on. The program fills it.
extern uint32_t universe_flags[MAX_UNIVERSES];
extern uint32_t universe_subnets[MAX_UNIVERSES];
extern uint32_t universe_nets[MAX_UNIVERSES];

// Set-up copy: the console's own universes, kept with the show.
extern uint32_t uni_setup_flags[MAX_UNIVERSES];
extern uint32_t uni_setup_subnets[MAX_UNIVERSES];
extern uint32_t uni_setup_nets[MAX_UNIVERSES];
extern uint32_t uni_unicast_ip[MAX_UNIVERSES]; // 0 = none
extern uint32_t uni_unicast_ip2[MAX_UNIVERSES];
extern char uni_names[MAX_UNIVERSES][16];

// Levels from the network, and the levels that visualisers get from a session's master. Each holds
// channel_count bytes, universe u from u * 512 on. The program allocates both.
extern uint8_t *dmx_input_buffer;
extern uint8_t *dmx_second_buffer;

enum NetHostFlags : uint16_t {
    NET_HOST_LOOPBACK = 0x1, // fall back to 127.0.0.1, accept own packets
    NET_HOST_STRICT = 0x2,   // bind to the own address only
    NET_HOST_SACN_ON_CONTROL = 0x4,
    NET_HOST_ARTNET_ON_CONTROL = 0x8,
};
constexpr uint16_t TAKEOVER_INHIBIT_OUTPUTS = 4;

// The settings in use. The program fills them.
extern uint32_t net_console_ip; // 0 = no network: every DMX socket stays closed
extern uint32_t net_console_mask;
extern uint16_t net_host_flags;
extern uint16_t net_takeover_mode; // 0 to 5, as the option "Hot takeover mode"

// Port addresses: net * 256 + sub-net * 16 + universe. sACN universe = port address + 1.
// `universe_` works on the live copy, `univ_` on the set-up copy. Outside 0-399 a getter gives 0.
int universe_out_address(int universe);
int universe_in_address(int universe);
void universe_set_out_address(int universe, int address);
void universe_set_in_address(int universe, int address);
int univ_out_address(int universe);
int univ_in_address(int universe);
void univ_set_out_address(int universe, int address);
void univ_set_in_address(int universe, int address);

int universes_in_use(); // universe_count, at most 400
// Whether any universe has one of these live flags.
bool universes_use(uint32_t flags);
// Whether any universe sends or receives by a protocol.
bool universes_need_socket(uint32_t in_flag, uint32_t out_flag);

// Changes of the set-up. Each gives 1, or 0 for a universe that isn't in use.
int univ_set_mode(int universe, int mode);
int univ_set_enabled(int universe, int on);
void univ_set_defaults();
int setup_link_query(int a, int b, int c);
