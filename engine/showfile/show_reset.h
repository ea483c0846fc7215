#pragma once
// Empties what a show holds, and gives its settings their defaults.

#include <cstdint>

#include "engine/show/edits/show_state.h"

constexpr uint32_t NEW_SHOW_KEEPS_MEDIA_SERVERS = 1;

// Clears the whole show: before a load, or for a new one.
void show_new(uint32_t flags);

void show_settings_reset();
void engine_runtime_reset();
// Lets the programmer override the FX of the playbacks, or not, as the option says.
void prog_apply_overrides_fx();

// Names a show that was never saved after the time, in the show folder. Returns the length of the name.
int show_backup_name();
