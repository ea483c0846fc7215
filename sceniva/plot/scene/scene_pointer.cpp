// The select modes, and what mouse and keys do in each.

#include <algorithm>

#include <QApplication>
#include <QGraphicsSceneMouseEvent>
#include <QGraphicsView>
#include <QKeyEvent>

#include "engine/show/programmer/users.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/plot/console_lock.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/helpers/focus_line.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/scene/room/room.h"

namespace Plot
{

// ---- Modes -----------------------------------------------------------------------------------------------

void Scene::setSelectMode(SelectMode m, bool extSource)
{
    // Asking for SELECT_SUB, for a value past SELECT_FOR_CONSOLE or for the mode already set
    // changes nothing and sends no signal.
    if (m == SELECT_SUB || m > SELECT_FOR_CONSOLE || m == mode)
        return;
    // The focus modes aim what the console has selected, so without a room or a selection there
    // they are refused and the old mode stays.
    if (isFocusMode(m) && !(shownRoom && shownRoom->hasConsoleSelection))
        return;
    // A drag has to finish while mode, the selection and the symbols are still those it began
    // with.
    endMouseGrab();
    band = {};
    // Only a step from an ordinary mode is remembered. Going from SELECT_HEADS to
    // SELECT_FOCUS_HOLD and on to SELECT_FOCUS_LINE leaves SELECT_HEADS as the mode to return to.
    if ((isFocusMode(m) || m == SELECT_FOR_CONSOLE) && !isFocusMode(mode))
        previousMode = mode;
    mode = m;
    clearSelection(); // the gizmo goes with it
    forEachSymbol([m](PlotItem &symbol) {
        symbol.setSelectMode(m);
        symbol.refresh();
    });
    if (m == SELECT_FOCUS_HOLD || m == SELECT_FOCUS_LINE)
        startFocusLine(m == SELECT_FOCUS_LINE, extSource);
    else
        delete focusLine;
    update();
    emit selectModeChanged(m);
}

// Losing the console selection ends a focus mode, since setSelectMode would not have let it begin
// without one. Gaining a selection changes no mode.
void Scene::updateHasConsoleSelection(bool hasSelection)
{
    if (!hasSelection && isFocusMode(mode))
        setSelectMode(previousMode, true);
}

void Scene::updateArdovaActions(bool actionState)
{
    // The exchange stores the new state and compares it with the old, so that a repeated report
    // doesn't switch modes again.
    if (std::exchange(consoleAction, actionState) != actionState)
        setSelectMode(actionState ? SELECT_FOR_CONSOLE : previousMode, false);
}

// ---- The items of design mode ----------------------------------------------------------------------------

std::vector<PlotObjectSymbol *> Scene::selectedSymbols() const
{
    std::vector<PlotObjectSymbol *> symbols;
    for (QGraphicsItem *item : selectedItems())
        if (PlotObjectSymbol *symbol = PlotObjectSymbol::from(item))
            symbols.push_back(symbol);
    // Qt gives the selected items in no particular order. Sorting by id makes the result
    // repeatable, and front() the lowest id.
    std::ranges::sort(symbols, {}, &PlotObjectSymbol::objectId);
    return symbols;
}

void Scene::deselectAll()
{
    if (shownRoom)
        shownRoom->deselectAll();
    clearSelection();
}

void Scene::selectSingleItem(uint32_t itemID)
{
    clearSelection();
    // Nothing is selected yet: the id is only noted, so it also works for an item that has no
    // symbol at this moment.
    pendingSelectId = itemID;
}

void Scene::selectItem(uint32_t itemID)
{
    if (PlotObjectSymbol *symbol = symbolOf(itemID))
        symbol->setSelected(true);
}

void Scene::deselectItem(uint32_t itemID)
{
    if (PlotObjectSymbol *symbol = symbolOf(itemID))
        symbol->setSelected(false);
}

void Scene::keyPressEvent(QKeyEvent *event)
{
    // Any key but Delete leaves the list empty and goes on to Qt, as does Delete with nothing
    // selected. With a selection, Delete stops here even when the console lock refuses it.
    const auto selected =
        event->key() == Qt::Key_Delete ? selectedSymbols() : std::vector<PlotObjectSymbol *>();
    if (selected.empty())
        QGraphicsScene::keyPressEvent(event);
    else if (!refusedByConsoleLock())
        vis_delete_item(selected.front()->objectId);
}

// ---- The mouse -------------------------------------------------------------------------------------------

// The symbol under the pointer, or else the nearest within a finger's width. On a label, only the fixture
// that it names and its cells count.
PlotItem *Scene::symbolNear(const QGraphicsSceneMouseEvent &event) const
{
    constexpr int farthest = 29; // pixels
    const auto *view = event.widget() ? qobject_cast<QGraphicsView *>(event.widget()->parent()) : nullptr;
    // Scene units per screen pixel. At a view scale of 2 this is 0.5, so 29 pixels reach 14.5
    // units to each side. An event without a view gives 0, and the search shrinks to the point
    // itself.
    const qreal pixel = view ? 1 / view->transform().m11() : 0;
    const auto square = [&](qreal pixels) {
        // The lower bound keeps the square from being empty, as an empty rectangle would touch
        // nothing.
        const qreal side = std::max(2 * pixels * pixel, 1e-6);
        return centredRect(side, side).translated(event.scenePos());
    };
    PlotItem *labelled = view ? labelledAt(event.scenePos(), view->viewportTransform()) : nullptr;
    std::vector<PlotItem *> near; // the topmost first
    // A coarse choice by bounding rectangle, made once at the full reach. The exact shapes are
    // tested below, on these few symbols only.
    for (QGraphicsItem *item : items(square(farthest), Qt::IntersectsItemBoundingRect))
        if (PlotItem *symbol = PlotItem::from(item); symbol && symbol->element())
            if (!labelled || labelled == symbol || labelled->isAncestorOf(symbol))
                near.push_back(symbol);

    // A direct hit on an active symbol wins before any search by distance, so a close neighbour
    // can't take the click.
    for (PlotItem *symbol : near)
        if (symbol->active && symbol->contains(symbol->mapFromScene(event.scenePos())))
            return symbol;
    // The square grows by a pixel to each side, so the first size that touches something gives the
    // nearest symbol. Within one size the topmost comes first.
    for (int pixels = 1; pixels <= farthest; ++pixels) {
        QPainterPath reach;
        reach.addRect(square(pixels));
        PlotItem *found = nullptr;
        for (PlotItem *symbol : near) {
            if (!symbol->collidesWithPath(symbol->mapFromScene(reach)))
                continue;
            // At equal distance an element goes before another kind of symbol, even one lying
            // above it. That is why an active symbol of another kind is only kept in found until
            // the whole list has been tried.
            if (mode == SELECT_FOR_CONSOLE || symbol->type() == TYPE_ELEMENT_SYMBOL)
                return symbol;
            if (!found && symbol->active)
                found = symbol;
        }
        if (found)
            return found;
    }
    return labelled;
}

// No hand is quite still. A click must neither move what it selects nor select again what it deselects.
bool Scene::isStillClick(const QGraphicsSceneMouseEvent &event)
{
    const QPoint way = event.screenPos() - event.buttonDownScreenPos(Qt::LeftButton);
    // Once true, this stays true until the next press, so a drag that comes back to its start is
    // still a drag. With a start distance of 10, going 6 right and 4 down is enough.
    pressIsDrag |= way.manhattanLength() >= QApplication::startDragDistance();
    return !pressIsDrag;
}

bool Scene::handlePress(QGraphicsSceneMouseEvent *event)
{
    pressIsDrag = false;
    // A second button pressed during a drag must not lose the ids already gathered.
    if (!mouseGrabberItem())
        draggedIds.clear();
    // Here the scene picks no symbol itself. Unless focusAtPointer takes the press, the callers
    // hand it to Qt, which then selects and grabs items in its own way.
    if (mouseGrabberItem() || mode == SELECT_NONE || mode == SELECT_ITEMS || isFocusMode(mode))
        return focusAtPointer(event->scenePos());
    PlotItem *symbol = symbolNear(*event);
    // The loop offers the press to the symbol and then to its parents until one accepts it. An
    // event still marked as accepted would end the loop before any item saw it.
    event->ignore();
    // For the console the symbols don't see the press. Their head numbers are picked by the rubber
    // band instead.
    if (mode != SELECT_FOR_CONSOLE)
        for (QGraphicsItem *item = symbol; item && !event->isAccepted(); item = item->parentItem())
            sendEvent(item, event);
    if (enableRubberBanding)
        startRubberBand(event->scenePos(), symbol);
    return event->isAccepted() || band.active;
}

void Scene::mousePressEvent(QGraphicsSceneMouseEvent *event)
{
    // An ignored press would begin the view's own rubber band.
    if (refusedByConsoleLock() || handlePress(event))
        event->accept();
    else
        QGraphicsScene::mousePressEvent(event);
}

// Qt sends this in place of the second press of a double click, so it has to take the same path,
// or fast clicking would lose every other press.
void Scene::mouseDoubleClickEvent(QGraphicsSceneMouseEvent *event)
{
    if (refusedByConsoleLock() || handlePress(event))
        event->accept();
    else
        QGraphicsScene::mouseDoubleClickEvent(event);
}

void Scene::mouseMoveEvent(QGraphicsSceneMouseEvent *event)
{
    // The lock may come on in the middle of a drag. Moves without a button are let through.
    if (event->buttons() && console_lock_state) {
        endMouseGrab();
        return;
    }
    if (event->buttons() & Qt::LeftButton) {
        const bool focuses = !mouseGrabberItem() && focusAtPointer(event->scenePos());
        // The focus modes follow the pointer from the first pixel. Elsewhere nothing moves until
        // the press has become a drag.
        if (focuses || (!isFocusMode(mode) && isStillClick(*event)))
            return;
    }
    if (band.active)
        stretchRubberBand(event->scenePos());
    else
        dragItems(event);
}

void Scene::mouseReleaseEvent(QGraphicsSceneMouseEvent *event)
{
    // Under the lock the band is thrown away without stopRubberBanding, so the selection isn't put
    // in a new order.
    if (refusedByConsoleLock()) {
        endMouseGrab();
        band = {};
        update();
    } else if (mode == SELECT_FOCUS_ONCE) {
        // This mode lasts for one press. setSelectMode also ends the grab and clears the band.
        setSelectMode(previousMode, false);
    } else if (band.active) {
        stopRubberBanding();
        event->accept();
    } else {
        if (mode == SELECT_ITEMS && event->button() == Qt::LeftButton && isStillClick(*event)) {
            placeTypedHead(event->scenePos());
            // Qt would take the click for a drag if it ended elsewhere.
            event->setScenePos(event->buttonDownScenePos(Qt::LeftButton));
        }
        QGraphicsScene::mouseReleaseEvent(event);
        // Qt's handler has to run first, as it releases the grabber. While another button still
        // holds the item, the drag goes on.
        if (!mouseGrabberItem())
            finishDrag();
    }
}

// Ends a drag whose release won't come. Qt keeps the start positions of dragged items until an item sees a
// release, and would make the next drag jump.
void Scene::endMouseGrab()
{
    if (QGraphicsItem *grabber = mouseGrabberItem()) {
        // The item gets its release before it loses the mouse. finishDrag below runs even when no
        // item held it.
        QGraphicsSceneMouseEvent release(QEvent::GraphicsSceneMouseRelease);
        sendEvent(grabber, &release);
        grabber->ungrabMouse();
    }
    finishDrag();
}

} // namespace Plot
