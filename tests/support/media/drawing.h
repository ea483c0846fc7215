// Draws into a small picture that the test can look at.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/render/gl/renderable.h"
#include "tests/support/gl_context.h"

#include <QColor>
#include <QImage>
#include <QOpenGLFramebufferObject>
#include <vector>

class Drawing
{
public:
    explicit Drawing(QSize size = {4, 4}) : target(size) { gl->glEnable(GL_BLEND); }

    // Over opaque black, or what the last one left.
    QImage draw(Renderable &renderable, const QMatrix4x4 &matrix = {}, bool cleared = true)
    {
        target.bind();
        gl->glViewport(0, 0, target.width(), target.height());
        gl->glClearColor(0, 0, 0, 1);
        if (cleared)
            gl->glClear(GL_COLOR_BUFFER_BIT);
        renderable.render(matrix, 0);
        return target.toImage();
    }

    GlContext gl;
    QOpenGLFramebufferObject target;
};

// How far apart the two colours are in the channel where they differ most.
int colourDistance(QRgb a, QRgb b);

// A picture as a decoder hands it over, from rows without padding. Its own rows are padded to multiples of
// `alignment`, with bytes that nobody may see.
Frame pictureFrame(const QByteArray &pixels, int pixelFormat, QSize size, int alignment = 1);
Frame colourFrame(QColor colour);

// Lets the bottom row come first, as some files store it.
void turnUpsideDown(Frame &frame);
