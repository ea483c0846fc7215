/*
 * Keeps the flags and addresses of the DMX universes in two parallel sets of words, one live and
 * one for the set-up. The same helpers serve both, picking the set through a small struct of
 * pointers. An address has 16 bits and is spread over three words, which also hold flags and the
 * mode, so it must be changed through the setters. Changing the mode or the enabled flag writes to
 * the set-up and tells the host; the address setters don't tell it.
 */
#include "engine/show/settings/universes.h"

#include <algorithm>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/engine_size.h"

uint32_t universe_flags[MAX_UNIVERSES];
uint32_t universe_subnets[MAX_UNIVERSES];
uint32_t universe_nets[MAX_UNIVERSES];

uint32_t uni_setup_flags[MAX_UNIVERSES];
uint32_t uni_setup_subnets[MAX_UNIVERSES];
uint32_t uni_setup_nets[MAX_UNIVERSES];
uint32_t uni_unicast_ip[MAX_UNIVERSES];
uint32_t uni_unicast_ip2[MAX_UNIVERSES];
char uni_names[MAX_UNIVERSES][16];

uint8_t *dmx_input_buffer;
uint8_t *dmx_second_buffer;

uint32_t net_console_ip;
uint32_t net_console_mask;
uint16_t net_host_flags;
uint16_t net_takeover_mode;

namespace
{
// Points at the arrays and copies nothing, so a write through it changes the set itself.
struct UniverseWords {
    uint32_t *flags;
    uint32_t *subnets;
    uint32_t *nets;
};
constexpr UniverseWords live = {universe_flags, universe_subnets, universe_nets};
constexpr UniverseWords setup = {uni_setup_flags, uni_setup_subnets, uni_setup_nets};

// Asks whether there is storage for the universe; in_use below has the narrower limit of the
// current count.
bool exists(int universe)
{
    return universe >= 0 && universe < MAX_UNIVERSES;
}

// Empties the field, then fills it, and leaves the other bits alone. Bits of `value` beyond the
// mask are dropped.
void put(uint32_t *word, int shift, uint32_t mask, int value)
{
    *word = (*word & ~(mask << shift)) | (uint32_t(value) & mask) << shift;
}

int out_address(const UniverseWords &words, int u)
{
    if (!exists(u))
        return 0;
    // The high byte lies in bits 8 to 15 of the net word, the next four bits in bits 24 to 27 of
    // the subnet word, the last four at the bottom of the flags. So 0x0100, 0x02000000 and 3 make
    // 0x0123.
    return int((words.nets[u] & 0xFF00) | (words.subnets[u] >> 20 & 0xF0) | (words.flags[u] & 0xF));
}

int in_address(const UniverseWords &words, int u)
{
    if (!exists(u))
        return 0;
    // The input address uses the fields just above those of the output: net bits 16 to 23, subnet
    // bits 28 to 31 and flag bits 4 to 7.
    return int((words.nets[u] >> 8 & 0xFF00) | (words.subnets[u] >> 24 & 0xF0) | (words.flags[u] >> 4 & 0xF));
}

void set_out_address(const UniverseWords &words, int u, int address)
{
    if (!exists(u))
        return;
    // Each shift brings the wanted digits to the bottom and put cuts off the rest, so 0x12345 is
    // stored as 0x2345.
    put(&words.nets[u], 8, 0xFF, address >> 8);
    put(&words.subnets[u], 24, 0xF, address >> 4);
    put(&words.flags[u], 0, 0xF, address);
}

void set_in_address(const UniverseWords &words, int u, int address)
{
    if (!exists(u))
        return;
    put(&words.nets[u], 16, 0xFF, address >> 8);
    put(&words.subnets[u], 28, 0xF, address >> 4);
    put(&words.flags[u], 4, 0xF, address);
}

bool in_use(int universe)
{
    return universe >= 0 && universe < universes_in_use();
}
} // namespace

int universe_out_address(int universe)
{
    return out_address(live, universe);
}

int universe_in_address(int universe)
{
    return in_address(live, universe);
}

void universe_set_out_address(int universe, int address)
{
    set_out_address(live, universe, address);
}

void universe_set_in_address(int universe, int address)
{
    set_in_address(live, universe, address);
}

int univ_out_address(int universe)
{
    return out_address(setup, universe);
}

int univ_in_address(int universe)
{
    return in_address(setup, universe);
}

void univ_set_out_address(int universe, int address)
{
    set_out_address(setup, universe, address);
}

void univ_set_in_address(int universe, int address)
{
    set_in_address(setup, universe, address);
}

// The clamp keeps the loops and checks that rely on this inside the arrays, whatever the count
// says.
int universes_in_use()
{
    return std::clamp(universe_count, 0, MAX_UNIVERSES);
}

bool universes_use(uint32_t flags)
{
    return std::any_of(universe_flags, universe_flags + universes_in_use(),
                       [=](uint32_t word) { return word & flags; });
}

// An enabled universe counts with either direction. One with hot takeover counts for its output
// even while disabled.
bool universes_need_socket(uint32_t in_flag, uint32_t out_flag)
{
    return std::any_of(universe_flags, universe_flags + universes_in_use(), [=](uint32_t word) {
        return (word & UF_ENABLED && word & (in_flag | out_flag)) ||
               (word & UF_HOT_TAKEOVER && word & out_flag);
    });
}

int univ_set_mode(int universe, int mode)
{
    if (!in_use(universe))
        return 0;
    // The same word holds address digits, so only the mode bits may change.
    uni_setup_subnets[universe] = (uni_setup_subnets[universe] & ~US_MODE) | (uint32_t(mode) & US_MODE);
    host_universes_changed();
    return 1;
}

int univ_set_enabled(int universe, int on)
{
    if (!in_use(universe))
        return 0;
    if (on)
        uni_setup_flags[universe] |= UF_ENABLED;
    else
        uni_setup_flags[universe] &= ~UF_ENABLED;
    // Comes after the write, so that the host finds the new state.
    host_universes_changed();
    return 1;
}

int setup_link_query(int a, int b, int c)
{
    return host_cue_stack_link(a, b, c);
}

// A PC has no output ports of its own.
void dmx_ports_refresh() {}

void univ_set_defaults()
{
    for (int universe = 0; universe < MAX_UNIVERSES; ++universe) {
        // The whole words are set before the addresses, because the address setters replace only
        // their own fields. UF_ENABLED is not among these flags.
        uni_setup_flags[universe] = UF_ARTNET_IN | UF_ARTNET_OUT;
        uni_setup_subnets[universe] = 0;
        uni_setup_nets[universe] = 0;
        // Input and output both get the universe's own index: universe 18 is 0x12, so 1 goes into
        // the subnet word and 2 into the flags.
        univ_set_out_address(universe, universe);
        univ_set_in_address(universe, universe);
        uni_names[universe][0] = 0;
        uni_unicast_ip[universe] = 0;
        uni_unicast_ip2[universe] = 0;
    }
}
