/*
 * Turns a block of DMX bytes into a camera's place, angles and field of view. decode settles the
 * mode first, because decodePlace chooses by kind and mode which channels mean a position, a
 * target or a circle. resolve then derives what the channels don't give directly: the position on
 * a circle, or the angles towards a target. The kind must be set beforehand, and the buffer must
 * hold channelCount() bytes.
 */
#include "sceniva/scene/room/dmx_camera.h"

#include <cmath>

#include <QtMath>

namespace
{

constexpr float FULL = 65536, MIDDLE = 32768;

// Channels count from 1; the coarse one comes first.
float word(const uint8_t *dmx, int channel)
{
    return float(dmx[channel - 1] * 256 + dmx[channel]);
}

// From -1/2 to 1/2.
float centred(const uint8_t *dmx, int channel)
{
    return (word(dmx, channel) - MIDDLE) / FULL;
}

QVector3D centred3(const uint8_t *dmx, int channel)
{
    return {centred(dmx, channel), centred(dmx, channel + 2), centred(dmx, channel + 4)};
}

// Each axis reaches three quarters of the room's size to either side of 0: in a room 20 m wide, x
// runs from -15 to just under 15.
QVector3D target_at(const uint8_t *dmx, int channel, const QVector3D &roomSize)
{
    return centred3(dmx, channel) * roomSize * 1.5f;
}

float degrees(float y, float x)
{
    return qRadiansToDegrees(std::atan2(y, x));
}

QVector3D angles_towards(const QVector3D &away)
{
    const float level = std::hypot(away.x(), away.z());
    if (away.isNull())
        return {};
    if (level == 0)
        return {0, away.y() > 1 ? 90.0f : -90.0f, 0};
    return {degrees(-away.y(), level), degrees(away.x(), -away.z()), 0};
}

} // namespace

void DmxCameraState::decode(const uint8_t *dmx, const QVector3D &roomSize)
{
    const uint8_t control = dmx[15 - 1];
    if (kind == CAMERA_VISUALISER) {
        // Values 2 and 3 are swapped against the enum, so the byte can't simply be cast.
        static constexpr DmxCameraMode modes[] = {CAMERA_OFF, CAMERA_FREE, CAMERA_LOOK_AT, CAMERA_ORBIT};
        active = dmx[20 - 1] != 0;
        mode = control < 4 ? modes[control] : CAMERA_FREE;
    } else {
        active = control != 0;
        mode = control == 1 ? CAMERA_OFF : kind == CAMERA_GENERIC ? CAMERA_FREE : CAMERA_ORBIT;
    }
    fieldOfView = 40 - word(dmx, 16) * 39 / FULL;
    paramA = word(dmx, 13) / FULL;
    paramB = word(dmx, 18) / FULL;
    decodePlace(dmx, roomSize);
    resolve(roomSize);
}

void DmxCameraState::decodePlace(const uint8_t *dmx, const QVector3D &roomSize)
{
    const auto circle = [&](int channel) {
        azimuth = centred(dmx, channel) * 360;
        // Falls from 90 to -90 as the channel rises. As the distance is negative, 0 here puts the
        // camera straight above the target.
        elevation = centred(dmx, channel + 2) * -180;
        distance = word(dmx, channel + 4) * -200 / FULL;
    };
    if (kind == CAMERA_GENERIC_TARGET) {
        target = target_at(dmx, 1, roomSize);
        circle(7);
        return;
    }
    if (mode == CAMERA_ORBIT || mode == CAMERA_LOOK_AT)
        target = target_at(dmx, 7, roomSize);
    if (kind == CAMERA_GENERIC || mode != CAMERA_ORBIT) {
        const float z = word(dmx, 5);
        position = {(word(dmx, 1) - MIDDLE) / 512, (word(dmx, 3) - MIDDLE) / 512,
                    kind == CAMERA_GENERIC ? (z - 16384) / 256 : (z - 8192) / 128};
    }
    if (mode == CAMERA_OFF || mode == CAMERA_FREE)
        angles = centred3(dmx, 7) * 360;
    if (mode == CAMERA_ORBIT)
        circle(1);
}

void DmxCameraState::resolve(const QVector3D &roomSize)
{
    constexpr float view_of_whole_room = 0.1377904f; // the views' default field of view, as a slope
    if (kind == CAMERA_VISUALISER) {
        if (mode == CAMERA_OFF)
            return;
        // Moves the camera back until the room's diagonal fits: 162 m for 20 by 10. It must
        // precede the look-at angles, which depend on it. Free and look-at positions are decoded
        // afresh each time, so the shift doesn't add up.
        position -= QVector3D(0, 0, std::floor(std::hypot(roomSize.x(), roomSize.y()) / view_of_whole_room));
    }
    if (mode == CAMERA_ORBIT) {
        const float e = qDegreesToRadians(elevation), a = qDegreesToRadians(azimuth);
        position =
            target + distance * QVector3D(std::cos(e) * std::sin(a), -std::sin(e), std::cos(e) * std::cos(a));
        angles = {-elevation, -azimuth, 0};
    } else if (mode == CAMERA_LOOK_AT) {
        angles = angles_towards(position - target);
    }
}
