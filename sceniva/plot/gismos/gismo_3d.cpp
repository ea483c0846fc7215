/*
 * Turns the selected symbols into a list of items to move and a set of axes, and keeps the handles
 * drawn along those axes as the viewer sees them. updateFromScene takes the axes from the last
 * item of moveList, converts them to screen directions and lets the handles orient themselves.
 * Handles pass hovering and dragging on to the gizmo, with y flipped to point up. Derived classes
 * fill `handles` and carry out the drag, and endDrag removes the readout that they show.
 */
#include "sceniva/plot/gismos/gismo_3d.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>

#include <QGraphicsSceneMouseEvent>

#include "engine/show/items/placement.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/scene/engine/carriers.h"
#include "sceniva/scene/objects/room_objects.h"

// ---- Handles ---------------------------------------------------------------------------------------------

GismoHandle::GismoHandle(int axis, const QVector3D &direction, Plot::Gismo3D *gismo)
    : QGraphicsPathItem(gismo), axis(axis), direction(direction), gismo(gismo)
{
    // `axis` indexes both tables, so it must be 0 to 2.
    constexpr Qt::GlobalColor edges[] = {Qt::red, Qt::green, Qt::blue};
    constexpr Qt::GlobalColor fills[] = {Qt::darkRed, Qt::darkGreen, Qt::darkBlue};
    // The handle keeps its size at any zoom, so its event positions are pixels.
    setFlag(ItemIgnoresTransformations);
    setAcceptHoverEvents(true);
    setAcceptedMouseButtons(Qt::LeftButton);
    setPen(QColor(edges[axis]));
    setBrush(fills[axis]);
}

void GismoHandle::setLit(bool lit)
{
    setPen(QPen(pen().color(), lit ? 3 : 1));
}

void GismoHandle::showFlat(const QPainterPath &flat, const QTransform &transform)
{
    // Qt applies the left factor first: the shape is transformed with y up and only then mirrored
    // to Qt's downward y.
    setPath((transform * QTransform::fromScale(1, -1)).map(flat));
}

void GismoHandle::hoverEnterEvent(QGraphicsSceneHoverEvent *)
{
    gismo->lightAxis(axis, true);
}

void GismoHandle::hoverLeaveEvent(QGraphicsSceneHoverEvent *)
{
    gismo->lightAxis(axis, false);
}

void GismoHandle::mousePressEvent(QGraphicsSceneMouseEvent *event)
{
    gismo->beginDrag(axis, {event->pos().x(), -event->pos().y()});
}

void GismoHandle::mouseMoveEvent(QGraphicsSceneMouseEvent *event)
{
    gismo->dragTo(axis, {event->pos().x(), -event->pos().y()});
}

void GismoHandle::mouseReleaseEvent(QGraphicsSceneMouseEvent *)
{
    gismo->endDrag();
}

