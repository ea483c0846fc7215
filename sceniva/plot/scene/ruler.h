#pragma once
// How the measuring frame and the dimensions grid divide a length, in metres or in feet.

#include <vector>

#include <QtGlobal>

namespace Plot
{

constexpr qreal FEET_PER_METRE = 3.28084;

struct RulerSteps {
    qreal major; // metres
    int parts;   // minor steps in a major one
};

struct RulerTick {
    qreal value;
    bool major;
};

bool showIsImperial();
// Major ticks at least `leastPixels` apart, at `scale` pixels a metre.
RulerSteps frameSteps(bool imperial, qreal scale, qreal leastPixels);
// Steps of the dimensions grid. `reach`: metres from the middle of its area to the corners.
RulerSteps gridSteps(bool imperial, qreal reach);
std::vector<RulerTick> ticksBetween(qreal from, qreal to, const RulerSteps &steps);

} // namespace Plot
