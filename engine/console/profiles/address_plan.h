#pragma once
// Where heads would go if they were laid out again, one behind another. The patch isn't changed.

#include <cstdint>
#include <utility>
#include <vector>

enum AddressPlanFlag : uint32_t {
    ADDRESS_PLAN_NO_ROOM = 0x1, // the heads don't fit: no placements
    ADDRESS_PLAN_SKIPPED = 0x2, // the plan passes over other heads
};

struct AddressPlan {
    uint32_t flags = 0;
    std::vector<std::pair<uint32_t, uint32_t>> placements; // head number and first channel
};

// The universe counts from 1. Numbers that no head has are left out.
AddressPlan patch_plan_addresses(int start, int last_universe, const std::vector<uint32_t> &head_numbers);
