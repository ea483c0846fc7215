// The areas of the pixel map, side by side in one frame buffer. With a frame buffer for each area, changing
// to it and fetching its picture would take longer than the drawing.
#pragma once

#include "media/src/base/layer_context.h"
#include "media/src/render/output/pixmap_geometry.h"
#include "media/src/render/output/render_target.h"

#include <QImage>
#include <QOpenGLBuffer>
#include <vector>

class QOpenGLFramebufferObject;

class PixmapSheet : public RenderTarget
{
public:
    PixmapSheet(const LayerContext &layerContext, const std::vector<PixmapGeometry> &areas);
    ~PixmapSheet() override;

    // Wide areas and tall ones don't share a sheet: it would have to be as wide and as tall as they are.
    static std::vector<std::unique_ptr<PixmapSheet>> sheetsFor(const LayerContext &layerContext,
                                                               const std::vector<PixmapGeometry> &areas);

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence);
    void blitTo(QOpenGLFramebufferObject *target) const; // each area to where it lies in the target

    // The picture of an area. While the graphics card still draws, this gives the picture before rather than
    // wait. Black before the first picture, and null for an area that isn't here.
    QImage areaImage(const PixmapGeometry &area);

    void prepare() override;
    void finish() override;
    const LayerContext &context() const override { return layer; }

private:
    struct Part {
        PixmapGeometry area;
        QMatrix4x4 matrix;
        QRect place; // in the frame buffer, from its bottom row
    };
    void layOut();
    void startTransfer();
    void fetchPicture();

    LayerContext layer;
    std::vector<Part> parts;
    QSize size;
    std::unique_ptr<QOpenGLFramebufferObject> framebuffer;
    QOpenGLBuffer transfer{QOpenGLBuffer::PixelPackBuffer}; // the picture on its way to `picture`
    GLsync transferred = nullptr;
    QImage picture;
};
