// The symbols of the room's items, and how they follow the room.

#include <algorithm>
#include <functional>

#include <QCoreApplication>
#include <QMutexLocker>

#include "engine/show/items/items.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/gismos/gismo.h"
#include "sceniva/plot/helpers/calibration_rectangle.h"
#include "sceniva/plot/helpers/tracker_zone.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_element_symbol.h"
#include "sceniva/plot/symbols/plot_label_item.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/symbols/symbol_factory.h"
#include "sceniva/scene/room/room.h"

namespace Plot
{

RenderObject *Scene::findItem(uint32_t id) const
{
    return shownRoom ? shownRoom->findItem(id) : nullptr;
}

PlotObjectSymbol *Scene::symbolOf(uint32_t id) const
{
    return id < itemsById.size() ? itemsById[id] : nullptr;
}

// ---- Building --------------------------------------------------------------------------------------------

void Scene::rebuild()
{
    endMouseGrab();
    clearItems();
    takeItems();
}

// An item that the room still has keeps its symbol, and with it a drag under way, the selection and the
// gizmo: the room is also rebuilt when others edit the show.
void Scene::takeItems()
{
    if (mode == SELECT_FOCUS_HOLD || mode == SELECT_FOCUS_LINE)
        startFocusLine(mode == SELECT_FOCUS_LINE, true);
    if (shownRoom) {
        captureViewScale();
        matchSymbols(filteredIds());
        takeTrackerZones();
    }
    placeCalibrationRectangle(); // last: the attach object may have turned the projection
    updateGismo();
    if (mouseGrabberItem())
        roomHasChanged = true; // viewChanged waits, or views would move and zoom under the pointer
    else
        resetSceneRect();
    if (PlotObjectSymbol *wanted = symbolOf(pendingSelectId)) {
        wanted->setSelected(true);
        pendingSelectId = 0;
    }
}

// Qt searches its list of new items for each item that is removed, unless it has emptied that list before.
static void dealWithNewItems(QGraphicsScene &scene)
{
    QCoreApplication::sendPostedEvents(&scene, QEvent::MetaCall);
}

void Scene::clearItems()
{
    clearSelection();
    dealWithNewItems(*this);
    itemsById.clear();
    unplottableIds.clear();
    elementSymbols.clear();
    trackerZones.clear();
    heldIds.clear();
    draggedIds.clear();
    turnIsDue = false;
    band.items.clear();
    noSymbols = true;
    clear();
}

std::vector<uint32_t> Scene::filteredIds()
{
    const QMutexLocker lock(&shownRoom->mutex); // heights are worked out when they are asked for
    switch (shownFilter) {
    case FILTER_FLOWN:
        return shownRoom->flownItemIds();
    case FILTER_FLOOR:
        return shownRoom->floorItemIds();
    case FILTER_ATTACH_OBJECT:
        return attachObjectIds();
    case FILTER_GROUP:
        if (!shownGroup)
            return shownRoom->itemIds();
        setTitle(titleText());
        return shownRoom->groupMembers(shownGroup);
    default:
        return shownFilter <= FILTER_DEFAULT ? shownRoom->itemIds() : std::vector<uint32_t>();
    }
}

std::vector<uint32_t> Scene::attachObjectIds()
{
    const RenderObject *object = findItem(attachObjectId);
    attachObjectHasItems = false;
    if (!object) {
        attachObjectId = 0;
        return {};
    }
    setTitle(titleText());
    std::vector<uint32_t> ids = shownRoom->attachedItemIds(attachObjectId);
    attachObjectHasItems = ids.size() >= 2;
    ids.push_back(attachObjectId);
    if (shownElevation == ELEVATION_CUSTOM && isDragging())
        turnIsDue = true;
    else if (shownElevation == ELEVATION_CUSTOM)
        plotProjection.alignWith(object->orientation);
    return ids;
}

void Scene::matchSymbols(std::vector<uint32_t> ids)
{
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end()); // what hangs on a truss is listed twice
    while (!ids.empty() && ids.back() > ITEM_MAX_ID)
        ids.pop_back();
    unplottableIds.clear();
    // Old symbols are removed before new ones are created: when both alternate, Qt sorts its items anew each
    // time.
    dealWithNewItems(*this);
    for (uint32_t id = 0; id < itemsById.size(); ++id) {
        PlotObjectSymbol *symbol = symbolOf(id);
        const RenderObject *item = findItem(id);
        if (symbol && item && item->hasElements() == symbol->hasElements && canBePlotted(*item) &&
            std::ranges::binary_search(ids, id))
            symbol->removeCells();
        else if (symbol)
            removeSymbol(id);
    }
    if (!ids.empty() && ids.back() >= itemsById.size())
        itemsById.resize(ids.back() + 1);
    for (const uint32_t id : ids)
        symbolOf(id) ? updateSymbol(id, true) : createSymbol(id);
    noSymbols = std::ranges::count(itemsById, nullptr) == std::ssize(itemsById);
}