namespace Plot
{

Gismo3D::Gismo3D(int frame, QObject *parent) : Gismo(parent), frame(ITEM_FRAME_WORLD)
{
    // The parameter hides the member here; a value out of range leaves ITEM_FRAME_WORLD in place.
    if (frame >= ITEM_FRAME_WORLD && frame <= ITEM_FRAME_PARENT)
        this->frame = frame;
}

void Gismo3D::setTransformMode(int wanted)
{
    if (wanted >= ITEM_FRAME_WORLD && wanted <= ITEM_FRAME_PARENT)
        frame = wanted;
    updateFromScene();
}

void Gismo3D::lightAxis(int axis, bool lit)
{
    for (GismoHandle *handle : handles)
        if (handle->axis == axis)
            handle->setLit(lit);
}

// ---- Targets ---------------------------------------------------------------------------------------------

// Items move along with their carrier, so they are left out when it is a target, too. ITEM_FRAME_PARENT moves
// items along the axes of their carrier, which then stays where it is.
std::vector<PlotObjectSymbol *> Gismo3D::moveList() const
{
    // With truss 5 and head 8 on it both selected, ITEM_FRAME_PARENT drops 5 and moves 8, while
    // the other frames drop 8, which moves along with 5. Erasing keeps the order, so back() is the
    // latest target that is left.
    std::unordered_set<uint32_t> all, parents;
    for (const PlotObjectSymbol *symbol : targets()) {
        all.insert(symbol->objectId);
        if (frame == ITEM_FRAME_PARENT)
            std::ranges::copy(vis_parents_of(symbol->objectId), std::inserter(parents, parents.end()));
    }
    std::vector<PlotObjectSymbol *> list = targets();
    std::erase_if(list, [&](const PlotObjectSymbol *symbol) {
        return frame == ITEM_FRAME_PARENT
                   ? parents.contains(symbol->objectId)
                   : std::ranges::any_of(vis_carriers_of(symbol->objectId),
                                         [&all](uint32_t id) { return all.contains(id); });
    });
    return list;
}

std::vector<uint32_t> Gismo3D::movedIds() const
{
    std::vector<uint32_t> ids;
    for (const PlotObjectSymbol *symbol : moveList())
        ids.push_back(symbol->objectId);
    return ids;
}

const RenderObject *Gismo3D::lastItem() const
{
    const std::vector<PlotObjectSymbol *> list = moveList();
    // Null without targets or a scene, so an item that is found also proves that plotScene() isn't
    // null.
    return list.empty() || !plotScene() ? nullptr : plotScene()->findItem(list.back()->objectId);
}

int Gismo3D::sentFrame() const
{
    const RenderObject *item = lastItem();
    // An item without a carrier has no parent axes, so ITEM_FRAME_PARENT falls back to
    // ITEM_FRAME_WORLD.
    const bool carried = item && plotScene()->findItem(item->attachedTo);
    return frame == ITEM_FRAME_PARENT && !carried ? ITEM_FRAME_WORLD : frame;
}

// ---- Axes ------------------------------------------------------------------------------------------------

QMatrix4x4 Gismo3D::axesInRoom() const
{
    const RenderObject *item = lastItem();
    if (!item || sentFrame() == ITEM_FRAME_WORLD)
        return {};
    if (frame == ITEM_FRAME_ITEM)
        return item->orientation;
    // The other two frames have returned by now, and sentFrame has found this carrier, so the
    // pointer can't be null.
    const RenderObject &carrier = *plotScene()->findItem(item->attachedTo);
    const QVector3D up = carrier.orientation.column(1).toVector3D();
    // With up (0, 1, 0) and the item at (2, 0, 0) from the carrier, `along` is (0, 0, -1), and the
    // third column below becomes (1, 0, 0), away from the centre. An item on the up axis gives a
    // null vector and gets the carrier's own axes.
    const QVector3D along = QVector3D::crossProduct(up, item->origin - carrier.origin).normalized();
    if (carrier.typeCode() != RIG_CURVED_TRUSS || along.isNull())
        return carrier.orientation;
    QMatrix4x4 onArc; // as the engine moves items there: round the arc, up, away from its centre
    onArc.setColumn(0, along);
    onArc.setColumn(1, up);
    onArc.setColumn(2, QVector3D::crossProduct(along, up));
    return onArc;
}

void Gismo3D::setAxes(const QMatrix4x4 &wanted)
{
    axes = wanted;
    // Handles that point towards the viewer come last and get the highest z value, so they lie on
    // top and take the mouse first. A stable sort keeps equal ones from swapping places.
    std::ranges::stable_sort(
        handles, {}, [this](const GismoHandle *handle) { return axes.mapVector(handle->direction).z(); });
    qreal z = 0;
    for (GismoHandle *handle : handles) {
        handle->orient(axes);
        handle->setZValue(z++);
    }
}

void Gismo3D::updateFromScene()
{
    if (!plotScene())
        return;
    QMatrix4x4 screenToRoom = plotScene()->projection().toRoom();
    // The half turn flips y and z, to have y up the screen and z towards the viewer. A rotation's
    // transpose is its inverse, so the product below takes room directions to the screen. A NaN
    // fails isDrawable, and the previous axes stay.
    screenToRoom.rotate(180, 1, 0, 0);
    if (const QMatrix4x4 wanted = screenToRoom.transposed() * axesInRoom(); isDrawable(wanted(0, 0)))
        setAxes(wanted);
    if (const std::vector<PlotObjectSymbol *> list = moveList(); followTarget && !list.empty())
        setPos(list.back()->pos());
}

// ---- The readout -----------------------------------------------------------------------------------------

void Gismo3D::showReadout(const QString &text)
{
    constexpr qreal over_all_handles = 12;
    if (!readout) {
        readout = new QGraphicsSimpleTextItem(this);
        readout->setBrush(Qt::yellow);
        readout->setPen(QPen(Qt::black));
        readout->setFont(QFont(QString(), 20));
        readout->setZValue(over_all_handles);
        readout->setFlag(ItemIgnoresTransformations);
    }
    readout->setText(text);
    // The bounds depend on the text, so centring it on the gizmo has to follow setText.
    const QPointF middle = readout->boundingRect().center();
    readout->setTransform(QTransform::fromTranslate(-middle.x(), -middle.y()));
}

QString Gismo3D::readoutText() const
{
    return readout ? readout->text() : QString();
}

void Gismo3D::endDrag()
{
    // Clearing the pointer makes the next drag create a new readout; without one, the delete does
    // nothing.
    delete std::exchange(readout, nullptr);
}

} // namespace Plot
