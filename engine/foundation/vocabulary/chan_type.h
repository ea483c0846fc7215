#pragma once

#include <cstdint>

// CHAN_TYPE: the flag word of a personality channel and of a head record.
enum CHAN_TYPE : uint32_t {
    CHAN_HTP = 0x1,
    CHAN_LTP = 0x2,
    CHAN_16BIT = 0x4, // coarse channel of a 16-bit pair
    CHAN_16LO = 0x8,  // its fine channel

    // Two-bit field: the attribute's class. 0 is intensity.
    CHAN_CLASS_MASK = 0x30,
    CHAN_BEAM = 0x10,
    CHAN_COL = 0x20,
    CHAN_POS = 0x30,

    CHAN_INV = 0x100,
    CHAN_FLIP = 0x200, // on pan: swapped with tilt; on a first channel: elements mirrored
    CHAN_INPUT = 0x400,
    CHAN_OVERIDE = 0x800,
    CHAN_DIMMER_CURVE = 0x1000,
    CHAN_RGB = 0x2000,
    CHAN_FLIP_TILT = 0x4000,
    CHAN_INSTANT = 0x8000,
    CHAN_WAVE_GRID = 0x10000,
    CHAN_SLOW_ENC = 0x20000,
    CHAN_UNPATCHED = 0x40000,  // kept in the table without DMX output
    CHAN_EXTRA_CHAN = 0x80000, // record at a further DMX address of a head
    CHAN_MULT = 0x100000,
    CHAN_WAVE_GRID2 = 0x200000,
    CHAN_MULTI_HEAD = 0x400000,  // multi-element head ...
    CHAN_MULTI_FIRST = 0x800000, // ... its first part ...
    CHAN_MULTI_MAIN = 0x1000000, // ... and its main part
    CHAN_24BIT = 0x2000000,
    CHAN_DUP_REP = 0x4000000, // repeats the first element's channel
    CHAN_USER_BLOCKED = 0x8000000,
    CHAN_DUP_FIRST = 0x10000000,   // is repeated by other elements
    CHAN_IGNORE = 0x20000000,      // master intensity beside element intensities
    CHAN_INDEPENDENT = 0x40000000, // element channel that does not repeat element 1
    CHAN_NO_SELECT = 0x80000000,
};
