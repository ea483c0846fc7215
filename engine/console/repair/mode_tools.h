// Work on the library's files of all modes of one fixture.
#pragma once

#include "engine/show/heads/personality.h"

#include <QByteArray>
#include <memory>

enum ModeCopy : uint32_t {
    MODE_COPY_PHYSICAL = 0x1, // sizes, speeds, angles and the model's ids
    MODE_COPY_LIBRARY_FLAGS = 0x2,
    MODE_COPY_RANGES = 0x4,
    MODE_COPY_PALETTES = 0x8,
    MODE_COPY_EMITTERS = 0x20,
    MODE_COPY_ELEMENTS = 0x40,
};

// Copies from one mode to all others and saves them; returns how many were saved. `first` and `last` choose
// the ranges and palettes. They go to the channels of the same attribute.
int pers_copy_palettes_ranges(const Personality *personality, uint32_t what, int first, int last);

// Opens a file in the head editor and saves it with other library flags. Null when either fails.
Personality *pers_edit_load(const char *path, uint32_t library_flags);

// ---- What tells the modes apart ----

enum ModeFeature : uint32_t {
    MODE_RGB = 0x1,
    MODE_AMBER = 0x2,
    MODE_WHITE = 0x4,
    MODE_POSITION_VECTOR = 0x8, // a channel with which the fixture times its own moves
    MODE_COLOUR_VECTOR = 0x10,
    MODE_BEAM_VECTOR = 0x20,
    MODE_FINE_POSITION = 0x40,
    MODE_FINE_FOLLOWS = 0x80, // each fine channel of pan and tilt follows its coarse one
    MODE_FINE_COLOUR = 0x100,
    MODE_FINE_INTENSITY = 0x200,
};

struct HeadMode {
    char name[PERSON_TEXT_SIZE];
    uint16_t channel_count;
    uint16_t element_count;
    uint32_t features;          // ModeFeature
    uint32_t distinct_features; // features that not every mode has
    QByteArray file_stem;
    QByteArray description; // "26 chans, Pos 16bit"
};

// All but the modes is taken from the first mode.
struct HeadModes {
    int mode_count;
    int wheel_counts[5]; // of colour wheels 1 and 2 and gobo wheels 1 to 3: their icons in `wheel_icons`
    uint32_t wheel_icons[100];
    uint32_t shape;
    float weight;
    uint16_t max_pan;
    uint16_t max_tilt;
    std::unique_ptr<HeadMode[]> modes;
};

std::unique_ptr<HeadModes> head_modes_summary(const char *file_stem); // null when the index lacks the file
