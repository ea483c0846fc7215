// The harmless least of palettes and groups that aren't built yet.

#include "engine/palettes/palettes.h"

// Nothing applies palettes one after another, so there is no last one to fan from.
void pal_forget_last_applied() {}
