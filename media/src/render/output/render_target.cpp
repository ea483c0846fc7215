/*
 * Draws a target's children in their order and writes the log lines round a pass. The caller puts
 * prepare and finish round renderChildren.
 */
#include "media/src/render/output/render_target.h"

#include "media/src/base/layer_context.h"
#include "media/src/base/layer_log.h"

void RenderTarget::renderChildren(const QMatrix4x4 &matrix, SequenceNumber sequence) const
{
    const auto drawn = children; // a child may change the list
    for (const auto &child : drawn)
        child->render(matrix, sequence);
}

void RenderTarget::removeLastChild()
{
    // An empty list stays as it is, so one removal too many does nothing.
    if (!children.isEmpty())
        children.removeLast();
}

void RenderTarget::logPass(const char *moment, const QElapsedTimer &timer) const
{
    if (!Logger::isEnabled(LEVEL_RENDER))
        return;
    const LayerContext &layer = context();
    logPrintf(LEVEL_RENDER, layer.id, "   %s render %s %d", layer.name, moment, int(timer.elapsed()));
}
