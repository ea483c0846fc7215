// The decoded frames of a layer, oldest first, on their way from the decoder's thread to the one that draws.
#pragma once

#include "media/src/base/frame.h"

#include <mutex>
#include <optional>

class FrameQueue
{
public:
    explicit FrameQueue(char layerId) : tag(layerId) {}

    // `onScreen` is what the window shows now: what it has passed is dropped. A second answer to the same
    // request takes the place of the first.
    void add(const Frame &frame, SequenceNumber onScreen);
    std::optional<Frame> frameFor(SequenceNumber sequence); // the frame before it, while this one is missing
    void markRendered(const Frame &frame);
    void remove(const Frame &frame);
    void clear();

private:
    void prune(SequenceNumber onScreen);
    void logFrames(SequenceNumber sequence) const;

    const char tag;
    std::mutex mutex;
    std::deque<Frame> frames;
};
