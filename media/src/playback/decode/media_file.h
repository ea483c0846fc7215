// An open media file with the decoders of its best pictures and its best sound.
#pragma once

#include "media/src/playback/decode/av_handles.h"
#include "media/src/base/media_info.h"

#include <vector>

// The call that failed, and what FFmpeg says about it.
struct AvError {
    const char *context = "<no context>";
    int code = 0;

    explicit operator bool() const { return code != 0; }
    bool isOfDisk() const; // the disk failed, and may be back in a moment. Else the file is damaged
    QString text() const;
};

class MediaFile
{
public:
    enum Wish {
        PICTURES_AND_SOUND,
        SOUND_ONLY,
        ANALYSIS, // takes sound of any kind beside the pictures, and logs nothing
    };

    MediaFile(Wish wish, char tag) : wish(wish), tag(tag) {}
    char logTag() const { return tag; }
    MediaFile(const MediaFile &) = delete;
    ~MediaFile();

    AvError open(const QString &path);

    int readPacket(AVPacket *read);

    // For files that were opened for their sound alone.
    AvError readSound(FramePtr &block);
    AvError seekSound(int64_t microseconds);

    // Beside pictures only sound that needs no decoding is played.
    static bool audioCodecSupported(AVCodecID codec, bool anyAllowed);

    FormatPtr format;
    CodecPtr video;
    CodecPtr audio;
    AVStream *videoStream = nullptr;
    AVStream *audioStream = nullptr;
    // When each picture is decoded, in the stream's time. Empty where the header doesn't list them all.
    std::vector<int64_t> pictureTimes;
    MediaInfo info;
    QString description; // in one line

private:
    AvError openFormat(const QString &path);
    AvError openVideo();
    AvError openVideoDecoder(const AVStream &stream, const AVCodec &decoder);
    AvError openAudio();
    void dropUnsupportedAudio();
    void readVideoTiming(const QString &path);
    void readAudioTiming();
    void listPictures();
    void countFrames(const QString &path);
    int64_t countFromPackets(const QString &path);
    void describeVideo();

    Wish wish;
    char tag;
    bool headerSuffices = false; // the header told all, so no packet was read
    PacketPtr packet{av_packet_alloc()};
};
