/*
 * Keeps a symbol in step with its item while the user works on it. A new symbol gets its cells,
 * its outline and then its place, and refresh derives its colour, visibility and label from the
 * item. Qt reports moves and turns to itemChange, which passes them on unless placing marks them
 * as the program's. The scene then holds the symbol while requests go to the console: moves as
 * they come, turns one at a time. followAnswer tells when the item has caught up, and sendLostTurn
 * repeats a turn that got no answer.
 */
#include "sceniva/plot/symbols/plot_object_symbol.h"

#include <algorithm>

#include <QScopedValueRollback>

#include "engine/show/settings/settings.h"
#include "sceniva/scene/engine/remote_items.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_element_symbol.h"
#include "sceniva/scene/engine/carriers.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/scene/objects/room_objects.h"

using namespace Plot;

void PlotShapeItem::paint(QPainter *painter, const QStyleOptionGraphicsItem *, QWidget *)
{
    painter->setPen(atScale(pen(), *painter));
    painter->setBrush(brush());
    painter->drawPath(path());
}

PlotObjectSymbol::PlotObjectSymbol(const RenderObject &item, QGraphicsItem *parent)
    : PlotItem(parent), objectId(item.id), hasElements(item.hasElements()), body(new PlotShapeItem(this))
{
    setFlag(ItemHasNoContents);
    setAcceptHoverEvents(true);
    body->setPen(hairline(Qt::white));
}

PlotObjectSymbol::~PlotObjectSymbol()
{
    // The scene finds symbols by the ids of their items, as in isCarriedAlong, so an entry must
    // not outlive its symbol.
    if (plotScene())
        plotScene()->removeItemFromMap(objectId);
}

PlotObjectSymbol *PlotObjectSymbol::from(QGraphicsItem *item)
{
    return item && item->type() == TYPE_OBJECT_SYMBOL ? static_cast<PlotObjectSymbol *>(item) : nullptr;
}

// ---- Its form --------------------------------------------------------------------------------------------

void PlotObjectSymbol::setRestingHeight(qreal height)
{
    // The new value lacks the extra height of a selected fixture until the next refresh adds it
    // again. An unchanged height leaves a raised symbol raised.
    if (std::exchange(restingHeight, height) != height)
        setZValue(height);
}

void PlotObjectSymbol::setOutline(const QPainterPath &path)
{
    body->setPath(path);
    updateBounds();
}

static bool hasModel(const RenderObject &item)
{
    return item.renderKind() == RENDER_MODEL && static_cast<const ModelObject &>(item).model;
}

bool PlotObjectSymbol::awaitsSameModel(const RenderObject &item) const
{
    return !shownModel.isEmpty() && item.resourcePath() == shownModel && !hasModel(item);
}

void PlotObjectSymbol::noteOutlineOf(const RenderObject &item)
{
    outlineAngles = item.rotationAngles;
    isType800 = item.typeCode() == OBJECT_CAMERA;
    // Stays empty while the model itself is missing, so that awaitsSameModel never asks to keep an
    // outline that was made without it.
    shownModel = hasModel(item) ? item.resourcePath() : QString();
    pickedByOutline = item.renderKind() == RENDER_CURVED_TRUSS || item.renderKind() == RENDER_FORM;
    // A name must not count as rich text.
    setToolTip(item.name.isEmpty() ? QString() : "<nobr>" + item.name.toHtmlEscaped() + "</nobr>");
}

void PlotObjectSymbol::setBodyTransform(const QTransform &transform)
{
    body->setTransform(transform);
    updateBounds();
}

void PlotObjectSymbol::updateBounds()
{
    // Qt must hear of the change before bounds takes its new value, or its index of the scene goes
    // wrong.
    prepareGeometryChange();
    bounds = body->transform().mapRect(body->path().boundingRect());
    for (const PlotElementSymbol *cell : cells)
        bounds |= cell->boundingRect().translated(cell->pos());
}

// The lines inside a fixture or a model would leave holes that a click falls through.
QPainterPath PlotObjectSymbol::shape() const
{
    if (pickedByOutline)
        return body->transform().map(body->path());
    QPainterPath path;
    path.addRect(bounds);
    return path;
}

// The bounds don't grow here: setOutline or setBodyTransform has to follow, since both measure the
// cells anew.
void PlotObjectSymbol::addCell(PlotElementSymbol *cell, const QPointF &place)
{
    cell->setPos(place);
    cell->setParentItem(this);
    cells.push_back(cell);
}

void PlotObjectSymbol::removeCells()
{
    qDeleteAll(cells);
    cells.clear();
}

// ---- Its look --------------------------------------------------------------------------------------------

