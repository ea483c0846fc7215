// The console's universes in its set-up. Their fields are in several places of the record.
#pragma once

#include <bitset>

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/records/chosen_fields.h"
#include "engine/showfile/records/setup_record.h"

// The universes that take their settings from the file: all, or with SETUP_MERGE_UNIVERSES those that the
// file sends out.
struct UniverseChoice {
    explicit UniverseChoice(uint32_t groups)
        : all(groups & SETUP_UNIVERSES), merge(!all && groups & SETUP_MERGE_UNIVERSES)
    {
    }

    uint32_t group(int universe) const
    {
        return universe < MAX_UNIVERSES && (all || merged[size_t(universe)]) ? EVERY_GROUP : NO_GROUP;
    }

    bool all;
    bool merge;
    std::bitset<MAX_UNIVERSES> merged;
    uint16_t count = 0; // in the record
    uint32_t old_subnet = 0;
};

// Runs through the universes of the record. Those beyond MAX_UNIVERSES are dropped.
template <typename Fields, typename Each>
void each_universe(Fields &fields, const UniverseChoice &universes, Each each)
{
    for (int universe = 0; universe < universes.count && fields.more(); ++universe)
        each(universe, std::min(universe, MAX_UNIVERSES - 1));
}

// `word` with the bits of `mask` taken from `stored`.
inline uint32_t with_bits(uint32_t word, uint32_t mask, uint32_t stored)
{
    return (word & ~mask) | (stored & mask);
}

template <typename Fields> void universe_flags_fields(Fields &fields, UniverseChoice &universes)
{
    constexpr uint32_t merged_bits = 0x0998F0FF; // the protocols and the universe's own part of the addresses
    fields.in(EVERY_GROUP);
    fields.hex(universes.count);
    each_universe(fields, universes, [&](int universe, int index) {
        uint32_t &word = uni_setup_flags[index];
        uint32_t stored = word;
        fields.hex(stored);
        if (universe >= MAX_UNIVERSES)
            return;
        if (universes.all) {
            word = stored & UF_HOT_TAKEOVER ? stored & ~uint32_t(UF_ENABLED) : stored;
        } else if (universes.merge && stored & UF_ALL_OUTPUTS) {
            universes.merged.set(size_t(universe));
            word = with_bits(word, merged_bits, stored);
        }
    });
}

// Up to version 21, all universes shared one sub-net.
inline void set_old_subnet(uint32_t subnet, int count)
{
    for (int universe = 0; universe < std::min(count, MAX_UNIVERSES); ++universe)
        uni_setup_subnets[universe] |= (subnet & 0xF) << 24 | subnet << 28;
}

template <typename Fields> void universe_net_fields(Fields &fields, const UniverseChoice &universes)
{
    constexpr uint32_t subnet_bits = 0xFF000000;
    constexpr uint32_t net_bits = 0x00FFFF00;
    constexpr uint32_t live_bits = 0x001F0004;
    fields.in(EVERY_GROUP);
    each_universe(fields, universes, [&](int universe, int index) {
        uint32_t subnets = uni_setup_subnets[index], nets = uni_setup_nets[index];
        fields.words(subnets, nets);
        if (!universes.group(universe))
            return;
        uni_setup_subnets[index] =
            universes.all ? subnets & ~live_bits : with_bits(uni_setup_subnets[index], subnet_bits, subnets);
        uni_setup_nets[index] = universes.all ? nets : with_bits(uni_setup_nets[index], net_bits, nets);
    });
    if (!universes.all)
        return;
    setup_universe_count = std::max<uint16_t>(setup_universe_count, 8);
    if (!fields.since(FV_KESTO_ART_SUBNETS))
        set_old_subnet(universes.old_subnet, universes.count);
}

template <typename Fields> void universe_unicast_fields(Fields &fields, const UniverseChoice &universes)
{
    each_universe(fields, universes, [&](int universe, int index) {
        fields.in(universes.group(universe));
        fields.hex(uni_unicast_ip[index]);
    });
}

template <typename Fields> void universe_name_fields(Fields &fields, const UniverseChoice &universes)
{
    each_universe(fields, universes, [&](int universe, int index) {
        fields.in(fields.since(FV_KESTO_UNI_NAME) ? universes.group(universe) : NO_GROUP);
        fields.hex(uni_unicast_ip2[index]);
        fields.text(uni_names[index]);
        fields.line_end();
    });
}

// Files up to version 49 had 32 universes. The others get the settings of a new console.
inline void reset_later_universes()
{
    for (int universe = 32; universe < MAX_UNIVERSES; ++universe) {
        uni_setup_flags[universe] = UF_ARTNET_IN | UF_ARTNET_OUT;
        uni_setup_subnets[universe] = uni_setup_nets[universe] = 0;
        univ_set_out_address(universe, universe);
        univ_set_in_address(universe, universe);
        uni_unicast_ip[universe] = uni_unicast_ip2[universe] = 0;
    }
}
