#include "media/src/base/frame.h"

#include "engine/foundation/host/logger.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>

Frame::Frame(FrameKind kind, int64_t mediaSequence) : mediaSequence(mediaSequence), kind(kind) {}

Frame::Frame(SequenceNumber sequence, FrameNumber frameNumber, FrameAction action, float intensity)
    : sequence(sequence), mediaSequence(0), frameNumber(frameNumber), intensity(intensity), action(action)
{
}

void Frame::setFrame(AVFrame *decoded)
{
    frame = std::shared_ptr<AVFrame>(decoded, [](AVFrame *last) { av_frame_free(&last); });
}

// The time of a sample. The rounding to float must stay: saved positions of cut sound rely on it.
Pts_us Frame::sampleTime(int sampleIndex) const
{
    if (frame->sample_rate <= 0)
        return start;
    return start + Pts_us(double(float(sampleIndex) / float(frame->sample_rate)) * 1'000'000);
}

void Frame::updateEnd()
{
    if (frame)
        end = sampleTime(frame->nb_samples - 1);
}

void Frame::setPosition(int sampleIndex)
{
    if (sampleIndex < 0) {
        log_printf(LEVEL_ERROR, "Attempting to set -ve frame position");
        return;
    }
    sampleOffset = sampleIndex;
    position = sampleTime(sampleIndex);
}

void Frame::jumpTo(Pts_us t)
{
    if (t < position || t > end)
        return;
    if (end != start) {
        const int sample = int(float(t - start) / float(end - start) * float(frame->nb_samples));
        setPosition(sample);
        if (position > t)
            setPosition(sample - 1);
    }
    if (Logger::isEnabled(LEVEL_AUDIO))
        log_printf(LEVEL_AUDIO, "Frame::jumpTo() ~%lld repositioned to %d (%f)", (long long)sequence,
                   sampleOffset, double(float(position) / 1'000'000));
}

void Frame::compareWithVideo(const Frame &video)
{
    if (end < video.start) {
        syncState = SyncState::BEHIND;
        discard = true;
    } else if (position <= video.start || end <= video.end || position <= video.end) {
        syncState = SyncState::IN_STEP;
    } else {
        syncState = start > video.end ? SyncState::FUTURE : SyncState::AHEAD;
    }
}

int Frame::samplesLeft() const
{
    return frame ? frame->nb_samples - sampleOffset : 0;
}

bool Frame::isFinished() const
{
    return frame && frame->nb_samples <= sampleOffset + 1;
}

AVFrame *allocFrame()
{
    return av_frame_alloc();
}

void eraseDiscarded(std::deque<Frame> &queue)
{
    std::erase_if(queue, [](const Frame &frame) { return frame.discard; });
}

const char *frameKindName(FrameKind kind)
{
    constexpr const char *names[] = {"AUDIO", "VIDEO", "VIDEO_MARKER", "JUMP", "LOOP", "END"};
    return unsigned(kind) < std::size(names) ? names[unsigned(kind)] : "Unknown type";
}

static constexpr const char *ACTION_NAMES[] = {"CONTINUE", "RESTART", "REVERSE", "STOP", "STOP_BLACK"};

const char *frameActionName(FrameAction action)
{
    return unsigned(action) < std::size(ACTION_NAMES) ? ACTION_NAMES[unsigned(action)] : "Unknown action";
}

const char *frameActionTag(FrameAction action)
{
    return unsigned(action) < std::size(ACTION_NAMES) ? ACTION_NAMES[unsigned(action)] : "?";
}
