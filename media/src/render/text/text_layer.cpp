/*
 * Draws a text with two textures: one holds the painted part of the text, the other a mask that
 * hides it in the border. Setters store a value and, where it affects sizes, call updateLayout(),
 * which sets the font height and passes the sizes on to the scroll range and the text position.
 * Painting waits for render(), which advances the scroll, repaints if the origin, the texture size
 * or needsRedraw demands it, and builds the matrix from that same position. Repaint and matrix
 * must agree on the origin, or the text would jump.
 */
#include "media/src/render/text/text_layer.h"

#include "media/src/base/layer_log.h"
#include "media/src/render/gl/gl_check.h"

#include <QFontDatabase>
#include <QPainter>
#include <algorithm>

#define TRACE_TEXT(...) TRACE_LAYER(LEVEL_TEXT_LAYER, layer.id, __VA_ARGS__)

static constexpr float FIRST_BG_TRANSPARENCY = 0.25f;

TextLayer::TextLayer(const LayerContext &context, TimeSource *timeSource)
    : Shader(context, "layer", ":/glsl/TextLayer.vert", ":/glsl/TextLayer.frag"),
      geometry(SCREEN_SPACE, timeSource, LAYER_NONE), textMatrix(program, "text_matrix"),
      intensity(program, "intensity", 1), textR(program, "textR", 1), textG(program, "textG", 1),
      textB(program, "textB", 1), textBgR(program, "textBgR"), textBgG(program, "textBgG"),
      textBgB(program, "textBgB"), textBgTransparency(program, "textBgTransparency", FIRST_BG_TRANSPARENCY),
      frameTexture(layer, "Frame tex", TEXTURE_BGRA, false, true, program, "frameTex", 0),
      textTexture(layer, "Text tex", TEXTURE_BGRA, false, false, program, "textTex", 1)
{
    program->release();
    buildMeshes(program->attributeLocation("in_Position"), program->attributeLocation("in_Texture"), 1);
    // The screen size is still invalid here, so this uploads the all-white mask and the layout
    // waits for setScreenSize().
    setBorder(0);
    glCheckError(__FILE__, __LINE__, 270);
    if (Logger::isEnabled(LEVEL_TEXT_LAYER)) {
        for (const QString &family : QFontDatabase().families())
            TRACE_TEXT("Font: %s", qUtf8Printable(family));
    }
}

bool TextLayer::isEnabled() const
{
    // A QSizeF counts as empty when either side is zero or less, so a zoom of 0 in one direction
    // is enough to skip the layer.
    return Shader::isEnabled() && !textBlock.isEmpty() && !scale.isEmpty();
}

// ---- What DMX sets ---------------------------------------------------------------------------------------

void TextLayer::reset()
{
    geometry.reset();
    intensity = 0;
    setColours(1, 1, 1, 0, 0, 0, FIRST_BG_TRANSPARENCY);
    textTexture.release();
    // A null image has the size 0x0, while draw() wants at least 1x1, so the next text that is
    // drawn makes the texture anew.
    textImage = {};
    verticalLines = 0;
    textBlock.setText({});
    setBorder(0);
}

void TextLayer::setText(const QString &text)
{
    textBlock.setText(text);
    setEnabled(!textBlock.isEmpty());
    if (textBlock.isEmpty())
        return;
    needsRedraw = true;
    updateLayout();
    // Comes after updateLayout(), so that the scroller starts with the extent of the new text.
    scroller.startOver();
}

void TextLayer::setFont(int index)
{
    textBlock.setFont(index);
    // Must be set here: updateLayout() asks for a repaint only when the pixel height changes, and
    // another font may keep the same height.
    needsRedraw = true;
    updateLayout();
}

void TextLayer::setVerticalLines(int lines)
{
    TRACE_TEXT("TextLayer::setVerticalLines(%d)", lines);
    verticalLines = std::max(lines, 0);
    updateLayout();
}

