// Shows a text file over the media layers: standing or scrolling, on a background, in a border where it fades
// out. The part of the text round the window is painted into a texture; scrolling only moves a matrix over
// that.
#pragma once

#include "media/src/render/layer/blend.h"
#include "media/src/render/layer/layer_geometry.h"
#include "media/src/render/motion/scroller.h"
#include "media/src/render/gl/shader.h"
#include "media/src/render/text/text_block.h"
#include "media/src/render/text/text_position.h"
#include "media/src/render/gl/texture.h"

#include <QImage>

class TextLayer : public Shader
{
    Q_OBJECT

public:
    TextLayer(const LayerContext &context, TimeSource *timeSource);

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    void setUniforms() override;
    bool isEnabled() const override; // false without a text, or a size

    void reset();                      // makes the layer dark, and as it was at first
    void setText(const QString &text); // nothing is shown without one
    void setFont(int index);
    void setVerticalLines(int lines); // how many lines fill the window's height. 0: all lines of the text
    void setBorder(float width);      // on each side, as a part of the layer
    void setIntensity(float level);
    void setColours(float red, float green, float blue, float bgRed, float bgGreen, float bgBlue,
                    float bgTransparency);
    void setScreenSize(QSize size);
    void geometryChanged(); // cheap unless the size has changed

    LayerGeometry geometry;
    Scroller scroller; // in characters and lines

signals:
    void playbackStatus(LayerIndex index, const PlaybackStatus &status, float intensity);

private:
    QSize windowPixels() const;
    void updateLayout();
    void resizeTexture(QSize size);
    void updateScroll();
    void updateTextMatrix();
    void draw();

    UniformValue<QMatrix4x4> textMatrix;
    UniformValue<float> intensity, textR, textG, textB, textBgR, textBgG, textBgB, textBgTransparency;
    Blend blend;
    Texture frameTexture; // white where the text is seen
    Texture textTexture;
    QImage textImage;

    TextBlock textBlock;
    TextPosition textPosition;
    int verticalLines = 0;
    float border = 0;
    QSize screenSize;
    QSizeF scale{1, 1};
    QSizeF textureScale{1, 1}; // the layer, in sizes of the texture
    QMatrix4x4 layerMatrix;
    QPoint lastOriginPixels;
    QPointF lastLoggedScroll;
    bool needsRedraw = true;
};
