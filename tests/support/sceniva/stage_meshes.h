// Things to put into a room that is made by hand, and where they are in its picture.
#pragma once

#include "sceniva/render/mesh/primitives.h"

#include <QPoint>
#include <QSize>

// A frustum with the same radius at both ends, built along z and then turned towards `to`. The
// normals get the turn without the shift, since they are directions.
inline MeshRange buildTube(MeshStore &meshes, const QVector3D &from, const QVector3D &to, float radius,
                           int sides = 8)
{
    const QQuaternion turn = QQuaternion::rotationTo({0, 0, 1}, to - from);
    QMatrix4x4 place, normals;
    place.translate(from);
    place.rotate(turn);
    normals.rotate(turn);
    return buildFrustumMesh(meshes, sides, place, normals, radius, radius, (to - from).length());
}

// Four long tubes with braces between them.
inline MeshRange buildTrussByHand(MeshStore &meshes, const QVector3D &middle, float length)
{
    // Half the distance between neighbouring tubes, as the corners are counted from the middle.
    constexpr float SIDE = 0.29f / 2;
    const QVector2D corners[] = {{SIDE, SIDE}, {SIDE, -SIDE}, {-SIDE, -SIDE}, {-SIDE, SIDE}};
    MeshRange truss;
    for (int side = 0; side < 4; side++) {
        // The remainder joins the last corner to the first, which closes the fourth face.
        const QVector2D a = corners[side], b = corners[(side + 1) % 4];
        const auto at = [&](float x, const QVector2D &corner) {
            return middle + QVector3D(x, corner.x(), corner.y());
        };
        meshes.appendRange(truss, buildTube(meshes, at(-length / 2, a), at(length / 2, a), 0.025f));
        // Rounded down and then stretched to fill the length: 1.1 m gets 4 braces of 0.275 m along
        // x. Below 0.25 m there are none.
        const int braces = int(length / 0.25f);
        for (int i = 0; i < braces; i++) {
            const float from = length * (float(i) / float(braces) - 0.5f);
            const float to = from + length / float(braces);
            // Even braces run from b to a and odd ones back, so each starts where the last ended.
            meshes.appendRange(truss,
                               buildTube(meshes, at(from, i % 2 ? a : b), at(to, i % 2 ? b : a), 0.01f, 6));
        }
    }
    return truss;
}

inline QPoint pixelOfPoint(const QVector3D &point, const QMatrix4x4 &viewProjection, QSize picture)
{
    // map() divides by w, so the visible range is -1 to 1 with y upwards, while pixels count
    // downwards. In 640 by 360 the centre gives 320, 180. A point behind the camera gives a pixel
    // too, but a meaningless one.
    const QVector3D place = viewProjection.map(point);
    return {int((place.x() + 1) / 2 * float(picture.width())),
            int((1 - place.y()) / 2 * float(picture.height()))};
}
