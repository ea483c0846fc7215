/*
 * Switches the calling thread to the layer's OpenGL context, if it has one.
 */
#include "media/src/render/gl/render_context.h"

#include "media/src/base/layer_context.h"

#include <QOpenGLContext>

void makeContextCurrent(const LayerContext &layer)
{
    if (layer.renderContext && layer.renderContext->glContext)
        layer.renderContext->glContext->makeCurrent(layer.renderContext->surface);
}
