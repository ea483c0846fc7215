/*
 * Picks by reading one pixel back. initialiseGL makes a framebuffer for reading, setSelectTexture
 * notes which texture to read, and selectTargetAtPos attaches that texture, reads the pixel and
 * emits what it found. The GL methods each hold a GlTurn and make the context current for their
 * own duration. deleteContext undoes initialiseGL and hands the surface back for deleteSurface.
 */
#include "sceniva/render/workers/select_worker.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/render/workers/worker_surface.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QRect>
#include <QThread>

using Gl = QOpenGLFunctions_3_3_Core;

namespace Vis
{

SelectWorker::~SelectWorker()
{
    if (surface) {
        host_log_file_error("Select surface has not been deleted.");
    }
    if (framebuffer) {
        host_log_file_error("Selection object was not shut down properly");
    }
}

// The surface goes to thread(), so the worker must have been moved to its own thread already. The
// context must be set too, as the surface takes its format.
void SelectWorker::initialiseSurface()
{
    createWorkerSurface(surface, context.get(), thread(), "Select");
}

void SelectWorker::deleteSurface()
{
    surface.reset();
}

// Needs a current context. Null means that it has no 3.3 core functions.
Gl *SelectWorker::functions()
{
    Gl *gl = context->versionFunctions<Gl>();
    return gl && gl->initializeOpenGLFunctions() ? gl : nullptr;
}

void SelectWorker::initialiseGL()
{
    const GlTurn turn;
    if (!context || !context->makeCurrent(surface.get())) {
        host_log_file_error("Failed to initialise Select Worker.");
        // The framebuffer stays 0 then, so readSelectPixel returns before it touches the missing
        // context.
        context.reset();
        return;
    }
    if (Gl *gl = functions()) {
        gl->glGenFramebuffers(1, &framebuffer);
        gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
        // The read buffer is part of the framebuffer's state, so setting it once is enough.
        gl->glReadBuffer(GL_COLOR_ATTACHMENT0);
    } else {
        host_log_file_error("Could not initialise Select Worker GL functions.");
    }
    context->doneCurrent();
}

void SelectWorker::setSelectTexture(GLuint tex, QSize size)
{
    selectTexture = tex;
    selectSize = size;
}

void SelectWorker::selectTargetAtPos(QPoint pos)
{
    const Target target = readSelectPixel(pos);
    if (target.item) {
        emit targetSelected(target.item, target.element);
    }
}

SelectWorker::Target SelectWorker::readSelectPixel(QPoint pos)
{
    const GlTurn turn;
    if (!framebuffer || !selectTexture || !QRect({0, 0}, selectSize).contains(pos) ||
        !context->makeCurrent(surface.get())) {
        return {};
    }
    Target target;
    if (Gl *gl = functions()) {
        gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
        // The texture is attached again each time: else this context doesn't notice that the renderer has
        // allocated it anew.
        gl->glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, selectTexture,
                                   0);
        uint16_t pixel[4] = {};
        // GL counts rows from the bottom: at height 1080, pos.y() 0 reads row 1079.
        gl->glReadPixels(pos.x(), selectSize.height() - 1 - pos.y(), 1, 1, GL_RGBA_INTEGER, GL_UNSIGNED_SHORT,
                         pixel);
        gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, context->defaultFramebufferObject());
        target = {uint32_t(pixel[0]) << 8 | pixel[1], pixel[2]};
    }
    context->doneCurrent();
    return target;
}

void SelectWorker::deleteContext(QThread *guiThread)
{
    const GlTurn turn;
    if (context && context->makeCurrent(surface.get())) {
        if (Gl *gl = functions()) {
            gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, context->defaultFramebufferObject());
            gl->glDeleteFramebuffers(1, &framebuffer);
            // Zero tells the destructor that this was done.
            framebuffer = 0;
        }
        context->doneCurrent();
    }
    context.reset();
    if (surface) {
        // An object can only be pushed away from its current thread, so this has to run on the
        // worker's.
        surface->moveToThread(guiThread);
    }
}

} // namespace Vis
