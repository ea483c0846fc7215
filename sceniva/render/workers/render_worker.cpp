/*
 * Carries out the queued requests of a 3D view on the render thread. Whatever makes the context
 * current holds a GlTurn meanwhile and releases the context at the end. Frames go from doRenderGL3
 * to drawFrame, which notes the hash of what it drew; renderNewsGL3 compares that hash first and
 * skips the frame if nothing has changed. Snapshots use the same shared programs and textures but
 * draw into a framebuffer of their own, so they drop the noted hash.
 */
#include "sceniva/render/workers/render_worker.h"

#include "engine/foundation/host/host.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/settings/own_files.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/render/workers/worker_surface.h"

#include <QFileInfo>
#include <QIcon>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>
#include <QOpenGLFunctions_3_3_Core>
#include <QPixmap>
#include <QThread>
#include <algorithm>
#include <cstring>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

RenderWorker::RenderWorker(QObject *parent) : QObject(parent), sharedData(&mediaPreviews, &textureStore)
{
    qRegisterMetaType<SnapshotData>("SnapshotData");
    // Queued signals look their argument types up by name, so this text has to match the spelling
    // in the signal's declaration.
    qRegisterMetaType<std::shared_ptr<RoomRenderer>>("std::shared_ptr<Vis::RoomRenderer>");
    mediaPreviews.setStreaming(true);
    sharedData.stopped = &stopped;
    if (RenderConfig *config = RenderConfig::instance()) {
        // Queued, so that a change made on the GUI thread is handled on the worker's thread, the
        // one where its context can be made current.
        connect(config, &RenderConfig::floatValueChanged, this, &RenderWorker::updateRenderConfigFloat,
                Qt::QueuedConnection);
        connect(config, &RenderConfig::boolValueChanged, this, &RenderWorker::updateRenderConfigBool,
                Qt::QueuedConnection);
    }
}

RenderWorker::~RenderWorker()
{
    if (context) {
        host_log_file_error("Render context has not been destroyed before deleting Render Worker.");
    }
    if (surface) {
        host_log_file_error("Render surface has not been deleted before deleteing Render Worker.");
    }
}

// ---- Surface and context ---------------------------------------------------------------------------------

void RenderWorker::initialiseSurface()
{
    createWorkerSurface(surface, context.get(), thread(), "Render");
}

void RenderWorker::deleteSurface()
{
    surface.reset();
}

bool RenderWorker::makeCurrent()
{
    return context && context->makeCurrent(surface.get());
}

Gl *RenderWorker::functions()
{
    // A failed look-up isn't remembered, so the next call tries again. The context has to be
    // current, because initializeOpenGLFunctions resolves against the current one.
    if (!contextFunctions && context) {
        Gl *gl = context->versionFunctions<Gl>();
        contextFunctions = gl && gl->initializeOpenGLFunctions() ? gl : nullptr;
    }
    return contextFunctions;
}

void RenderWorker::deleteContext(QThread *guiThread)
{
    const GlTurn turn;
    if (context) {
        // Textures can only be deleted while their context is current, so this comes before the
        // context goes.
        if (makeCurrent() && sharedData.isInitialised()) {
            if (Gl *gl = functions()) {
                resetTextures(gl);
            }
        }
        context->doneCurrent();
        context.reset();
        // The functions belonged to the context that was just deleted; functions() would hand out
        // a dangling pointer.
        contextFunctions = nullptr;
    }
    if (surface) {
        // Qt lets only the thread that an object lives in push it to another one. So the surface
        // is handed over here, before the GUI thread calls deleteSurface.
        surface->moveToThread(guiThread);
    }
}

void RenderWorker::initialiseLogger()
{
    const GlTurn turn;
    if (!context) {
        host_log_file_error("Can not initialise OpenGL logger with no render context");
    } else if (!surface || !surface->isValid()) {
        host_log_file_error("Can not initialise OpenGL logger with no render surface");
    } else {
        makeCurrent();
        context->doneCurrent();
    }
}

