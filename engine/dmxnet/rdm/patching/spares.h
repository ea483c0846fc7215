// Heads that pass from one device to another. That only happens when the user asks for all to be put right,
// who is told of each.
#pragma once

#include <vector>

struct RdmDevice;

// Finds the heads of responding devices that have none: a free one at their address, the one that a spare had
// taken over while they were off, or that of a silent device whose place they take.
void rdm_find_heads_of(const std::vector<RdmDevice *> &devices);
