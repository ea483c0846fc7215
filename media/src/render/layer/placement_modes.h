// How a picture fills the screen, and how it is turned over.
#pragma once

#include "media/src/base/playback_types.h"

enum StretchMode : int {
    STRETCH_FILL_SCREEN, // as large as fits, with its own proportions
    STRETCH_FILL_X,
    STRETCH_FILL_Y,
    STRETCH_FILL_XY,
    STRETCH_LAYER_1, // like that layer. The others follow
    STRETCH_MODE_COUNT = STRETCH_LAYER_1 + 8
};

const char *stretchModeName(int mode);
int stretchModeFromValue(uint8_t value);
int stretchLayerIndex(int mode); // LAYER_NONE when it refers to none

using MirrorMode = uint8_t; // the sum of these

constexpr MirrorMode MIRROR_FLIP_H = 1; // LayerGeometry flips,
constexpr MirrorMode MIRROR_FLIP_V = 2;
constexpr MirrorMode MIRROR_H = 4; // the layer's program mirrors.
constexpr MirrorMode MIRROR_V = 8;

const char *mirrorModeName(MirrorMode mode);
MirrorMode mirrorModeFromValue(uint8_t value);
bool mirrorHFlip(MirrorMode mode);
bool mirrorVFlip(MirrorMode mode);
