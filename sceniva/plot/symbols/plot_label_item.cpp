#include "sceniva/plot/symbols/plot_label_item.h"

#include <QPainter>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"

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
    const bool upsideDown = scaled && std::cos(qDegreesToRadians(angle + 45)) < 0;
    setRotation(upsideDown ? 180 : 0);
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
