// Which part of a text lies in the text layer's texture, and where the window looks into that. A text may be
// far larger than the screen; the texture moves along it when the window is about to leave.
//
// Positions count characters across and lines down, as the scroller does.
#pragma once

#include <QPointF>
#include <QSize>
#include <QSizeF>

class TextPosition
{
public:
    void setTextSize(QSize characters, QSize pixels);
    void setScreenSize(QSize pixels);
    // The text fades out in the margin round the window, so the texture has to hold that too.
    void setWindowSize(QSize pixels, QSize margin = {0, 0});
    void scrollTo(double character, double line);

    QSize textureSize() const { return {x.texture, y.texture}; }
    QSizeF windowCharacters() const { return {x.window / x.cell, y.window / y.cell}; }
    // Where the text's top left corner lies in the texture. When that changes, the texture is painted anew.
    QPoint originPixels() const { return {-x.origin, -y.origin}; }
    // Where the window lies in the texture, in sizes of the texture, negated.
    QPointF translation() const { return {x.translation(), y.translation()}; }

private:
    // All in pixels. The origin is a whole one, or the text would jump by the rest when the texture moves.
    struct Axis {
        void setText(int cells, int pixels);
        bool holdsWindow() const;
        void followWindow();
        double translation() const { return texture > 0 ? -(scroll - origin) / texture : 0; }

        int text = 0;
        int screen = 0;
        int texture = 1;
        int window = 0;
        int margin = 0;
        int origin = 0;
        double cell = 1; // a line, or the average character
        double scroll = 0;
    };

    void updateTextureSize();

    Axis x, y;
};
