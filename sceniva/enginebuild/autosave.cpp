// Sceniva saves a show only when the user or a console asks for it.
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/autosave.h"

void autosave_requested() {}