// A white square in a black frame of one pixel. Filtering makes a soft edge of that, from a quarter of the
// border to three quarters.
static QImage border_mask(float border)
{
    // A border of 0.25 gives 8 pixels, each half a border wide. The centres of the outer two lie
    // at 1/16 and 3/16 of the layer, and filtering blends between them. Without a border the mask
    // is white to its edge.
    const int size = border > 0 ? int(2 / border) : 10;
    QImage mask(size, size, QImage::Format_RGB32);
    mask.fill(border > 0 ? Qt::black : Qt::white);
    QPainter(&mask).fillRect(1, 1, size - 2, size - 2, Qt::white);
    return mask;
}

void TextLayer::setBorder(float width)
{
    const QImage mask = border_mask(width);
    frameTexture.setData(mask.width(), mask.height(), mask.constBits());
    // Set before updateLayout(), which takes the window's size from it.
    border = width;
    updateLayout();
}

// Reports the new level as well, with an empty status. reset() writes the uniform directly and so
// reports nothing.
void TextLayer::setIntensity(float level)
{
    intensity = level;
    emit playbackStatus(LayerIndex(layer.index), {}, level);
}

// Sets uniforms alone, so new colours need no repaint of the text.
void TextLayer::setColours(float red, float green, float blue, float bgRed, float bgGreen, float bgBlue,
                           float bgTransparency)
{
    textR = red;
    textG = green;
    textB = blue;
    textBgR = bgRed;
    textBgG = bgGreen;
    textBgB = bgBlue;
    textBgTransparency = bgTransparency;
}

void TextLayer::setScreenSize(QSize size)
{
    geometry.setScreenSize(size);
    if (std::exchange(screenSize, size) != size) {
        TRACE_TEXT("Screen size %dx%d", size.width(), size.height());
        textPosition.setScreenSize(size);
        updateLayout();
    }
    // Needed even for an unchanged size, since it fetches the matrix anew. If the zoom has changed
    // too, the layout is done a second time.
    geometryChanged();
}

void TextLayer::geometryChanged()
{
    layerMatrix = geometry.matrix();
    const QSizeF zoom(double(geometry.zoomXCell()->value), double(geometry.zoomYCell()->value));
    if (std::exchange(scale, zoom) != zoom)
        updateLayout();
}

// ---- Layout ----------------------------------------------------------------------------------------------

// The texture is little more than the screen. A layer that is larger still is laid out smaller and magnified,
// or its text would be cut off.
QSize TextLayer::windowPixels() const
{
    // With a zoom of 2x1 on a screen of 1920x1080 and no border, the magnification is 2 and the
    // window 1920x540. A zoom below 1 isn't magnified: 0.5x0.5 gives 960x540.
    const double magnification = std::max({scale.width(), scale.height(), 1.0});
    const QSizeF area = scale / magnification * double(1 - 2 * border);
    const QSize pixels(int(screenSize.width() * area.width()), int(screenSize.height() * area.height()));
    TRACE_TEXT("window %fx%f, %dx%d", area.width(), area.height(), pixels.width(), pixels.height());
    return pixels;
}

