/*
 * Moves a current frame through a range by speed and mode. action() tells what the present frame
 * means and advance() then replaces it, so action() has to be read first. The setters may come in
 * between: a limit that moves past the current frame takes it along, and their result tells
 * whether a halted playback goes on. Turning round is left to the caller, as REVERSE changes
 * nothing here.
 */
#include "media/src/playback/layer/play_cursor.h"

#include <algorithm>
#include <cmath>

static uint32_t stepOf(float speed)
{
    // No clip is longer than what a step of 24 bits jumps over.
    return speed == 0 ? 0 : uint32_t(std::clamp(std::fabs(speed), 1.0F, 16777215.0F));
}

PlayCursor::PlayCursor(uint32_t count, PlayMode mode, uint32_t start, uint32_t end, float speed)
    : mode(mode), count(std::max(count, 1U)), start(start),
      end(std::min(std::max(start, end), this->count - 1)), speed(speed), step(stepOf(speed))
{
    this->start = std::min(start, this->end);
    resetCurrent();
}

float PlayCursor::effectiveSpeed() const
{
    // At speed 3 the step is 3, and 3 - 2 leaves one request per period; -3 gives -1.
    if (step <= 1)
        return speed;
    const float whole = float(step - 1);
    return speed > 0 ? speed - whole : speed + whole;
}

void PlayCursor::setSpeed(float x)
{
    speed = x;
    step = stepOf(x);
}

void PlayCursor::setMode(PlayMode m)
{
    mode = m;
    if (m == PlayMode::FIRST_FRAME || m == PlayMode::LAST_FRAME) {
        resetCurrent();
    } else if (m == PlayMode::NEXT_FRAME) {
        // One frame whatever the size of the speed, and forwards at speed 0.
        if (speed >= 0)
            current = std::min(current + 1, end);
        else if (current > 0)
            current = std::max(current - 1, start);
    }
}

bool PlayCursor::resumesWhenLimitMoves() const
{
    return mode == PlayMode::ONCE || mode == PlayMode::ONCE_RESTART_UP;
}

bool PlayCursor::setStart(uint32_t s)
{
    const uint32_t old_start = start;
    const uint32_t old_current = current;
    // Asked before the limit moves: action() stops a loop of one frame, which can go on once its
    // range has changed.
    const bool held_one_frame = isOneFrameLoop();

    start = std::min(s, end);
    current = mode == PlayMode::FIRST_FRAME ? start : std::max(current, start);

    if (current != old_current)
        return true;
    if (held_one_frame)
        return start != old_start;
    return current == old_start && speed < 0 && resumesWhenLimitMoves();
}

bool PlayCursor::setEnd(uint32_t e)
{
    const uint32_t old_end = end;
    const uint32_t old_current = current;
    const bool held_one_frame = isOneFrameLoop();

    end = std::max(e, start);
    // With a count of 0, count - 1 would wrap round to a huge number.
    if (count > 0)
        end = std::min(end, count - 1);
    current = mode == PlayMode::LAST_FRAME ? end : std::min(current, end);

    if (current != old_current)
        return true;
    if (held_one_frame)
        return end != old_end;
    return current == old_end && speed > 0 && resumesWhenLimitMoves();
}

void PlayCursor::setCount(uint32_t n)
{
    count = n;
    if (n >= 1 && end > n - 1)
        setEnd(n - 1);
}

void PlayCursor::resetCurrent()
{
    if (mode == PlayMode::FIRST_FRAME)
        current = start;
    else if (mode == PlayMode::LAST_FRAME)
        current = end;
    else
        current = speed < 0 ? end : start;
}

uint32_t PlayCursor::nextFrame() const
{
    if (mode == PlayMode::FIRST_FRAME)
        return start;
    if (mode == PlayMode::LAST_FRAME)
        return end;
    if (!playModeMoves(mode))
        return current;

    // In 64 bits, so that neither direction wraps round.
    const int64_t next = speed >= 0 ? int64_t{current} + step : int64_t{current} - step;
    // In a range of 10 to 20, step 4 leads from 18 to 10 in a loop, else to 20.
    if (speed >= 0 && next > end)
        return loops() ? start : end;
    if (speed < 0 && next < start)
        return loops() ? end : start;
    return uint32_t(next);
}

void PlayCursor::advance()
{
    const uint32_t old = current;
    current = nextFrame();
    // From 18 to 10 the end at 20 was skipped, so action() has to report the restart at 10. From
    // 20 it has done so already.
    wrapped = loops() &&
              ((speed > 0 && current < old && old != end) || (speed < 0 && current > old && old != start));
}

bool PlayCursor::isPaused() const
{
    return speed == 0 || mode == PlayMode::PAUSE || mode == PlayMode::NEXT_FRAME;
}

FrameAction PlayCursor::action() const
{
    if (!playModeMoves(mode) || speed == 0)
        return FrameAction::STOP;
    if (speed > 0 ? current < end : current > start)
        return wrapped ? FrameAction::RESTART : FrameAction::CONTINUE;

    if (loops() || bounces()) {
        // Restarting or reversing a single frame would go on for ever without a new picture.
        if (start == end)
            return FrameAction::STOP;
        return loops() ? FrameAction::RESTART : FrameAction::REVERSE;
    }
    return mode == PlayMode::ONCE_BLACK || mode == PlayMode::ONCE_BLACK_RESTART_UP ? FrameAction::STOP_BLACK
                                                                                   : FrameAction::STOP;
}
