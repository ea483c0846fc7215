/*
 * Holds the shared variables of the show state, zero at start.
 */
#include "engine/show/edits/show_state.h"

uint16_t engine_refresh_flags;
char load_progress_text[200];
char show_file_name[160];
uint16_t file_writes_off;
