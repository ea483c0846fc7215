// The least of the patch that isn't built yet.

#include "engine/patch/patching.h"

Personality *chosen_personality;
