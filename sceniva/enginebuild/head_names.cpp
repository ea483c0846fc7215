// Names for a console's faders, which Sceniva doesn't have.
#include "engine/show/programmer/programmer.h"

void head_names_refresh() {}
