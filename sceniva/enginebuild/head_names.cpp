// Names for a console's faders, which Sceniva doesn't have.
#include "engine/programmer/programmer.h"

void head_names_refresh() {}
