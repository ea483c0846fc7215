#pragma once
// A camera of the 3D views that a head's DMX channels steer.

#include <cstdint>

#include <QVector3D>

enum DmxCameraKind : uint32_t { CAMERA_VISUALISER = 1, CAMERA_GENERIC = 2, CAMERA_GENERIC_TARGET = 3 };
enum DmxCameraMode : uint32_t { CAMERA_OFF = 0, CAMERA_FREE = 1, CAMERA_ORBIT = 2, CAMERA_LOOK_AT = 3 };

struct DmxCameraState {
    float fieldOfView = 0; // degrees
    float paramB = 0;      // brightness of the beams, 0 to 1
    float paramA = 0;      // and of the room
    QVector3D position;
    QVector3D angles; // degrees
    QVector3D target; // looked at, or circled at:
    float azimuth = 0, elevation = 0, distance = 0;
    uint32_t kind = 0; // DmxCameraKind
    bool active = false;
    uint32_t mode = CAMERA_FREE; // DmxCameraMode

    uint32_t channelCount() const { return kind == CAMERA_VISUALISER ? 20 : 19; }
    void decode(const uint8_t *dmx, const QVector3D &roomSize);

private:
    void decodePlace(const uint8_t *dmx, const QVector3D &roomSize);
    void resolve(const QVector3D &roomSize);
};
