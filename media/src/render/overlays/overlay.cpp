/*
 * Keeps a picture in main memory and copies it into the mask's texture. createImage allocates both
 * at the current size, and redraw lets the subclass paint and then uploads the result, so it needs
 * an image first.
 */
#include "media/src/render/overlays/overlay.h"

#include "media/src/base/layer_log.h"

#include <QPainter>

Overlay::Overlay(const LayerContext &context, bool nearest) : Mask(context, TEXTURE_BGRA, nearest)
{
    verticalFlip = true;
}

void Overlay::setSize(QSize newSize)
{
    // Before the first showing only the size is kept, and no memory is spent.
    size = newSize;
    if (!image.isNull())
        createImage();
}

void Overlay::setEnabled(bool on)
{
    if (on && image.isNull())
        createImage();
    Mask::setEnabled(on);
}

// The image begins transparent, since a frame may be drawn before the first painting.
void Overlay::createImage()
{
    if (size.isEmpty())
        return;
    image = QImage(size, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    texture.setData(size.width(), size.height(), image.constBits());
}

void Overlay::redraw()
{
    if (image.isNull()) {
        TRACE_LAYER(LEVEL_ERROR, layer.id, "Overlay draw witn no pixels");
        return;
    }
    QPainter painter(&image);
    paint(painter);
    texture.makeCurrent();
    texture.upload(image.constBits());
}
