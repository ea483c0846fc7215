#pragma once
// What the "Media" thread needs of the engine, which runs on another thread.

#include <cstdint>

struct EngineView {
    uint64_t tick;
    uint32_t address; // of the primary network interface, in network byte order
    uint32_t mask;
    uint16_t host_flags; // NetHostFlags
    bool system_ttl;     // multicast packets live as long as the system lets them
    bool operator==(const EngineView &) const = default;
};

// Any thread may ask. The engine's own brings it up to date in each pass.
EngineView engine_view();
void engine_view_update();
