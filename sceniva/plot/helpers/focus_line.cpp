/*
 * Draws the focus as a dotted line with handles for its ends, its middle and its rotation, or as a
 * point with one handle. A drag goes from the handle to moveHandle(), which writes to the focus
 * data and doesn't move any item itself. The data's signals then lead to updatePos(), which places
 * the line and its handles through the scene's projection. A turn also needs beginTurn() at the
 * press, as it is worked out from the state at that time.
 */
#include "sceniva/plot/helpers/focus_line.h"

#include <QQuaternion>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"

static constexpr qreal FOCUS_ARM = 60; // pixels

FocusLineHandle::FocusLineHandle(Kind kind, Plot::FocusLine *line)
    : DragHandle(Qt::yellow, line), kind(kind), line(line)
{
    if (kind == ROTATION)
        setArm(FOCUS_ARM);
    else
        setKnob(kind == POSITION);
    // The ends lie over the middle knob and that over the arm, so the ends can still be grabbed
    // when the line is short.
    setZValue(kind == ROTATION ? 1 : kind == POSITION ? 2 : 3);
}

void FocusLineHandle::mousePressEvent(QGraphicsSceneMouseEvent *event)
{
    if (kind == ROTATION)
        line->beginTurn();
    DragHandle::mousePressEvent(event);
}

void FocusLineHandle::dragged(const QPointF &delta)
{
    line->moveHandle(kind, delta);
}

namespace Plot
{

FocusLine::FocusLine(QObject *parent) : QObject(parent)
{
    using Data = Vis::FocusLineData;
    Data *data = vis_focus_line_data();
    setPen(hairline(Qt::white, Qt::DotLine));
    setZValue(1); // over symbols that are made after it
    // Matched by decEditors() in the destructor.
    data->incEditors();
    // Makes the first handles. Without a scene, the updatePos() in it settles just the visibility.
    updateIsLine(data->isLine());
    connect(data, &Data::lineChanged, this, &FocusLine::updatePos);
    // Queued, since a handle whose drag caused the change may have to go.
    connect(data, &Data::isLineChanged, this, &FocusLine::updateIsLine, Qt::QueuedConnection);
    connect(data, &Data::activeChanged, this, &FocusLine::updateActive);
}

FocusLine::~FocusLine()
{
    vis_focus_line_data()->decEditors();
}

void FocusLine::updateActive(bool active)
{
    const Vis::FocusLineData &data = *vis_focus_line_data();
    // Both ends count, even if a point is shown.
    setVisible(active && isDrawable(data.endPoint1()) && isDrawable(data.endPoint2()));
}

void FocusLine::updateIsLine(bool isLine)
{
    for (size_t kind = 0; kind < handles.size(); ++kind) {
        // The slot is set to null along with the deletion, because applyProjection() skips empty
        // slots. Handles that are still wanted are kept, not made anew.
        if (!isLine && kind != FocusLineHandle::FIRST_END)
            delete std::exchange(handles[kind], nullptr);
        else if (!handles[kind])
            handles[kind] = new FocusLineHandle(FocusLineHandle::Kind(kind), this);
    }
    updatePos();
}

void FocusLine::updatePos()
{
    updateActive(vis_focus_line_data()->isActive());
    if (const auto *plot = qobject_cast<Scene *>(scene()); plot && isVisible())
        applyProjection(plot->projection());
}

void FocusLine::applyProjection(const PlotProjection &projection)
{
    const Vis::FocusLineData &data = *vis_focus_line_data();
    const QPointF end1 = projection.plotPoint(data.endPoint1());
    // A point gives a line of no length.
    const QPointF end2 = data.isLine() ? projection.plotPoint(data.endPoint2()) : end1;
    const QPointF middle = projection.plotPoint(data.position());
    // Indexed by Kind. The arm runs along its own y axis, so with the direction of the first end
    // as its rotation it stands at a right angle to the line.
    const QPointF places[] = {end1, end2, middle, middle};
    for (FocusLineHandle *handle : handles)
        if (handle)
            handle->place(places[handle->kind],
                          handle->kind == FocusLineHandle::ROTATION ? directionOf(end1 - middle) : 0);
    setLine({end1, end2});
}

// ---- Dragging --------------------------------------------------------------------------------------------

void FocusLine::beginTurn()
{
    rotationAtPress = handles[FocusLineHandle::ROTATION]->rotation();
    end1AtPress = vis_focus_line_data()->endPoint1();
    end2AtPress = vis_focus_line_data()->endPoint2();
}

void FocusLine::moveHandle(FocusLineHandle::Kind kind, const QPointF &delta)
{
    const auto *plot = qobject_cast<Scene *>(scene());
    if (!plot)
        return;
    Vis::FocusLineData &data = *vis_focus_line_data();
    // The projection only turns, without a shift, so it can map a distance like a point. The depth
    // is 0, so the move stays parallel to the page.
    const QVector3D way = plot->projection().roomPoint(delta);
    data.setActive(true, true);
    switch (kind) {
    case FocusLineHandle::FIRST_END:
        return data.setV1(data.endPoint1() + way);
    case FocusLineHandle::SECOND_END:
        return data.setV2(data.endPoint2() + way);
    case FocusLineHandle::POSITION:
        return data.setPosition(data.position() + way);
    case FocusLineHandle::ROTATION:
        // The arm is measured in pixels, so the drag has to be too: 0.5 m at 100 pixels per metre
        // is 50.
        return turn(plot->projection(), delta * plot->viewScale());
    }
}

// The handle stays in the middle, so `pixels` is the whole drag since the press.
void FocusLine::turn(const PlotProjection &projection, const QPointF &pixels)
{
    const qreal degrees = draggedArmRotation(rotationAtPress, FOCUS_ARM, pixels) - rotationAtPress;
    const QQuaternion rotation = QQuaternion::fromAxisAndAngle(projection.viewDirection(), float(degrees));
    // Starting from the ends at the press keeps errors from adding up over the moves. Seen from
    // above, ends at (0, 0, 0) and (4, 0, 0) turned by 90 degrees become (2, 0, -2) and (2, 0, 2):
    // the middle and the length stay.
    const QVector3D middle = (end1AtPress + end2AtPress) / 2, half = rotation * (end1AtPress - middle);
    vis_focus_line_data()->setEndpoints(middle + half, middle - half, false);
}

} // namespace Plot
