#pragma once
// How gobos and prisms turn.

#include <cstdint>
#include <optional>

#include "sceniva/scene/decode/set_builder.h"

// What a rotation channel does between the ends of a range: nothing, set an angle, or turn faster (Up) or
// slower (Down).
enum class RotationMode { None, Index, ClockwiseUp, ClockwiseDown, CounterUp, CounterDown };

struct RotationSpeeds {
    float slow = 0, fast = 2; // turns a second

    explicit RotationSpeeds(const Personality &personality);
};

// Clockwise is positive. With STILL_SPEED the wheel stays at its angle.
struct WheelMotion {
    float angle = 0;
    float speed = STILL_SPEED;
};

WheelMotion wheel_motion(RotationMode mode, float fraction, const RotationSpeeds &speeds);

// What a range of a rotation channel does.
std::optional<RotationMode> rotation_of_range(const PersonRange &range);
