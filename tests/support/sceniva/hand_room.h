// A small room by hand, to draw frames of it without a show: a stage with a truss, a riser and moving heads.
// Lengths are metres; the middle of the floor is the origin.
#pragma once

#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/render/frame/room_renderer.h"
#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/mesh/fixture_body.h"
#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/render/prepare/camera.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/fixture/moving_head_render_object.h"
#include "tests/support/sceniva/stage_meshes.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QQuaternion>
#include <QtMath>

// The head alone: housing, lens and beams.
class HandHeadBatch : public RenderBatch
{
public:
    std::vector<LensEntry> lenses;

    // Reads the first lens of the head, so the head must have been given one before its batch is
    // built. Housing and lens are built in the head's own space and moved by the model matrix
    // later.
    HandHeadBatch(ObjectUniformBlock &blocks, MeshStore &meshes, const FixtureRenderObject &head)
        : RenderBatch(blocks, head.id, true)
    {
        const float radius = head.lenses[0].lensRadius;
        range = buildFixtureBodyMesh(meshes, uint32_t(head.templateType), head.headSize, radius).bodyRange;
        range.textureId = 22; // dark grey
        auto &block = blocks.block<ObjectBlock>(recordIndex);
        // Index count and byte offset of the housing within the shared mesh store.
        block.triangles = {range.indexCount, 0, range.indexOffset};
        block.edges = {range.edgeCount, 0, range.edgeOffset};

        QMatrix4x4 place; // looks down, out of the housing
        place.translate(head.firstElementOffset);
        // Turns +z to -y, so the lens faces down when the head is not tilted.
        place.rotate(90, 1, 0, 0);
        lenses.resize(1);
        lenses[0].range = buildLensDiscMesh(meshes, place, radius);
        lenses[0].lensId = 1;
    }
    // Takes over the matrix that the head computed last, so recomputeTransforms() must have run.
    // The dirty mark belongs to the new model matrix, and prepare() calls updateBatchMatrices()
    // afterwards. The cast relies on this batch being filed under the id of a fixture.
    void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item) override
    {
        const auto &head = static_cast<const FixtureRenderObject &>(item);
        model = head.lensMatrix;
        matrixDirty = true;
        blocks.block<ObjectBlock>(recordIndex).selectId[3] = selectModeOf(item.selectionFlags());
    }
    void placeBeams(RenderObject &item, const BeamPlacing &placing) override
    {
        placeFixtureBeams(static_cast<FixtureRenderObject &>(item), lenses, placing);
    }
    // Expects the lens program to be current and the mesh store's vertex array to be bound, since
    // it only sets uniforms and draws.
    void drawLenses(const LensDrawing &drawing) override
    {
        // The lens mesh knows only its place within the head, so the model matrix has to be
        // applied here.
        const QMatrix4x4 place = drawing.vpMatrix * model;
        const QVector3D colour = lenses[0].colour;
        const auto &block = drawing.blocks.block<ObjectBlock>(recordIndex);
        auto *gl = drawing.gl;
        gl->glUniformMatrix4fv(drawing.programs.uniform(UNIFORM_LENS_MVP), 1, GL_FALSE, place.constData());
        gl->glUniform1f(drawing.programs.uniform(UNIFORM_LENS_GOBO), 0);
        gl->glUniform4f(drawing.programs.uniform(UNIFORM_LENS_COLOUR), colour.x(), colour.y(), colour.z(), 1);
        // The first two parts come from the housing's record, so lens and housing share an object
        // id. The third tells the lens apart and the last carries its own selection state.
        gl->glUniform4ui(drawing.programs.uniform(UNIFORM_LENS_SELECT_ID), block.selectId[0],
                         block.selectId[1], lenses[0].lensId, selectModeOf(lenses[0].stateFlags));
        gl->glDrawElements(GL_TRIANGLES, GLsizei(lenses[0].range.indexCount), GL_UNSIGNED_INT,
                           reinterpret_cast<const void *>(lenses[0].range.indexOffset));
    }
};

class HandRoom
{
public:
    using Gl = QOpenGLFunctions_3_3_Core;

