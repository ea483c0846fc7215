// Decoders of closed clips, for the next ones: to make one anew, with its threads and its memory, takes
// longer than to decode a picture. Only those of converted film: others keep more of a clip than a flush
// takes away.
#pragma once

#include "media/src/playback/decode/av_handles.h"

#include <deque>

class SpareDecoders
{
public:
    void keep(CodecPtr decoder);
    CodecPtr
    take(const AVCodecParameters &clip); // null when there is none for pictures of this kind and size

private:
    std::deque<CodecPtr> decoders; // the oldest first
};
