// The harmless least of colour calls that aren't built yet.

#include "engine/colour/controllers/head_controllers.h"

void head_controllers_update(Personality *) {}
