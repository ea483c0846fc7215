/*
 * Paces the drawing: a timer counts down each slot's time to its next frame, and the master's
 * frames drive the sequence. While the picture runs, a due frame is swapped and the number goes
 * up; verticalSynch() then has that number rendered and the one after it prepared. Other layers
 * have their frames prepared against the same numbers. Frames that come much too late are skipped,
 * and the sequence starts again from a stalled state. DMX reads are timed by the same ticks, which
 * startTicking() sets going.
 */
#include "media/src/playback/clock/engine.h"

#include "media/src/base/layer_log.h"

#include <iterator>

constexpr TimeSource::TimeMs DMX_PERIOD = 30;
// A frame counts as due half a tick before its time, since the next tick would be further off.
constexpr float DUE = 0.5f;

Engine::Engine(TimeSource *source, unsigned synchIntervalMs, float defaultPeriodMs)
    : source(source), lastTime(source->time()), dmxCountdown(DMX_PERIOD), synchIntervalMs(synchIntervalMs),
      lastRawTime(lastTime)
{
    // Signals can carry these types to other threads only once they are registered by name.
    qRegisterMetaType<SequenceNumber>("SequenceNumber");
    qRegisterMetaType<LayerIndex>("LayerIndex");
    qRegisterMetaType<LayerContext>("LayerContext");
    qRegisterMetaType<TimeMs>("TimeSource::TimeMs");
    // The clock's own slot is master from the start, so there is a period to count before a layer
    // plays.
    Details &own = details[OWN_SLOT];
    own.setMaster(true);
    own.pendingPeriodMs = defaultPeriodMs;
    own.applyPending();
}

void Engine::addLayer(const LayerContext &context)
{
    Details &slot = details.at(size_t(context.index));
    slot.layer = LayerIndex(context.index);
    slot.id = context.id;
    slot.pendingPeriodMs = 0;
    slot.applyPending();
}

void Engine::speedChange(const LayerContext &context, float periodMs, bool isNewClip)
{
    trace(context.id, "Engine::speedChange() %f", double(periodMs));
    constexpr float shortest = 1; // a tick. Some files claim a million frames a second
    Details &slot = details.at(size_t(context.index));
    // A period of 0.001 becomes 1; 0 or below becomes 0.
    slot.pendingPeriodMs = periodMs > 0 ? std::max(periodMs, shortest) : 0;
    // Kept when a second change comes before the first is taken up.
    slot.isNewClip |= isNewClip;
    wake();
}

void Engine::enableRendering(bool on)
{
    // Runs at once on the engine's own thread and is queued from another, so that a call from
    // elsewhere can't change the state in the middle of a tick.
    QMetaObject::invokeMethod(this, [this, on] {
        renderingEnabled = on;
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Engine::enableRendering() %s", on ? "true" : "false");
        if (!on) {
            state = STALLED;
        } else if (state == STALLED) {
            prepareMaster();
            state = STALLED_RENDER;
        }
    });
}

void Engine::reset()
{
    master().ticksLeft = master().periodMs;
    // Time that passed until now isn't counted against the new period.
    lastTime = correctedTime();
    swapPending = false;
    synchError = false;
    state = renderingEnabled ? STALLED_PREPARE : STALLED;
    wake();
}

const char *Engine::stateName(State state)
{
    constexpr const char *names[] = {"STALLED", "STALLED_PREPARE", "STALLED_RENDER", "RENDERING"};
    return unsigned(state) < std::size(names) ? names[state] : "<unknown Engine::State>";
}

void Engine::startTicking()
{
    if (!timer.isActive())
        sleepFor(1);
    reset();
}

void Engine::timerEvent(QTimerEvent *)
{
    millisecond();
    if (const int idle = idleTime(); idle != sleep)
        sleepFor(idle);
}

void Engine::sleepFor(int ms)
{
    sleep = ms;
    timer.start(ms, Qt::PreciseTimer, this);
}

// Something has changed that the next tick has to see.
void Engine::wake()
{
    if (timer.isActive() && sleep != 1)
        sleepFor(1);
}

// With 30 ms to the DMX read and 16.7 ms to the master's frame the timer sleeps 15 ms; with 1.4 ms
// left it sleeps the least, 1 ms.
int Engine::idleTime() const
{
    float left = float(dmxCountdown);
    // After a synch error the master waits for verticalSynch(), not for its time.
    if (!synchError)
        left = std::min(left, details[masterIndex].ticksLeft);
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        const Details &slot = details[i];
        if (slot.active() && i != masterIndex && slot.periodMs >= details[masterIndex].periodMs)
            left = std::min(left, slot.ticksLeft); // faster layers don't count: they will be master first
    }
    return std::max(int(left) - 1, 1); // timers may be late: the last millisecond is ticked
}

