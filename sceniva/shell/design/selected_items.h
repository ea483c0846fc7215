#pragma once

#include <cstdint>
#include <vector>

using SelectedItems = std::vector<uint32_t>; // item ids, in the order in which they were selected
