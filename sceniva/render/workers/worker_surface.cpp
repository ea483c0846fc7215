#include "sceniva/render/workers/worker_surface.h"

#include "engine/foundation/host/host.h"

#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QScreen>

void createWorkerSurface(std::unique_ptr<QOffscreenSurface> &surface, const QOpenGLContext *context,
                         QThread *thread, const char *worker)
{
    if (!surface) {
        surface = std::make_unique<QOffscreenSurface>();
    }
    if (surface->isValid()) {
        host_log_file_error("%s surface already initialised.", worker);
    }
    if (context) {
        surface->setFormat(context->format());
    } else {
        host_log_file_error("Could not set %s surface format without context.", worker);
    }
    surface->create();
    if (!surface->isValid()) {
        host_log_file_error("%s surface is not valid.", worker);
    }
    // When its screen went off, it would make itself anew in that thread, and use the screen after its end.
    QObject::disconnect(surface->screen(), nullptr, surface.get(), nullptr);
    surface->moveToThread(thread);
}
