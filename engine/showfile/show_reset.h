#pragma once
// Empties what a show holds.

// Forgets every object of the show without freeing it: for the start, and after everything was freed.
// Settings and what runs go back to their defaults.
void show_tables_reset();

void show_settings_reset();
void engine_runtime_reset();
// Lets the programmer override the FX of the playbacks, or not, as the option says.
void prog_apply_overrides_fx();
