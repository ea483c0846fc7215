/*
 * Holds the one shared tick counter, which starts at zero.
 */
#include "engine/foundation/time/engine_tick.h"

uint64_t engine_tick;