void TextLayer::updateLayout()
{
    // Keeps the last layout until there is a text, a zoom and a screen. The setters of all three
    // come back here.
    if (textBlock.isEmpty() || scale.isEmpty() || screenSize.isEmpty())
        return;
    const QSize window = windowPixels();
    const QSize characters = textBlock.characters();
    const int font_height = window.height() / (verticalLines ? verticalLines : characters.height());
    TRACE_TEXT("fontHeightPixels %d", font_height);
    if (font_height != textBlock.pixelHeight()) {
        // Must precede the calls of extent() below, which are to measure the text at its new
        // height.
        textBlock.setPixelHeight(font_height);
        needsRedraw = true;
    }
    TRACE_TEXT("text extent pix %dx%d chars %dx%d", textBlock.extent().width(), textBlock.extent().height(),
               characters.width(), characters.height());

    // The window is the layer without its borders, so this undoes that. With a border of 0.25, a
    // window of 960x540 gives a layer of 1920x1080 and a margin of 480x270.
    const QSizeF whole_layer = QSizeF(window) / double(1 - 2 * border);
    textPosition.setTextSize(characters, textBlock.extent());
    textPosition.setWindowSize(window, (whole_layer * double(border)).toSize());
    // What the window can't show at once: 40 lines with 10 in the window leave 30 to scroll. A
    // text that fits gives 0, not a negative extent. The text and window sizes must be set before
    // this.
    const QSizeF beyond = (QSizeF(characters) - textPosition.windowCharacters()).expandedTo({0, 0});
    scroller.setScrollExtent(beyond.width(), beyond.height());

    // At least one pixel each way, as in draw(), so the next line never divides by zero.
    const QSize texture = textPosition.textureSize().expandedTo({1, 1});
    textureScale = {whole_layer.width() / texture.width(), whole_layer.height() / texture.height()};
}

// ---- Drawing ---------------------------------------------------------------------------------------------

void TextLayer::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    if (!isEnabled())
        return;
    updateScroll();
    draw();
    updateTextMatrix();
    Shader::render(matrix * layerMatrix, sequence);
}

void TextLayer::updateScroll()
{
    const QPointF at = scroller.advance();
    textPosition.scrollTo(at.x(), at.y());
    if (Logger::isEnabled(LEVEL_TEXT_LAYER) && std::exchange(lastLoggedScroll, at) != at)
        TRACE_TEXT("scroll %fx%f trans %fx%f", at.x(), at.y(), textPosition.translation().x(),
                   textPosition.translation().y());
}

void TextLayer::resizeTexture(QSize size)
{
    textTexture.resize(size);
    // The new image holds undefined pixels, so a repaint must follow before it is uploaded.
    textImage = QImage(size, QImage::Format_RGB32);
    needsRedraw = true;
    TRACE_TEXT("Texture size %dx%d", size.width(), size.height());
}

// Paints the text anew if anything has changed. That waits for the next frame, since a cue changes file,
// font, lines and size at once.
void TextLayer::draw()
{
    if (const QSize size = textPosition.textureSize().expandedTo({1, 1}); size != textImage.size())
        resizeTexture(size);
    const QPoint origin = textPosition.originPixels();
    // While the window moves inside the texture the origin stays, and a scrolling frame ends here
    // without painting.
    if (origin == lastOriginPixels && !needsRedraw)
        return;
    lastOriginPixels = origin;
    needsRedraw = false;

    // Runs from the text's corner, which is negative once the texture has moved along the text, to
    // the texture's last pixel. An origin of -500 in a texture 1512 high gives a height of 2012.
    const QRect rect(origin, textImage.rect().bottomRight());
    textImage.fill(Qt::black);
    QPainter painter(&textImage);
    textBlock.paint(painter, rect);
    textTexture.upload(textImage.constBits());
    TRACE_TEXT("TextLayer::draw() %d,%d %dx%d", rect.left(), rect.top(), rect.width(), rect.height());
}

// The last call acts first on a coordinate: it takes off the border, converts from layer to
// texture sizes, then adds the window's place in the texture. So a coordinate equal to the border
// lands on the scroll position.
void TextLayer::updateTextMatrix()
{
    QMatrix4x4 &matrix = textMatrix.value;
    matrix.setToIdentity();
    matrix.translate(QVector3D(-textPosition.translation()));
    matrix.scale(float(textureScale.width()), float(textureScale.height()));
    matrix.translate(-border, -border);
}

void TextLayer::setUniforms()
{
    textTexture.bind();
    frameTexture.bind();
    pushUniforms(textMatrix, intensity, textR, textG, textB, textBgR, textBgG, textBgB, textBgTransparency);
    blend.apply(); // else the text would take the blend mode of the last media layer
}

#undef TRACE_TEXT