void Engine::millisecond()
{
    const TimeMs delta = advanceTime();
    if (delta > sleep + 2)
        trace(0, "Engine::millisecond() tick late by %d", int(delta));
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        if (details[i].active() && i != masterIndex)
            details[i].applyPending();
    }
    // Comes before the master's own frame, which raises `frame`; prepareOtherLayers() allows for
    // that.
    prepareOtherLayers(master().ticksLeft < DUE);

    const float left = master().ticksLeft;
    if (left <= -1 && !swapPending) // a late frame is only traced: nobody sees a fault until one is skipped
        trace(0, "Frame late by %.3f ms, delta %d", double(-left), int(delta));
    // While a swap is overdue the frames stand still, until verticalSynch() or reset() clears the
    // error.
    if (!synchError && left < DUE) {
        trace(0, "-- Engine::millisecond() delta=%d left=%.3f ~%lld, %s --", int(delta), double(left),
              (long long)frame, stateName(state));
        frameIsDue();
    }
    checkDmx(delta);
}

void Engine::frameIsDue()
{
    // With a period of 40 ms, 10 ms late counts as on time, 25 ms goes to frameTooLate(), and 50
    // ms resynchronises.
    const float late = -master().ticksLeft;
    const float period = master().periodMs;
    if (late >= period) {
        if (late > 100 * period)
            restartAfterGap(late);
        resync("Missed");
    } else if (late > 0.5f * period) {
        frameTooLate(late);
    } else {
        frameOnTime();
    }
}

void Engine::frameOnTime()
{
    // STALLED counts frames without drawing. From frame 7, STALLED_PREPARE moves to 8 and has 9
    // prepared, STALLED_RENDER moves to 9 and has it rendered, and RENDERING swaps 9 once its time
    // is up.
    switch (state) {
    case STALLED:
        startNewFrame();
        break;
    case STALLED_PREPARE:
        if (renderingEnabled)
            state = STALLED_RENDER;
        startNewFrame();
        prepareMaster();
        break;
    case STALLED_RENDER:
        startNewFrame();
        signalNextFrame();
        state = RENDERING;
        break;
    case RENDERING:
        if (swapDone()) {
            frameDue();
            startNewFrame();
        }
        break;
    }
}

void Engine::frameTooLate(float late)
{
    if (state != RENDERING) {
        resync("Already stalled, missed");
        return;
    }
    if (Logger::isEnabled(LEVEL_ERROR))
        logPrintf(LEVEL_ERROR, master().id, "Frame too late: skipping ~%lld (period=%.3fms, late=%.3f)",
                  (long long)frame, double(master().periodMs), double(-late));
    // The frame that was next is given up and its successor rendered instead.
    startNewFrame();
    emit render(frame);
}

// So long a gap isn't caught up with: the computer slept, or the process was stopped.
void Engine::restartAfterGap(float late)
{
    if (Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "Missed %d frames - resetting", int(late / master().periodMs));
    reset();
    // Beyond the numbers given out before the gap, of which frame + 2 is the highest.
    frame += 100;
}

void Engine::verticalSynch(TimeMs)
{
    // A synch without a swap of ours waiting means nothing here.
    if (!swapPending)
        return;
    dmxCountdown = std::max<TimeMs>(dmxCountdown - advanceTime(), 0); // the next tick won't see this time
    const float left = master().ticksLeft;
    const float period = master().periodMs;
    trace(0, "Engine::verticalSynch() ticksLeft %.3f", double(left));
    wake();
    swapPending = false;
    synchError = false;
    // More than half a period late starts the sequence afresh; less only skips what is overdue and
    // goes on rendering.
    if (-left > 0.5f * period) {
        resync("Video synch missed");
        return;
    }
    if (left < 0) {
        trace(0, "Video synch late: skipping ~%lld (period=%.3fms, left=%.3f)", (long long)frame,
              double(period), double(left));
        skipFrames();
    }
    signalNextFrame();
}

void Engine::startNewFrame()
{
    followMaster();
    // Added, not set, so lateness doesn't pile up: 0.3 ms late and a period of 40 leave 39.7.
    master().ticksLeft += master().periodMs;
    nextFrameNumber();
    trace(master().id, "Engine::startNewFrame() %.3f left ~%lld", double(master().ticksLeft),
          (long long)frame);
}

