// A 3D model: furniture, people, cameras, and what users bring. Once loaded it never changes, and all threads
// read it without a lock.
#pragma once

#include "sceniva/scene/models/mesh_vertex.h"

#include <QMetaType>
#include <QPainterPath>
#include <QString>
#include <cstdint>
#include <memory>
#include <vector>

using ModelVertex = MeshVertex;

// y is up and 0 at the floor; x and z are centred. The front looks to +z, that of a camera to -z.
struct ModelData {
    QString name;
    QVector3D extents;     // in the model's own units
    QVector3D defaultSize; // in metres, for an item without a size
    std::vector<ModelVertex> vertices;
    std::vector<uint32_t> triangleIndices;
    std::vector<uint32_t> edgeIndices; // two a line

    // For the plot: both coordinates run from 0 to 1 over the model, the second upwards (in the plan,
    // upstage).
    QPainterPath planOutline;
    QPainterPath frontOutline;
    QPainterPath sideOutline;
};

using ModelDataPtr = std::shared_ptr<const ModelData>;
Q_DECLARE_METATYPE(ModelDataPtr)

// 0 plan, 1 side, 2 front; others are empty.
const QPainterPath &outlinePath(const ModelData &model, int projection);
