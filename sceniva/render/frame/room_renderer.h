// Draws a room for one view. It owns the output texture that the view shows, and its own copy of the room as
// the GPU needs it.
//
// Threads use it in turn: the prepare thread fills it (clear to updateBatchMatrices, under the
// room's mutex), then the render thread draws it (initialise to renderWireframe, with its context current).
// The members that the GUI thread uses meanwhile are atomic.
//
//   room_renderer.cpp  set-up and shut-down
//   room_scene.cpp     the copy of the room
//   frame_passes.cpp   objects, lenses, lines: what all frames need
//   full_frame.cpp     a frame with light
//   beam_passes.cpp    its beams and what they light
//   compose_frame.cpp  its output
//   wire_frame.cpp     a frame of lines
//   frame_content.cpp  whether a frame would show anything new
#pragma once

#include "sceniva/render/batch/batch_factory.h"
#include "sceniva/render/beam_record.h"
#include "sceniva/render/frame/render_data.h"
#include "sceniva/render/frame/shadow_casters.h"
#include "sceniva/render/frame/shadow_tiles.h"
#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/uniform_blocks.h"
#include "sceniva/scene/objects/tracker_zone.h"

#include <QMetaType>
#include <QSize>
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class MediaServerPreviews;
class QOpenGLFunctions_3_3_Core;
class SharedRenderDataGL3;
class TextureStore;

namespace Vis
{

enum Framebuffer {
    FBO_BEAM = 0,
    FBO_GLOW = 1,
    FBO_DEPTH = 2,
    FBO_OBJECT = 3,
    FBO_ROOM = 4,
    FBO_LENS = 5,
    FBO_SELECT = 6,
    FBO_SMOOTH = 7,
    FBO_SHADOW = 8,
    FBO_OUTPUT = 9,
    FBO_WIRE = 10,
    FBO_CROSS_SECTION = 11,
    FBO_COUNT = 12,
};

// A cross that marks a tracked position.
struct Gizmo {
    QMatrix4x4 mvpMatrix;
    QString name;
    bool stale = false; // the tracker lost it
};

class RoomRenderer
{
public:
    // Item ids above this are refused: batches are found by id.
    static constexpr uint32_t LAST_ITEM_ID = 205301;

    RoomRenderer();
    ~RoomRenderer(); // complains about OpenGL objects that are still there
    RoomRenderer(const RoomRenderer &) = delete;
    RoomRenderer &operator=(const RoomRenderer &) = delete;

    // ---- Written by the prepare worker ----
    RenderData renderData; // of this frame
    QVector3D roomSize;    // width, height, depth
    QVector3D datum;
    bool selectionGlow = false;
    bool strobes = false;     // something flashes: ask for the next frame soon
    uint32_t roomVersion = 0; // Room::version that the batches were built for
    std::vector<Gizmo> gizmos;
    std::vector<TrackerZoneShape> trackerZones;
    std::vector<std::unique_ptr<RenderBatch>> batches;                         // by item id; some are empty
    std::map<uint32_t, std::vector<BeamRecord>> beams;                         // by item id
    std::optional<ObjectUniformBlock> objectBlocks, beamBlocks, crossSections; // empty before initialise()
    MeshStore meshStore;

    void clear();
    void buildRoomGeometry();
    void prepareItem(const RenderObject &item, TextureStore &textureStore,
                     MediaServerPreviews &mediaPreviews);
    void resetCrossSections();
    void updateBatchMatrices();

    // Hash of everything that changes the picture, except the time. When a view's two renderers have the same
    // hash, they draw the same picture. Valid once the frame is prepared.
    size_t contentHash() const;
    bool hasDriftingHaze() const;
    bool hasMovingDashes() const;

    // ---- Render thread ----
    void initialise(QOpenGLFunctions_3_3_Core *gl, SharedRenderDataGL3 &shared);
    void shutdown(QOpenGLFunctions_3_3_Core *gl);

    // A frame with light into the output texture, or into a framebuffer of the caller's. False: the output
    // stays as it was.
    bool renderFrame(QOpenGLFunctions_3_3_Core *gl, SharedRenderDataGL3 &shared,
                     uint32_t alternativeTarget = 0);
    // A frame of lines into the output texture, or into a texture of the caller's. False as above.
    bool renderWireframe(QOpenGLFunctions_3_3_Core *gl, SharedRenderDataGL3 &shared,
                         uint32_t alternativeTarget = 0);

    // GL_RGBA16UI: item id / 256, item id % 256, element, selection state. Neither the first nor the third
    // fits into a byte in a large show.
    uint32_t selectTexture = 0;
    uint32_t outputTexture = 0;
    QSize outputSize;

