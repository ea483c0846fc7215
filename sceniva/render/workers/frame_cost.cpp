/*
 * Times a frame from begin until the GPU has passed the fence that end sets behind the frame's
 * commands; measure polls that fence.
 */
#include "sceniva/render/workers/frame_cost.h"

#include <QOpenGLFunctions_3_3_Core>

namespace Vis
{

void FrameCost::begin(QOpenGLFunctions_3_3_Core *gl)
{
    forget(gl);
    timer.start();
}

void FrameCost::end(QOpenGLFunctions_3_3_Core *gl)
{
    drawn = gl->glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    // measure polls without flushing, so the fence has to be sent off here or it might never be
    // signalled.
    gl->glFlush();
}

void FrameCost::measure(QOpenGLFunctions_3_3_Core *gl)
{
    // Without a fence, or when the wait fails, the time so far counts as the cost.
    if (!drawn || gl->glClientWaitSync(static_cast<GLsync>(drawn), 0, 0) != GL_TIMEOUT_EXPIRED) {
        const int64_t elapsed = timer.elapsed();
        forget(gl);
        cost = elapsed;
        known = true;
    }
}

void FrameCost::forget(QOpenGLFunctions_3_3_Core *gl)
{
    gl->glDeleteSync(static_cast<GLsync>(drawn)); // does nothing for null
    drawn = nullptr;
    known = false;
}

} // namespace Vis
