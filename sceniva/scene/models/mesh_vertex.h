#pragma once

#include <QVector2D>
#include <QVector3D>

// A corner of a mesh. The GPU buffers have this layout too: 32 bytes, no gaps.
struct MeshVertex {
    QVector3D position;
    QVector2D texCoord; // some line meshes keep a flag here
    QVector3D normal;
};
static_assert(sizeof(MeshVertex) == 32);
