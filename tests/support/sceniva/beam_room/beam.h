// One beam by hand: what the GPU needs to know of it.
#pragma once

#include "sceniva/render/beam_record.h"

#include <QVector2D>
#include <QtMath>
#include <cmath>

struct BeamShape {
    QMatrix4x4 place; // the lens at the origin, the light along -y
    // The full opening angle, of which placeBeam takes half. It must be above 0, since the lens
    // radius is divided by its tangent.
    float degrees = 20;
    float lensRadius = 0.07f;
    float iris = 1;
    QVector3D colour{0.55f, 0.55f, 0.55f};
    float blades[4] = {1, 1, 1, 1}; // how far from the axis they stand
};

inline void placeBeam(const BeamShape &shape, const QVector3D &eye, float roomDepth, BeamRecord &record,
                      BeamBlock &block)
{
    const float half = qDegreesToRadians(shape.degrees) / 2;
    const float tangent = std::tan(half);
    // Distance from the lens back to the tip of the cone: 0.07 / tan(10°) is about 0.4.
    const float start = shape.lensRadius / tangent;
    const float u = (1 - std::cos(half)) * 0.005f;
    // The positive root of u·x² + 0.02·x = 1, so narrow beams reach further: 20 degrees gives
    // about 43, and the limit is 50.
    const float length = (std::sqrt(4 * u + 0.0004f) - 0.02f) / (2 * u);

    QMatrix4x4 toBeam(shape.place.toGenericMatrix<3, 3>());
    // Transposing inverts a pure rotation, so place must not scale.
    toBeam = toBeam.transposed();
    const QVector3D lamp = shape.place.map(QVector3D(0, start, 0));
    QMatrix4x4 fromLamp;
    fromLamp.translate(-lamp);
    record.beamView = toBeam * fromLamp;
    record.model = shape.place;
    // Moves the model's origin from the lens to the tip of the cone.
    record.model.translate(0, start, 0);

    // The light looks along -z.
    QMatrix4x4 turn;
    turn.rotate(90, 1, 0, 0);
    QMatrix4x4 projection;
    projection.perspective(shape.degrees, 1, start + 0.001f, length);
    record.lightVpMatrix = projection * turn * record.beamView;
    QMatrix4x4 bias;
    // Takes clip coordinates from -1..1 to 0..1 for texture lookup.
    bias.translate(0.5f, 0.5f, 0.5f);
    bias.scale(0.5f);

    const float k = 1 / (2 * length * start);
    // Inverts a perspective whose near plane is the lens: depth -1 returns to distance start,
    // depth 1 to length.
    const QMatrix4x4 unproject(tangent, 0, 0, 0, 0, tangent, 0, 0, 0, 0, 0, -1, 0, 0, (start - length) * k,
                               (start + length) * k);
    const QVector3D camera = record.beamView.map(eye);
    const QVector3D downNormal = toBeam.map(QVector3D(0, -1, 0));

    block.colour = QVector4D(shape.colour, 1);
    // The last value is negative while the eye is inside the cone or its mirror image, and zero on
    // the surface.
    block.beamParams = {tangent, length, 1 / (tangent * tangent),
                        (camera.x() * camera.x() + camera.z() * camera.z()) / (tangent * tangent) -
                            camera.y() * camera.y()};
    block.pointSource = QVector4D(lamp, start);
    block.beamCamera = QVector4D(camera, shape.iris);
    block.textureProjMatrix = bias * record.lightVpMatrix;
    block.invBeamMat = record.model * turn.transposed() * unproject;
    block.beamRot = toBeam;
    // The fourth components of these three vectors together carry downNormal.
    block.clipPosA = QVector4D(record.beamView.map(QVector3D(0, 0, -roomDepth / 2)), downNormal.x());
    block.clipPosB = QVector4D(record.beamView.map(QVector3D(0, 0, 0)), downNormal.y());
    block.clipNormalA = QVector4D(toBeam.map(QVector3D(0, 0, -1)), downNormal.z());
    for (int blade = 0; blade < 4; blade++) {
        const float angle = float(blade) * float(M_PI_2);
        const QVector2D out(std::sin(angle), std::cos(angle));
        // Each blade is a point on its edge and a normal towards the axis; blade 0 at 1 gives (0,
        // 1, 0, -1).
        block.frames[blade] =
            QVector4D(out.x() * shape.blades[blade], out.y() * shape.blades[blade], -out.x(), -out.y());
    }
    block.beamAspectRatio = 1;
    record.visible = true;
    record.iris = shape.iris;
}
