#pragma once

// Carries the programming of heads along when the patch changes.

// Copies what element 1 of a head holds to its other elements, in the whole show.
int head_spread_elements_all(int channel);
