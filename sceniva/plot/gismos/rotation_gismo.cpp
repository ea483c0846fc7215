/*
 * Turns all targets to one common angle with an arm that sits at their mean position. A press on
 * the arm starts the turn and saves its angle, drags pass through turnBy, which shows the new
 * angle on the symbols, and the release ends the turn. The centre handle has no part in turning.
 */
#include "sceniva/plot/gismos/rotation_gismo.h"

#include <algorithm>

#include <QGraphicsSceneMouseEvent>

#include "engine/show/items/items.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"

static constexpr qreal TURNING_ARM = 120; // pixels

RotationGismoHandle::RotationGismoHandle(Kind kind, Plot::RotationGismo *gismo)
    : DragHandle(Qt::cyan, gismo), kind(kind), gismo(gismo)
{
    if (kind == ARM)
        setArm(TURNING_ARM);
    else
        setKnob(true);
    setZValue(kind == ARM ? 1 : 2);
}

// The gizmo catches presses in a wide circle, for fingers. A press on an unselected head or truss there
// selects that item instead, or the user couldn't go on to a neighbour.
static bool meansAnotherItem(const QGraphicsSceneMouseEvent &event, const QGraphicsScene &scene)
{
    // Only unselected heads and items that carry children count; other symbols under the pointer
    // leave the press to the gizmo.
    return std::ranges::any_of(scene.items(event.scenePos()), [](QGraphicsItem *graphicsItem) {
        const PlotObjectSymbol *symbol = PlotObjectSymbol::from(graphicsItem);
        const StageItem *item = symbol && !symbol->isSelected() ? item_find(symbol->objectId) : nullptr;
        return item && (item->kind == ITEM_HEAD || item_carries_children(item));
    });
}

void RotationGismoHandle::mousePressEvent(QGraphicsSceneMouseEvent *event)
{
    if (!isOnKnob(event->pos()) && meansAnotherItem(*event, *scene())) {
        // An ignored press goes on to the items below. This has to come before beginTurn, or the
        // targets would be locked without a turn.
        event->ignore();
        return;
    }
    if (kind == ARM)
        gismo->beginTurn();
    DragHandle::mousePressEvent(event);
}

void RotationGismoHandle::mouseReleaseEvent(QGraphicsSceneMouseEvent *event)
{
    // Releasing the centre handle comes here, too, which changes nothing as `turning` is false.
    gismo->endTurn();
    DragHandle::mouseReleaseEvent(event);
}

void RotationGismoHandle::dragged(const QPointF &delta)
{
    if (kind == ARM)
        gismo->turnBy(delta);
}

namespace Plot
{

RotationGismo::RotationGismo(QObject *parent)
    : Gismo(parent), arm(new RotationGismoHandle(RotationGismoHandle::ARM, this))
{
    new RotationGismoHandle(RotationGismoHandle::CENTRE, this);
}

void RotationGismo::updatePos()
{
    QPointF place;
    qreal angle = 0;
    // Two targets at 10 and 30 degrees put the arm at 20. Without targets the loop doesn't run, so
    // nothing is divided by zero.
    for (const PlotObjectSymbol *symbol : targets()) {
        place += symbol->pos() / qreal(targets().size());
        angle += symbol->rotation() / qreal(targets().size());
    }
    arm->place({}, angle);
    setPos(place);
}

// The targets can't be moved during a turn, or Qt would drag them along with the arm.
void RotationGismo::beginTurn()
{
    turning = true;
    startAngle = arm->rotation();
    for (PlotObjectSymbol *symbol : targets())
        symbol->setFlag(ItemIsMovable, false);
}

void RotationGismo::turnBy(const QPointF &delta)
{
    if (!plotScene())
        return;
    // The arm's length is in pixels, so the offset is scaled from metres to pixels as well.
    const auto angle = float(draggedArmRotation(startAngle, TURNING_ARM, delta * plotScene()->viewScale()));
    for (PlotObjectSymbol *symbol : targets())
        symbol->showPlotPlacement({symbol->isMirrored(), angle});
    updatePos();
}

void RotationGismo::endTurn()
{
    // targetLeft tests `turning`, so the flag may only fall after the loop, or the targets would
    // stay immovable.
    for (PlotObjectSymbol *symbol : targets())
        targetLeft(*symbol);
    turning = false;
}

void RotationGismo::targetLeft(PlotObjectSymbol &symbol)
{
    // setTargets calls this as well, so a symbol that drops out in the middle of a turn becomes
    // movable again.
    if (turning)
        symbol.setFlag(ItemIsMovable);
}

} // namespace Plot
