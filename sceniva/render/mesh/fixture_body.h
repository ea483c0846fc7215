// The housing of a fixture's head.
#pragma once

#include "sceniva/render/mesh/mesh_store.h"

struct FixtureBodyMeshes {
    MeshRange bodyRange;
    std::vector<MeshRange> lensRanges; // the lens faces that belong to the housing
    MeshRange lensRange;               // all lenses; set by the caller that adds the rest
};

// The optical axis is y and light leaves at -y. `headSize`: width, length along the axis, depth. `lensSize`:
// radius or half a side.
FixtureBodyMeshes buildFixtureBodyMesh(MeshStore &store, uint32_t templateType, const QVector3D &headSize,
                                       float lensSize);
