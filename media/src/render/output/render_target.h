#pragma once

#include "media/src/render/gl/renderable.h"

#include <QElapsedTimer>
#include <QList>
#include <memory>

class LayerContext;

// Something to draw into. One pass draws its children in their order, later ones over earlier ones.
class RenderTarget
{
public:
    virtual ~RenderTarget() = default;

    virtual void prepare() = 0;                      // binds and clears the picture
    virtual void finish() = 0;                       // releases it, or shows it
    virtual const LayerContext &context() const = 0; // names the target in the log

    // Named apart from Renderable::render, since some targets are renderables too.
    void renderChildren(const QMatrix4x4 &matrix, SequenceNumber sequence) const;

    // A child that is added twice is drawn twice. Remove children in reverse order of adding.
    void addChild(const std::shared_ptr<Renderable> &child) { children.append(child); }
    void removeLastChild();

    // Log lines round a pass, with the milliseconds of the caller's timer.
    void renderStart(const QElapsedTimer &timer) const { logPass("start", timer); }
    void renderEnd(const QElapsedTimer &timer) const { logPass("end", timer); }

private:
    void logPass(const char *moment, const QElapsedTimer &timer) const;

    QList<std::shared_ptr<Renderable>> children;
};
Q_DECLARE_INTERFACE(RenderTarget, "RenderTarget")
