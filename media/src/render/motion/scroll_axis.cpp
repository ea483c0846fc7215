/*
 * Moves a value from a start to an end at a given speed, evenly or eased. The axis keeps its
 * progress from 0 to 1 beside the value; advance() steps the progress and derives the value
 * through the curve, while setRange() and setCurve() go back from the value to the progress, so
 * that it doesn't jump.
 */
#include "media/src/render/motion/scroll_axis.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr int CELLS = 100;

struct EasePoint {
    float value;
    float slope; // up to the next point
};

std::array<EasePoint, CELLS + 1> makeEaseTable()
{
    std::array<EasePoint, CELLS + 1> table;
    for (int i = 0; i <= CELLS; ++i)
        table[i].value = float((1 - std::cos(M_PI * i / CELLS)) / 2);
    for (int i = 0; i < CELLS; ++i)
        table[i].slope = table[i + 1].value - table[i].value;
    // There is no next point, so a progress of 1 gives the last value itself.
    table[CELLS].slope = 0;
    return table;
}

const std::array<EasePoint, CELLS + 1> easeTable = makeEaseTable();

float same(float t)
{
    return t;
}

float ease(float progress)
{
    const float cells = progress * CELLS;
    const int i = std::clamp(int(cells), 0, CELLS);
    return easeTable[i].value + (cells - float(i)) * easeTable[i].slope;
}

float easeInverse(float position)
{
    const auto above = std::upper_bound(easeTable.begin(), easeTable.end(), position,
                                        [](float y, const EasePoint &point) { return y < point.value; });
    if (above == easeTable.begin())
        return 0;
    if (above == easeTable.end())
        return 1;
    // The point above is strictly higher than the position and this one isn't, so the slope can't
    // be 0.
    const EasePoint &point = *(above - 1);
    return (float(above - 1 - easeTable.begin()) + (position - point.value) / point.slope) / CELLS;
}

} // namespace

const ScrollCurve linearCurve = {same, same};
const ScrollCurve easedCurve = {ease, easeInverse};

void ScrollAxis::setRange(float newStart, float newEnd)
{
    start = newStart;
    end = newEnd;
    span = end - start;
    if (span == 0) { // nothing to scroll, as with a text that fits
        inverseSpan = 0;
        progress = 0;
        value = start;
        return;
    }
    inverseSpan = 1 / span;
    // The end may lie below the start, and std::clamp needs its bounds in order.
    value = std::clamp(value, std::min(start, end), std::max(start, end));
    progress = curve->inverse((value - start) * inverseSpan);
}

void ScrollAxis::setCurve(const ScrollCurve &newCurve)
{
    curve = &newCurve;
    progress = curve->inverse((value - start) * inverseSpan);
}

void ScrollAxis::advance(float seconds)
{
    // A range of 200 at a speed of 50 gains 0.125 in half a second. If the end lies below the
    // start, only a negative speed leads to it.
    const float next = speed * seconds * inverseSpan + progress;
    // Wrapping keeps what went past the end: 1.05 goes on at 0.05.
    progress = wraps ? std::fmod(next, 1.0f) : std::clamp(next, 0.0f, 1.0f);
    value = curve->value(progress) * span + start;
}

void ScrollAxis::backToStart()
{
    progress = 0;
    value = curve->value(0) * span + start;
}
