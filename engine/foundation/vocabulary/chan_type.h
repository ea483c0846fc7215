#pragma once

#include "engine/foundation/vocabulary/names.h"

// Flags of a personality's channels and of the head records made from them.
// clang-format off
#define CHAN_TYPE_LIST(X) \
    X(0x1, CHAN_HTP, "HTP")                        /* highest takes precedence */ \
    X(0x2, CHAN_LTP, "LTP")                        /* latest takes precedence */ \
    X(0x4, CHAN_16BIT, "16BIT")                    /* coarse channel of a 16-bit pair */ \
    X(0x8, CHAN_16LO, "16LO")                      /* its fine channel */ \
    X(0x10, CHAN_BEAM, "BEAM") \
    X(0x20, CHAN_COL, "COL") \
    X(0x30, CHAN_POS, "POS") \
    X(0x100, CHAN_INV, "INV") \
    X(0x200, CHAN_FLIP, "FLIP")                    /* on pan: swapped with tilt; on a first channel: elements mirrored */ \
    X(0x400, CHAN_INPUT, "INPUT") \
    X(0x800, CHAN_OVERIDE, "OVERIDE") \
    X(0x1000, CHAN_DIMMER_CURVE, "DIMMER_CURVE") \
    X(0x2000, CHAN_RGB, "RGB") \
    X(0x4000, CHAN_FLIP_TILT, "FLIP_TILT") \
    X(0x8000, CHAN_INSTANT, "INSTANT") \
    X(0x10000, CHAN_WAVE_GRID, "WAVE_GRID") \
    X(0x20000, CHAN_SLOW_ENC, "SLOW_ENC") \
    X(0x40000, CHAN_UNPATCHED, "UNPATCHED")        /* kept in the table without DMX output */ \
    X(0x80000, CHAN_EXTRA_CHAN, "EXTRA_CHAN")      /* record at a further DMX address of a head */ \
    X(0x100000, CHAN_MULT, "MULT") \
    X(0x200000, CHAN_WAVE_GRID2, "WAVE_GRID2") \
    X(0x400000, CHAN_MULTI_HEAD, "MULTI_HEAD")     /* multi-element head ... */ \
    X(0x800000, CHAN_MULTI_FIRST, "MULTI_FIRST")   /* ... its first part ... */ \
    X(0x1000000, CHAN_MULTI_MAIN, "MULTI_MAIN")    /* ... and its main part */ \
    X(0x2000000, CHAN_24BIT, "24BIT") \
    X(0x4000000, CHAN_DUP_REP, "DUP_REP")          /* repeats the first element's channel */ \
    X(0x8000000, CHAN_USER_BLOCKED, "USER_BLOCKED") \
    X(0x10000000, CHAN_DUP_FIRST, "DUP_FIRST")     /* is repeated by other elements */ \
    X(0x20000000, CHAN_IGNORE, "IGNORE")           /* master intensity beside element intensities */ \
    X(0x40000000, CHAN_INDEPENDENT, "INDEPENDENT") /* element channel that does not repeat element 1 */ \
    X(0x80000000, CHAN_NO_SELECT, "NO_SELECT")
// clang-format on
enum CHAN_TYPE : uint32_t { CHAN_TYPE_LIST(VOCABULARY_CONSTANT) };

// BEAM, COL and POS are values of one two-bit field: the class of the channel's attribute. 0 is intensity.
constexpr uint32_t CHAN_CLASS_MASK = 0x30;
constexpr uint32_t CHAN_DIM = 0;

QString debug_text_chan_type(uint32_t flags);
