#pragma once

#include "media/src/base/layer_context.h"
#include "media/src/render/output/pixmap_geometry.h"
#include "media/src/render/output/render_target.h"

#include <QImage>

class QOpenGLFramebufferObject;
class QPixmap;

// A small picture of one area of the output.
class FramebufferPixmap : public RenderTarget
{
public:
    FramebufferPixmap(const LayerContext &layerContext, int width, int height, float x, float y, float w,
                      float h);
    FramebufferPixmap(const LayerContext &layerContext, const PixmapGeometry &area);
    ~FramebufferPixmap() override;

    void createFramebuffer(); // nothing is drawn without a frame buffer
    void deleteFramebuffer();
    bool hasFramebuffer() const { return framebuffer != nullptr; }
    void setSize(int width, int height);

    void bindAndClear();
    void release();
    void prepare() override { bindAndClear(); }
    void finish() override { release(); }
    const LayerContext &context() const override { return layer; }

    // Shows a pixmap as the next picture, and only then. The pixmap needs the right size, and to live until
    // then.
    virtual void setFixedImage(const QPixmap *pixmap);
    QImage toImage() const;
    void blitTo(QOpenGLFramebufferObject *target) const; // where the area lies in the target

    const PixmapGeometry &area() const { return geometry; }
    const QMatrix4x4 &matrix() const { return areaMatrix; } // lets the area fill the picture

private:
    PixmapGeometry geometry;
    QMatrix4x4 areaMatrix;
    std::unique_ptr<QOpenGLFramebufferObject> framebuffer;
    LayerContext layer;
    const QPixmap *fixedImage = nullptr;
};
