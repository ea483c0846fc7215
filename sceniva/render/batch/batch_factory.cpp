/*
 * Picks the builder for an item by its renderKind and casts the item to the class that this
 * builder takes. The mesh store, the caches and the uniform blocks come in by reference and are
 * handed on, so what one call leaves in them is there for the next. Hidden items bypass the
 * builders and get a batch without meshes.
 */
#include "sceniva/render/batch/batch_factory.h"

#include "sceniva/render/batch/batch_builders.h"
#include "sceniva/scene/fixture/emitter_fixture_render_object.h"
#include "sceniva/scene/fixture/moving_mirror_render_object.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"
#include "sceniva/scene/objects/room_objects.h"

std::unique_ptr<RenderBatch> createRenderBatch(const RenderObject &object, MeshStore &meshes,
                                               FixtureMeshCache &fixtureMeshes, BodyMeshCache &bodyMeshes,
                                               ObjectUniformBlock &blocks)
{
    switch (object.renderKind()) {
    case RENDER_CURVED_TRUSS:
        // Nothing tests the casts in this switch at run time: a class whose renderKind answers
        // another class's kind would be read as the wrong type.
        return buildCurvedTrussBatch(static_cast<const CurvedTrussObject &>(object), meshes, blocks);
    case RENDER_DRAPE:
        return buildDrapeBatch(static_cast<const DrapeObject &>(object), meshes, blocks);
    case RENDER_FORM:
        return buildFormBatch(static_cast<const FormObject &>(object), meshes, blocks);
    case RENDER_HIDDEN:
        return std::make_unique<NullRenderBatch>(blocks, object.id, false);
    case RENDER_MODEL:
        return buildModelBatch(static_cast<const ModelObject &>(object), meshes, blocks);
    case RENDER_MOVING_HEAD:
        return buildMovingHeadBatch(static_cast<const MovingHeadRenderObject &>(object), meshes,
                                    fixtureMeshes, bodyMeshes, blocks);
    case RENDER_MOVING_MIRROR:
        // The builder takes a MovingHeadRenderObject, the base that a moving mirror converts to.
        return buildMirrorFixtureBatch(static_cast<const MovingMirrorRenderObject &>(object), meshes,
                                       fixtureMeshes, bodyMeshes, blocks);
    case RENDER_MULTI_TILT:
        return buildMultiTiltFixtureBatch(static_cast<const MultiTiltRenderObject &>(object), meshes,
                                          fixtureMeshes, blocks);
    case RENDER_PIPE:
        return buildPipeBatch(static_cast<const PipeObject &>(object), meshes, blocks);
    case RENDER_STATIC_FIXTURE:
        return buildFixtureBatch(static_cast<const FixtureRenderObject &>(object), meshes, fixtureMeshes,
                                 bodyMeshes, blocks);
    case RENDER_EMITTERS:
        return buildEmitterFixtureBatch(static_cast<const EmitterFixtureRenderObject &>(object), meshes,
                                        fixtureMeshes, blocks);
    case RENDER_STRAIGHT_TRUSS:
        return buildStraightTrussBatch(static_cast<const StraightTrussObject &>(object), meshes, blocks);
    }
    // Reached by a kind without a case. Callers have to expect null here, while hidden items do
    // give a batch.
    return nullptr;
}

std::unique_ptr<RenderBatch> createHiddenModelBatch(const RenderObject &object, ObjectUniformBlock &blocks)
{
    // The same batch as for RENDER_HIDDEN, but whatever the item's own kind is, since only its id
    // is read.
    return std::make_unique<NullRenderBatch>(blocks, object.id, false);
}
