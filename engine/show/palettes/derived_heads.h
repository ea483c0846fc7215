#pragma once

#include <cstdint>
#include <vector>

struct Group;

// The heads that a derived group takes from its source: put into an order, then every n-th, a part, a pair
// from both ends, or those of a colour.
std::vector<uint32_t> derived_heads(const Group &derived, const Group &source);
