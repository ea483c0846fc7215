#pragma once
// The user's options. Each lives in a variable of its own.

#include <cstdint>

enum VisualiserOption : uint32_t {
    VISUALISER_AUTO_INSERT = 0x1, // a newly placed head also gets its stage item
    VISUALISER_AUTO_PREVIS = 0x4,
    VISUALISER_NO_OFFSETS = 0x8,
};

extern uint32_t option_visualiser; // "Visualiser"
