/*
 * Converts a level between linear and encoded; decode() undoes encode(), with a limit of its own
 * because it tests the encoded level.
 */
#include "sceniva/scene/gamma_curve.h"

#include <cmath>

GammaValue GammaCurve::encode(GammaValue linear) const
{
    const float x = linear.level;
    return {x <= linearLimit ? x * slope : a * std::pow(x, 1 / gamma) - (a - 1), linear.alpha};
}

GammaValue GammaCurve::decode(GammaValue encoded) const
{
    const float x = encoded.level;
    return {x <= decodeLimit ? x / slope : std::pow((x + (a - 1)) / a, gamma), encoded.alpha};
}
