// The harmless least of patch calls that aren't built yet.

#include "engine/patch/edit/programming.h"
#include "engine/patch/patching.h"

Personality *chosen_personality;

int head_spread_elements_all(int)
{
    return 0;
}