// ---- What the renderers share ----------------------------------------------------------------------------

uint32_t RenderWorker::chooseTextureFormat() const
{
    // Needs the context current, for glGetString. A context with both extensions gets BPTC, one
    // with S3TC alone gets DXT5, and Mesa gets plain RGBA whatever it offers.
    constexpr uint32_t BPTC = 0x8E8C, S3TC_DXT5 = 0x83F3;
    const char *name = "RGBA";
    uint32_t format = GL_RGBA;
    const auto *version = reinterpret_cast<const char *>(context->functions()->glGetString(GL_VERSION));
    if (version && strstr(version, "Mesa")) {
        // Textures stay uncompressed: with any card Mesa would compress them on the processor, roughly, and
        // without a GPU for half a minute.
    } else if (context->hasExtension("GL_ARB_texture_compression_bptc")) {
        name = "BPTC";
        format = BPTC;
    } else if (context->hasExtension("GL_EXT_texture_compression_s3tc")) {
        name = "S3TC/DXT5";
        format = S3TC_DXT5;
    }
    host_log_file_error("Using %s texture format", name);
    return format;
}

void RenderWorker::initialiseSharedDataGL3()
{
    const GlTurn turn;
    if (!context) {
        host_log_file_error("Can not initialise shared data without context.");
        return;
    }
    contextFunctions = nullptr; // the functions belong to the last context
    shownContent.reset();
    if (makeCurrent()) {
        sharedData.drawsOnProcessor = drawsOnProcessor(*context);
        const uint32_t format = chooseTextureFormat();
        // The store, the previews and the shared data all get the same format, before this worker
        // loads any image with the new context.
        textureStore.setTextureFormat(format);
        mediaPreviews.setPlaceholderFormat(format);
        if (Gl *gl = functions()) {
            sharedData.initialise(gl, format);
            sharedData.buildPrograms(gl);
        } else {
            host_log_file_error("Failed to initialise context version functions.");
        }
        context->doneCurrent();
    }
    // Sent even when the context could not be made current or had no functions, so the receiver
    // has to ask isInitialised. Only a missing context ends without it.
    emit doneInitialiseSharedData();
}

void RenderWorker::deleteSharedDataGL3()
{
    const GlTurn turn;
    if (!context) {
        return;
    }
    makeCurrent();
    if (Gl *gl = functions()) {
        // The fence belongs to this context as well, and has to be deleted while it is current.
        frameCost.forget(gl);
        sharedData.destroy(gl);
    }
    context->doneCurrent();
}

// The numbers that batches keep stay good; the images come back with the next frame.
void RenderWorker::resetTextures(Gl *gl)
{
    textureStore.destroyTextures(gl);
    mediaPreviews.releaseAll(gl);
}

void RenderWorker::rebuildPrograms(Gl *gl)
{
    // The old programs have their defines compiled in, so a changed number takes effect only in
    // newly built ones.
    sharedData.deletePrograms(gl);
    sharedData.buildPrograms(gl);
}

void RenderWorker::updateRenderConfigFloat(ConfigFloat configFloat)
{
    // Comes before all that can fail, so that the next renderNewsGL3 draws in any case.
    shownContent.reset();
    const GlTurn turn;
    if (!makeCurrent()) {
        return;
    }
    if (Gl *gl = sharedData.isInitialised() ? functions() : nullptr) {
        if (configFloat == ConfigFloat::BeamTextureSizeScale) {
            sharedData.resizeBeamTexture(gl);
        } else if (configRow(configFloat).defineName) {
            rebuildPrograms(gl);
        }
    }
    context->doneCurrent();
}

void RenderWorker::updateRenderConfigBool(ConfigBool)
{
    // No switch is written into the programs.
}

// ---- Renderers and frames --------------------------------------------------------------------------------

