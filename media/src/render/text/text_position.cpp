/*
 * Keeps a texture of limited size over the part of the text that the window shows. Sizes come in
 * first; scrollTo() then turns characters and lines into pixels and moves the origin only when the
 * window and its margin would leave the texture. Each axis moves by itself, but both share the
 * decision whether the whole text fits.
 */
#include "media/src/render/text/text_position.h"

#include "engine/foundation/host/logger.h"

#include <algorithm>
#include <cmath>

void TextPosition::Axis::setText(int cells, int pixels)
{
    text = pixels;
    // An empty text gets 1, since the cell is a divisor elsewhere.
    cell = cells > 0 && pixels > 0 ? double(pixels) / cells : 1;
}

bool TextPosition::Axis::holdsWindow() const
{
    // Margins beyond the ends of the text need no texture, so they are cut off here.
    const double first = std::max(scroll - margin, 0.0);
    const double last = std::min(scroll + window + margin, double(text));
    return first >= origin && last <= origin + texture;
}

// Moves the texture when the window is about to leave it, as far ahead as possible, so that it needn't move
// again soon.
void TextPosition::Axis::followWindow()
{
    if (holdsWindow())
        return;
    const bool backwards = scroll - margin < origin;
    // Texture 1400, window 1000, no margin: forwards at 500 the origin becomes 500, backwards at
    // 499 it becomes 99. Rounding up keeps the window's end inside.
    const double wanted = backwards ? std::ceil(scroll + window + margin - texture) : scroll - margin;
    origin = int(std::clamp(wanted, 0.0, double(std::max(text - texture, 0))));
}

void TextPosition::setTextSize(QSize characters, QSize pixels)
{
    x.setText(characters.width(), pixels.width());
    y.setText(characters.height(), pixels.height());
    updateTextureSize();
}

void TextPosition::setScreenSize(QSize pixels)
{
    x.screen = pixels.width();
    y.screen = pixels.height();
    updateTextureSize();
}

void TextPosition::setWindowSize(QSize pixels, QSize margin)
{
    x.window = pixels.width();
    y.window = pixels.height();
    x.margin = margin.width();
    y.margin = margin.height();
}

void TextPosition::updateTextureSize()
{
    constexpr double textureFactor = 1.4;
    if (x.screen <= 0 || y.screen <= 0) {
        x.texture = y.texture = 1;
        return;
    }
    // For 1920x1080 the limit is 2688x1512. If one axis exceeds it, both take the limit.
    const bool fits = x.text <= x.screen * textureFactor && y.text <= y.screen * textureFactor;
    for (Axis *axis : {&x, &y})
        axis->texture = fits ? axis->text : int(std::lround(axis->screen * textureFactor));
}

void TextPosition::scrollTo(double character, double line)
{
    x.scroll = character * x.cell;
    y.scroll = line * y.cell;
    if (x.holdsWindow() && y.holdsWindow())
        return;
    if (Logger::isEnabled(LEVEL_TEXT_LAYER))
        log_printf(LEVEL_TEXT_LAYER, "TextPosition::scrollTo() %f,%f %fx%f doesn't contain %f,%f %fx%f",
                   x.origin / x.cell, y.origin / y.cell, x.texture / x.cell, y.texture / y.cell, character,
                   line, x.window / x.cell, y.window / y.cell);
    x.followWindow();
    y.followWindow();
}
