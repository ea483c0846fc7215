// Does all OpenGL work of one 3D view, on the thread "RenderThread". The view talks to it through queued
// signals.
//
// Set-up: hand it `context` (moved to the render thread), call initialiseSurface on the GUI thread, then
// request initialiseSharedDataGL3 and initialiseRendererGL3 for each renderer. Shut-down: set `stopped`,
// request shutdownRendererGL3 for each renderer, deleteSharedDataGL3 and deleteContext, then call
// deleteSurface on the GUI thread.
#pragma once

#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/render/frame/room_renderer.h"
#include "sceniva/render/frame/shared_render_data.h"
#include "sceniva/render/render_config.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/render/workers/frame_cost.h"
#include "sceniva/render/workers/snapshot_data.h"

#include <QObject>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLDebugMessage>
#include <QSize>
#include <atomic>
#include <memory>
#include <optional>

class QThread;

namespace Vis
{

class RenderWorker : public QObject
{
    Q_OBJECT

public:
    explicit RenderWorker(QObject *parent = nullptr);
    ~RenderWorker() override; // complains when the shut-down was left out

    std::unique_ptr<QOpenGLContext> context;
    std::atomic<bool> stopped{false}; // set by the GUI thread: ends this frame early, and no more are drawn

    MediaServerPreviews mediaPreviews; // the prepare worker uses the previews and the textures, too
    TextureStore textureStore;

    // GUI thread
    void initialiseSurface();
    void deleteSurface();
    bool isInitialised() const { return sharedData.isInitialised(); } // after doneInitialiseSharedData

    const ShaderPrograms &programs() const { return sharedData; } // render thread

signals:
    void beginningRender(uint rendererId);
    void doneRendering(uint rendererId);
    void nothingNew(uint rendererId); // no frame was drawn: the last picture is still good
    void requestPrepareSnapshotGL3(std::shared_ptr<Vis::RoomRenderer> room, Vis::RenderData *renderData,
                                   bool hasRoomReset, SnapshotData snapshotData);
    void beginningSnapshot();
    void snapshotComplete(uint iconId);
    void selectTextureChanged(GLuint tex, QSize size);
    void fpsChanged(int fps);
    void doneInitialiseSharedData();

public slots:
    void initialiseSharedDataGL3();
    void initialiseRendererGL3(Vis::RoomRenderer *room);
    void doRenderGL3(Vis::RoomRenderer *room, bool resetTextures);
    // Draws only when the picture would differ from that on the screen.
    void renderNewsGL3(Vis::RoomRenderer *room, bool resetTextures);
    void initialiseSnapshotGL3(std::shared_ptr<Vis::RoomRenderer> room, Vis::RenderData *renderData,
                               bool hasRoomReset, SnapshotData snapshotData);
    void doSnapshotGL3(std::shared_ptr<Vis::RoomRenderer> room, bool resetTextures,
                       SnapshotData snapshotData);
    void shutdownRendererGL3(Vis::RoomRenderer *room);
    void deleteSharedDataGL3();
    void deleteContext(QThread *guiThread);
    void initialiseLogger();
    void handleLoggerMessage(QOpenGLDebugMessage) {}
    void updateRenderConfigFloat(Vis::ConfigFloat configFloat);
    void updateRenderConfigBool(Vis::ConfigBool configBool);

private:
    bool makeCurrent();
    QOpenGLFunctions_3_3_Core *functions(); // of the current context; null: it has none
    uint32_t chooseTextureFormat() const;
    void resetTextures(QOpenGLFunctions_3_3_Core *gl);
    void rebuildPrograms(QOpenGLFunctions_3_3_Core *gl);
    void drawFrame(RoomRenderer &room, bool resetFirst);
    bool isShown(const RoomRenderer &room);
    bool hazeRests();
    void saveSnapshot(QOpenGLFunctions_3_3_Core *gl, RoomRenderer &room, uint32_t iconId);
    void reportFrameRate();

    std::unique_ptr<QOffscreenSurface> surface;
    QOpenGLFunctions_3_3_Core *contextFunctions = nullptr; // kept: Qt allocates to look them up
    SharedRenderDataGL3 sharedData;
    int lastFps = 0;
    std::optional<size_t> shownContent; // RoomRenderer::contentHash of the last picture
    FrameCost frameCost;                // how long the last picture took
};

} // namespace Vis