void RenderWorker::initialiseRendererGL3(RoomRenderer *room)
{
    const GlTurn turn;
    if (!makeCurrent()) {
        return;
    }
    Gl *gl = functions();
    // Without shared data the renderer is left as it is, and nobody is told.
    if (gl && room && sharedData.isInitialised()) {
        room->initialise(gl, sharedData);
    }
    context->doneCurrent();
}

void RenderWorker::shutdownRendererGL3(RoomRenderer *room)
{
    const GlTurn turn;
    // Doesn't look at `stopped`: the shut-down sets that first and still needs the renderer's
    // OpenGL objects freed.
    if (!context) {
        return;
    }
    makeCurrent();
    Gl *gl = functions();
    if (gl && room) {
        room->shutdown(gl);
    }
    context->doneCurrent();
}

void RenderWorker::doRenderGL3(RoomRenderer *room, bool resetFirst)
{
    if (stopped) {
        return;
    }
    if (context && room && sharedData.isInitialised()) {
        // beginningRender and doneRendering come as a pair, even if the context can't be made
        // current in between.
        emit beginningRender(room->rendererId);
        // The turn lasts as long as this if statement, so it is over before doneRendering goes
        // out.
        if (const GlTurn turn; makeCurrent()) {
            drawFrame(*room, resetFirst);
            context->doneCurrent();
        }
        emit doneRendering(room->rendererId);
        reportFrameRate();
    }
    if (room) {
        emit selectTextureChanged(room->selectTexture, room->renderData.viewSize);
    }
}

void RenderWorker::drawFrame(RoomRenderer &room, bool resetFirst)
{
    // Forgotten before drawing: a frame that fails or is cut short must not pass for the picture
    // on the screen.
    shownContent.reset();
    Gl *gl = functions();
    if (!gl) {
        return;
    }
    if (resetFirst) {
        // Stands before the clock starts, so deleting the textures doesn't count as cost of the
        // frame. Loading them again does, if the frame does it.
        resetTextures(gl);
    }
    frameCost.begin(gl);
    const bool drawn = room.renderData.wireframeAlt ? room.renderWireframe(gl, sharedData)
                                                    : room.renderFrame(gl, sharedData);
    frameCost.end(gl);
    if (drawn) {
        shownContent = room.contentHash();
    }
}

void RenderWorker::renderNewsGL3(RoomRenderer *room, bool resetFirst)
{
    // doRenderGL3 deals with a missing room and with `stopped` itself. A reset always draws, since
    // it throws away the textures of the last picture.
    if (stopped || !room || resetFirst || !isShown(*room)) {
        doRenderGL3(room, resetFirst);
        return;
    }
    sharedData.skipFrame();
    emit nothingNew(room->rendererId);
}

// True when the view shows this very picture already. The view's other renderer may have drawn it.
bool RenderWorker::isShown(const RoomRenderer &room)
{
    const bool previewsMoved = !room.renderData.wireframeAlt && mediaPreviews.hasNews();
    // hazeRests stands last because it may have to make the context current; the cheaper tests
    // mostly spare that. An empty shownContent ends the test at once.
    return shownContent && !previewsMoved && !textureStore.hasPendingTextures() &&
           shownContent == room.contentHash() && !room.hasMovingDashes() &&
           (!room.hasDriftingHaze() || hazeRests());
}

// Over a still picture the haze drifts with pauses, so that it takes a tenth of the time and no more. That of
// a quick graphics card is still smooth.
bool RenderWorker::hazeRests()
{
    // A frame of 20 ms is followed by a pause of 180 ms, so it takes 20 of 200. One of 400 ms
    // would rest for 3600 ms and is held to 3000. At 0 ms there is no pause.
    constexpr int64_t PAUSES = 9, LONGEST_PAUSE = 3000;
    // Once the cost is known, the clock alone decides, and no context is needed until the next
    // frame begins.
    if (!frameCost.isKnown()) {
        const GlTurn turn;
        if (!makeCurrent()) {
            return true;
        }
        frameCost.measure(functions());
        context->doneCurrent();
    }
    // While the GPU is still at the last frame the haze rests too, or frames would pile up. The
    // pause counts from the moment that measure found the GPU through.
    return !frameCost.isKnown() ||
           frameCost.sinceEnd() < std::min(PAUSES * frameCost.milliseconds(), LONGEST_PAUSE);
}

