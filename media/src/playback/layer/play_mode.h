// How a layer plays its clip.
#pragma once

#include <QMetaType>
#include <cstdint>

enum class PlayMode : int32_t {
    ONCE,
    ONCE_BLACK,
    LOOP,
    BOUNCE,
    FIRST_FRAME,
    LAST_FRAME,
    PAUSE,
    NEXT_FRAME,
    ONCE_RESTART_UP, // these four start again when the intensity comes up
    ONCE_BLACK_RESTART_UP,
    LOOP_RESTART_UP,
    BOUNCE_RESTART_UP,
};
Q_DECLARE_METATYPE(PlayMode)

const char *playModeName(PlayMode mode);
// The play mode of a DMX value. The layer of the quick mode only knows "Once" and "Loop".
PlayMode playModeFromValue(unsigned value);
PlayMode quickPlayModeFromValue(unsigned value);
// Whether the frames go on by themselves.
bool playModeMoves(PlayMode mode);
