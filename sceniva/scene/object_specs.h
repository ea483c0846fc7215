#pragma once
// Descriptions of the things in a room, as the show's stage items and heads give them. Lengths are metres
// with y up, angles degrees.

#include <cstdint>
#include <vector>

#include <QString>
#include <QVector3D>

// Anything but a fixture.
struct RoomObjectSpec {
    int32_t typeCode = 0;
    QString name;
    QVector3D position;
    QVector3D rotation;
    QVector3D size;                           // width, height, depth
    float param1 = 0, param2 = 0, param3 = 0; // what they mean depends on the type
    bool centred = false;                     // the position is the end of its length, at half its height
    QString resourceName;                     // a picture, a model file, or "mp3" for media server 3
};

// Where an item is and, for heads, how they are patched.
struct HeadItemSpec {
    uint32_t id = 0;
    QString name;
    uint32_t parentId = 0;
    QVector3D position;
    QVector3D rotation;

    uint32_t headNumber = 0;
    uint32_t dmxChannel = 0;   // 1 to 512
    uint32_t dmxUniverse = 0;  // from 1
    QVector3D colour{1, 1, 1}; // of the gel
    QString colourName;
    float beamAngle = 0;
    float panOffset = 0, tiltOffset = 0;          // the console adds these to its values
    bool invertPan = false, invertTilt = false;   // the console inverts its values
    bool reversePan = false, reverseTilt = false; // the fixture itself runs the other way
    int32_t templateType = 0;                     // TemplateType; 0 = that of its personality
    // Head-table indexes: of the body, then of each lens or beam.
    std::vector<std::vector<uint32_t>> elementHeadNumbers;
    float lensFactor = 1; // brightness of its beams
};
