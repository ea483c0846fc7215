#pragma once
// The engine's clock. The program counts it up after every pass (30 ms in Vendrel, 40 ms in Sceniva), and
// every period of the engine is measured in it as if a pass took 30 ms.

#include <cstdint>

extern uint64_t engine_tick;

constexpr double TICKS_PER_SECOND = 33.3333;