void Scene::createSymbol(uint32_t id)
{
    const RenderObject *item = findItem(id);
    if (!item)
        return;
    if (!canBePlotted(*item)) {
        unplottableIds.insert(id);
        return;
    }
    PlotObjectSymbol *symbol = createPlotSymbol(*item, plotProjection);
    addItem(symbol);
    itemsById[id] = symbol;
    noSymbols = false;
    symbol->setSelectMode(mode);
    applyModes(*symbol);
}

void Scene::applyModes(PlotObjectSymbol &symbol)
{
    symbol.setDisplayMode(labelMode);
    for (PlotElementSymbol *cell : symbol.cells) {
        cell->setSelectMode(mode);
        cell->setDisplayMode(labelMode);
    }
}

void Scene::removeSymbol(uint32_t id)
{
    PlotObjectSymbol *symbol = symbolOf(id);
    heldIds.erase(id); // the end of the drag must not deal with the removed symbol
    draggedIds.erase(id);
    if (symbol == mouseGrabberItem())
        endMouseGrab();
    symbol->setSelected(false); // which takes it from the gizmo
    delete symbol;
}

void Scene::takeTrackerZones()
{
    for (const auto &[id, zone] : std::exchange(trackerZones, {}))
        delete zone;
    for (const auto &[id, shape] : shownRoom->trackerZones) {
        auto *zone = new TrackerZone;
        trackerZones[id] = zone;
        addItem(zone);
        zone->updatePos(shape);
    }
}

void Scene::placeCalibrationRectangle()
{
    if (printMode)
        return;
    if (!calibrationRectangle) {
        calibrationRectangle = new CalibrationRectangle(this);
        addItem(calibrationRectangle);
    }
    calibrationRectangle->updatePos();
}

// ---- What symbols tell -----------------------------------------------------------------------------------

void Scene::addElementSymbol(PlotItem *symbol)
{
    elementSymbols.insert({{symbol->id, symbol->elementId}, symbol});
}

void Scene::forgetElementSymbol(PlotItem *symbol)
{
    band.items.erase(symbol);
    const auto [first, last] = elementSymbols.equal_range({symbol->id, symbol->elementId});
    const auto own =
        std::find_if(first, last, [symbol](const auto &entry) { return entry.second == symbol; });
    if (own != last)
        elementSymbols.erase(own);
}

void Scene::removeItemFromMap(uint itemId)
{
    if (itemId < itemsById.size())
        itemsById[itemId] = nullptr;
}

// ---- Following the room ----------------------------------------------------------------------------------

void Scene::objectHasMoved(uint itemId)
{
    if (heldIds.contains(itemId) && !hasArrived(itemId))
        return;
    followItem(itemId);
}

void Scene::recreateObject(uint itemId)
{
    updateSymbol(itemId, true);
    modelTimer.start(0); // once for all that have come
}

// Fits the view again when models have been loaded: before that, furniture and people have no size.
void Scene::makeRoomForModels()
{
    if (mouseGrabberItem()) {
        roomHasChanged = true;
        return;
    }
    const QRectF before = sceneRect();
    resetSceneRect();
    if (sceneRect() != before)
        emit viewChanged();
}

void Scene::followItem(uint32_t id)
{
    heldIds.erase(id);
    updateSymbol(id, false);
}

