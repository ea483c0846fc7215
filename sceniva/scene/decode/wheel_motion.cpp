/*
 * Turns a place within a DMX range into an angle or a signed speed, for gobo wheels and effect
 * wheels alike. rotation_of_range() names the mode when the tables are built, and wheel_motion()
 * applies it on each decode.
 */
#include "sceniva/scene/decode/wheel_motion.h"

#include "engine/foundation/vocabulary/fixture.h"

RotationSpeeds::RotationSpeeds(const Personality &personality)
    : slow(personality.rotation_slow), fast(std::max(personality.rotation_fast, 2.0f))
{
}

WheelMotion wheel_motion(RotationMode mode, float fraction, const RotationSpeeds &speeds)
{
    // With speeds of 0.5 and 2, fraction 0.25 gives 0.875 rising and 1.625 falling.
    const float rising = speeds.slow + (speeds.fast - speeds.slow) * fraction;
    const float falling = speeds.fast + speeds.slow - rising;
    switch (mode) {
    case RotationMode::Index:
        return {fraction * 360, 0};
    case RotationMode::ClockwiseUp:
        return {0, rising};
    case RotationMode::ClockwiseDown:
        return {0, falling};
    case RotationMode::CounterUp:
        return {0, -rising};
    case RotationMode::CounterDown:
        return {0, -falling};
    default:
        return {};
    }
}

std::optional<RotationMode> rotation_of_range(const PersonRange &range)
{
    switch (range.flags & PERSON_RANGE_TYPE_MASK) {
    case RANGE_TYPE_ROT_CW_FS:
        return RotationMode::ClockwiseDown;
    case RANGE_TYPE_ROT_CCW_SF:
        return RotationMode::CounterUp;
    case RANGE_TYPE_ROT_CW_SF:
        return RotationMode::ClockwiseUp;
    case RANGE_TYPE_ROT_CCW_FS:
        return RotationMode::CounterDown;
    case RANGE_TYPE_ROT_INDEX:
        return RotationMode::Index;
    // No value makes SetBuilder::table() leave the range out, so a byte there finds no entry.
    default:
        return {};
    }
}
