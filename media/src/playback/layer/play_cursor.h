// Which frame of the play range comes next, and what asking for it means. A plain value without a lock.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/playback/layer/play_mode.h"

class PlayCursor
{
public:
    PlayCursor(uint32_t count, PlayMode mode, uint32_t start, uint32_t end, float speed);

    // Frames that are asked for per frame period, where each is `step` frames after the one before.
    float effectiveSpeed() const;

    void setSpeed(float x);
    void setMode(PlayMode m);
    void setCount(uint32_t n);
    // True when a playback that stands still has to go on: it stood on the limit that moved.
    bool setStart(uint32_t s);
    bool setEnd(uint32_t e);
    void resetCurrent(); // to where a run begins

    bool isPaused() const;      // speed or mode hold `current`, not the end of the range
    FrameAction action() const; // what a request for `current` means
    uint32_t nextFrame() const;
    void advance();

    PlayMode mode;
    uint32_t count;
    uint32_t start;
    uint32_t end;
    float speed; // frames per frame period, below 0 backwards
    uint32_t current;
    uint32_t step;
    bool wrapped = false; // the last advance jumped over the limit, whose frame was never asked for

private:
    bool loops() const { return mode == PlayMode::LOOP || mode == PlayMode::LOOP_RESTART_UP; }
    bool bounces() const { return mode == PlayMode::BOUNCE || mode == PlayMode::BOUNCE_RESTART_UP; }
    bool isOneFrameLoop() const { return start == end && (loops() || bounces()); }
    bool resumesWhenLimitMoves() const;
};
