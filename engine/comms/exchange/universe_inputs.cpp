// A visualiser listens where the console says that it sends.

#include <algorithm>
#include <array>

#include "engine/comms/exchange/handlers.h"
#include "engine/dmxnet/inputs.h"
#include "engine/show/settings/universes.h"

// True when the universe had another input before.
static bool set_universe_input(int universe, uint32_t input, int address)
{
    // Reads the globals at each call, so the same lambda gives the state before and after the
    // writes.
    const auto words = [universe] {
        return std::array{universe_flags[universe], universe_subnets[universe], universe_nets[universe]};
    };
    const auto before = words();
    // Replaces all flags of the universe; an input of 0 leaves none.
    universe_flags[universe] = input ? UF_ENABLED | input : 0;
    universe_subnets[universe] = 0;
    universe_nets[universe] = 0;
    if (input)
        universe_set_in_address(universe, address);
    return words() != before;
}

int comms_on_type36(int, const CommsMessage &message)
{
    // The index is the kind in the message: 4 gives UF_SACN_IN, 0 switches the input off.
    static constexpr uint32_t inputs[] = {0, UF_ARTNET_IN, UF_PATHPORT_IN, UF_SHOWNET_IN, UF_SACN_IN};
    const int count = message.list_count(12, 4);
    bool changed = false;
    for (int universe = 0; universe < std::min(count, universes_in_use()); ++universe) {
        const int at = 12 + 4 * universe;
        // Universe 3 has its kind at byte 24 and its address at 26; a kind of 5 or more changes
        // nothing.
        if (const uint8_t kind = message.bytes[at]; kind < std::size(inputs))
            changed |= set_universe_input(universe, inputs[kind], message.u16(at + 2));
    }
    // Once after the loop, so a repeated message reopens nothing.
    if (changed)
        dmx_open_inputs();
    return count >= 0;
}
