/*
 * Turns ticks of the clock into requests to the decoder. A prepareFrame() that isn't turned away
 * sends the frame under the cursor and then moves the cursor on, so between ticks the cursor is
 * ahead of the last request. The setters change the cursor and call run() only if the clip runs
 * already or would now show something else. After a stop request the clock ticks on until
 * renderedFrame() sees that very frame drawn. The public methods call one another with the mutex
 * held, which is why it is recursive.
 */
#include "media/src/playback/layer/playback.h"

#include "media/src/base/layer_log.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/render/gl/enableable.h"

#include <QTimer>
#include <algorithm>
#include <cmath>

Playback::Playback(Enableable *enableable, const LayerContext &layer, MediaDecoder *decoder, uint startFrame,
                   uint endFrame, float speed, PlayMode mode)
    : context(LayerContext::copyNamed(layer, "playback")), enableable(enableable), decoder(decoder),
      cursor(decoder->info().frameCount, mode, startFrame, endFrame, speed), wantedStart(startFrame),
      wantedEnd(endFrame)
{
    // Qt must know these types by name before a queued connection can carry them from one thread
    // to another.
    qRegisterMetaType<LayerContext>("LayerContext");
    qRegisterMetaType<FrameNumber>("FrameNumber");
    qRegisterMetaType<Frame>("Frame");
    connect(decoder, &MediaDecoder::error, this, &Playback::onStreamError);
    connect(decoder, &MediaDecoder::frameCountUpdated, this, &Playback::frameCountUpdated);
}

float Playback::frameRate() const
{
    return decoder->frameRate();
}

void Playback::fillStatus(PlaybackStatus &status) const
{
    const std::lock_guard lock(mutex);
    status.start = cursor.start;
    status.end = cursor.end;
    status.count = cursor.count;
}

#define LOG_STEP(...) TRACE_LAYER(LEVEL_FRAME_CLOCK, context.id, __VA_ARGS__)

// ---- Running and resting ---------------------------------------------------------------------------------

void Playback::sendSpeed(float speed)
{
    if (speed == lastSentSpeed)
        return;
    // The period is in milliseconds: 25 frames a second at speed 2, or at -2, give 1000 / (25 * 2)
    // = 20. Speed 0 gives 0, which stops the ticks and avoids the division.
    const float period = speed == 0 ? 0 : 1000 / (frameRate() * std::fabs(speed));
    LOG_STEP("Playback::sendSpeed() %f, period %f", double(speed), double(period));
    // This must come before lastSentSpeed is set, because only the untouched NO_SPEED marks the
    // clip as new.
    emit speedChange(context, period, lastSentSpeed == NO_SPEED);
    lastSentSpeed = speed;
}

// Runs the clip from where the cursor stands.
void Playback::run()
{
    // A clip that runs already keeps its state, so a change of speed doesn't throw RUNNING back to
    // STARTING.
    if (!runs()) {
        LOG_STEP("Playback::run()");
        state = State::STARTING;
        emit directionChange(!reversed);
    }
    // At speed 0 the clock still has to tick until the frame that is held is drawn.
    const float speed = cursor.effectiveSpeed();
    sendSpeed(speed == 0 ? 1 : speed);
}

// True when a clip that rests would now show something else. A clip that has gone black stays black.
bool Playback::hasNews() const
{
    const FrameAction action = cursor.action();
    return action != lastRequest.action ||
           (action != FrameAction::STOP_BLACK && cursor.current != lastRequest.frameNumber);
}

void Playback::goOnAt(uint frame)
{
    const std::lock_guard lock(mutex);
    // A frame outside the range is ignored, and the cursor stays where it was.
    if (frame >= cursor.start && frame <= cursor.end)
        cursor.current = frame;
}

void Playback::beginAt(SequenceNumber sequence)
{
    const std::lock_guard lock(mutex);
    firstSequence = sequence;
}

