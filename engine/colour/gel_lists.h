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
