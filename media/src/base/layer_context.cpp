#include "media/src/base/layer_context.h"

#include <QByteArray>

static char layer_id(int index)
{
    constexpr char ids[] = "12345678to#h";
    return index >= 0 && index < int(sizeof ids) - 1 ? ids[index] : '-';
}

LayerContext::LayerContext() = default;

LayerContext::LayerContext(int index, const QSharedPointer<RenderContext> &renderContext)
    : index(index), id(layer_id(index)), renderContext(renderContext)
{
}

LayerContext::LayerContext(int index, const char *name) : index(index), id(layer_id(index))
{
    qstrncpy(this->name, name, sizeof this->name);
}

LayerContext LayerContext::copyNamed(const LayerContext &other, const char *name)
{
    LayerContext copy = other;
    qstrncpy(copy.name, name, sizeof copy.name);
    return copy;
}

const LayerContext &LayerContext::none()
{
    static const LayerContext context;
    return context;
}