void Scene::updateSymbol(uint32_t id, bool redraw)
{
    const RenderObject *item = findItem(id);
    if (item && unplottableIds.erase(id)) {
        createSymbol(id);
        return;
    }
    PlotObjectSymbol *symbol = symbolOf(id);
    if (!item || !symbol)
        return;
    if (!canBePlotted(*item)) {
        removeSymbol(id);
        unplottableIds.insert(id);
        return;
    }
    if (!symbol->awaitsSameModel(*item) && (redraw || symbol->outlineIsStale(*item))) {
        redrawPlotSymbol(*symbol, *item, plotProjection);
        applyModes(*symbol);
    }
    if (!heldIds.contains(id))
        symbol->placeAt(*item, plotProjection);
    symbol->refresh(); // a truss's label holds its height
    symbol->centreTextLabel();
}

void Scene::trackerZoneMoved(uint itemId)
{
    const TrackerZoneShape *shape = shownRoom ? shownRoom->findTrackerZone(itemId) : nullptr;
    if (const auto zone = trackerZones.find(itemId); shape && zone != trackerZones.end())
        zone->second->updatePos(*shape);
}

// The room sends this signal on every tick while heads are selected.
void Scene::attributeTargetsStateChanged()
{
    for (const auto &[key, symbol] : elementSymbols)
        if (symbol->selectionIsStale())
            symbol->refresh();
}

void Scene::pollIntensitiesTextLabelChanges()
{
    for (PlotObjectSymbol *symbol : itemsById) // no signal tells of a highlight
        if (const RenderObject *item = symbol ? findItem(symbol->objectId) : nullptr)
            if (symbol->highlightIsStale(*item))
                symbol->refresh();
    if (labelMode != DISPLAY_INTENSITY)
        return;
    for (const auto &[key, symbol] : elementSymbols)
        if (const RenderElement *element = symbol->element(); element && element->intensityChanged())
            symbol->refresh();
}

// ---- Where things are ------------------------------------------------------------------------------------

// The rectangle round all symbols. itemsBoundingRect would take the pixels of labels and handles for metres.
QRectF Scene::contentRect() const
{
    constexpr qreal speck = 0.001; // a model has no size until it is loaded
    QRectF all;
    for (const PlotObjectSymbol *symbol : itemsById) {
        if (!symbol)
            continue;
        all |= symbol->sceneBoundingRect();
        if (symbol->boundingRect().isNull())
            all |= centredRect(speck, speck).translated(symbol->pos());
        if (symbol->label && labelsScale)
            all |= symbol->label->sceneBoundingRect();
    }
    for (const auto &[id, zone] : trackerZones)
        all |= zone->extent();
    if (calibrationRectangle && calibrationRectangle->isVisible())
        all |= calibrationRectangle->polygon().boundingRect();
    return all;
}

void Scene::resetSceneRect()
{
    constexpr qreal datum_square = 0.1;
    QRectF rect = contentRect();
    const qreal x = std::max(rect.width() / 20, LEAST_MARGIN), y = std::max(rect.height() / 20, LEAST_MARGIN);
    if (includeDatumInRect)
        rect |= centredRect(datum_square, datum_square);
    setSceneRect(rect.adjusted(-x, -y, x, y));
}

QRectF Scene::sceneRectSelected() const
{
    QRectF rect;
    for (const auto &[key, symbol] : elementSymbols)
        if (const RenderElement *element = symbol->element())
            if (element->selectionFlags & ELEMENT_SELECTED)
                rect |= symbol->sceneBoundingRect();
    if (rect.isEmpty())
        rect = contentRect();
    const qreal x = rect.width() / 20, y = rect.height() / 20;
    return rect.adjusted(-x, -y, x, y);
}

std::vector<SymbolPosition> Scene::symbolPositions() const
{
    std::map<uint32_t, SymbolPosition> byHead;
    for (const auto &[key, symbol] : elementSymbols) {
        const PlotObjectSymbol *whole = PlotObjectSymbol::from(symbol);
        const RenderElement *element = symbol->element();
        std::vector<uint32_t> head;
        if (element && symbol->isVisible() && (!whole || whole->cells.empty()))
            element->appendFirstHead(head);
        if (!head.empty())
            byHead[head[0]] = {head[0], symbol->scenePos(), symbol->elementId};
    }
    std::vector<SymbolPosition> positions;
    for (const auto &[head, position] : byHead)
        positions.push_back(position);
    return positions;
}

} // namespace Plot
