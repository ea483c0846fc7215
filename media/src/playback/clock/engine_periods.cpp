// The frame clock's measure of time: the periods of the layers, who is master, and the computer's clock.
#include "media/src/playback/clock/engine.h"
#include "media/src/base/layer_log.h"

#include <cstdlib>

void Engine::trace(char tag, const char *format, ...)
{
    if (!Logger::isEnabled(LEVEL_FRAME_CLOCK))
        return;
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintfWithFlag(LEVEL_FRAME_CLOCK, tag, format, arguments);
    va_end(arguments);
}

// A pending INACTIVE means that nothing waits, 0 stops the layer, and another value is its new
// period. fastestSlot() calls this, so a change takes effect when the master is next chosen.
void Engine::Details::applyPending()
{
    if (pendingPeriodMs == INACTIVE)
        return;
    const float old = periodMs;
    if (pendingPeriodMs == 0) {
        trace(id, "Engine::Details::inactive()");
        periodMs = INACTIVE;
        ticksLeft = 0;
    } else if (old == INACTIVE) {
        periodMs = pendingPeriodMs;
        ticksLeft = 0;
        trace(id, "Engine::Details::setPeriodMs() wasn't active, new periodMs=%.3f, ticksLeft=%.3f",
              double(periodMs), double(ticksLeft));
    } else {
        periodMs = pendingPeriodMs;
        // The time since the last frame still counts: from 40 to 20 ms with 30 left, 10 remain.
        // With 15 left it would be -5, so the frame is due now.
        if (!master) // the master's next frame is already on its way
            ticksLeft = isNewClip ? 0 : std::max(ticksLeft + periodMs - old, 0.0f);
        trace(id, "Engine::Details::setPeriodMs() active, new periodMs=%.3f (delta %.3f), ticksLeft=%.3f",
              double(periodMs), double(periodMs - old), double(ticksLeft));
    }
    pendingPeriodMs = INACTIVE;
    isNewClip = false;
}

void Engine::Details::setMaster(bool on)
{
    master = on;
    if (!on)
        trace(id, "puppet period %.3f", double(periodMs));
    else if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "[%c] Master period %.3f", id, double(periodMs));
    else
        trace(0, "[%c] Master period %.3f", id, double(periodMs));
}

void Engine::Details::resetTicksLeft()
{
    if (!active())
        return;
    trace(id, "Engine::Details::resetTicksLeft() was %d", int(ticksLeft));
    ticksLeft = 0;
}

// Among equal periods the lowest layer leads, and a layer leads the clock's own period.
int Engine::fastestSlot()
{
    int fastest = OWN_SLOT;
    float period = INACTIVE;
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        details[i].applyPending();
        if (details[i].periodMs < period) {
            period = details[i].periodMs;
            fastest = i;
        }
    }
    // Without an active layer `period` is still INACTIVE. A layer at 60 ms doesn't lead a clock
    // whose own period is 50 either.
    return period > details[OWN_SLOT].periodMs ? OWN_SLOT : fastest;
}

void Engine::followMaster()
{
    const int fastest = fastestSlot();
    if (fastest == masterIndex)
        return;
    // master() goes by masterIndex, so the old master is told before the index changes. The new
    // one is then due at once.
    master().setMaster(false);
    masterIndex = fastest;
    master().setMaster(true);
    master().resetTicksLeft();
}

TimeSource::TimeMs Engine::advanceTime()
{
    const TimeMs raw = source->time();
    // A correction made by clockSynch() shows in the next delta: if it grew by 4 ms, that delta is
    // 4 ms longer than the source's.
    const TimeMs delta = raw + correctionMs - lastTime;
    lastTime += delta;
    // ticksLeft may fall below 0, and then tells how late the frame is.
    for (Details &slot : details) {
        if (slot.active())
            slot.ticksLeft -= float(delta);
    }
    if (synchIntervalMs) {
        // Summed without the correction, as clockSynch() would otherwise count earlier corrections
        // again.
        rawSinceSynch += raw - lastRawTime;
        lastRawTime = raw;
        engineSinceSynch += delta;
        if (engineSinceSynch >= TimeMs(synchIntervalMs)) {
            clockSynch(rawSinceSynch);
            rawSinceSynch = engineSinceSynch = 0;
        }
    }
    return delta;
}

// Small differences are drift, and absorbed. A large one means that somebody set the clock, or midnight.
void Engine::clockSynch(qint64 rawElapsed)
{
    const QTime now = QTime::currentTime();
    // The first call has nothing to compare with. Later, 10004 ms on the wall against 10000 raw
    // ones add 4 to the correction.
    if (lastWallTime.isValid()) {
        const qint64 difference = lastWallTime.msecsTo(now) - rawElapsed;
        if (std::abs(difference) <= 10)
            correctionMs += difference;
        else if (Logger::isEnabled(LEVEL_WARNING))
            log_printf(LEVEL_WARNING, "%s clock synch ignoring large delta %d",
                       qPrintable(now.toString("hh:mm:ss.zzz")), int(difference));
    }
    // Noted after a large difference too, so that a clock that was set spoils one interval and not
    // the next.
    lastWallTime = now;
}