void PlotObjectSymbol::setSelectMode(SelectMode mode)
{
    active = hasElements && (mode == SELECT_ELEMENTS || mode == SELECT_HEADS || mode == SELECT_SUB);
    const GraphicsItemFlags editable = ItemIsSelectable | ItemIsMovable;
    setFlags(mode == SELECT_ITEMS ? flags() | editable : flags() & ~editable);
}

// Black and white stand for "no gel".
void PlotObjectSymbol::setDisplayMode(DisplayMode mode)
{
    const RenderObject *item = plotScene() ? plotScene()->findItem(objectId) : nullptr;
    const QVector3D gel = item && mode == DISPLAY_GELS ? item->colourLabel().colour : QVector3D();
    // White gives 1 + 1 + 1 = 3 and black 0, so both fall outside. An amber of (1, 0.5, 0) gives
    // 1.25 and fills the body with (255, 127, 0). In other display modes, or when the item is
    // gone, the gel is zero and the body stays unfilled.
    const bool coloured = gel.lengthSquared() > 0 && gel.lengthSquared() < 3;
    body->setBrush(coloured ? QBrush(QColor(int(gel.x() * 255), int(gel.y() * 255), int(gel.z() * 255)))
                            : QBrush());
    refresh();
}

QColor PlotObjectSymbol::outlineColour(uint32_t state) const
{
    const PlotStyle &style = plotScene()->plotStyle();
    if (plotScene()->selectMode() == SELECT_NONE)
        return id ? style.elementColour(0, false, false, false)
                  : style.objectColour(highlighted, false, false);
    return id ? style.elementColour(state, hovered, highlighted, isSelected())
              : style.objectColour(highlighted, isSelected(), hovered);
}

// Selected heads lie on top of others at the same place, so that they get the clicks and show their labels.
void PlotObjectSymbol::raiseWhenSelected(const RenderElement *fixture)
{
    constexpr qreal over_other_fixtures = 0.5;
    // Fixtures rest between -0.4 and 0, so half a unit lifts a selected one over all that aren't:
    // -0.3 becomes 0.2. Selected ones keep their order among themselves.
    const qreal height = restingHeight + (fixture && fixture->isSelected() ? over_other_fixtures : 0);
    if (zValue() == height)
        return;
    setZValue(height);
    plotScene()->labelHasChanged();
}

void PlotObjectSymbol::refresh()
{
    const Plot::Scene *plot = plotScene();
    const RenderObject *item = plot ? plot->findItem(objectId) : nullptr;
    if (!item)
        return;
    const uint32_t state = noteSelection();
    if (id)
        raiseWhenSelected(element());
    // Has to be set before outlineColour reads it.
    highlighted = item->itemFlag;
    body->setPen(outlinePen(outlineColour(state)));

    const RenderElement *whole = element();
    // Other items are never left out, as they have no element. The scene is told when the
    // visibility really changes, not at each refresh.
    const bool leftOut = whole && ((plot->filter() == FILTER_SELECTED && !whole->isSelected()) ||
                                   (plot->selectMode() == SELECT_SUB && !(state & ELEMENT_SELECTED)));
    if (isVisible() == leftOut) {
        setVisible(!leftOut);
        plotScene()->labelHasChanged();
    }

    const bool rigging = !hasElements && (item->typeCode() & OBJECT_FAMILY_MASK) == OBJECT_RIGGING;
    const bool labelled = hasElements || (rigging && plot->textOptions() & TEXT_TRIM);
    showLabel(labelled ? item->labelText(plot->displayMode(), plot->textOptions(), highlighted, isSelected())
                       : QString(),
              state);
}

void PlotObjectSymbol::refreshCells()
{
    for (PlotElementSymbol *cell : cells)
        cell->refresh();
}

void PlotObjectSymbol::hoverEnterEvent(QGraphicsSceneHoverEvent *event)
{
    PlotItem::hoverEnterEvent(event);
    refreshCells();
}

void PlotObjectSymbol::hoverLeaveEvent(QGraphicsSceneHoverEvent *event)
{
    PlotItem::hoverLeaveEvent(event);
    refreshCells();
}

// ---- Its place -------------------------------------------------------------------------------------------

bool PlotObjectSymbol::isCarriedAlong() const
{
    // With item_move_flag at 0 nothing counts as carried, and each symbol sends its own moves and
    // turns. Needs a scene, which itemChange has checked.
    return item_move_flag && std::ranges::any_of(vis_carriers_of(objectId), [this](uint32_t id) {
               const PlotObjectSymbol *carrier = plotScene()->symbolOf(id);
               return carrier && carrier->isSelected();
           });
}

