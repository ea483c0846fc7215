#pragma once
// Pictures of the stage for cues. Visualisers take them later, under an icon id that is given at once.

#include <cstdint>

bool snapshots_wanted(); // whether the option "Icon size" asks for pictures
// Asks the outside visualiser for a picture, and gives its icon id; 0 when none is linked.
uint32_t citp_new_snapshot();
