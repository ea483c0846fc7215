#pragma once
// How a cue's channels play on the heads of a group.

#include <cstdint>

enum LiveCopyMode : uint32_t {
    LIVE_COPY_DIRECT = 0,
    LIVE_COPY_INVERTED = 1,
    LIVE_COPY_SCALED = 2,    // by parameter / 65536
    LIVE_COPY_NO_TARGET = 3, // the parameter is the channel's default value x 256
    LIVE_COPY_MAPPED = 4,    // through the map that the parameter numbers
};

struct LiveCopyEntry {
    uint32_t channel;
    uint32_t mode;
    uint32_t parameter;
};

struct LiveCopy {
    uint32_t entry_count; // one entry for each of the cue's
    LiveCopyEntry *entries;
    uint32_t map_count;
    uint32_t map_size;
    uint8_t *maps; // one after another
};

LiveCopy *alloc_live_copy(uint32_t entry_count, uint32_t map_count, uint32_t map_size);

struct Scene;

struct LiveCopyRequest {
    int group;
};

// Null without such a group or without memory. Free it with mem_free.
LiveCopy *live_copy_build(const LiveCopyRequest *request, const Scene *cue);
