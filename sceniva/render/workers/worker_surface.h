#pragma once

#include <memory>

class QOffscreenSurface;
class QOpenGLContext;
class QThread;

// Makes the surface that a worker's context draws on, for the worker's thread. Call it on the GUI thread.
// What goes wrong is logged under the worker's name.
void createWorkerSurface(std::unique_ptr<QOffscreenSurface> &surface, const QOpenGLContext *context,
                         QThread *thread, const char *worker);
