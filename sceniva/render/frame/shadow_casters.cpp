/*
 * Picks the objects whose bounding boxes reach into a light's view. collect() takes the box of
 * each mesh range, worked out once and then kept, and places it in the room; seenBy() tests these
 * boxes against the six planes of a light's matrix. When objects move, collect() has to run again
 * before seenBy().
 */
#include "sceniva/render/frame/shadow_casters.h"

#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/prepare/camera.h"

#include <algorithm>
#include <cmath>

const ShadowCasters::Box &ShadowCasters::boxOf(const BlockRange &triangles, const MeshStore &meshes)
{
    const auto [entry, isNew] = meshBoxes.try_emplace({triangles.offset, triangles.count});
    Box &box = entry->second;
    if (isNew) {
        const std::vector<QVector3D> corners = meshes.rangePositions({triangles.offset, triangles.count});
        Vis::SceneBounds bounds{corners[0], corners[0]};
        for (const QVector3D &corner : corners) {
            bounds.include(corner);
        }
        box.middle = (bounds.min + bounds.max) / 2;
        // Each half edge lies along its own axis: bounds from 1 to 5 give a middle of 3 and a half
        // edge of 2.
        for (int axis = 0; axis < 3; axis++) {
            box.halfEdges[axis][axis] = bounds.max[axis] - box.middle[axis];
        }
    }
    return box;
}

void ShadowCasters::collect(const ObjectUniformBlock &objects, const MeshStore &meshes, bool fixturesToo)
{
    casters.clear();
    for (uint32_t i = 0; i < objects.count(); i++) {
        const auto &block = objects.block<ObjectBlock>(i);
        if (!block.triangles.count || (block.isFixture && !fixturesToo)) {
            continue;
        }
        // QMatrix4x4 reads its values row by row, but the block holds columns.
        const QMatrix4x4 model = QMatrix4x4(block.modelMatrix.columns).transposed();
        Box box = boxOf(block.triangles, meshes);
        box.middle = model.map(box.middle);
        // Edges are directions: mapVector turns and scales them without the shift, which only the
        // middle takes.
        for (QVector3D &edge : box.halfEdges) {
            edge = model.mapVector(edge);
        }
        casters.push_back({i, box});
    }
}

bool ShadowCasters::liesBehind(const Box &box, const QVector4D &plane)
{
    const auto along = [&plane](const QVector3D &way) {
        return plane.x() * way.x() + plane.y() * way.y() + plane.z() * way.z();
    };
    // Finds how far the foremost corner reaches. For the plane (1, 0, 0, 1), a middle at x = -4
    // and a half edge of 2 along x, it is -4 + 1 + 2 = -1: wholly behind. Only the sign counts, so
    // planes need no unit length.
    float foremost = along(box.middle) + plane.w();
    for (const QVector3D &edge : box.halfEdges) {
        foremost += std::fabs(along(edge));
    }
    return foremost < 0;
}

const std::vector<uint32_t> &ShadowCasters::seenBy(const QMatrix4x4 &lightVpMatrix)
{
    // A point is seen where x, y and z lie between -w and w.
    QVector4D planes[6];
    // Row 3 plus row 0, applied to a point in the room, gives w + x, which is negative beyond that
    // side. The boxes therefore needn't be mapped into the light's view.
    for (int axis = 0; axis < 3; axis++) {
        planes[2 * axis] = lightVpMatrix.row(3) + lightVpMatrix.row(axis);
        planes[2 * axis + 1] = lightVpMatrix.row(3) - lightVpMatrix.row(axis);
    }
    seen.clear();
    for (const Caster &caster : casters) {
        if (std::ranges::none_of(planes,
                                 [&](const QVector4D &plane) { return liesBehind(caster.box, plane); })) {
            seen.push_back(caster.block);
        }
    }
    return seen;
}
