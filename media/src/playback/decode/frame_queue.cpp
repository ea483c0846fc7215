/*
 * Holds decoded frames in the order they came, each with the sequence number it is meant for. The
 * front frame stays until the one behind it is due, so the last picture remains while the next is
 * late. The public methods take the mutex; prune() and logFrames() rely on their caller to hold
 * it, as it can't be locked twice.
 */
#include "media/src/playback/decode/frame_queue.h"

#include "media/src/base/layer_log.h"

#include <algorithm>

void FrameQueue::add(const Frame &frame, SequenceNumber onScreen)
{
    const std::lock_guard lock(mutex);
    const auto log = [&](const char *format) {
        TRACE_LAYER(LEVEL_FRAME_CLOCK, tag, format, static_cast<void *>(frame.frame.get()),
                    (long long)frame.sequence, frame.frameNumber);
    };
    if (!frames.empty() && frames.back().mediaSequence > frame.mediaSequence) {
        log("MediaLayer::newFrame() %p for ~%lld [%u] comes after the next clip's");
        return;
    }
    if (!frames.empty() && frames.back().sequence == frame.sequence) {
        log("MediaLayer::newFrame() dropping %p for ~%lld [%u]");
        frames.pop_back();
    }
    log("MediaLayer::newFrame() enqueing %p for ~%lld [%u] <<");
    frames.push_back(frame);
    prune(onScreen);
}

void FrameQueue::prune(SequenceNumber onScreen)
{
    // With 5, 6 and 9 queued and 7 on screen, 5 goes and 6 stays, as 9 isn't due yet. The last
    // frame is never dropped here.
    while (frames.size() > 1 && frames[1].sequence <= onScreen)
        frames.pop_front();
}

std::optional<Frame> FrameQueue::frameFor(SequenceNumber sequence)
{
    const std::lock_guard lock(mutex);
    prune(sequence);
    if (Logger::isEnabled(LEVEL_FRAME_CLOCK))
        logFrames(sequence);
    if (frames.empty())
        return {};
    // The front can also be a frame for later, when nothing older is queued.
    return frames.front();
}

void FrameQueue::logFrames(SequenceNumber sequence) const
{
    logPrintf(LEVEL_FRAME_CLOCK, tag, "MediaLayer::frameChange() ~%lld", (long long)sequence);
    for (size_t i = frames.size(); i-- > 0;)
        logPrintf(LEVEL_FRAME_CLOCK, tag, "MediaLayer Q%u %p ~%lld [%u] %s %c", unsigned(i),
                  static_cast<void *>(frames[i].frame.get()), (long long)frames[i].sequence,
                  frames[i].frameNumber, frameActionTag(frames[i].action),
                  frames[i].sequence > sequence ? '+' : ' ');
}

void FrameQueue::markRendered(const Frame &frame)
{
    const std::lock_guard lock(mutex);
    // frameFor() gives out copies, so the queued frame is found by its sequence.
    for (Frame &queued : frames)
        queued.rendered |= queued.sequence == frame.sequence;
}

void FrameQueue::remove(const Frame &frame)
{
    const std::lock_guard lock(mutex);
    std::erase_if(frames, [&](const Frame &queued) { return queued.sequence == frame.sequence; });
}

void FrameQueue::clear()
{
    const std::lock_guard lock(mutex);
    frames.clear();
}
