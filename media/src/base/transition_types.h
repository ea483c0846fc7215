// The ways in which the quick mode brings in the next clip, and the curve from DMX levels to intensities.
// Everything here may be called from any thread.
#pragma once

#include <cstdint>

constexpr int TRANSITION_TYPE_COUNT = 68;

const char *transitionTypeName(const int &type);
int transitionTypeFromValue(unsigned value); // a DMX value: its low byte counts

extern const float dmxLevelCurve[256]; // the intensity of a picture at each level
float dmxLevelToFloat(unsigned level); // dmxLevelCurve mirrored, for the intensity of masks
