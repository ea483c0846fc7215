#pragma once
// Who takes an item along when it moves: what hangs on a truss that is moved must not be moved once more.

#include <cstdint>
#include <vector>

struct StageItem;

const StageItem *vis_carrier_of(const StageItem &item); // the truss or pipe that it hangs on, null = none

// Both lists run from the nearest to the farthest. Where damaged shows have items in a ring, the lowest id
// counts as their top.
std::vector<uint32_t> vis_carriers_of(uint32_t id); // its carrier, that one's carrier, and so on
std::vector<uint32_t>
vis_parents_of(uint32_t id); // all that it is attached to, also where it would stay behind
