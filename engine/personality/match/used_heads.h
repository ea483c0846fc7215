// The fixture types that were used last, newest first.
#pragma once

// Compares the list with a new head index, so that it names only what the library has.
void used_heads_recheck();