    // Programs and textures are prepared before the renderer, which is initialised with the shared
    // data. View and room size must be set before the geometry is built and the camera is fitted,
    // as both depend on them.
    explicit HandRoom(Gl *gl, QSize size = {320, 240}) : shared(&previews, &textures), gl(gl)
    {
        shared.initialise(gl, GL_RGBA);
        shared.buildPrograms(gl);
        textures.destroyTextures(gl); // queues the images that come with the program
        renderer.initialise(gl, shared);
        // Equal sizes mean one pixel for each logical unit, whatever the screen's scaling.
        renderer.renderData.viewSize = renderer.renderData.logicalSize = size;
        renderer.renderData.roomSize = renderer.roomSize = {10, 6, 8};
        renderer.clear();
        renderer.buildRoomGeometry();
        renderer.resetCrossSections();
        renderer.renderData.camera = Vis::fitCameraToRoom(renderer.renderData);
    }
    ~HandRoom()
    {
        // The renderer goes first, while the shared data it was initialised with still exists.
        renderer.shutdown(gl);
        textures.destroyTextures(gl);
        shared.destroy(gl);
    }

    MediaServerPreviews previews;
    TextureStore textures;
    SharedRenderDataGL3 shared;
    Vis::RoomRenderer renderer;
    // Held by pointer, so that the references returned by addHead() stay valid when the vector
    // grows.
    std::vector<std::unique_ptr<MovingHeadRenderObject>> heads;

    void addBox(const QVector3D &size, const QVector3D &middle, uint32_t texture = 23)
    {
        QMatrix4x4 place;
        // The placement goes into the vertices, so the object needs no model matrix of its own.
        place.translate(middle);
        addObject(buildBoxMesh(renderer.meshStore, size, place), texture);
    }

    void addTruss(const QVector3D &middle, float length)
    {
        addObject(buildTrussByHand(renderer.meshStore, middle, length), 24);
    }

    // A spot with a white, open beam.
    MovingHeadRenderObject &addHead(const QVector3D &place, const QVector3D &target, float beamAngle = 20)
    {
        FixtureTemplateSpec spec;
        spec.fixtureType = FIXTURE_MOVING_HEAD;
        spec.lensKind = LENS_SPOT;
        spec.templateType = TEMPLATE_SPOT;
        spec.panRange = 540;
        spec.tiltRange = 270;
        spec.panTiltSpeed = 1000;
        spec.baseSize = {0.35f, 0.1f, 0.25f};
        spec.headSize = {0.3f, 0.5f, 0.3f};
        spec.armWidth = 0.05f;
        spec.armLength = 0.2f;
        spec.yokeDepth = 0.1f;
        spec.lensSize = 0.16f;
        spec.columns = spec.rows = 1;
        auto head = std::make_unique<MovingHeadRenderObject>(spec);
        // Also the index of the head's entry in the renderer's lists of batches and beams. The
        // first head gets 100.
        head->id = uint32_t(heads.size()) + 100;
        ElementState state;
        state.beamAngle = beamAngle;
        // Comes before show() and the batch, which both access lenses[0].
        head->addLens(0, {LENS_SPOT, spec.lensSize}, state);

        HeadItemSpec item;
        item.id = head->id;
        item.position = place;
        item.beamAngle = beamAngle;
        head->update(item);
        head->placementChanged();
        // Needs the position set above, because the angles are measured from the head's pivot.
        aim(*head, target);
        show(*head, state);

        auto &batches = renderer.batches;
        // Only grows the list: for id 100 it gets at least 101 entries, and those not yet used
        // stay null.
        batches.resize(std::max<size_t>(batches.size(), head->id + 1));
        batches[head->id] =
            std::make_unique<HandHeadBatch>(*renderer.objectBlocks, renderer.meshStore, *head);
        // One beam record for the one lens.
        renderer.beams[head->id].emplace_back(*renderer.beamBlocks);
        heads.push_back(std::move(head));
        return *heads.back();
    }

