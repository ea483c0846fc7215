/*
 * Turns a direction number into a strategy object that steers two axes owned by the caller.
 * makeScrollDirection picks the strategy, which keeps references to the axes. Its setExtent fixes
 * where they start and end, setSpeed or setVelocity how fast they go, and advance moves both on.
 * needsRestart tells the caller that restartAxes is due. A table gives the name and the reverse of
 * the same direction numbers.
 */
#include "media/src/render/motion/scroll_direction.h"

#include "engine/foundation/host/logger.h"
#include "media/src/render/motion/scroll_axis.h"

#include <cmath>
#include <iterator>

namespace
{

struct DirectionRow {
    const char *name;
    int reverse;
};

constexpr const char *NO_NAME = "<unknown Direction>";

// The direction number is the index, so the rows must keep the order of the enum. The enum jumps
// from 6 to 8, and the unnamed row fills place 7 so that 8 finds Diagonal. Directions without an
// opposite, such as Chr/Line, are their own reverse.
constexpr DirectionRow directions[] = {
    {"None", SCROLL_NONE},         {"Left", SCROLL_RIGHT}, {"Right", SCROLL_LEFT},
    {"Up", SCROLL_DOWN},           {"Down", SCROLL_UP},    {"Chr/Line", SCROLL_INDEX},
    {"Top Left", SCROLL_TOP_LEFT}, {NO_NAME, SCROLL_NONE}, {"Diagonal", SCROLL_DIAGONAL},
};

bool isDirection(int direction)
{
    return direction >= 0 && direction < int(std::size(directions));
}

class ScrollNone : public ScrollDirection
{
public:
    using ScrollDirection::ScrollDirection;
    void setExtent(float extentX, float extentY) override
    {
        x.setRange(0, extentX);
        y.setRange(0, extentY);
    }
    void setSpeed(float) override { x.speed = y.speed = 0; }
};

class ScrollTopLeft : public ScrollNone
{
public:
    using ScrollNone::ScrollNone;
    void setExtent(float extentX, float extentY) override
    {
        ScrollNone::setExtent(extentX, extentY);
        x.backToStart();
        y.backToStart();
    }
};

// Left, right, up and down: one axis moves, the other one stands.
class ScrollAlongAxis : public ScrollDirection
{
public:
    ScrollAlongAxis(ScrollAxis &x, ScrollAxis &y, ScrollAxis &moving, bool backwards)
        : ScrollDirection(x, y), moving(moving), backwards(backwards)
    {
    }
    void setExtent(float extentX, float extentY) override
    {
        x.setRange(0, extentX);
        y.setRange(0, extentY);
        // Swaps the ends: with an extent of 12 the axis runs from 12 to 0, and setSpeed turns a
        // speed of 3 into -3 to match.
        if (backwards)
            moving.setRange(moving.end, 0);
    }
    void setSpeed(float speed) override
    {
        x.speed = y.speed = 0;
        moving.speed = backwards ? -speed : speed;
    }
    void restartAxes() override { moving.backToStart(); }
    bool needsRestart() const override { return moving.isFinished(); }

private:
    ScrollAxis &moving;
    bool backwards;
};

class ScrollToPosition : public ScrollDirection
{
public:
    using ScrollDirection::ScrollDirection;
    // The range comes from setTarget, so a new extent must not replace it.
    void setExtent(float, float) override {}
    void setSpeed(float) override {}
    void setVelocity(float velocityX, float velocityY) override
    {
        x.speed = velocityX;
        y.speed = velocityY;
    }
    void restartAxes() override { moving = false; }
    void setTarget(float character, float line) override
    {
        x.setRange(x.value, character);
        y.setRange(y.value, line);
        // Keeps needsRestart true until restartAxes is called. Scroller then restarts its clock on
        // the next step, and the way to the target is timed from there.
        moving = true;
    }
    bool needsRestart() const override { return moving; }
    bool isPositional() const override { return true; }

private:
    bool moving = false;
};

class ScrollDiagonal : public ScrollDirection
{
public:
    // The axes outlive this object, so the destructor takes wraps back. If another diagonal
    // strategy were made before this one is gone, it would lose the flag.
    ScrollDiagonal(ScrollAxis &x, ScrollAxis &y) : ScrollDirection(x, y) { x.wraps = y.wraps = true; }
    ~ScrollDiagonal() override { x.wraps = y.wraps = false; }
    void setExtent(float extentX, float extentY) override
    {
        // The sign picks the way: an extent of -1 gives the range 1 to 0, and 1 gives 0 to 1.
        x.setRange(extentX < 0 ? -extentX : 0, extentX < 0 ? 0 : extentX);
        y.setRange(extentY < 0 ? -extentY : 0, extentY < 0 ? 0 : extentY);
    }
    void setSpeed(float) override {}
    void setVelocity(float velocityX, float velocityY) override
    {
        x.speed = velocityX;
        y.speed = velocityY;
    }
    void restartAxes() override
    {
        for (ScrollAxis *axis : {&x, &y})
            if (axis->isFinished())
                axis->backToStart();
    }
    bool needsRestart() const override { return x.isFinished() || y.isFinished(); }
    bool isPositional() const override { return true; }
};

} // namespace

const char *directionName(int direction)
{
    return isDirection(direction) ? directions[direction].name : NO_NAME;
}

int directionFromValue(uint8_t value)
{
    // 6 is the highest value let through. 7 and 8 both become SCROLL_NONE.
    return value <= SCROLL_TOP_LEFT ? int(value) : int(SCROLL_NONE);
}

int reverseDirection(int direction)
{
    return isDirection(direction) ? directions[direction].reverse : int(SCROLL_NONE);
}

void ScrollDirection::advance(float seconds)
{
    x.advance(seconds);
    y.advance(seconds);
}

std::unique_ptr<ScrollDirection> makeScrollDirection(int direction, ScrollAxis &x, ScrollAxis &y)
{
    // Set for linear directions too, as the axes would otherwise keep the eased curve of an
    // earlier SCROLL_INDEX.
    for (ScrollAxis *axis : {&x, &y})
        axis->setCurve(direction == SCROLL_INDEX ? easedCurve : linearCurve);
    switch (direction) {
    case SCROLL_LEFT:
        return std::make_unique<ScrollAlongAxis>(x, y, x, false);
    case SCROLL_RIGHT:
        return std::make_unique<ScrollAlongAxis>(x, y, x, true);
    case SCROLL_UP:
        return std::make_unique<ScrollAlongAxis>(x, y, y, false);
    case SCROLL_DOWN:
        return std::make_unique<ScrollAlongAxis>(x, y, y, true);
    case SCROLL_INDEX:
        return std::make_unique<ScrollToPosition>(x, y);
    case SCROLL_TOP_LEFT:
        return std::make_unique<ScrollTopLeft>(x, y);
    case SCROLL_DIAGONAL:
        return std::make_unique<ScrollDiagonal>(x, y);
    case SCROLL_NONE:
        break;
    default:
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Unknown scroll direction %d", direction);
    }
    return std::make_unique<ScrollNone>(x, y);
}
