#pragma once
// Pictures of the stage for cues. Visualisers take them later, under an icon id that is given at once.

#include <cstdint>

bool snapshots_wanted();      // option "Icon size"
uint32_t citp_new_snapshot(); // by the outside visualiser; 0 when none is linked
