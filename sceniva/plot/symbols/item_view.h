#pragma once
// An item as one plot sees it, in the coordinates of its symbol. For most symbols y runs along the item's own
// up direction; the symbol's placement turns that to the top of the page.

#include <QPainterPath>
#include <QTransform>

#include "sceniva/plot/plot_projection.h"
#include "sceniva/scene/render_object.h"

class CurvedTrussObject;
class FixtureRenderObject;
class PlotObjectSymbol;

struct ItemView {
    const RenderObject &item;
    const PlotFace face;
    const qreal width, height; // of that face
    const PlotPlacement placement;

    ItemView(const RenderObject &item, const PlotProjection &projection)
        : item(item), face(item.plotProjectionFor(projection.view())), width(item.plotSize(face).width()),
          height(item.plotSize(face).height()), placement(item.plotOrientation(projection.view())),
          toPlot(projection.view().inverted() * item.orientation)
    {
    }

    // A vector along the item's own axes, foreshortened as it is seen.
    QPointF project(const QVector3D &own) const
    {
        return QTransform().rotate(-placement.angle).map(toPlot.mapVector(own).toPointF());
    }

private:
    const QMatrix4x4 toPlot;
};

// object_outlines.cpp
QPainterPath formOutline(const ItemView &view);
QPainterPath modelOutline(const ItemView &view);
QPainterPath pipeOutline(const ItemView &view);
QPainterPath straightTrussOutline(const ItemView &view);
QPainterPath curvedTrussOutline(const ItemView &view);
QPointF curvedTrussMiddle(const ItemView &view); // of its arc, far from its origin
QPainterPath drapeOutline(const ItemView &view);

// fixture_outlines.cpp. They add the cells to the symbol.
QPainterPath movingFixtureOutline(PlotObjectSymbol &symbol, const ItemView &view);
QPainterPath multiTiltOutline(PlotObjectSymbol &symbol, const ItemView &view);
QPainterPath staticFixtureOutline(PlotObjectSymbol &symbol, const ItemView &view);
QPainterPath stackedFixtureOutline(PlotObjectSymbol &symbol, const ItemView &view);
