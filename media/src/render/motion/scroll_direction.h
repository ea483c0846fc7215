// Where a scroll goes. A ScrollDirection tells the two axes of a Scroller what its direction means.
#pragma once

#include <cstdint>
#include <memory>

class ScrollAxis;

enum Direction : int {
    SCROLL_NONE,
    SCROLL_LEFT,
    SCROLL_RIGHT,
    SCROLL_UP,
    SCROLL_DOWN,
    SCROLL_INDEX, // to a character and line
    SCROLL_TOP_LEFT,
    SCROLL_DIAGONAL = 8 // not to be had over DMX
};

const char *directionName(int direction);
int directionFromValue(uint8_t value);
int reverseDirection(int direction);

class ScrollDirection
{
public:
    ScrollDirection(ScrollAxis &x, ScrollAxis &y) : x(x), y(y) {}
    virtual ~ScrollDirection() = default;
    ScrollDirection(const ScrollDirection &) = delete;
    ScrollDirection &operator=(const ScrollDirection &) = delete;

    virtual void setExtent(float extentX, float extentY) = 0;
    virtual void setSpeed(float speed) = 0;
    virtual void setVelocity(float, float) {}
    virtual void restartAxes() {}
    virtual void advance(float seconds);
    virtual void setTarget(float, float) {}
    virtual bool needsRestart() const { return false; }
    virtual bool isPositional() const { return false; }

protected:
    ScrollAxis &x;
    ScrollAxis &y;
};

// Makes the ScrollDirection for a direction, and sets the curves of both axes.
std::unique_ptr<ScrollDirection> makeScrollDirection(int direction, ScrollAxis &x, ScrollAxis &y);
