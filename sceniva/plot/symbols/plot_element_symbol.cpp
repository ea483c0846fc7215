/*
 * Draws one cell of a fixture and keeps its colour and label in step with the element it stands
 * for. refresh reads the element's selection, the scene's modes and the pointer's state, and turns
 * them into a pen and a text. paint uses the stored pen alone, so a change in the room shows after
 * the next refresh.
 */
#include "sceniva/plot/symbols/plot_element_symbol.h"

#include <QPainter>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"

using namespace Plot;

// In metres of radius. Smaller holes are dropped, and the cell is a plain circle.
static constexpr qreal SMALLEST_HOLE = 0.01;

PlotElementSymbol::PlotElementSymbol(uint32_t itemId, uint32_t element, qreal outer, qreal inner)
    : PlotItem(nullptr), radius(outer), innerRadius(inner > SMALLEST_HOLE ? inner : 0)
{
    setIds(itemId, element);
    setSelectMode(SELECT_ELEMENTS);
}

QRectF PlotElementSymbol::boundingRect() const
{
    return centredRect(2 * radius, 2 * radius);
}

// Under the default odd-even rule the second ellipse is a hole, so the pointer can reach a ring
// that lies inside this one.
QPainterPath PlotElementSymbol::shape() const
{
    QPainterPath path;
    path.addEllipse(QPointF(), radius, radius);
    if (innerRadius > 0)
        path.addEllipse(QPointF(), innerRadius, innerRadius);
    return path;
}

void PlotElementSymbol::paint(QPainter *painter, const QStyleOptionGraphicsItem *, QWidget *)
{
    constexpr qreal smallest_circle = 1.5; // pixels of radius: below it a dot looks the same, and is quicker
    painter->setPen(atScale(pen, *painter));
    // The determinant is the scale squared, so squares are compared and no root is needed: 0.05 m
    // at 20 pixels per metre is a radius of 1 pixel, and becomes a dot.
    if (radius * radius * std::fabs(painter->worldTransform().determinant()) <
        smallest_circle * smallest_circle) {
        painter->drawPoint(QPointF());
        return;
    }
    painter->setBrush(Qt::NoBrush);
    painter->drawEllipse(QPointF(), radius, radius);
    if (innerRadius > 0)
        painter->drawEllipse(QPointF(), innerRadius, innerRadius);
}

void PlotElementSymbol::setSelectMode(SelectMode mode)
{
    active = mode == SELECT_ELEMENTS;
    // Drops the highlight when cells can no longer be picked.
    hovered &= active;
    setAcceptHoverEvents(active);
}

QString PlotElementSymbol::labelText(const RenderElement &element) const
{
    const DisplayMode mode = plotScene()->displayMode();
    // The order goes before the intensity. An empty text creates no label.
    if (showsOrder(mode) && element.isSelected())
        return QString::number(element.groupOrder);
    if (mode != DISPLAY_INTENSITY)
        return {};
    const long percent = std::lround(element.intensity() * 100);
    // Compared after rounding, so 0.996 also reads FL.
    return percent == 100 ? QString("FL") : QString::number(percent);
}

void PlotElementSymbol::refresh()
{
    const RenderElement *own = element();
    if (!own)
        return;
    // Also records this state as shown, so that selectionIsStale compares with it from now on.
    const uint32_t state = noteSelection();
    const SelectMode mode = plotScene()->selectMode();
    const PlotItem *fixture = from(parentItem());
    // When whole items are picked, the fixture's highlight lights up its cells.
    const bool lit = mode == SELECT_ITEMS ? fixture && fixture->hovered : hovered;
    const PlotStyle &style = plotScene()->plotStyle();
    const QPen wanted = outlinePen(mode == SELECT_NONE ? style.elementColour(0, false, false, false)
                                                       : style.elementColour(state, lit, false, false));
    // Skips the repaint when nothing changed, which matters with thousands of cells.
    if (wanted != pen) {
        pen = wanted;
        update();
    }
    showLabel(labelText(*own), state);
}
