// The harmless least of patch calls that aren't built yet.

#include "engine/patch/edit/programmer_fx.h"
#include "engine/patch/edit/programming.h"
#include "engine/patch/patching.h"

Personality *chosen_personality;

int head_spread_elements_all(int)
{
    return 0;
}

int prog_fx_remove_channel(int)
{
    return 0;
}

void prog_fx_remove_head(int) {}
