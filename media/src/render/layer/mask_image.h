// The pictures that hide parts of a layer.
#pragma once

#include <QSize>
#include <QString>

class LayerContext;
class QImage;

// Reads a mask in the order of OpenGL, bottom row first and red, green, blue, alpha in each pixel. The alpha
// is how much of the layer shows: that of the file if it has any shape, else the brightness of its colours. A
// null image when there is no such picture; the log says why.
QImage readMaskImage(const QString &fileName, const LayerContext &layer);

// Whether a texture of that size holds a mask. Without one it is a single clear texel.
inline bool isMaskSize(QSize texture)
{
    return texture.width() > 1 || texture.height() > 1;
}
