// An autosave that is asked for begins at once.
#include "engine/showfile/safe/autosave.h"

void autosave_requested()
{
    autosave_step();
}
