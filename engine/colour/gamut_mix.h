#pragma once
// How the light of several emitters adds up. Only the gamut solver uses this.

#include <span>

#include "engine/colour/colour.h"

// The light of emitters that are on, each with its luminance.
struct LightSum {
    double luminance = 0;
    double total = 0;  // X + Y + Z
    double totalX = 0; // X

    void add(const XyYColour &emitter, double emitterLuminance)
    {
        double part = emitterLuminance / emitter.y;
        luminance += emitterLuminance;
        total += part;
        totalX += emitter.x * part;
    }
    double x() const { return totalX / total; }
    double y() const { return luminance / total; }
};

struct LuminancePair {
    double a = 0, b = 0;
    bool valid = false; // false when the two can't steer the colour
};

// The luminances of two emitters that bring the rest of the light to the target.
LuminancePair gamut_solve_pair(const XyYColour &a, const XyYColour &b, const LightSum &rest, double x,
                               double y);

XyYColour gamut_mix(std::span<const XyYColour> emitters, std::span<const float> levels);