void Engine::nextFrameNumber()
{
    ++frame;
    emit currentFrame(frame, master().ticksLeft);
}

void Engine::prepareMaster()
{
    emit prepareFrame(frame + 1, master().layer);
}

void Engine::signalNextFrame()
{
    prepareMaster();
    trace(0, "Engine::signalNextFrame() emit render ~%lld", (long long)frame);
    emit render(frame);
}

void Engine::frameDue()
{
    trace(0, "Engine::frameDue() period %.3f, %.3f left ~%lld", double(master().periodMs),
          double(master().ticksLeft), (long long)frame);
    swapPending = true;
    synchError = false;
    emit swapBuffer(frame);
}

bool Engine::swapDone()
{
    // The last swap is still waiting when the next is due. No frame follows until it is done, so
    // the number stays.
    if (swapPending) {
        trace(master().id, "Video synch error. period=%.3fms", double(master().periodMs));
        synchError = true;
    }
    return !swapPending;
}

void Engine::prepareOtherLayers(bool masterDue)
{
    // When the master is due, this tick raises `frame` before it prepares the master: from 10,
    // both get 12.
    const SequenceNumber next = frame + (masterDue ? 2 : 1);
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        Details &slot = details[i];
        if (!slot.active() || i == masterIndex || slot.ticksLeft >= DUE)
            continue;
        if (master().periodMs > slot.periodMs) {
            trace(slot.id,
                  "Engine::prepareOtherLayers() skip: about to become master %.3f left, period %.3f ~%lld",
                  double(slot.ticksLeft), double(slot.periodMs), (long long)next);
            continue;
        }
        slot.ticksLeft += slot.periodMs;
        trace(slot.id, "Engine::prepareOtherLayers() %.3f left, period %.3f ~%lld", double(slot.ticksLeft),
              double(slot.periodMs), (long long)next);
        emit prepareFrame(next, slot.layer);
    }
}

void Engine::skipOneFrame()
{
    const SequenceNumber next = frame + 1;
    const float period = master().periodMs;
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        Details &slot = details[i];
        // Layers whose next frame falls within the skipped period lose it as well.
        if (!slot.active() || i == masterIndex || slot.ticksLeft >= period)
            continue;
        slot.ticksLeft += slot.periodMs;
        trace(slot.id, "Engine::skipOneFrame() %.3f left, period %.3f ~%lld", double(slot.ticksLeft),
              double(slot.periodMs), (long long)next);
        emit skipFrame(next, slot.layer);
    }
    trace(master().id, "Engine::skipOneFrame(): %.3f left, period %.3f ~%lld", double(master().ticksLeft),
          double(period), (long long)next);
    emit skipFrame(next, master().layer);
}

unsigned Engine::skipFrames()
{
    followMaster();
    unsigned count = 0;
    // At -50 with a period of 40 this runs twice, by way of -10 to 30, and returns 2.
    while (master().ticksLeft <= 0) {
        ++count;
        skipOneFrame();
        master().ticksLeft += master().periodMs;
        nextFrameNumber();
    }
    return count;
}

void Engine::resync(const char *reason)
{
    const unsigned count = skipFrames();
    const LogLevel level = count >= 3 ? LEVEL_ERROR : count == 2 ? LEVEL_WARNING : LEVEL_FRAME_CLOCK;
    if (masterIndex != OWN_SLOT && Logger::isEnabled(level))
        logPrintf(level, master().id, "%s %u frames (period %.3f ms)", reason, count,
                  double(master().periodMs));
    prepareMaster();
    // The next frame has just been prepared, so the sequence can go straight to rendering it.
    state = renderingEnabled ? STALLED_RENDER : STALLED_PREPARE;
}

// The next DMX read is a whole number of periods later. Missed reads aren't made up for.
void Engine::checkDmx(TimeMs delta)
{
    constexpr TimeMs noticeable = 200; // ms. A gap this long shows in a fade
    if (delta > noticeable && Logger::isEnabled(LEVEL_WARNING))
        log_printf(LEVEL_WARNING, "Dmx check late %lld", (long long)delta);
    dmxCountdown -= delta;
    if (dmxCountdown < 1) {
        // From -65 the division gives -2, so three periods are added and 25 ms remain. At 0 it
        // adds one.
        dmxCountdown += (1 - dmxCountdown / DMX_PERIOD) * DMX_PERIOD;
        emit readDmx();
    }
}
