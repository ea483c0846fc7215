#pragma once

#include <cstdint>

struct Grid;
struct Group;

// Lays the heads of a group out as a new grid: a square of plain heads, or the elements of fixtures that have
// some. A width and a height of 0 are chosen to fit. Null when the heads don't go into the size.
Grid *grid_build_from_heads(const Group *group, int width, int height, uint32_t flags, const Grid *old);
