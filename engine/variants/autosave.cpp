// An autosave that is asked for begins at once.
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/autosave.h"

void autosave_requested()
{
    autosave_step();
}
