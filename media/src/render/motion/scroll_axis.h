// One dimension of a scroll: a position that moves from a start to an end.
#pragma once

struct ScrollCurve {
    float (*value)(float progress);   // both from 0 to 1
    float (*inverse)(float position); // back to the progress
};

extern const ScrollCurve linearCurve;
extern const ScrollCurve easedCurve;

class ScrollAxis
{
public:
    // The position stays where it is, or goes to the nearer end.
    void setRange(float newStart, float newEnd);
    void setCurve(const ScrollCurve &newCurve);
    void advance(float seconds);
    void backToStart();
    bool isFinished() const { return span != 0 && value == end; }

    float start = 0;
    float end = 0;
    float span = 0;
    float inverseSpan = 0; // 0 when the span is
    float speed = 0;       // positions a second
    float value = 0;
    float progress = 0;
    const ScrollCurve *curve = &linearCurve;
    bool wraps = false; // start again at the other end
};
