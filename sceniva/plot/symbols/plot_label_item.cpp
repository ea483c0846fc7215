#include "sceniva/plot/symbols/plot_label_item.h"

#include <QPainter>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"

// A text runs along its symbol as far as it can be read: on its head, 108 is 801. A turned plot is also read
// with its page turned.
static float readableAngle(float symbolAngle, bool turnedPage)
{
    // Text along an upright symbol runs upwards, as in drawings, even if the symbol leans by this many
    // degrees.
    constexpr float leaning = 1;
    const float along = std::remainder(symbolAngle + leaning, 180.0f) - leaning;
    return turnedPage && along > leaning ? -90 : along;
}

PlotLabelItem::PlotLabelItem(QGraphicsItem *symbol) : QGraphicsSimpleTextItem(symbol)
{
    glyphs.setTextFormat(Qt::PlainText);
    setZValue(1); // over the cells
    hide();
}

void PlotLabelItem::updateFont(const Plot::Scene &scene, bool small)
{
    // Fonts have whole sizes, so a printed one is made in centimetres and scaled to metres.
    constexpr int small_cm = 12, large_cm = 30;
    const bool scaled = scene.transformText();
    QFont wanted = scene.font();
    if (scaled)
        wanted.setPixelSize(small ? small_cm : large_cm);
    if (wanted != font())
        setFont(wanted);
    setFlag(ItemIgnoresTransformations, !scaled);
    setScale(scaled ? 0.01 : 1);
}

void PlotLabelItem::updateGeometry(const Plot::Scene &scene, float symbolSize, float angle)
{
    constexpr float least_symbol = 0.6f; // of the text's height
    constexpr int backing_alpha = 150;
    const QSizeF size = QGraphicsSimpleTextItem::boundingRect().size();
    if (const QRectF wanted = Plot::centredRect(size.width(), size.height()); wanted != bounds) {
        prepareGeometryChange();
        bounds = wanted;
    }
    const bool scaled = scene.transformText();
    setRotation(scaled ? readableAngle(angle, scene.projection().landscape()) - angle : 0);
    backing = scene.plotStyle().backgroundColour();
    backing.setAlpha(scaled ? 0 : backing_alpha);

    fits = !text().isEmpty() &&
           (scaled || least_symbol * (size.height() - 1) <= symbolSize * scene.viewScale() + 1);
    setCrowdedOut(crowded && !scaled);
}

void PlotLabelItem::setCrowdedOut(bool crowdedOut)
{
    crowded = crowdedOut;
    if (isVisibleTo(parentItem()) != (fits && !crowded))
        setVisible(fits && !crowded);
}

QRectF PlotLabelItem::inkRect() const
{
    const qreal leading = bounds.height() / 8;
    return bounds.adjusted(0, leading, 0, -leading);
}

// The backing dims the lines of the symbol, which would run through the figures.
void PlotLabelItem::paint(QPainter *painter, const QStyleOptionGraphicsItem *, QWidget *)
{
    if (!(flags() & ItemIgnoresTransformations))
        draw(*painter);
}

void PlotLabelItem::draw(QPainter &painter)
{
    if (glyphs.text() != text())
        glyphs.setText(text());
    if (backing.alpha())
        painter.fillRect(inkRect().toRect(), backing);
    painter.setFont(font());
    painter.setPen(brush().color());
    painter.drawStaticText(bounds.topLeft(), glyphs);
}