void Playback::start()
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::start()");
    if (!decoder->isOpen()) {
        if (!decoder->reopen()) {
            logPrintf(LEVEL_ERROR, context.id, "Couldn't reopen '%s'", qPrintable(decoder->name()));
            stop();
            return;
        }
        logPrintf(LEVEL_WARNING, context.id, "Reopened '%s'", qPrintable(decoder->name()));
    }
    // The state is STARTING from construction, so on a first start run() takes the clip for
    // running and sends no direction. A clip that was paused on its way back gets a second signal
    // from run(), with false.
    emit directionChange(true);
    run();
    enableable->setEnabled(true);
}

void Playback::stop()
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::stop()");
    // An ended clip stays ENDED, since setMode() uses that to begin it again.
    if (runs())
        state = State::PAUSED;
    sendSpeed(0);
}

void Playback::setSpeed(float speed)
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::setSpeed() newSpeed %f", double(speed));
    // The cursor's speed carries the sign of the turn: on the way back of a bounce, a new speed of
    // 2 is stored as -2.
    cursor.setSpeed(reversed ? -speed : speed);
    // While STARTING there is no picture to hold yet, so speed 0 then goes to run(), which keeps
    // the clock ticking until there is one.
    if (speed == 0 && state == State::RUNNING)
        stop();
    else if (runs() || (speed != 0 && hasNews()))
        run();
}

void Playback::setMode(PlayMode mode)
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::setMode(%s)", playModeName(mode));
    enableable->setEnabled(true);
    // This takes back the sign that turn() gave the speed, so it must come before `reversed` is
    // cleared.
    cursor.setSpeed(reversed ? -cursor.speed : cursor.speed);
    reversed = false;
    // After the clip has played, the cursor is ahead of the picture on the screen. "Next frame" counts from
    // that picture.
    const FrameNumber ahead = cursor.current;
    // The limits may have moved since that request: with the last frame at 80 and a range of 10 to
    // 50, the count starts from 50.
    if (mode == PlayMode::NEXT_FRAME && lastRequest.sequence > 0)
        cursor.current = std::clamp(lastRequest.frameNumber, cursor.start, cursor.end);
    cursor.setMode(mode);
    // After the last frame of a loop comes its first.
    if (mode == PlayMode::NEXT_FRAME && lastRequest.action == FrameAction::RESTART)
        cursor.current = ahead;
    emit directionChange(true);

    if (state == State::ENDED && playModeMoves(mode) && hasNews())
        cursor.resetCurrent();
    // PAUSE, or a moving mode at speed 0, doesn't wake a clip that rests. The modes that show a
    // single frame do so even at speed 0.
    const bool holds = mode == PlayMode::PAUSE || (playModeMoves(mode) && cursor.speed == 0);
    if (runs() || (!holds && hasNews()))
        run();
}

// ---- Limits ----------------------------------------------------------------------------------------------

void Playback::setStartFrame(uint frame)
{
    const std::lock_guard lock(mutex);
    wantedStart = frame;
    bool need_to_adjust = cursor.setStart(frame);
    // With the start at 50, an end of 30 can't take effect. When the start then moves to 10, the
    // end of 30 is still remembered in wantedEnd and is set now.
    if (wantedEnd < cursor.end) // the old start held the end back
        need_to_adjust |= cursor.setEnd(wantedEnd);
    changedLimit("Start", frame, need_to_adjust);
}

void Playback::setEndFrame(uint frame)
{
    const std::lock_guard lock(mutex);
    wantedEnd = frame;
    bool need_to_adjust = cursor.setEnd(frame);
    if (wantedStart > cursor.start && cursor.start < cursor.end) // the old end held the start back
        need_to_adjust |= cursor.setStart(wantedStart);
    changedLimit("End", frame, need_to_adjust);
}

void Playback::changedLimit(const char *limit, uint frame, bool needToAdjust)
{
    LOG_STEP("Playback::set%sFrame(%u) [%u-%u-%u] playing %d needToAdjust %d", limit, frame, cursor.start,
             cursor.current, cursor.end, runs(), needToAdjust);
    // A running clip needs no push, as the next prepareFrame() reads the new limits from the
    // cursor. A closed decoder isn't reopened here; only start() does that.
    if (!needToAdjust || runs() || !hasNews())
        return;
    LOG_STEP("Playback::changedLimit(): resume");
    if (decoder->isOpen())
        run();
    else
        logPrintf(LEVEL_WARNING, context.id, "Ignoring resume for closed stream '%s'",
                  qPrintable(decoder->name()));
}

