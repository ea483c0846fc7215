// Moves a position over a bounded range as time passes: the text of the text layer, in characters and lines,
// or a whole picture, in fractions of it.
#pragma once

#include "media/src/render/motion/scroll_axis.h"
#include "media/src/render/motion/scroll_direction.h"
#include "media/src/base/loop_mode.h"

#include <QElapsedTimer>
#include <QPointF>
#include <memory>

class Scroller
{
public:
    Scroller();

    void setSpeedAndDirection(int newDirection, float newSpeed);
    void setSpeedAndDirection(float speedX, float speedY, int newDirection);
    void setLoopMode(LoopMode mode);
    void restart();   // goes on from the end of a scroll as the loop mode says
    void startOver(); // for a new text, also when the one before has stopped or turned back
    void scrollTo(float character, float line, float seconds);
    void setScrollExtent(double newExtentX, double newExtentY);

    QPointF advance(); // by the time since the last call
    QPointF advanceBy(float seconds);
    void resetX() { x.backToStart(); }
    void resetY() { y.backToStart(); }

private:
    void changeDirection(int newDirection);
    float secondsSinceLastStep();

    std::unique_ptr<ScrollDirection> strategy;
    int direction = SCROLL_INDEX; // after any reversal
    float speed = 0;
    QElapsedTimer timer;
    qint64 lastElapsed = 0;
    ScrollAxis x;
    ScrollAxis y;
    double extentX = 0;
    double extentY = 0;
    double positionX = 0;
    double positionY = 0;
    LoopMode loopMode = LoopMode::LOOP;
    bool reversed = false; // a bounce has turned the direction back
    float targetChar = 1;
    float targetLine = 1;
    float targetTime = 0;
    int requestedDirection = SCROLL_NONE;
    float requestedSpeed = 0;
};
