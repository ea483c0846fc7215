// Makes the render batch of an item. Meshes that fixtures of one type share are built once for a renderer.
#pragma once

#include "sceniva/render/batch/render_batch.h"
#include "sceniva/render/mesh/fixture_body.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

// What the fixtures of one personality share. Each part is built for the first fixture that needs it.
struct FixtureMeshes {
    std::optional<FixtureBodyMeshes> head; // empty while the user has chosen another body for each head
    MeshRange baseRange;
    std::vector<MeshRange> yokeRanges;
    MeshRange yokeRange; // all of yokeRanges as one range
    MeshRange mirrorRange;
};

struct FixtureMeshCache {
    std::map<uint32_t, FixtureMeshes> entries; // by personality id

    FixtureMeshes &entryFor(uint32_t personalityId) { return entries[personalityId]; }
};

struct BodyMeshCache {
    std::map<uint32_t, FixtureBodyMeshes> entries; // by TemplateType
};

// Null for an item of no known kind.
std::unique_ptr<RenderBatch> createRenderBatch(const RenderObject &object, MeshStore &meshes,
                                               FixtureMeshCache &fixtureMeshes, BodyMeshCache &bodyMeshes,
                                               ObjectUniformBlock &blocks);

// Stands for a user's model that isn't to be drawn.
std::unique_ptr<RenderBatch> createHiddenModelBatch(const RenderObject &object, ObjectUniformBlock &blocks);