    // Points the head at a target. The pan is the angle around the vertical, counted from -z, and
    // the tilt is the angle away from straight down. A target level with the pivot towards -z
    // gives pan 0 and tilt 90; one towards -x gives pan 90.
    static void aim(MovingHeadRenderObject &head, const QVector3D &target)
    {
        // Brings the pivot up to date with the placement before the direction is taken from it.
        head.recomputeTransforms();
        const QVector3D way = target - head.pivot;
        head.pan.moveTo(qRadiansToDegrees(std::atan2(-way.x(), -way.z())), true);
        head.tilt.moveTo(qRadiansToDegrees(std::atan2(std::hypot(way.x(), way.z()), -way.y())), true);
        head.recomputeTransforms();
    }

    // Passes a state on to the first lens, with the level at its defaults. Can be called again
    // between frames to change the beam.
    static void show(MovingHeadRenderObject &head, const ElementState &state)
    {
        FixtureLevelState level;
        head.lenses[0].updateFromState(state, level, true);
    }

    // The output texture of a frame.
    QImage draw()
    {
        // Camera, beams and matrices are renewed for each picture, so changes to heads or camera
        // show without further calls.
        prepare();
        if (renderer.renderData.wireframeAlt) {
            renderer.renderWireframe(gl, shared);
        } else {
            renderer.renderFrame(gl, shared);
        }
        return read(renderer.outputTexture, GL_RGBA).convertToFormat(QImage::Format_RGB32);
    }

    // Attaches the texture to a temporary framebuffer to read it. The image takes the view's size,
    // so the texture should have that size too, and the format must deliver four bytes a pixel to
    // fit the image's rows. Afterwards framebuffer 0 is bound, not the one from before.
    QImage read(uint32_t texture, GLenum format)
    {
        uint32_t framebuffer = 0;
        gl->glGenFramebuffers(1, &framebuffer);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
        const QSize size = renderer.renderData.viewSize;
        QImage image(size, QImage::Format_RGBA8888);
        gl->glReadPixels(0, 0, size.width(), size.height(), format, GL_UNSIGNED_BYTE, image.bits());
        gl->glBindFramebuffer(GL_FRAMEBUFFER, 0);
        gl->glDeleteFramebuffers(1, &framebuffer);
        // OpenGL's first row is the bottom one, QImage's the top one.
        return image.mirrored();
    }

    // Where a point of the room lies in the picture.
    QPoint pixelOf(const QVector3D &point) const
    {
        return pixelOfPoint(point, renderer.renderData.vpMatrix, renderer.renderData.viewSize);
    }

    void prepare()
    {
        Vis::RenderData &data = renderer.renderData;
        Vis::updateCamera(data, Vis::SceneBounds::ofRoom(data.roomSize, renderer.datum));
        // Set in every frame, so that nothing derived from an earlier camera is kept.
        data.cameraChanged = true;
        // Cross-sections are handed out anew while the beams are placed below, so those of the
        // last frame must go first.
        renderer.resetCrossSections();
        for (const auto &head : heads) {
            // Must come before updateFrame(), which copies the lens matrix computed here.
            head->recomputeTransforms();
            RenderBatch &batch = *renderer.batches[head->id];
            batch.updateFrame(*renderer.objectBlocks, *head);
            batch.placeBeams(*head, {*renderer.beamBlocks, *renderer.crossSections, renderer.beams[head->id],
                                     data, renderer.datum});
        }
        // Last, because it works on the model matrices that updateFrame() has just set.
        renderer.updateBatchMatrices();
    }

private:
    void addObject(MeshRange mesh, uint32_t texture)
    {
        mesh.textureId = texture;
        auto &batches = renderer.batches;
        // The next free index, but at least 1, so entry 0 stays unused: an empty list gives id 1
        // and grows to two entries.
        const auto id = uint32_t(std::max<size_t>(batches.size(), 1));
        auto batch = std::make_unique<RenderBatch>(*renderer.objectBlocks, id, false);
        auto &block = renderer.objectBlocks->block<ObjectBlock>(batch->recordIndex);
        block.triangles = {mesh.indexCount, 0, mesh.indexOffset};
        block.edges = {mesh.edgeCount, 0, mesh.edgeOffset};
        // The record and the batch both keep the range, so they must be set from the same mesh.
        batch->range = mesh;
        batches.resize(id + 1);
        batches[id] = std::move(batch);
    }

    Gl *gl;
};
