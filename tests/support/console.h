#pragma once

#include <cstdint>
#include <vector>

#include "engine/foundation/vocabulary/fixture.h"
#include "tests/support/patch.h"

// A console with heads 1 to n of one fixture type, one behind another from channel 1.
class Console
{
public:
    Console(int heads, const std::vector<TestChannel> &channels, uint32_t options = 0);

    int channel(int head, int offset = 0) const { return (head - 1) * person->channel_count + 1 + offset; }

    EmptyPatch patch;
    Personality *person;
};

// Types a line and presses ENTER.
int type(const char *line);
