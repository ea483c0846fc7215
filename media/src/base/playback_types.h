// The small types that layers, clock and window exchange, also as queued signals.
#pragma once

#include <QMetaType>
#include <cstdint>

using SequenceNumber = quint64; // the clock's count of frames
using FrameNumber = quint32;    // a frame of a clip, counted from 0
using Pts_us = qint64;          // presentation time in microseconds

enum LayerIndex : int32_t { // 0 to 7 are the media layers
    LAYER_TEXT = 8,
    LAYER_OUTPUT = 9,
    LAYER_HUD = 11,
    LAYER_NONE = 9999,
};
constexpr int MEDIA_LAYER_COUNT = 8;

// The streams of the open media.
enum class MediaMode : int32_t { NONE, VIDEO, AUDIO, VIDEO_AND_AUDIO };

// The report of a layer whenever it has decided on a picture.
struct PlaybackStatus {
    const char *name = ""; // a text of the layer, which lives as long as the layer
    uint32_t start = 0;
    uint32_t current = 0;
    uint32_t end = 0;
    uint32_t count = 0;
};

Q_DECLARE_METATYPE(LayerIndex)
Q_DECLARE_METATYPE(MediaMode)
Q_DECLARE_METATYPE(PlaybackStatus)
