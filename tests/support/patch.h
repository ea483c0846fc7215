#pragma once

#include <cstdint>
#include <vector>

#include "engine/show/heads/personality.h"
#include "tests/support/data_directory.h"

// An engine of its own size with nothing patched. Make one at the start of a test.
class EmptyPatch
{
public:
    explicit EmptyPatch(int universes = 2);

    DataDirectory data;
};

struct TestChannel {
    uint32_t attribute;
    uint16_t element = 0;
    uint32_t type = 0; // CHAN_TYPE
    uint32_t part = 0;
};

// Makes a loaded fixture type.
Personality *make_personality(const char *manufacturer, const char *name,
                              const std::vector<TestChannel> &channels, uint32_t options = 0);