void RenderWorker::reportFrameRate()
{
    const int fps = int(sharedData.framesPerSecond());
    // Only whole numbers are compared: going from 59.9 to 59.2 sends nothing.
    if (fps != lastFps) {
        lastFps = fps;
        emit fpsChanged(fps);
    }
}

// ---- Snapshots -------------------------------------------------------------------------------------------

void RenderWorker::initialiseSnapshotGL3(std::shared_ptr<RoomRenderer> room, RenderData *renderData,
                                         bool hasRoomReset, SnapshotData snapshotData)
{
    if (stopped) {
        return;
    }
    // The snapshot has a renderer of its own, set up here and shut down at the end of
    // doSnapshotGL3. The shared pointer keeps it alive while the request waits in queues between
    // the two.
    initialiseRendererGL3(room.get());
    emit requestPrepareSnapshotGL3(room, renderData, hasRoomReset, snapshotData);
}

void RenderWorker::doSnapshotGL3(std::shared_ptr<RoomRenderer> room, bool resetFirst,
                                 SnapshotData snapshotData)
{
    if (!stopped && context && room && sharedData.isInitialised()) {
        emit beginningSnapshot();
        shownContent.reset(); // the snapshot uses up news of textures and previews: the view must draw again
        const GlTurn turn;
        makeCurrent();
        if (Gl *gl = functions()) {
            if (resetFirst) {
                resetTextures(gl);
            }
            saveSnapshot(gl, *room, snapshotData.iconId);
        }
        context->doneCurrent();
        emit snapshotComplete(snapshotData.iconId);
    }
    // Runs also when nothing was drawn, even after a stop, because initialiseSnapshotGL3 may have
    // given the renderer OpenGL objects. The block above has ended its turn by now, and this call
    // takes its own.
    shutdownRendererGL3(room.get());
}

void RenderWorker::saveSnapshot(Gl *gl, RoomRenderer &room, uint32_t iconId)
{
    constexpr int ICON_SIDE = 64;
    QOpenGLFramebufferObject picture(room.renderData.viewSize);
    if (!picture.isValid() || !picture.bind()) {
        host_log_file_error("Could not bind FrameBuffer for snapshot %i", int(iconId));
        return;
    }
    // renderFrame is told to draw into this framebuffer. If it doesn't finish, no icon is written.
    if (!room.renderFrame(gl, sharedData, picture.handle())) {
        return;
    }
    // The alpha holds the strength of the beams. Qt takes it for transparency and would divide the colours by
    // it.
    QImage image = picture.toImage();
    // Relabels the bytes without touching them, so that the conversion below just drops the alpha.
    // Converted directly, a premultiplied 100 with alpha 128 would come out as 199.
    image.reinterpretAsFormat(QImage::Format_ARGB32);
    image = image.convertToFormat(QImage::Format_RGB32);
    picture.release();

    IconCacheEntry icon;
    icon.id = iconId;
    // The picture is squeezed into a square whatever its shape: 1920x1080 becomes 64x64, with
    // nothing cut off.
    icon.image.addPixmap(QPixmap::fromImage(
        image.scaled(ICON_SIDE, ICON_SIDE, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)));
    const QString place = own_file(icon_file_name(iconId)); // the number is the console's, not the user's
    // The icon is saved by folder, so only the path of its place is passed on, or an empty string
    // when there is no place.
    icon_save_file(&icon, place.isEmpty() ? QString() : QFileInfo(place).path());
}

} // namespace Vis
