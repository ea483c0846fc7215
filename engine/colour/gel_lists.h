#pragma once
// What the files of the gel catalogue share. Everyone else uses gels.h.

#include <map>

#include "engine/colour/gels.h"

struct GelPlace {
    int kind, index;
};

// Every gel by its code.
const std::map<uint16_t, GelPlace> &gel_catalogue_map();

std::span<const GelRecord> user_gels_table(int kind);

// From 0xRRGGBB to the order of a gel's colours, which have red in the low byte. And back.
constexpr uint32_t gel_colour_swap(uint32_t colour)
{
    return (colour >> 16 & 0xFF) | (colour & 0xFF00) | (colour & 0xFF) << 16;
}
