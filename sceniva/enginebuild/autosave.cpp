// Sceniva saves a show only when the user or a console asks for it.
#include "engine/showfile/safe/autosave.h"

void autosave_requested() {}
