// Which layer an object belongs to, and where that layer draws.
#pragma once

#include "media/src/base/playback_types.h"

#include <QSharedPointer>

class QOpenGLContext;
class QSurface;

// Before calling OpenGL, make `glContext` current on `surface` first.
struct RenderContext {
    QSharedPointer<QOpenGLContext> glContext;
    QSurface *surface = nullptr;
};

class LayerContext
{
public:
    LayerContext();
    LayerContext(int index, const QSharedPointer<RenderContext> &renderContext);
    LayerContext(int index, const char *name);

    static LayerContext copyNamed(const LayerContext &other, const char *name);
    static const LayerContext &none(); // for objects that belong to no layer

    int32_t index = LAYER_NONE;
    char id = '-';      // tags the layer's lines in the log
    char name[21] = ""; // longer names are cut
    QSharedPointer<RenderContext> renderContext;
};
Q_DECLARE_METATYPE(LayerContext)
