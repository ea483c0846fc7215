// What an open media file holds.
#pragma once

#include "media/src/base/playback_types.h"

#include <QSize>
#include <QString>

extern "C" {
#include <libavcodec/codec_id.h>
#include <libavutil/pixfmt.h>
#include <libavutil/rational.h>
#include <libavutil/samplefmt.h>
}

struct MediaInfo {
    QString name;               // folder and file in the library
    int64_t mediaSequence = -1; // of the frames, higher in each file that is opened

    // Pictures. Without any the media runs at 25 frames a second.
    int videoStream = -1;
    AVCodecID videoCodec = AV_CODEC_ID_NONE;
    AVPixelFormat pixelFormat = AV_PIX_FMT_NONE;
    AVColorSpace colourSpace = AVCOL_SPC_UNSPECIFIED;
    AVColorTransferCharacteristic transfer = AVCOL_TRC_UNSPECIFIED;
    QSize size{0, 0};
    bool isTurned = false;        // held another way than it is stored
    bool attachedPicture = false; // there is a cover, which counts as no picture
    AVRational frameRate{1, 1};
    Pts_us frameLength = 0;
    Pts_us startTime = 0;
    uint32_t frameCount = 0;
    uint32_t duration = 0;     // in milliseconds
    bool timesMayJump = false; // in a recording, which then is shorter than they say

    // Sound.
    int audioStream = -1;
    int otherSideStream = -1; // where each side has a track of its own
    AVCodecID audioCodec = AV_CODEC_ID_NONE;
    AVSampleFormat sampleFormat = AV_SAMPLE_FMT_NONE;
    int sampleRate = 0;
    int channels = 0;

    bool isOpen() const { return videoStream >= 0 || audioStream >= 0; }
    MediaMode mode() const { return MediaMode((videoStream >= 0 ? 1 : 0) | (audioStream >= 0 ? 2 : 0)); }
};
