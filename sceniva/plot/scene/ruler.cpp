/*
 * Picks steps that suit a scale or a length, and lists the ticks in a range. ticksBetween() takes
 * the steps that frameSteps() or gridSteps() chose.
 */
#include "sceniva/plot/scene/ruler.h"

#include <cmath>

#include "engine/show/settings/options.h"

namespace Plot
{

bool showIsImperial()
{
    return show_units == 1;
}

RulerSteps frameSteps(bool imperial, qreal scale, qreal leastPixels)
{
    constexpr qreal inch = 0.0254, foot = 0.3048, yard = 0.9144;
    constexpr qreal roomy = 50; // pixels
    // Without the test of scale, a scale of 0 would keep the loop below running for ever.
    const auto tooFine = [=](qreal step) { return scale > 0 && step * scale < leastPixels; };
    if (imperial && !tooFine(inch))
        return {foot, 12}; // figures are in whole feet, so an inch has none
    qreal major = !imperial ? 1 : !tooFine(foot) ? foot : yard;
    // At 20 pixels a metre with 30 wanted, 1 m is too fine and 10 m fits, in 4 parts.
    while (tooFine(major))
        major *= 10;
    return {major, (imperial ? 3 : 2) * (major * scale > roomy ? 2 : 1)};
}

RulerSteps gridSteps(bool imperial, qreal reach)
{
    // In metres, a reach of 30 gives major steps of 10 m.
    const qreal exponent = std::ceil(std::log10((imperial ? 4 : 2) * reach)) - 1;
    const qreal major = std::pow(10, exponent);
    if (!imperial)
        return {major, 10};
    return {major / FEET_PER_METRE, exponent == 0 ? 12 : 10};
}

std::vector<RulerTick> ticksBetween(qreal from, qreal to, const RulerSteps &steps)
{
    constexpr qreal most = 10000; // ticks; no screen or page has room for so many
    const qreal minor = steps.major / steps.parts;
    const qreal first = std::ceil(from / minor), count = std::floor(to / minor) - first + 1;
    std::vector<RulerTick> ticks;
    // Too many ticks give none at all, not the first few.
    for (int i = 0; i < count && count < most; ++i)
        ticks.push_back({(first + i) * minor, std::fmod(first + i, steps.parts) == 0});
    return ticks;
}

} // namespace Plot
