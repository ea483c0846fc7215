#pragma once

#include <QVector2D>
#include <QVector3D>

// A corner of a mesh. The GPU buffers have this layout too: 32 bytes, no gaps.
struct MeshVertex {
    QVector3D position;
    QVector2D texCoord; // in the lines of tracker zones x is a flag: 0 on the inner shape
    QVector3D normal;
};
static_assert(sizeof(MeshVertex) == 32);