    // ---- Shared with the view ----
    uint32_t rendererId = 0; // 0 or 1
    std::atomic<bool> initialised{false};
    std::atomic<bool> presenting{false};  // the view is about to show the output
    std::atomic<bool> splitDrawsA{false}; // the GUI is slow: keep its draws from waiting behind long ones
    // A GLsync behind the last use of the output texture. Whoever waits for it takes it out (exchange) and
    // puts a new one behind its own use.
    std::atomic<void *> targetFence{nullptr};

private:
    struct Frame { // what every step of a frame needs
        QOpenGLFunctions_3_3_Core *gl;
        SharedRenderDataGL3 &shared;
    };

    struct LitBeam {
        const BeamRecord *beam;
        QVector4D shadowTile; // ShadowTiles::placeOf
    };

    // Set-up
    void attachTargets(const Frame &frame);
    void attach(const Frame &frame, Framebuffer which, const std::vector<uint32_t> &colours, uint32_t depth);
    void clearFirstOutputs(const Frame &frame);
    void resizeTargets(const Frame &frame, QSize size);
    void loadMeshes(const Frame &frame);
    void setVertexLayout(const Frame &frame);
    void updateClipPlanes();

    // Steps of both paths
    bool beginFrame(const Frame &frame);
    void applyViewSize(const Frame &frame);
    void uploadFrameData(const Frame &frame);
    void uploadStaticBeamData(const Frame &frame);
    void bindFramebuffer(const Frame &frame, uint32_t name) const;
    void bindObject(const Frame &frame, uint32_t index) const;
    void bindBeam(const Frame &frame, const BeamRecord &beam) const;
    void drawMesh(const Frame &frame, const MeshRange &mesh, uint32_t mode) const;
    void drawBlockRange(const Frame &frame, const BlockRange &range, uint32_t mode) const;
    void drawAxes(const Frame &frame, const std::array<MeshRange, 3> &axes,
                  const QMatrix4x4 &mvpMatrix) const;
    void drawDatum(const Frame &frame) const;
    void drawGizmos(const Frame &frame) const;
    const MeshRange *zoneMesh(const TrackerZoneShape &zone) const; // null: it has no shape
    void drawTrackerZones(const Frame &frame) const;
    FocusLineSetup focusLineSetup(const Frame &frame) const;
    BatchDrawing batchDrawing(const Frame &frame) const;
    LensDrawing lensDrawing(const Frame &frame) const;

    // With light
    void drawDepths(const Frame &frame);
    void drawObjects(const Frame &frame);
    void drawRoomBox(const Frame &frame);
    void shadeRoom(const Frame &frame);
    void drawLenses(const Frame &frame);
    void drawOverlayLines(const Frame &frame);
    void drawBeams(const Frame &frame);
    bool lightsSurfaces(const BeamRecord &beam) const;
    std::vector<LitBeam> litBeams() const;
    size_t drawShadowMaps(const Frame &frame, std::span<LitBeam> lit); // gives the number of beams
    size_t shadowContent(const BeamRecord &beam, const std::vector<uint32_t> &seen) const;
    void drawShadowMap(const Frame &frame, const BeamRecord &beam, const std::vector<uint32_t> &seen,
                       const ShadowTiles::Tile &tile) const;
    void drawRuns(const Frame &frame, std::span<const LitBeam> lit);
    void paintCrossSection(const Frame &frame, const BeamRecord &beam);
    void drawLightOnSurfaces(const Frame &frame, std::span<const LitBeam> run);
    void drawHaze(const Frame &frame, std::span<const LitBeam> run);
    void drawBeamMesh(const Frame &frame, const LitBeam &lit, UniformSlot shadowTile) const;
    void letOthersDraw(const Frame &frame) const;

    // Composition
    bool composeOutput(const Frame &frame, uint32_t alternativeTarget);
    void mergeLenses(const Frame &frame, uint32_t target);
    void mergeSelection(const Frame &frame, uint32_t target);
    void mergeBeams(const Frame &frame, uint32_t target);
    void waitForView(const Frame &frame);
    bool takeOutput(const Frame &frame); // false: nobody has put a fence there
    void releaseOutput(const Frame &frame);

    // With lines
    void drawSelectIds(const Frame &frame);
    void drawWires(const Frame &frame);
    void drawBeamWires(const Frame &frame);

    uint32_t vertexArray = 0;
    uint32_t framebuffers[FBO_COUNT] = {};
    QSize appliedViewSize;
    bool meshesLoaded = false;
    StaticBeamBlock staticBeam;
    StaticObjectBlock staticObject;

    MeshRange roomBox; // floor and rear wall
    uint32_t roomBoxBlock = 0;
    FixtureMeshCache fixtureMeshes;
    BodyMeshCache bodyMeshes;
    ShadowCasters shadowCasters;
    const BeamRecord *paintedBeam = nullptr; // in this frame, as the cross-section
    uint32_t crossSection = 0;
};

} // namespace Vis

Q_DECLARE_METATYPE(Vis::RoomRenderer *)
Q_DECLARE_METATYPE(std::shared_ptr<Vis::RoomRenderer>)
