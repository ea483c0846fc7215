// What both kinds of sound stream write into the log.
#pragma once

#include "media/src/base/layer_log.h"
#include "media/src/base/playback_types.h"

#define TRACE_AUDIO(tag, ...) TRACE_LAYER(LEVEL_AUDIO, tag, __VA_ARGS__)

inline double inSeconds(Pts_us time)
{
    return double(time) / 1e6;
}

bool checkSampleFormat(int format, char tag); // false, and an error in the log, unless it can be played
