// The builders behind createRenderBatch, one for each kind of item. Each appends what it needs to the store
// and fills the batch's blocks. They never fail: what can't be drawn gets no meshes.
#pragma once

#include "sceniva/render/batch/batch_factory.h"
#include "sceniva/render/batch/fixture_render_batch.h"

class CurvedTrussObject;
class DrapeObject;
class EmitterFixtureRenderObject;
class FixtureRenderObject;
class FormObject;
class ModelObject;
class MovingHeadRenderObject;
class MultiTiltRenderObject;
class PipeObject;
class StraightTrussObject;

using BatchPtr = std::unique_ptr<RenderBatch>;

// truss_batch.cpp
BatchPtr buildPipeBatch(const PipeObject &pipe, MeshStore &meshes, ObjectUniformBlock &blocks);
BatchPtr buildStraightTrussBatch(const StraightTrussObject &truss, MeshStore &meshes,
                                 ObjectUniformBlock &blocks);
BatchPtr buildCurvedTrussBatch(const CurvedTrussObject &truss, MeshStore &meshes, ObjectUniformBlock &blocks);

// drape_batch.cpp
BatchPtr buildDrapeBatch(const DrapeObject &drape, MeshStore &meshes, ObjectUniformBlock &blocks);

// form_batch.cpp
BatchPtr buildFormBatch(const FormObject &form, MeshStore &meshes, ObjectUniformBlock &blocks);
BatchPtr buildModelBatch(const ModelObject &item, MeshStore &meshes, ObjectUniformBlock &blocks);

// head_batch.cpp
std::unique_ptr<FixtureRenderBatch> buildFixtureBatch(const FixtureRenderObject &fixture, MeshStore &meshes,
                                                      FixtureMeshCache &fixtureMeshes,
                                                      BodyMeshCache &bodyMeshes, ObjectUniformBlock &blocks);
std::unique_ptr<FixtureRenderBatch> buildTiltingHeadBatch(const MultiTiltRenderObject &fixture,
                                                          uint32_t number, // from 1
                                                          MeshStore &meshes, FixtureMeshCache &fixtureMeshes,
                                                          ObjectUniformBlock &blocks);
BatchPtr buildEmitterFixtureBatch(const EmitterFixtureRenderObject &fixture, MeshStore &meshes,
                                  FixtureMeshCache &fixtureMeshes, ObjectUniformBlock &blocks);

// yoke_batch.cpp
BatchPtr buildMovingHeadBatch(const MovingHeadRenderObject &fixture, MeshStore &meshes,
                              FixtureMeshCache &fixtureMeshes, BodyMeshCache &bodyMeshes,
                              ObjectUniformBlock &blocks);
BatchPtr buildMirrorFixtureBatch(const MovingHeadRenderObject &fixture, MeshStore &meshes,
                                 FixtureMeshCache &fixtureMeshes, BodyMeshCache &bodyMeshes,
                                 ObjectUniformBlock &blocks);
BatchPtr buildMultiTiltFixtureBatch(const MultiTiltRenderObject &fixture, MeshStore &meshes,
                                    FixtureMeshCache &fixtureMeshes, ObjectUniformBlock &blocks);

// A U that hangs below a base: what one sees from outside, then its faces towards the head.
std::vector<MeshRange> addYokeMeshes(MeshStore &meshes, float baseHeight, float armWidth, float armLength,
                                     float yokeDepth, float headWidth);
