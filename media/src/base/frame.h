// The record that travels through a layer: a request for a frame, the picture or sound that answers it, or a
// marker without either. Copies share the decoded data.
#pragma once

#include "media/src/base/playback_types.h"

#include <deque>
#include <memory>

struct AVFrame;

enum class FrameKind : int32_t {
    AUDIO,
    VIDEO,        // a picture, or the request for one
    VIDEO_MARKER, // times media that have no pictures
    JUMP,         // the sound that follows doesn't continue what came before
    LOOP,         // the sound that follows starts the play range again
    END,          // the stream is over, or nothing could be decoded
};

// What a frame means for the play range.
enum class FrameAction : int32_t { CONTINUE, RESTART, REVERSE, STOP, STOP_BLACK };

// Whether sound is behind or ahead of a picture.
enum class SyncState : int32_t {
    NEVER_COMPARED,
    BEHIND,
    KEPT, // set by the audio stream alone
    IN_STEP,
    AHEAD,
    FUTURE,
};

class Frame
{
public:
    Frame() = default;
    Frame(FrameKind kind, int64_t mediaSequence);
    // Makes a request.
    Frame(SequenceNumber sequence, FrameNumber frameNumber, FrameAction action, float intensity);

    void setFrame(AVFrame *decoded); // takes ownership of `decoded`
    void updateEnd();
    void setStart(Pts_us t) { start = position = t; }
    void setPosition(int sampleIndex); // needs `frame`
    void jumpTo(Pts_us t);
    void discardIfBefore(SequenceNumber oldest) { discard = discard || sequence < oldest; }
    void compareWithVideo(const Frame &video);

    bool containsTime(Pts_us t) const { return position <= t && t <= end; }
    bool stops() const { return action == FrameAction::STOP || action == FrameAction::STOP_BLACK; }
    bool isMarker() const { return !frame; } // a marker stands among frames of sound, without samples
    int samplesLeft() const;
    bool isInPlay() const { return syncState >= SyncState::KEPT && syncState <= SyncState::AHEAD; }
    bool isFinished() const; // true when at most one sample is left
    bool isVisible() const { return intensity > 0 || action == FrameAction::STOP; }

    std::shared_ptr<AVFrame> frame;
    SequenceNumber sequence = 0; // the clock's count; for sound the decoder's own
    int64_t mediaSequence = -1;  // MediaInfo::mediaSequence of the open media
    FrameNumber frameNumber = 0;
    FrameKind kind = FrameKind::VIDEO;
    bool rendered = false;
    Pts_us start = 0;
    Pts_us end = 0;      // when the last sample of sound plays
    float intensity = 0; // the layer's intensity when it made the request
    FrameAction action = FrameAction::STOP;
    bool discard = false; // eraseDiscarded takes the frame out of its queue
    SyncState syncState = SyncState::NEVER_COMPARED;
    Pts_us position = 0; // the next sample to play, as a time
    int32_t sampleOffset = 0;

private:
    Pts_us sampleTime(int sampleIndex) const;
};
Q_DECLARE_METATYPE(Frame)

AVFrame *allocFrame(); // null when memory runs out
void eraseDiscarded(std::deque<Frame> &queue);

const char *frameKindName(FrameKind kind);
const char *frameActionName(FrameAction action);
const char *frameActionTag(FrameAction action); // a short form of the name, for log lines
