/*
 * Holds a small picture of one output area in a frame buffer of its own. The buffer isn't made by
 * the constructor: until createFramebuffer or setSize is called, drawing and blitting do nothing.
 * A fixed image can take the place of the drawn one in toImage, until bindAndClear starts the next
 * picture.
 */
#include "media/src/render/output/framebuffer_pixmap.h"

#include "media/src/base/layer_log.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/gl/render_context.h"

#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>
#include <QPixmap>

FramebufferPixmap::FramebufferPixmap(const LayerContext &layerContext, int width, int height, float x,
                                     float y, float w, float h)
    : FramebufferPixmap(layerContext, PixmapGeometry(width, height, x, y, w, h))
{
}

FramebufferPixmap::FramebufferPixmap(const LayerContext &layerContext, const PixmapGeometry &area)
    : geometry(area), areaMatrix(area.matrix())
{
    const QByteArray name =
        QString::asprintf("%.2f,%.2f:%.2fx%.2f", geometry.left, geometry.top, geometry.width, geometry.height)
            .toLatin1();
    layer = LayerContext::copyNamed(layerContext, name.constData());
}

// Defined here, where QOpenGLFramebufferObject is a complete type, as unique_ptr needs that to
// delete it.
FramebufferPixmap::~FramebufferPixmap() = default;

void FramebufferPixmap::createFramebuffer()
{
    makeContextCurrent(layer);
    framebuffer = std::make_unique<QOpenGLFramebufferObject>(geometry.fixtureWidth, geometry.fixtureHeight,
                                                             GL_TEXTURE_2D);
    glCheckError(__FILE__, __LINE__, 220);
}

void FramebufferPixmap::deleteFramebuffer()
{
    makeContextCurrent(layer);
    framebuffer.reset();
    glCheckError(__FILE__, __LINE__, 221);
}

// Makes a frame buffer even if there was none. areaMatrix can stay, because it depends on the area
// and not on the size in pixels.
void FramebufferPixmap::setSize(int width, int height)
{
    geometry.fixtureWidth = width;
    geometry.fixtureHeight = height;
    createFramebuffer();
}

void FramebufferPixmap::bindAndClear()
{
    if (!framebuffer)
        return;
    framebuffer->bind();
    QOpenGLFunctions *gl = QOpenGLContext::currentContext()->functions();
    gl->glViewport(0, 0, geometry.fixtureWidth, geometry.fixtureHeight);
    gl->glClear(GL_COLOR_BUFFER_BIT);
    // Ends the turn of the fixed image. Without a frame buffer this line isn't reached, and the
    // pixmap must live on.
    fixedImage = nullptr;
}

void FramebufferPixmap::release()
{
    if (framebuffer)
        framebuffer->release();
}

void FramebufferPixmap::setFixedImage(const QPixmap *pixmap)
{
    const bool fits = pixmap->size() == QSize(geometry.fixtureWidth, geometry.fixtureHeight);
    // A pixmap of the wrong size also removes the one set before.
    fixedImage = fits ? pixmap : nullptr;
    if (!fits && Logger::isEnabled(LEVEL_ERROR))
        logPrintf(LEVEL_ERROR, layer.id, "Can't set fixed image: wrong size (image=%dx%d, pixmap=%dx%d",
                  pixmap->width(), pixmap->height(), geometry.fixtureWidth, geometry.fixtureHeight);
}

QImage FramebufferPixmap::toImage() const
{
    if (fixedImage)
        return fixedImage->toImage();
    return framebuffer ? framebuffer->toImage() : QImage();
}

void FramebufferPixmap::blitTo(QOpenGLFramebufferObject *target) const
{
    if (!framebuffer || !target)
        return;
    // rectIn counts rows from the top, the frame buffer from the bottom.
    const QRect rect = PixmapGeometry::flipVertically(geometry.rectIn(target->size()), target->height());
    QOpenGLFramebufferObject::blitFramebuffer(target, rect, framebuffer.get(),
                                              QRect(QPoint(0, 0), framebuffer->size()));
}
