// The three workers of one 3D view on the threads that all views share, and their OpenGL contexts. GUI
// thread.
#pragma once

#include "sceniva/render/prepare/prepare_worker.h"
#include "sceniva/render/workers/render_worker.h"
#include "sceniva/render/workers/select_worker.h"

class QOpenGLContext;

namespace Vis
{

class ViewWorkers
{
public:
    ViewWorkers();
    ViewWorkers(const ViewWorkers &) = delete;
    ViewWorkers &operator=(const ViewWorkers &) = delete;

    RenderWorker *const render;
    PrepareWorker *const prepare;
    SelectWorker *const select;

    // They share their textures with `shown`. False: no frame can be drawn.
    bool createContexts(QOpenGLContext *shown);

    // Waits until no worker uses the view or OpenGL any more; they are gone then. Nobody may hold the room's
    // mutex here.
    void shutdown(RoomRenderer &first, RoomRenderer &second);
};

} // namespace Vis
