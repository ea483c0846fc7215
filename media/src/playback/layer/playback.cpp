#include "media/src/playback/layer/playback.h"

#include "media/src/base/layer_log.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/render/enableable.h"

#include <QTimer>
#include <cmath>

Playback::Playback(Enableable *enableable, const LayerContext &layer, MediaDecoder *decoder, uint startFrame,
                   uint endFrame, float speed, PlayMode mode)
    : context(LayerContext::copyNamed(layer, "playback")), enableable(enableable), decoder(decoder),
      cursor(decoder->info().frameCount, mode, startFrame, endFrame, speed), wantedStart(startFrame),
      wantedEnd(endFrame)
{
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

// ---- Speed -----------------------------------------------------------------------------------------------

void Playback::sendSpeed(float speed)
{
    if (speed != lastSentSpeed) {
        const float period = speed == 0 ? 0 : 1000 / (frameRate() * std::fabs(speed));
        LOG_STEP("Playback::sendSpeed() %f, period %f", double(speed), double(period));
        emit speedChange(context, period);
    }
    lastSentSpeed = speed;
    playing = speed != 0;
}

void Playback::setSpeed(float speed)
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::setSpeed() newSpeed %f", double(speed));
    if (!playing && speed != 0)
        restart(); // else the frame that is held stops it at once
    cursor.setSpeed(reversed ? -speed : speed);
    if (speed == 0 && playing && !hasPicture)
        sendSpeed(1); // until the frame to hold was drawn, else the layer stays black
    else
        sendSpeed(cursor.effectiveSpeed());
}

void Playback::stop()
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::stop()");
    sendSpeed(0);
}

// ---- Starting again --------------------------------------------------------------------------------------

void Playback::restart()
{
    const std::lock_guard lock(mutex);
    if (!restartPending)
        LOG_STEP("Playback::restart() restartPending = true");
    restartPending = true;
    gotFirstFrame = hasPicture = false;
    emit directionChange(!reversed);
}

void Playback::run()
{
    restart();
    // At speed 0 the clock still has to tick until the frame that is held was drawn.
    const float speed = cursor.effectiveSpeed();
    sendSpeed(speed == 0 ? 1 : speed);
}

void Playback::start()
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::start()");
    if (!decoder->isOpen()) {
        if (!decoder->reopen()) {
            logPrintf(LEVEL_ERROR, context.id, "Couldn't reopen '%s'", qPrintable(decoder->name()));
            sendSpeed(0);
            return;
        }
        logPrintf(LEVEL_WARNING, context.id, "Reopened '%s'", qPrintable(decoder->name()));
    }
    run();
    enableable->setEnabled(true);
}

void Playback::setMode(PlayMode mode)
{
    const std::lock_guard lock(mutex);
    LOG_STEP("Playback::setMode(%s)", playModeName(mode));
    enableable->setEnabled(true);
    cursor.setMode(mode);
    const float speed = reversed ? -cursor.speed : cursor.speed;
    cursor.setSpeed(speed);
    reversed = false;
    emit directionChange(true);

    const bool one_frame = mode == PlayMode::FIRST_FRAME || mode == PlayMode::LAST_FRAME;
    if (one_frame || (!playing && playModeMoves(mode)))
        cursor.resetCurrent();
    if (!playing)
        restart();
    setSpeed(speed);
}

void Playback::setStartFrame(uint frame)
{
    const std::lock_guard lock(mutex);
    wantedStart = frame;
    bool need_to_adjust = cursor.setStart(frame);
    if (wantedEnd < cursor.end) // the old start held it back
        need_to_adjust |= cursor.setEnd(wantedEnd);
    changedLimit("Start", frame, need_to_adjust);
}

void Playback::setEndFrame(uint frame)
{
    const std::lock_guard lock(mutex);
    wantedEnd = frame;
    bool need_to_adjust = cursor.setEnd(frame);
    if (wantedStart > cursor.start && cursor.start < cursor.end) // the old end held it back
        need_to_adjust |= cursor.setStart(wantedStart);
    changedLimit("End", frame, need_to_adjust);
}

void Playback::changedLimit(const char *limit, uint frame, bool needToAdjust)
{
    LOG_STEP("Playback::set%sFrame(%u) [%u-%u-%u] playing %d needToAdjust %d", limit, frame, cursor.start,
             cursor.current, cursor.end, playing, needToAdjust);
    if (!needToAdjust || playing)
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
    reversed = !reversed;
    cursor.setSpeed(-cursor.speed);
    emit directionChange(!reversed);
}

void Playback::prepareFrame(SequenceNumber sequence, LayerIndex, float intensity)
{
    const std::lock_guard lock(mutex);
    if (!playing)
        return;
    const FrameAction action = cursor.action();
    logRequest("Playback::prepareFrame()", action, sequence);
    const Frame request(sequence, cursor.current, action, intensity);
    emit decoder->seekToAndGetFrameRequest(request);
    hasPicture = request.isVisible();
    if (!gotFirstFrame) {
        LOG_STEP("%s gotFirstFrame = true", "Playback::prepareFrame()");
        gotFirstFrame = true;
        firstOfRun = sequence;
    }

    if (action == FrameAction::STOP || action == FrameAction::STOP_BLACK) {
        playing = false;
        if (restartPending)
            LOG_STEP("%s restartPending = false", "Playback::prepareFrame()");
        restartPending = false;
        return;
    }
    if (action == FrameAction::REVERSE)
        turn();
    cursor.advance();
}

void Playback::skipFrame(SequenceNumber sequence, LayerIndex)
{
    const std::lock_guard lock(mutex);
    if (!playing)
        return;
    const FrameAction action = cursor.action();
    logRequest("Playback::skipFrame()", action, sequence);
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
    const bool stops = frame.action == FrameAction::STOP || frame.action == FrameAction::STOP_BLACK;
    if (!restartPending) {
        if (stops)
            stop();
    } else if (stops) {
        LOG_STEP("Playback::renderedFrame() ignoring %s : restarting", frameActionTag(frame.action));
    } else if (gotFirstFrame && frame.sequence >= firstOfRun) { // a stop frame may follow on older ones
        LOG_STEP("Playback::renderedFrame() restartPending = false");
        restartPending = false;
    } else {
        LOG_STEP("Playback::renderedFrame() restartPending, gotFirstFrame = %s",
                 gotFirstFrame ? "true" : "false");
    }
}

// ---- The end ---------------------------------------------------------------------------------------------

void Playback::shutdown()
{
    const std::lock_guard lock(mutex);
    stop();
    if (!decoder->isOpen())
        return;
    const QString name = decoder->name();
    decoder->close();
    logPrintf(LEVEL_ERROR, context.id, "shutdown for '%s'", qPrintable(name));
}

// Not at once: the decoder may be in the midst of a call.
void Playback::onStreamError(int code)
{
    const std::lock_guard lock(mutex);
    logPrintf(LEVEL_ERROR, context.id, "Aborting from stream error (%d): %s, x%f, %u->%u", code,
              playModeName(cursor.mode), double(cursor.speed), cursor.current, cursor.nextFrame());
    QTimer::singleShot(0, this, &Playback::shutdown);
}
