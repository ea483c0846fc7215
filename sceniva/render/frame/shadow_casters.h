// Finds the objects that stand in the light of a beam. Drawing every object into the shadow map of every beam
// would make a rig of twice the size four times as slow.
#pragma once

#include "sceniva/render/uniform_blocks.h"

#include <map>
#include <vector>

class MeshStore;

class ShadowCasters
{
public:
    void forgetMeshes() { meshBoxes.clear(); } // the store was filled anew

    // Once a frame: notes where the objects are.
    void collect(const ObjectUniformBlock &objects, const MeshStore &meshes, bool fixturesToo);

    // The blocks of all that reach into what the matrix sees, and of a few that come close. Good until the
    // next call.
    const std::vector<uint32_t> &seenBy(const QMatrix4x4 &lightVpMatrix);

private:
    struct Box {
        QVector3D middle;
        QVector3D halfEdges[3];
    };
    struct Caster {
        uint32_t block;
        Box box; // in the room
    };

    const Box &boxOf(const BlockRange &triangles, const MeshStore &meshes);
    static bool liesBehind(const Box &box, const QVector4D &plane);

    std::map<std::pair<uint64_t, uint32_t>, Box> meshBoxes; // by offset and count
    std::vector<Caster> casters;
    std::vector<uint32_t> seen;
};
