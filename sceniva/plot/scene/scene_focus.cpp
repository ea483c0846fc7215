// Pointing the selected heads at a place of the plot, or along a line.

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/helpers/focus_line.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/engine/head_values.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "sceniva/scene/room/room.h"

namespace Plot
{

using Vis::FocusLineData;

// Signals report only later changes, so the last call takes in the endpoints that the shared data
// already holds.
void Scene::connectFocusLine()
{
    const FocusLineData *data = vis_focus_line_data();
    connect(data, &FocusLineData::cleared, this, [this] { focusPointValid = false; });
    connect(data, &FocusLineData::isLineChanged, this, &Scene::updateFocusLineMode);
    connect(data, &FocusLineData::lineChanged, this, &Scene::updateEndpoints);
    updateEndpoints(data->endPoint1(), data->endPoint2());
}

void Scene::updateEndpoints(QVector3D end1, QVector3D end2)
{
    // Point and line share the first endpoint. The members of the other kind keep their last
    // values, and startFocusLine can bring the old line back from them.
    if (vis_focus_line_data()->isLine()) {
        focusV1 = end1;
        focusV2 = end2;
    } else {
        focusPoint = end1;
        focusPointValid = true;
    }
}

// A console or another plot has changed between point and line.
void Scene::updateFocusLineMode(bool isLine)
{
    if (isFocusMode(mode))
        setSelectMode(isLine ? SELECT_FOCUS_LINE : SELECT_FOCUS_HOLD, true);
}

// With `keepEndpoints`, as when takeItems runs after a rebuild, only the kind is set and the
// helper refreshed. Otherwise the last line, or a point on the first head's beam, is sent as the
// new endpoints.
void Scene::startFocusLine(bool lineMode, bool keepEndpoints)
{
    FocusLineData *data = vis_focus_line_data();
    const QVector3D lastV1 = focusV1, lastV2 = focusV2; // copies: signals of `data` overwrite the members
    // Worked out before setIsLine, whose signals may change the focusPoint it depends on.
    const QVector3D point = lineMode || keepEndpoints ? QVector3D() : pointOnFirstBeam();
    const bool hadPoint = focusPointValid;
    data->setIsLine(lineMode, false, true);
    if (!keepEndpoints) {
        data->setActive(lineMode || hadPoint, false);
        // Equal ends give no line to restore, so the data then keeps its own endpoints.
        if (lineMode && lastV1 != lastV2)
            data->setEndpoints(lastV1, lastV2, true);
        else if (!lineMode && hadPoint)
            data->setEndpoints(point, point, true);
    }
    if (!focusLine) {
        focusLine = new FocusLine(this);
        addItem(focusLine);
    }
    focusLine->updatePos();
}

// Where the first selected head already points, at the depth of the last focus point.
QVector3D Scene::pointOnFirstBeam() const
{
    // Head 0 means none: no item is looked up, and the last focus point is returned.
    const uint32_t head = selected_heads && selected_heads->personality ? selected_heads->head_start : 0;
    const StageItem *item = head ? item_find_for_head(head) : nullptr;
    const RenderObject *fixture = item ? findItem(item->id) : nullptr;
    if (!fixture)
        return focusPoint;
    const auto word = [head](int attribute) {
        return uint16_t(vis_attr_received_value(head, attribute) * 65535);
    };
    const PanTilt angles = fixture->panTiltDegrees(word(ATTRIB_PAN), word(ATTRIB_TILT));
    // Each rotate() acts before those already in the matrix: tilt first, then pan, then the
    // fixture's own rotation. With an unrotated fixture, tilt 90 turns the beam from (0, -1, 0) to
    // (0, 0, -1), and pan 90 then to (-1, 0, 0).
    QMatrix4x4 turn = fixture->rotation;
    turn.rotate(angles.pan, 0, 1, 0);
    turn.rotate(angles.tilt, 1, 0, 0);
    const QVector3D beam = turn.mapVector({0, -1, 0});
    const QVector3D offset = fixture->headOffset();
    const QVector3D pivot = fixture->origin + fixture->rotation.mapVector({0, -offset.x(), offset.z()});

    constexpr float longest_throw = 200; // metres: a beam along the page meets that depth far off, or never
    const QVector3D depth = plotProjection.viewDirection();
    // Distance along the beam to the plane through focusPoint that faces the viewer. Seen from
    // above, with the pivot 5 m over that plane and a beam dropping 0.5 m per metre, it is 5 / 0.5
    // = 10.
    const float way = QVector3D::dotProduct(depth, focusPoint - pivot) / QVector3D::dotProduct(depth, beam);
    // A beam parallel to the plane divides by zero; infinity and NaN both fail this test.
    return way > 0 && way < longest_throw ? pivot + beam * way : focusPoint;
}

void Scene::focusPointFromPlot(const QPointF &place)
{
    FocusLineData *data = vis_focus_line_data();
    data->setActive(true, true);
    // An endpoint that can't be drawn is replaced by the room's origin as the start of the move.
    const QVector3D from = isDrawable(data->endPoint1()) ? data->endPoint1() : QVector3D();
    data->setV1(from + plotProjection.moveUnder(from, place));
}

// Returns whether the mode uses the click; in line mode nothing happens here and the result is
// false.
bool Scene::focusAtPointer(const QPointF &place)
{
    if (mode == SELECT_FOCUS_ONCE)
        shownRoom->focusSelection(plotProjection.roomPoint(place));
    else if (mode == SELECT_FOCUS_HOLD)
        focusPointFromPlot(place);
    return mode == SELECT_FOCUS_ONCE || mode == SELECT_FOCUS_HOLD;
}

} // namespace Plot
