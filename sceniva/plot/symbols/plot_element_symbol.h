#pragma once
// One cell of a fixture: a circle, or a ring, that is a child of the fixture's symbol. A rig can have ten
// thousand, so it draws itself and has no label until one is needed.

#include <QPen>

#include "sceniva/plot/symbols/plot_item.h"

class PlotElementSymbol : public PlotItem
{
public:
    PlotElementSymbol(uint32_t id, uint32_t elementId, qreal radius, qreal innerRadius = 0);

    int type() const override { return Plot::TYPE_ELEMENT_SYMBOL; }
    QRectF boundingRect() const override;
    QPainterPath shape() const override;
    void paint(QPainter *painter, const QStyleOptionGraphicsItem *, QWidget *) override;
    QColor colour() const { return pen.color(); }

    void setSelectMode(Plot::SelectMode mode) override;
    void refresh() override;

private:
    QString labelText(const RenderElement &element) const;

    qreal radius, innerRadius; // the second is 0 for a circle
    QPen pen;
};
