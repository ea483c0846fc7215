#include "sceniva/plot/symbols/symbol_factory.h"

#include "engine/show/items/items.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/symbols/item_view.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"

static QPainterPath outlineOf(PlotObjectSymbol &symbol, const ItemView &view)
{
    switch (view.item.renderKind()) {
    case RENDER_CURVED_TRUSS:
        symbol.setLabelOffset(curvedTrussMiddle(view));
        return curvedTrussOutline(view);
    case RENDER_DRAPE:
        return drapeOutline(view);
    case RENDER_FORM:
        return formOutline(view);
    case RENDER_MODEL:
        return modelOutline(view);
    case RENDER_MOVING_HEAD:
    case RENDER_MOVING_MIRROR:
        return movingFixtureOutline(symbol, view);
    case RENDER_MULTI_TILT:
        return multiTiltOutline(symbol, view);
    case RENDER_PIPE:
        return pipeOutline(view);
    case RENDER_STATIC_FIXTURE:
        return staticFixtureOutline(symbol, view);
    case RENDER_EMITTERS:
        return stackedFixtureOutline(symbol, view);
    case RENDER_STRAIGHT_TRUSS:
        if (view.face != PLOT_PLAN)
            symbol.setLabelOffset({0, (view.placement.mirrored ? 1 : -1) * view.height / 2});
        return straightTrussOutline(view);
    case RENDER_HIDDEN:
        break;
    }
    return {};
}

bool canBePlotted(const RenderObject &item)
{
    return Plot::isDrawable(item.origin) && Plot::isDrawable(item.rotationAngles) &&
           Plot::isDrawable(item.size);
}

// The symbol's z value. Heads lie over all other objects. Of heads behind one another the one with the lowest
// id is on top, which takes the click and keeps its label. Of other objects the smallest is on top, since a
// larger one can still be clicked beside it, and of equal ones the one with the highest id. All values are
// below 0, where other things of the plot begin.
static qreal heightOf(const ItemView &view)
{
    constexpr qreal fixtures = 0, objects = -1, rigging = -2, forms = -3, drapes = -999;
    const RenderObject &item = view.item;
    if (item.hasElements())
        return fixtures - 0.4 * item.id / (ITEM_MAX_ID + 1);
    const qreal within = 0.4 / (1 + view.width * view.height) + 1e-12 * item.id;
    return within + (item.renderKind() == RENDER_DRAPE        ? drapes
                     : item.renderKind() == RENDER_FORM       ? forms
                     : item.typeCode() & OBJECT_CARRIES_ITEMS ? rigging
                                                              : objects);
}

void redrawPlotSymbol(PlotObjectSymbol &symbol, const RenderObject &item, const PlotProjection &projection)
{
    const ItemView view(item, projection);
    symbol.removeCells();
    symbol.setRestingHeight(heightOf(view));
    symbol.setLabelOffset({});
    symbol.setOutline(outlineOf(symbol, view));
    symbol.noteOutlineOf(item);
}

PlotObjectSymbol *createPlotSymbol(const RenderObject &item, const PlotProjection &projection)
{
    auto *symbol = new PlotObjectSymbol(item);
    if (item.hasElements())
        symbol->setIds(item.id, 0);
    redrawPlotSymbol(*symbol, item, projection);
    symbol->placeAt(item, projection);
    return symbol;
}
