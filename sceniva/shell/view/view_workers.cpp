/*
 * Sets up and takes down the three workers of a view. The constructor puts them on their threads,
 * createContexts gives the render and select workers contexts that share with the view's, and
 * shutdown lets the threads finish their work in turn before it deletes the contexts and the
 * workers.
 */
#include "sceniva/shell/view/view_workers.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/scene/engine/worker_threads.h"

#include <QThread>

namespace Vis
{

namespace
{

std::unique_ptr<QOpenGLContext> createContext(QOpenGLContext *shared)
{
    auto context = std::make_unique<QOpenGLContext>();
    context->setFormat(shared->format());
    context->setShareContext(shared);
    context->create();
    return context->isValid() ? std::move(context) : nullptr;
}

// Runs a step on the worker's thread, behind all that it was asked for before.
template <class Step> void runOn(QObject *worker, Step step)
{
    const GlPause pause;
    // The caller must be on another thread than the worker, or this blocks for ever.
    QMetaObject::invokeMethod(worker, step, Qt::BlockingQueuedConnection);
}

} // namespace

// prepare is handed addresses inside *render, so render has to be declared first in the class.
ViewWorkers::ViewWorkers()
    : render(new RenderWorker), prepare(new PrepareWorker(&render->mediaPreviews, &render->textureStore)),
      select(new SelectWorker)
{
    qRegisterMetaType<GLuint>("GLuint"); // the select texture travels between threads
    vis_view_opened();
    prepare->moveToThread(vis_prepare_thread());
    select->moveToThread(vis_prepare_thread());
    render->moveToThread(vis_render_thread());
}

bool ViewWorkers::createContexts(QOpenGLContext *shown)
{
    auto context = createContext(shown);
    if (!context) {
        host_log_file_error("Visualiser render GL context is not valid.");
        return false;
    }
    context->moveToThread(render->thread());
    render->context = std::move(context);
    render->initialiseSurface();

    context = createContext(shown);
    if (!context) {
        host_log_file_error("Select context was not created.");
        // Without a select context frames can still be drawn, so this is no failure for the
        // caller.
        return true;
    }
    context->moveToThread(select->thread());
    select->context = std::move(context);
    select->initialiseSurface();
    QMetaObject::invokeMethod(select, &SelectWorker::initialiseGL, Qt::QueuedConnection);
    return true;
}

void ViewWorkers::shutdown(RoomRenderer &first, RoomRenderer &second)
{
    QThread *const here = QThread::currentThread();
    render->stopped = true;
    // A snapshot may be on its way from the render thread to the prepare thread and back.
    runOn(render, [] {});
    // select shares its thread with prepare, so this also waits for what prepare had been asked
    // before; the last step on render then comes behind anything prepare sent back.
    runOn(select, [this, here] { select->deleteContext(here); });
    select->deleteSurface();
    runOn(render, [&, here] {
        render->shutdownRendererGL3(&first);
        render->shutdownRendererGL3(&second);
        render->deleteSharedDataGL3();
        render->deleteContext(here);
    });
    render->deleteSurface();
    select->deleteLater();
    prepare->deleteLater();
    render->deleteLater();
    vis_view_closed();
}

} // namespace Vis
