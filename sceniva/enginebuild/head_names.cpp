// Names for a console's faders, which Sceniva doesn't have.
#include "engine/foundation/host/variants.h"
#include "engine/show/programmer/programmer.h"

void head_names_refresh() {}
