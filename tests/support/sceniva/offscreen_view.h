// A 3D view without a window: the three workers on one thread, one renderer, and a way to see what it drew.
#pragma once

#include "sceniva/render/prepare/prepare_worker.h"
#include "sceniva/render/workers/render_worker.h"
#include "sceniva/render/workers/select_worker.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/gl_context.h"

#include <QImage>
#include <QMutexLocker>
#include <QOpenGLFunctions>
#include <QRecursiveMutex>
#include <QThread>
#include <functional>
#include <memory>

// While everything lives on the thread that made it, the signals between the workers are direct
// calls, so a frame has gone through them when prepareForRenderGL3 returns. After handOver the
// same connections queue their calls instead.
class OffscreenView
{
public:
    OffscreenView(const std::shared_ptr<Vis::Room> &room, QSize size)
        : prepare(&worker.mediaPreviews, &worker.textureStore), room(room)
    {
        // The workers' contexts are made here, so this comes before anything that initialises
        // them.
        makeContexts();
        worker.initialiseSurface();
        worker.initialiseSharedDataGL3();
        worker.initialiseRendererGL3(&renderer);
        select.initialiseSurface();
        select.initialiseGL();
        prepare.room = room;
        QObject::connect(&prepare, &Vis::PrepareWorker::donePreparingForRenderGL3, &worker,
                         &Vis::RenderWorker::doRenderGL3);
        QObject::connect(&worker, &Vis::RenderWorker::selectTextureChanged, &select,
                         &Vis::SelectWorker::setSelectTexture);

        // The fit of the camera takes the whole of data, so the sizes have to be in it before.
        data.mutex = &dataMutex;
        data.viewSize = data.logicalSize = size;
        data.roomSize = room->dimensions;
        data.camera = Vis::fitCameraToRoom(data);
    }
    ~OffscreenView()
    {
        // OpenGL objects can be deleted only with a context of their share group current. The
        // order undoes the constructor's: logger and renderer first, then the shared data, the
        // contexts, and last the surfaces.
        worker.context->makeCurrent(&surface);
        logger.stopLogging();
        worker.shutdownRendererGL3(&renderer);
        worker.deleteSharedDataGL3();
        select.deleteContext(QThread::currentThread());
        worker.deleteContext(QThread::currentThread());
        select.deleteSurface();
        worker.deleteSurface();
    }

    // Declared before prepare, which keeps pointers to its previews and textures: members are
    // built in this order and destroyed in reverse.
    Vis::RenderWorker worker;
    Vis::PrepareWorker prepare;
    Vis::SelectWorker select;
    Vis::RoomRenderer renderer;
    Vis::RenderData data;
    QStringList messages; // OpenGL's errors and warnings

    QImage draw()
    {
        data.recompute = true;
        // The last argument is true for the first draw() alone; drawAgain doesn't count as a
        // frame.
        prepare.prepareForRenderGL3(&renderer, &data, frames++ == 0);
        return read(renderer.outputTexture);
    }

    // One more frame with the camera as it was, into this or another renderer of the worker's, to its end.
    void drawAgain(Vis::RoomRenderer &into)
    {
        prepare.prepareForRenderGL3(&into, &data, false);
        worker.context->makeCurrent(&surface);
        // Waits until the graphics driver has completed the commands, so that a caller can time a
        // frame or read its result.
        worker.context->functions()->glFinish();
        worker.context->doneCurrent();
    }

    // Those of the render worker.
    QOpenGLFunctions_3_3_Core &functions()
    {
        return *worker.context->versionFunctions<QOpenGLFunctions_3_3_Core>();
    }

    // Lets the workers run on their own threads, as a view does; takeBack before the view goes.
    void handOver(QThread &prepareThread, QThread &renderThread)
    {
        prepare.moveToThread(&prepareThread);
        // A context can be made current only on the thread it lives in, so it has to go along with
        // its worker. Both move before the threads start.
        worker.context->moveToThread(&renderThread);
        worker.moveToThread(&renderThread);
        prepareThread.start();
        renderThread.start();
    }
    void takeBack()
    {
        // An object can be moved away only by the thread it lives in, so each move is a call that
        // runs over there. The call blocks, which keeps the captured references alive; it would
        // deadlock if the object already lived here, so this needs a handOver before it and both
        // threads still running.
        QThread *const here = QThread::currentThread();
        const auto fetch = [here](QObject &object, const std::function<void()> &first) {
            QMetaObject::invokeMethod(
                &object,
                [&] {
                    first();
                    object.moveToThread(here);
                },
                Qt::BlockingQueuedConnection);
        };
        // The preparing side comes first, so that it sends no new frames while the render worker
        // is fetched. Those it has already queued run before the second call.
        fetch(prepare, [] {});
        fetch(worker, [this, here] { worker.context->moveToThread(here); });
    }

private:
    void makeContexts()
    {
        reader.setFormat(debugFormat());
        reader.create();
        // The format that the context really got, which can differ from the one asked for.
        surface.setFormat(reader.format());
        surface.create();
        // Sharing with reader puts the three contexts into one group, so that read() can use the
        // texture and the fence of the worker.
        for (auto *context : {&worker.context, &select.context}) {
            *context = std::make_unique<QOpenGLContext>();
            (*context)->setFormat(debugFormat());
            (*context)->setShareContext(&reader);
            (*context)->create();
        }
        worker.context->makeCurrent(&surface);
        noteMessages(logger, messages);
        worker.context->doneCurrent();
    }

    QImage read(uint32_t texture)
    {
        reader.makeCurrent(&surface);
        auto *gl = reader.versionFunctions<QOpenGLFunctions_3_3_Core>();
        gl->initializeOpenGLFunctions();
        // Without this wait the pixels could be read before the other context has finished drawing
        // them.
        if (const auto drawn = static_cast<GLsync>(renderer.targetFence.load())) { // by another context
            gl->glClientWaitSync(drawn, 0, GL_TIMEOUT_IGNORED);
        }
        // Framebuffers aren't shared between contexts, unlike textures, so the reader needs one of
        // its own around the texture.
        uint32_t framebuffer = 0;
        gl->glGenFramebuffers(1, &framebuffer);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
        // Four bytes a pixel, in the order that glReadPixels writes them, so the rows need no
        // padding.
        QImage image(data.viewSize, QImage::Format_RGBX8888);
        gl->glReadPixels(0, 0, image.width(), image.height(), GL_RGBA, GL_UNSIGNED_BYTE, image.bits());
        gl->glDeleteFramebuffers(1, &framebuffer);
        reader.doneCurrent();
        // OpenGL's first row is the bottom one, a QImage's the top one.
        return image.mirrored().convertToFormat(QImage::Format_RGB32);
    }

    QOpenGLContext reader;
    QOffscreenSurface surface;
    QOpenGLDebugLogger logger;
    QRecursiveMutex dataMutex;
    std::shared_ptr<Vis::Room> room;
    int frames = 0;
};
