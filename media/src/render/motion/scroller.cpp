/*
 * Drives two axes through a replaceable direction strategy and returns their position after each
 * time step. Speed, direction, extent and target are kept here as well, because a new strategy has
 * to be set up from them. advance measures the time and advanceBy does the step, calling restart
 * first when the strategy asks for it. restart then loops, bounces or stops. The requested
 * direction is stored before any reversal, so a bounce can be worked out afresh from it.
 */
#include "media/src/render/motion/scroller.h"

#include "engine/foundation/host/logger.h"

#include <QtGlobal>

static void logStep(const char *format, ...) __attribute__((format(printf, 1, 2)));

static void logStep(const char *format, ...)
{
    if (!Logger::isEnabled(LEVEL_TEXT_LAYER))
        return;
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(LEVEL_TEXT_LAYER, format, arguments);
    va_end(arguments);
}

Scroller::Scroller()
{
    // direction starts as SCROLL_INDEX, so asking for SCROLL_NONE counts as a change and creates
    // the first strategy. With equal values strategy would still be null when setSpeed is called
    // on it.
    setSpeedAndDirection(SCROLL_NONE, 0);
}

void Scroller::setSpeedAndDirection(int newDirection, float newSpeed)
{
    requestedDirection = newDirection;
    requestedSpeed = newSpeed;
    logStep("Scroller::setSpeedAndDirection(%f,%s)", newSpeed, directionName(newDirection));
    // A negative speed and a bounce each turn the direction round, and together they cancel out.
    // Left at -2 becomes Right at 2, and after a bounce Left at 2.
    if (newSpeed < 0) {
        newDirection = reverseDirection(newDirection);
        newSpeed = -newSpeed;
        logStep("Scroller::setSpeedAndDirection -ve speed -> %f %s", newSpeed, directionName(newDirection));
    }
    if (reversed) {
        newDirection = reverseDirection(newDirection);
        logStep("Scroller::setSpeedAndDirection reversed -> %f %s", newSpeed, directionName(newDirection));
    }
    speed = newSpeed;
    if (newDirection != direction)
        changeDirection(newDirection);
    strategy->setSpeed(speed);
}

void Scroller::setSpeedAndDirection(float speedX, float speedY, int newDirection)
{
    reversed = false;
    requestedDirection = newDirection;
    requestedSpeed = speed = speedX;
    logStep("Scroller::setSpeedAndDirection(%f,%f,dir=%s,trueD=%s)", speedX, speedY,
            directionName(requestedDirection), directionName(direction));
    // Only the signs matter here: speeds of -0.5 and 2 give the extents -1 and 1. changeDirection
    // passes them on itself, so setExtent is called directly just when the direction stays.
    extentX = speedX < 0 ? -1 : 1;
    extentY = speedY < 0 ? -1 : 1;
    if (newDirection == direction)
        strategy->setExtent(float(extentX), float(extentY));
    else
        changeDirection(newDirection);
    strategy->setVelocity(speedX, speedY);
}

void Scroller::changeDirection(int newDirection)
{
    direction = newDirection;
    logStep("Scroller::changeDirection() dir=%s trueDir=%s", directionName(direction),
            directionName(requestedDirection));
    strategy.reset(); // the old strategy goes before the next one sets up the axes
    strategy = makeScrollDirection(direction, x, y);
    // The new strategy knows no target yet, so the stored one is given to it again.
    if (direction == SCROLL_INDEX)
        scrollTo(targetChar, targetLine, targetTime);
    strategy->setExtent(float(extentX), float(extentY));
}

void Scroller::setLoopMode(LoopMode mode)
{
    if (mode == loopMode)
        return;
    logStep("Scroller::setLoopMode %s to %s", loopModeName(loopMode), loopModeName(mode));
    const LoopMode left = loopMode;
    loopMode = mode;
    if (left == LoopMode::BOUNCE)
        reversed = false; // text that is running back goes on until speed or direction are set again
    else if (left == LoopMode::STOP)
        setSpeedAndDirection(requestedDirection, requestedSpeed);
}

void Scroller::restart()
{
    // Both are reset together, as the next step is the difference between them.
    timer.start();
    lastElapsed = 0;
    if (strategy->isPositional()) {
        strategy->restartAxes();
        return;
    }
    switch (loopMode) {
    case LoopMode::LOOP:
        logStep("Scroller::restart() LOOP");
        strategy->restartAxes();
        break;
    case LoopMode::BOUNCE:
        // The requested values go in unreversed, and the flag turns them round: Left runs as Right
        // after the first bounce and as Left after the second.
        reversed = !reversed;
        logStep("Scroller::restart() BOUNCE rev=%s", reversed ? "true" : "false");
        setSpeedAndDirection(requestedDirection, requestedSpeed);
        break;
    default:
        logStep("Scroller::restart() STOP");
        // requestedDirection stays as it was, so that setLoopMode can set the text going again
        // when STOP is left.
        changeDirection(SCROLL_NONE);
    }
}

void Scroller::startOver()
{
    // Has to come first, since setSpeedAndDirection applies the flag.
    reversed = false;
    setSpeedAndDirection(requestedDirection, requestedSpeed);
    timer.start();
    lastElapsed = 0;
    if (strategy->isPositional()) {
        strategy->restartAxes();
        return;
    }
    x.backToStart();
    y.backToStart();
}

void Scroller::scrollTo(float character, float line, float seconds)
{
    logStep("scrollTo(%f,%f,%f)", character, line, seconds);
    targetChar = character;
    targetLine = line;
    targetTime = seconds;
    strategy->setTarget(character, line);

    constexpr float at_once = 9999;
    // Going from character 1 to 11 in 2 seconds gives a rate of 0.5 and a velocity of 5 characters
    // per second. Zero seconds would divide by zero, so a very high rate stands in for it.
    const float rate = seconds == 0 ? at_once : 1 / seconds;
    strategy->setVelocity((character - x.value) * rate, (line - y.value) * rate);
}

void Scroller::setScrollExtent(double newExtentX, double newExtentY)
{
    if (qFuzzyCompare(newExtentX, extentX) && qFuzzyCompare(newExtentY, extentY))
        return;
    extentX = newExtentX;
    extentY = newExtentY;
    logStep("scrollExtent = %fx%f", extentX, extentY);
    strategy->setExtent(float(extentX), float(extentY));
}

QPointF Scroller::advance()
{
    // When a restart is due the step is 0 seconds long, so time that passed before the restart
    // doesn't move the new run.
    const bool restarts = strategy->needsRestart();
    return advanceBy(restarts ? 0 : secondsSinceLastStep());
}

QPointF Scroller::advanceBy(float seconds)
{
    if (strategy->needsRestart())
        restart();
    strategy->advance(seconds);
    positionX = double(x.value);
    positionY = double(y.value);
    return {positionX, positionY};
}

float Scroller::secondsSinceLastStep()
{
    if (!timer.isValid())
        timer.start();
    // Taking the difference of whole milliseconds since the start keeps rounding errors from
    // adding up. From 1000 to 1040 the step is 0.04 seconds.
    const qint64 elapsed = timer.elapsed();
    const float seconds = float(elapsed - lastElapsed) / 1000;
    lastElapsed = elapsed;
    return seconds;
}
