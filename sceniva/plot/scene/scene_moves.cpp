// Dragging items, undo and redo, and the gizmo that follows the selection.
//
// Each step of a drag is sent as a move by that step. The console's answers come later, and a symbol that
// obeyed them would be pulled back from under the pointer. So it is held: it stays where the user put it
// until its item has arrived there. After the drop, what an item still lacks is sent once more: the console
// may have moved it meanwhile, or a step was lost with the link. Then, or when no answers come, the symbol
// goes to where its item is.

#include <algorithm>
#include <cstdlib>

#include <QGraphicsSceneMouseEvent>

#include "engine/comms/comms.h"
#include "engine/foundation/host/host.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/settings.h"
#include "sceniva/scene/engine/carriers.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/plot/console_lock.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/gismos/position_gismo_3d.h"
#include "sceniva/plot/gismos/rotation_gismo.h"
#include "sceniva/plot/gismos/rotation_gismo_3d.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/symbols/symbol_factory.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/edit_permission.h"

namespace Plot
{

// ---- Dragging --------------------------------------------------------------------------------------------

// Qt moves the selected symbols one by one; what follows from that is done once for all of them.
void Scene::dragItems(QGraphicsSceneMouseEvent *event)
{
    const bool placesAreKnown = comms_moves_are_answered(), canMove = vis_console_synced();
    inDragStep = true;
    QGraphicsScene::mouseMoveEvent(event);
    inDragStep = false;
    if (!std::exchange(dragStepMoved, false))
        return;
    if (pendingMove.items.empty() && canMove) {
        pendingMove.startsAreKnown = placesAreKnown;
        for (const PlotObjectSymbol *symbol : selectedSymbols())
            if (const StageItem *item = symbol->isCarriedAlong() ? nullptr : item_find(symbol->objectId))
                pendingMove.add(*item);
    }
    if (canMove)
        pendingMove.delta =
            plotProjection.roomPoint(event->scenePos() - event->buttonDownScenePos(Qt::LeftButton));
    itemMoved();
}

bool Scene::isDragging() const
{
    return mouseGrabberItem() || !heldIds.empty();
}

void Scene::itemMoved()
{
    dragStepMoved = inDragStep;
    if (inDragStep)
        return;
    updateGismo();
    labelHasChanged();
    emit itemHasMoved();
}

void Scene::holdSymbol(const PlotObjectSymbol &symbol)
{
    constexpr int patience_ms = 10000; // a busy console may be late, and its link may have gone silent
    draggedIds.insert(symbol.objectId);
    if (heldIds.insert(symbol.objectId).second && !answerTimer.isActive())
        answerTimer.start(patience_ms);
}

void Scene::finishDrag()
{
    PlotMoveCommand move = std::exchange(pendingMove, {});
    move.drop();
    if (!move.items.empty() && !move.delta.isNull())
        pushMove(move); // also after the link is lost: the console has taken the first steps
    if (vis_console_synced()) {
        releaseArrivedSymbols();
    } else { // no console will answer
        const bool wasDragged = !heldIds.empty();
        releaseHeldSymbols();
        if (wasDragged)
            vis_may_move(); // shows its refusal again: the release of the button has closed it
    }
    if (std::exchange(roomHasChanged, false))
        emit viewChanged();
}

// True when the item of a held symbol is where the user put it. Each check restarts the timeout for the
// console's next answer.
bool Scene::hasArrived(uint32_t id)
{
    PlotObjectSymbol *symbol = symbolOf(id);
    const RenderObject *item = findItem(id);
    if (!symbol || !item || !canBePlotted(*item))
        return true;
    answerTimer.start();
    const bool inHand = mouseGrabberItem() && draggedIds.contains(id);
    return symbol->followAnswer(*item, plotProjection) && !inHand;
}

void Scene::releaseArrivedSymbols()
{
    for (const uint32_t id : std::set(heldIds))
        if (hasArrived(id))
            followItem(id);
    updateGismo();
}

void Scene::releaseHeldSymbols()
{
    if (mouseGrabberItem()) // a drag is under way, whose end restarts answerTimer
        return;
    for (const uint32_t id : std::set(heldIds))
        followItem(id);
    updateGismo();
}

// Called on every tick, after the room has taken in the console's changes.
void Scene::settleDrag()
{
    // The view turns with its attach object once the drag is over, however it ended. Only the console's last
    // answer has the final angle.
    if (turnIsDue && !isDragging() && (comms_moves_are_answered() || !vis_console_synced())) {
        turnIsDue = false;
        PlotProjection turned = plotProjection;
        if (const RenderObject *object = findItem(attachObjectId))
            turned.alignWith(object->orientation);
        if (turned.toRoom() != plotProjection.toRoom()) { // else the view would only be fitted once more
            takeItems();
            emit viewChanged();
        }
    }
    if (heldIds.empty() || mouseGrabberItem() || !vis_console_synced() || !comms_moves_are_answered())
        return;
    releaseArrivedSymbols(); // all held symbols: a rebuilt room doesn't report which items moved
    if (comms_moves_are_answered() && !sendWhatIsLeft())
        releaseHeldSymbols();
}

// Sends what dragged items still lack to be where the user put them. This is done once for each drag: if an
// item is elsewhere after that, somebody else has moved it on purpose.
bool Scene::sendWhatIsLeft()
{
    std::map<uint32_t, QPointF> ways;
    bool sent = false;
    for (const uint32_t id : std::exchange(draggedIds, {})) {
        PlotObjectSymbol *symbol = symbolOf(id);
        const RenderObject *item = findItem(id);
        if (!symbol || !item)
            continue;
        ways[id] = symbol->wayLeft(*item, plotProjection);
        sent |= symbol->sendLostTurn();
    }
    for (const auto &[id, way] : ways) {
        QPointF own = way;
        const std::vector<uint32_t> carriers = vis_carriers_of(id);
        const auto carrier =
            std::ranges::find_if(carriers, [&ways](uint32_t above) { return ways.contains(above); });
        if (item_move_flag && carrier != carriers.end())
            own -= ways[*carrier];
        if (lengthOf(own) <= PlotObjectSymbol::ROUNDED_PLACE)
            continue;
        vis_move_item(id, plotProjection.roomPoint(own), item_move_flag, false, 0);
        sent = true;
    }
    return sent;
}

// With a head's number in the command line, a click puts that head there.
void Scene::placeTypedHead(const QPointF &place)
{
    const long number = std::strtol(cmd_line, nullptr, 0);
    if (!number)
        return;
    cmd_clear_message();
    if (!vis_may_move())
        return;
    const bool valid = number > 0 && number <= HEAD_NUMBER_MAX;
    const StageItem *item = valid ? item_find_for_head_number(uint32_t(number)) : nullptr;
    for (const HeadRecord *head = patched_channels; head && !item; head = head->next_patched)
        if (head->head_number == number) {
            vis_choose_item_id();
            item = item_find(item_add_for_head(head->index));
        }
    ++vis_edit_count;
    if (item)
        vis_move_item(item->id, plotProjection.moveUnder({item->x, item->y, item->z}, place), false, false,
                      0);
    else
        host_log_debug("head %i not patched", int(number));
}

// ---- Undo and redo ---------------------------------------------------------------------------------------

void Scene::clearUndo()
{
    undoStack.clear();
    undoIndex = -1;
    emit undoAvailableChanged(false);
    emit redoAvailableChanged(false);
}

// Any other edit clears the undo stack: Undo would take back an older drag in place of that edit.
void Scene::forgetOldMoves()
{
    if (std::exchange(lastEdit, vis_edit_count) != vis_edit_count)
        clearUndo();
}

void Scene::pushMove(const PlotMoveCommand &command)
{
    forgetOldMoves();
    lastEdit = ++vis_edit_count;
    undoStack.resize(size_t(++undoIndex));
    undoStack.push_back(command);
    emit undoAvailableChanged(true);
    emit redoAvailableChanged(false);
}

void Scene::undo()
{
    forgetOldMoves();
    if (undoIndex < 0 || mouseGrabberItem() || refusedByConsoleLock() || !vis_may_move())
        return;
    releaseHeldSymbols();
    undoStack[size_t(undoIndex--)].undo();
    emit redoAvailableChanged(true);
    emit undoAvailableChanged(undoIndex >= 0);
}

void Scene::redo()
{
    forgetOldMoves();
    if (undoIndex + 1 >= int(undoStack.size()) || mouseGrabberItem() || refusedByConsoleLock() ||
        !vis_may_move())
        return;
    releaseHeldSymbols();
    undoStack[size_t(++undoIndex)].redo();
    emit redoAvailableChanged(undoIndex + 1 < int(undoStack.size()));
    emit undoAvailableChanged(true);
}

// Another show has other items under the same ids, so nothing of a drag may reach it.
void Scene::forgetMoves()
{
    pendingMove = {};
    draggedIds.clear();
    for (const uint32_t id : std::set(heldIds))
        followItem(id); // before endMouseGrab(), which would send the rest of the symbol's move
    endMouseGrab();
    clearUndo();
}

// ---- The gizmo -------------------------------------------------------------------------------------------

Gismo *Scene::gismo() const
{
    return activeGismo;
}

Gismo *Scene::createGismo()
{
    if (gismoMode == GISMO_ORIGINAL)
        return new RotationGismo(this);
    Gismo3D *made = nullptr;
    if (gismoMode == GISMO_POSITION) {
        made = new positionGismo3D(int(gismoFrame), this);
    } else if (gismoMode == GISMO_ROTATION) {
        auto *rings = new rotationGismo3D(int(gismoFrame), this, gismoTick);
        connect(this, &Scene::gismoTickValueChanged, rings, &rotationGismo3D::setTick);
        made = rings;
    }
    if (made)
        connect(this, &Scene::transformModeChanged, made, &Gismo3D::setTransformMode);
    return made;
}

void Scene::qtSelectionChanged()
{
    const std::vector<PlotObjectSymbol *> selected = selectedSymbols();
    if (selected.empty()) {
        if (activeGismo && activeGismo->isAncestorOf(mouseGrabberItem()))
            endMouseGrab();
        delete activeGismo;
        return;
    }
    if (!activeGismo && (activeGismo = createGismo()))
        addItem(activeGismo);
    if (activeGismo)
        activeGismo->setTargets(selected);
}

void Scene::updateGismo()
{
    if (activeGismo)
        activeGismo->updateFromScene();
}

void Scene::setGismoMode(gismoType type)
{
    endMouseGrab();
    gismoMode = type;
    delete activeGismo;
    qtSelectionChanged();
}

void Scene::setTransformMode(uint frame)
{
    if (std::exchange(gismoFrame, frame) != frame)
        emit transformModeChanged(frame);
}

void Scene::setGismoTickStr(QString tickVal)
{
    const float parsed = tickVal.toFloat(), tick = std::isfinite(parsed) ? parsed : 0;
    if (std::exchange(gismoTick, tick) != tick)
        emit gismoTickValueChanged(tick);
}

} // namespace Plot