void PlotObjectSymbol::showPlotPlacement(const PlotPlacement &placement)
{
    if (rotation() == qreal(placement.angle) && mirrored == placement.mirrored)
        return;
    setRotation(placement.angle);
    if (mirrored != placement.mirrored) {
        mirrored = placement.mirrored;
        // Flipping twice restores the body, so this serves both directions. The cells are children
        // of the symbol, not of the body, and keep their places.
        setBodyTransform(body->transform() * QTransform::fromScale(-1, 1));
    }
    centreTextLabel();
}

void PlotObjectSymbol::setPlotPlacement(const PlotPlacement &placement)
{
    const QScopedValueRollback byProgram(placing, true);
    showPlotPlacement(placement);
}

void PlotObjectSymbol::placeAt(const RenderObject &item, const PlotProjection &projection)
{
    const QScopedValueRollback byProgram(placing, true);
    // The item's own state wins: whatever the user did that the console hasn't answered yet is
    // forgotten.
    dragged = turnUnderWay = false;
    unsentTurn = 0;
    homePos = item.plotPosition(projection.toPlot());
    setPos(homePos);
    showPlotPlacement(item.plotOrientation(projection.view()));
}

QVariant PlotObjectSymbol::itemChange(GraphicsItemChange change, const QVariant &value)
{
    const bool byUser = plotScene() && !placing; // in this order: it is also called during construction
    if (change == ItemPositionChange && byUser) {
        // pos() is still the old place here, so this is the last step alone, not the whole drag.
        sendMove(value.toPointF() - pos());
    } else if (change == ItemRotationChange && byUser) {
        plotScene()->holdSymbol(*this);
        ++vis_edit_count;
        // Takes the short way round: from 350 to 10 degrees is -340, which counts as +20. A
        // carried item adds nothing, because its carrier takes it along.
        if (!isCarriedAlong())
            unsentTurn += std::remainder(value.toReal() - rotation(), 360);
        sendTurn();
    } else if (change == ItemPositionHasChanged && byUser) {
        plotScene()->itemMoved();
    } else if (change == ItemRotationHasChanged && byUser) {
        emit plotScene()->itemHasMoved();
    } else if (change == ItemSelectedHasChanged) {
        refresh();
    }
    return PlotItem::itemChange(change, value);
}

// ---- Asking the console ----------------------------------------------------------------------------------

void PlotObjectSymbol::sendMove(const QPointF &way)
{
    // Also set for a carried item: it gets no request of its own, but its symbol must still wait
    // for it to arrive.
    dragged = true;
    plotScene()->holdSymbol(*this);
    if (!isCarriedAlong())
        vis_move_item(objectId, plotScene()->projection().roomPoint(way), item_move_flag, false, 0);
}

// A turn travels as a change of the item's three angles, which depends on what they are now. So the next one
// has to wait for the answer to the last.
void PlotObjectSymbol::sendTurn()
{
    const RenderObject *item = plotScene()->findItem(objectId);
    // A turn that can't be sent yet stays in unsentTurn and grows there: while 10 degrees are
    // under way, two more turns of 5 gather and go out later as one of 10.
    if (turnUnderWay || unsentTurn == 0 || !item || !vis_console_synced())
        return;
    // Noted before the request, since followAnswer takes any other angles for the answer.
    anglesBeforeTurn = item->rotationAngles;
    turnUnderWay = item_drag_to_console(objectId, plotScene()->projection().viewDirection(),
                                        item_move_flag != 0, isType800, float(unsentTurn));
    sentTurn = std::exchange(unsentTurn, 0);
}

bool PlotObjectSymbol::followAnswer(const RenderObject &item, const PlotProjection &projection)
{
    homePos = item.plotPosition(projection.toPlot());
    if (item.rotationAngles != anglesBeforeTurn)
        turnUnderWay = false;
    // Once the last turn is answered, the turns gathered meanwhile go out at once, and the symbol
    // has to wait again.
    sendTurn();
    // A symbol at 2.004 has arrived when its item is at 2.00. One that was turned but not dragged
    // isn't asked for its place.
    return !turnUnderWay && (!dragged || lengthOf(pos() - homePos) <= ROUNDED_PLACE);
}

QPointF PlotObjectSymbol::wayLeft(const RenderObject &item, const PlotProjection &projection) const
{
    // With the symbol at 3.0 and its item at 2.5 this gives 0.5, the step the item still has to
    // make.
    return dragged ? pos() - item.plotPosition(projection.toPlot()) : QPointF();
}

bool PlotObjectSymbol::sendLostTurn()
{
    if (!turnUnderWay)
        return false;
    turnUnderWay = false;
    // The lost turn joins what has gathered since: 10 degrees lost and 5 waiting go out as 15.
    // turnUnderWay is cleared first, or sendTurn would return at once.
    unsentTurn += sentTurn;
    sendTurn();
    return turnUnderWay;
}
