// What a room renderer draws for one item of the room.
//
// A batch is built once for its item. Each frame the prepare thread updates it (updateFrame, placeBeams, then
// updateMatrices) and the render thread draws it after that; it needs no lock. Meshes lie in the renderer's
// MeshStore, matrices and colours in one ObjectBlock for each batch; some batches own a second one.
#pragma once

#include "sceniva/render/beam_record.h"
#include "sceniva/render/content_hash.h"
#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/uniform_blocks.h"
#include "sceniva/scene/render_object.h"

#include <QMatrix4x4>
#include <QString>
#include <QVector3D>
#include <memory>
#include <vector>

class MediaServerPreviews;
class QOpenGLFunctions_3_3_Core;
class ShaderPrograms;
class TextureStore;

namespace Vis
{
struct RenderData;
}

// The renderer's resources that a batch needs to place its beams ...
struct BeamPlacing {
    ObjectUniformBlock &beamBlocks;
    ObjectUniformBlock &crossSections;
    std::vector<BeamRecord> &beams; // of this item
    const Vis::RenderData &frame;
    QVector3D datum; // of the room
};

// ... to draw its meshes; the vertex array is bound and a program in use ...
struct BatchDrawing {
    QOpenGLFunctions_3_3_Core *gl;
    const ObjectUniformBlock &blocks;
    uint32_t objectBuffer; // the uploaded blocks
    TextureStore &textures;
    MediaServerPreviews &previews;
};

// ... and to draw its lenses.
struct LensDrawing {
    QOpenGLFunctions_3_3_Core *gl;
    const ObjectUniformBlock &blocks;
    const ShaderPrograms &programs;
    const QMatrix4x4 &vpMatrix;
};

class RenderBatch
{
public:
    Corners localCorners{}, worldCorners{};
    int32_t seenRevision = 0; // RenderObject::cornersVersion that was copied last
    QVector3D baseColour{0.6f, 0.6f, 0.6f};
    uint32_t recordIndex; // of its ObjectBlock
    bool matrixDirty = true;
    QMatrix4x4 model;
    MeshRange range;

    RenderBatch(ObjectUniformBlock &blocks, uint32_t itemId, bool isFixture);
    virtual ~RenderBatch() = default;
    virtual std::unique_ptr<RenderBatch> clone() const; // the copy shares the blocks

    void setRange(ObjectUniformBlock &blocks, const MeshRange &mesh);
    void moveTo(const QMatrix4x4 &place);

    // ---- Prepare thread ----
    virtual void updateMatrices(ObjectUniformBlock &blocks, bool force, const QMatrix4x4 &view,
                                const QMatrix4x4 &viewProjection);
    virtual void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item);
    virtual void imageTexture(TextureStore &, MediaServerPreviews &) {} // right after it was built
    virtual void placeBeams(RenderObject &, const BeamPlacing &) {}
    // All that changes the batch's picture beyond its blocks and meshes.
    virtual void addContent(ContentHash &) const {}

    // ---- Render thread ----
    virtual void draw(const BatchDrawing &drawing);
    virtual void drawSelectLenses(const LensDrawing &) {}    // outlines with PROGRAM_LENS_SELECT
    virtual void drawSelectLensLines(const LensDrawing &) {} // outlines with PROGRAM_LENS_WIRE
    virtual void drawLenses(const LensDrawing &) {}          // faces with PROGRAM_LENS

protected:
    RenderBatch(const RenderBatch &) = default;

    // A block with the item's id and the grey of its kind.
    static uint32_t appendRecord(ObjectUniformBlock &blocks, uint32_t itemId, bool isFixture);
    // Notes in the block where its mesh lies, for the passes that draw all blocks in a row.
    static void writeRange(ObjectUniformBlock &blocks, uint32_t record, const MeshRange &mesh);
    static void writeMatrices(ObjectBlock &block, const QMatrix4x4 &model, const QMatrix4x4 &view,
                              const QMatrix4x4 &viewProjection);
    static void bindRecord(const BatchDrawing &drawing, uint32_t record);
    static void drawRange(const BatchDrawing &drawing, const MeshRange &mesh); // with its texture
    static void drawTriangles(const BatchDrawing &drawing, const MeshRange &mesh);
};

// 0: not selected, 1: in the sub-selection, 2: selected but left out by it.
uint32_t selectModeOf(uint32_t selectionFlags);

// Stands for an item that can't be seen.
class NullRenderBatch : public RenderBatch
{
public:
    using RenderBatch::RenderBatch;
    std::unique_ptr<RenderBatch> clone() const override;
    void draw(const BatchDrawing &) override {}
};
