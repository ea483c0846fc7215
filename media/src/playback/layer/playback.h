// Drives one layer through its clip: asks the decoder for the frame that each tick of the clock is due, and
// tells the clock how fast to tick. Every call may come from any thread.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/layer/play_cursor.h"

#include <QObject>
#include <mutex>

class Enableable;
class MediaDecoder;

class Playback : public QObject
{
    Q_OBJECT

public:
    // The clip must be open, and the layer and the decoder must outlive the playback.
    Playback(Enableable *enableable, const LayerContext &layer, MediaDecoder *decoder, uint startFrame,
             uint endFrame, float speed, PlayMode mode);

    void goOnAt(uint frame); // starts at this frame of the clip; call it before start()
    // Starts with this frame of the clock, not earlier; call it before start().
    void beginAt(SequenceNumber sequence);
    void start();
    void stop();

    void setSpeed(float speed);  // 0 holds the frame, any other goes on from there
    void setMode(PlayMode mode); // a clip that has ended begins again
    void setStartFrame(uint frame);
    void setEndFrame(uint frame);

    // The clock calls these: the next frame is due, or was left out.
    void prepareFrame(SequenceNumber sequence, LayerIndex index, float intensity);
    void skipFrame(SequenceNumber sequence, LayerIndex index);
    // The layer calls this when it draws a frame.
    void renderedFrame(const Frame &frame);

    float frameRate() const;
    void fillStatus(PlaybackStatus &status) const; // with the range and the count

public slots:
    void shutdown();
    void frameCountUpdated(uint count);

signals:
    void speedChange(const LayerContext &layer, float period_ms, bool isNewClip); // 0: no more ticks
    void directionChange(bool isForward);

private:
    enum class State {
        STARTING, // runs, but no frame was decoded yet that could be held
        RUNNING,
        PAUSED, // stands in the midst of the clip, and can go on from there
        ENDED,
    };

    static constexpr float NO_SPEED = -98765.43F; // no speed equals this value, so the first is always sent

    bool runs() const { return state == State::STARTING || state == State::RUNNING; }
    bool hasNews() const;
    void run();
    void sendSpeed(float speed);
    void changedLimit(const char *limit, uint frame, bool needToAdjust);
    void turn();
    void logRequest(const char *caller, FrameAction action, SequenceNumber sequence) const;
    void onStreamError(int code);

    const LayerContext context;
    Enableable *const enableable;
    MediaDecoder *const decoder;

    mutable std::recursive_mutex mutex; // guards what follows
    PlayCursor cursor;
    State state = State::STARTING;
    SequenceNumber firstSequence = 0;
    Frame lastRequest;     // after a stop, the clock ticks until this frame is drawn
    bool reversed = false; // the mode has turned the direction
    float lastSentSpeed = NO_SPEED;
    // Both limits as they were set. In `cursor` one may hold the other back.
    uint wantedStart;
    uint wantedEnd;
};
