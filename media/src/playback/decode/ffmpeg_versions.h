/*
 * Answers the same four questions about frames, codecs and streams on both sides of libavutil
 * 58.29.100: from flags, the codec's descriptor and its parameters from there on, and from the
 * older fields below it.
 */
#pragma once
// What FFmpeg 6.1 calls by other names than the versions before it. The old names go with FFmpeg 8.

#include <cstdint>
#include <span>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#if LIBAVUTIL_VERSION_INT >= AV_VERSION_INT(58, 29, 100)

inline bool av_is_key_frame(const AVFrame &frame)
{
    return frame.flags & AV_FRAME_FLAG_KEY;
}

inline bool av_is_interlaced(const AVFrame &frame)
{
    return frame.flags & AV_FRAME_FLAG_INTERLACED;
}

inline int av_ticks_per_frame(const AVCodecContext &codec)
{
    // Codecs that can code single fields count two ticks to a frame. Without a descriptor it is 1.
    return codec.codec_descriptor && codec.codec_descriptor->props & AV_CODEC_PROP_FIELDS ? 2 : 1;
}

inline std::span<const uint8_t> av_stream_side_data(const AVStream &stream, AVPacketSideDataType type)
{
    const AVCodecParameters &codec = *stream.codecpar;
    const AVPacketSideData *found =
        av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, type);
    // The span borrows the stream's memory, so it mustn't outlive the stream. It is empty when
    // there is no such side data.
    return found ? std::span<const uint8_t>(found->data, found->size) : std::span<const uint8_t>();
}

#else

inline bool av_is_key_frame(const AVFrame &frame)
{
    return frame.key_frame;
}

inline bool av_is_interlaced(const AVFrame &frame)
{
    return frame.interlaced_frame;
}

inline int av_ticks_per_frame(const AVCodecContext &codec)
{
    return codec.ticks_per_frame;
}

inline std::span<const uint8_t> av_stream_side_data(const AVStream &stream, AVPacketSideDataType type)
{
    size_t size = 0;
    const uint8_t *data = av_stream_get_side_data(&stream, type, &size);
    return {data, data ? size : 0};
}

#endif