void Playback::frameCountUpdated(uint count)
{
    const std::lock_guard lock(mutex);
    cursor.setCount(count);
}

// ---- Frames ----------------------------------------------------------------------------------------------

void Playback::logRequest(const char *caller, FrameAction action, SequenceNumber sequence) const
{
    LOG_STEP("%s %s [%u %u %u] ~%lld >>", caller, frameActionTag(action), cursor.start, cursor.current,
             cursor.end, (long long)sequence);
}

void Playback::turn()
{
    // The flag and the sign of the speed must change together, because setSpeed() and setMode()
    // work out one from the other.
    reversed = !reversed;
    cursor.setSpeed(-cursor.speed);
    emit directionChange(!reversed);
}

void Playback::prepareFrame(SequenceNumber sequence, LayerIndex, float intensity)
{
    const std::lock_guard lock(mutex);
    // The first frame is asked for at the first chance: in slow motion the next one comes late.
    const bool is_early = sequence <= firstSequence;
    // With firstSequence 100, a tick for 97 sends its request as 100. Ticks 98 to 100 then find
    // that request already made and return, and 101 asks for the next frame.
    if (!runs() || (is_early && lastRequest.sequence == firstSequence))
        return;
    sequence = std::max(sequence, firstSequence);
    lastRequest = Frame(sequence, cursor.current, cursor.action(), intensity);
    logRequest("Playback::prepareFrame()", lastRequest.action, sequence);
    emit decoder->seekToAndGetFrameRequest(lastRequest);

    // On a stop the cursor doesn't advance, so the clip can go on from this frame. The clock isn't
    // stopped here, or the frame might never be drawn.
    if (lastRequest.stops()) {
        state = cursor.isPaused() ? State::PAUSED : State::ENDED;
        return;
    }
    // Until a visible frame was asked for, the clip counts as STARTING, and speed 0 can't hold it.
    state = lastRequest.isVisible() ? State::RUNNING : State::STARTING;
    // The turn comes after the request and before the advance, so that the last frame is still
    // shown and the next step already goes the other way.
    if (lastRequest.action == FrameAction::REVERSE)
        turn();
    cursor.advance();
}

void Playback::skipFrame(SequenceNumber sequence, LayerIndex)
{
    const std::lock_guard lock(mutex);
    if (!runs() || sequence < firstSequence)
        return;
    const FrameAction action = cursor.action();
    logRequest("Playback::skipFrame()", action, sequence);
    // A stop must not be lost with a skipped tick. The cursor stays, and the next prepareFrame()
    // sends the stop to the decoder.
    if (action == FrameAction::STOP || action == FrameAction::STOP_BLACK) {
        LOG_STEP("Ignoring STOP during skip");
        return;
    }
    if (action == FrameAction::REVERSE)
        turn();
    cursor.advance();
}

void Playback::renderedFrame(const Frame &frame)
{
    const std::lock_guard lock(mutex);
    // If the clip was set going again in the meantime, runs() is true and the clock keeps its
    // speed.
    if (!runs() && frame.sequence == lastRequest.sequence) // a stop frame may also be of an earlier run
        sendSpeed(0);
}

// ---- The end ---------------------------------------------------------------------------------------------

void Playback::shutdown()
{
    const std::lock_guard lock(mutex);
    stop();
    // Several errors in a row queue several shutdowns, and once the decoder is closed the later
    // ones end here.
    if (!decoder->isOpen())
        return;
    const QString name = decoder->name();
    QMetaObject::invokeMethod(decoder, &MediaDecoder::close); // the decoder's thread may wait for a disk
    logPrintf(LEVEL_ERROR, context.id, "shutdown for '%s'", qPrintable(name));
}

// The shutdown waits for the event loop: the decoder may be in the midst of a call.
void Playback::onStreamError(int code)
{
    const std::lock_guard lock(mutex);
    logPrintf(LEVEL_ERROR, context.id, "Aborting from stream error (%d): %s, x%f, %u->%u", code,
              playModeName(cursor.mode), double(cursor.speed), cursor.current, cursor.nextFrame());
    QTimer::singleShot(0, this, &Playback::shutdown);
}
