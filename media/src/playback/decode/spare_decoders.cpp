/*
 * Hands decoders from closed clips on to later ones: keep() flushes a decoder and queues it, and
 * take() moves out the oldest that fits in codec and size, which its caller then owns.
 */
#include "media/src/playback/decode/spare_decoders.h"

#include <algorithm>

static constexpr size_t MOST_SPARE = 8; // one a layer

void SpareDecoders::keep(CodecPtr decoder)
{
    if (!decoder || decoder->codec_id != AV_CODEC_ID_VP9)
        return;
    avcodec_flush_buffers(decoder.get());
    decoders.push_back(std::move(decoder));
    // A ninth decoder pushes out the one that has waited longest.
    if (decoders.size() > MOST_SPARE)
        decoders.pop_front();
}

CodecPtr SpareDecoders::take(const AVCodecParameters &clip)
{
    const auto spare = std::find_if(decoders.begin(), decoders.end(), [&](const CodecPtr &decoder) {
        return decoder->codec_id == clip.codec_id && decoder->width == clip.width &&
               decoder->height == clip.height;
    });
    if (spare == decoders.end())
        return {};
    CodecPtr decoder = std::move(*spare);
    // The move left a null entry, which the next search would dereference.
    decoders.erase(spare);
    decoder->sample_aspect_ratio = clip.sample_aspect_ratio;
    return decoder;
}
