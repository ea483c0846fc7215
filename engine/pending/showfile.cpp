// The harmless least of show-file calls that aren't built yet.

#include "engine/showfile/options.h"
#include "engine/showfile/safe/autosave.h"
#include "engine/showfile/show_file.h"

uint16_t engine_refresh_flags;
uint32_t option_visualiser;

void show_mark_changed(int) {}
