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
    int64_t mediaSequence = -1; // the number that the frames carry; it is higher for each file that is opened

    // Pictures. Media without pictures run at 25 frames a second.
    int videoStream = -1;
    AVCodecID videoCodec = AV_CODEC_ID_NONE;
    AVPixelFormat pixelFormat = AV_PIX_FMT_NONE;
    AVColorSpace colourSpace = AVCOL_SPC_UNSPECIFIED;
    AVColorTransferCharacteristic transfer = AVCOL_TRC_UNSPECIFIED;
    QSize size{0, 0};
    bool isTurned = false;        // the picture has to be rotated or flipped for display
    bool attachedPicture = false; // the file has a cover picture, which doesn't count as video
    AVRational frameRate{1, 1};
    Pts_us frameLength = 0;
    Pts_us startTime = 0;
    uint32_t frameCount = 0;
    uint32_t duration = 0; // in milliseconds
    // True for a recording whose times may jump: it is shorter than its duration says.
    bool timesMayJump = false;

    // Sound.
    int audioStream = -1;
    int otherSideStream = -1; // the second track when left and right have one each, else -1
    AVCodecID audioCodec = AV_CODEC_ID_NONE;
    AVSampleFormat sampleFormat = AV_SAMPLE_FMT_NONE;
    int sampleRate = 0;
    int channels = 0;

    bool isOpen() const { return videoStream >= 0 || audioStream >= 0; }
    MediaMode mode() const { return MediaMode((videoStream >= 0 ? 1 : 0) | (audioStream >= 0 ? 2 : 0)); }
};
