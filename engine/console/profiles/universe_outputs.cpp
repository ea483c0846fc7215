#include "engine/console/profiles/universe_outputs.h"

#include <algorithm>

#include "engine/console/profiles/automations.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/universes.h"

namespace
{

struct ProtocolPair {
    uint32_t output, input;
};
constexpr ProtocolPair protocol_pairs[] = {
    {UF_SACN_OUT, UF_SACN_IN}, {UF_ARTNET_OUT, UF_ARTNET_IN}, {UF_PATHPORT_OUT, UF_PATHPORT_IN}};

bool is_universe(int universe)
{
    return universe >= 0 && universe < MAX_UNIVERSES;
}

bool input_follows_output(int universe)
{
    return univ_has_output(universe) && uni_setup_flags[universe] & UF_HOT_TAKEOVER;
}

template <typename Test> bool any_of_first(int count, Test test)
{
    for (int universe = 0; universe < std::min(count, MAX_UNIVERSES); ++universe)
        if (test(universe))
            return true;
    return false;
}

} // namespace

int univ_follow_output(int universe)
{
    constexpr int input_set_apart = 3;
    if (!is_universe(universe))
        return 1;
    uint32_t &flags = uni_setup_flags[universe];
    flags &= ~UF_ALL_INPUTS;
    if (!(flags & UF_HOT_TAKEOVER))
        return 1;
    for (const ProtocolPair &pair : protocol_pairs)
        if (flags & pair.output)
            flags |= pair.input;
    if (uni_setup_subnets[universe] & US_SEPARATE_INPUT)
        return 1;
    if (autom_has_dmx_trigger()) {
        uni_setup_subnets[universe] |= US_SEPARATE_INPUT;
        return input_set_apart;
    }
    univ_set_in_address(universe, univ_out_address(universe));
    return 1;
}

uint64_t univ_find_address_clash(uint32_t flags, int address, int own, int ignore_own)
{
    const auto is_named = [flags](const ProtocolPair &pair) { return flags & (pair.output | pair.input); };
    if (std::ranges::count_if(protocol_pairs, is_named) != 1)
        return UNIV_NO_CLASH;
    const ProtocolPair pair = *std::ranges::find_if(protocol_pairs, is_named);
    for (int universe = 0; universe < MAX_UNIVERSES; ++universe) {
        const uint32_t used = uni_setup_flags[universe];
        if (!(used & UF_ENABLED) || (ignore_own && universe == own))
            continue;
        if ((used & pair.output && univ_out_address(universe) == address) ||
            (used & pair.input && univ_in_address(universe) == address))
            return uint64_t(universe) << 32 | 1;
    }
    return UNIV_NO_CLASH;
}

int univ_set_output(int universe, int address, int sacn, int take_over)
{
    if (!is_universe(universe))
        return 0;
    const uint32_t protocol = sacn ? UF_SACN_OUT : UF_ARTNET_OUT;
    const int port_address = sacn ? address - 1 : address;
    int taken = 0;
    for (int other = 0; other < MAX_UNIVERSES; ++other) {
        if (other == universe || !(uni_setup_flags[other] & protocol) ||
            univ_out_address(other) != port_address)
            continue;
        if (!take_over)
            return 1;
        uni_setup_flags[other] &= ~UF_ALL_OUTPUTS;
        univ_follow_output(other);
        taken = 1;
    }
    uni_setup_flags[universe] = (uni_setup_flags[universe] & ~UF_ALL_OUTPUTS) | protocol;
    univ_set_out_address(universe, port_address);
    univ_follow_output(universe);
    host_universes_changed();
    return taken;
}

int univ_has_output(int universe)
{
    return is_universe(universe) && uni_setup_flags[universe] & UF_ALL_OUTPUTS;
}

int univ_any_output(int count)
{
    return any_of_first(count, univ_has_output);
}

int univ_any_input_from_output(int count)
{
    return any_of_first(count, input_follows_output);
}

int univ_input_needs_address(int count)
{
    return any_of_first(count, [](int universe) {
        return input_follows_output(universe) && (!(uni_setup_subnets[universe] & US_SEPARATE_INPUT) ||
                                                  univ_in_address(universe) == univ_out_address(universe));
    });
}
