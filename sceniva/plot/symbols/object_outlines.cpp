// The outlines of rigging and scenery.

#include <algorithm>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/symbols/item_view.h"
#include "sceniva/plot/symbols/outline_parts.h"
#include "sceniva/scene/models/model_data.h"
#include "sceniva/scene/objects/room_objects.h"

using namespace Plot;

namespace
{

// Seen from its end, a truss or pipe is as long as it is thick.
qreal lengthInPlot(const ItemView &view)
{
    // The projection shrinks as the item tilts away: 3 m at 60 degrees to the page show as 1.5 m.
    // Near the end view it would shrink to nothing, so the thickness is the least.
    const QVector3D &size = view.item.size;
    return std::max<qreal>(size.y(), lengthOf(view.project({size.x(), 0, 0})));
}

QPainterPath latticeIn(const QRectF &rect)
{
    QPainterPath path;
    // Under the default odd-even rule, areas that both the rectangle and the zigzag enclose would
    // count as outside.
    path.setFillRule(Qt::WindingFill);
    path.addRect(rect);
    addLattice(path, rect);
    return path;
}

// The direction from the circle's middle, at an angle from the middle of the arc.
QPointF arcDirection(const ItemView &view, qreal degrees)
{
    // Angle 0 is the item's own -z and 90 degrees its +x. The result has length 1 before
    // foreshortening, so callers multiply it by a radius.
    const float angle = float(qDegreesToRadians(degrees));
    return view.project({std::sin(angle), 0, -std::cos(angle)});
}

QPainterPath curvedTrussFromAbove(const ItemView &view, const CurvedTrussObject &truss)
{
    // The placement turns the symbol so that a tilt only squashes its y axis.
    const QPointF first = arcDirection(view, 0), second = arcDirection(view, 90);
    // The cross product of the two seen directions. Its size is how flat the circle looks, 0.5 at
    // a tilt of 60 degrees; its sign tells which way the arc's angles turn on the page.
    const qreal area = first.x() * second.y() - first.y() * second.x(), squash = std::fabs(area);
    const QPointF end = arcDirection(view, -truss.arcAngle / 2);
    // Dividing y by the squash gives the angle on the round circle, which the ellipse's arcs
    // expect. With a squash of 0.5, an end seen towards (0.6, 0.4) lies towards (0.6, 0.8), at
    // about 53 degrees.
    const qreal start = directionOf({end.x(), end.y() / squash});
    const qreal sweep = std::copysign(qreal(truss.arcAngle), area);
    // These are diameters, so the width comes off twice: 4 m with a width of 0.3 leaves 3.4 m
    // inside.
    const qreal outer = truss.diameter, inner = outer - 2 * truss.radialWidth;

    QPainterPath path; // QPainterPath's angles count counter-clockwise
    // Runs along the outer edge and back along the inner one. arcTo draws the straight end between
    // them, and closing the path draws the other.
    path.arcMoveTo(centredRect(outer, outer * squash), -start);
    path.arcTo(centredRect(outer, outer * squash), -start, -sweep);
    path.arcTo(centredRect(inner, inner * squash), -start - sweep, sweep);
    path.closeSubpath();

    const qreal arcLength = M_PI * outer * truss.arcAngle / 360;
    // Half a width is added to round to the nearest count: 3.14 m with a width of 0.3 gives 10
    // legs. An arc too short for one leg gives 0, and then the loop below doesn't run and knot
    // never divides by it.
    const int legs = repeatCount(arcLength + truss.radialWidth / 2, truss.radialWidth);
    const auto knot = [&](int i) {
        const qreal angle = qDegreesToRadians(start + i * sweep / legs), radius = (i % 2 ? inner : outer) / 2;
        return QPointF(radius * std::cos(angle), radius * squash * std::sin(angle));
    };
    // The lattice is drawn there and back again, so that it encloses no area.
    for (int i = 1; i <= 2 * legs; ++i)
        path.lineTo(knot(legs - std::abs(legs - i)));
    return path;
}

QPainterPath curvedTrussFromBeside(const ItemView &view, const CurvedTrussObject &truss)
{
    // Samples the arc about every ten degrees, since its widest point may lie between its ends.
    // The inner edge counts too: for an arc of 90 degrees seen from its side, outer radius 2 and
    // inner 1.7, the extent is about 1.2 to 2.
    const int steps = std::max(int(truss.arcAngle / 10), 1);
    qreal left = qInf(), right = -qInf();
    for (int i = 0; i <= steps; ++i) {
        const qreal x = arcDirection(view, truss.arcAngle * (qreal(i) / steps - 0.5)).x();
        for (const qreal radius : {truss.diameter / 2, truss.diameter / 2 - truss.radialWidth}) {
            left = std::min(left, x * radius);
            right = std::max(right, x * radius);
        }
    }
    // The truss hangs below its origin, from -height to 0. curvedTrussMiddle relies on this.
    return latticeIn({left, -view.height, right - left, view.height});
}

// Quarter circles that bulge up and down in turn, from `from` on in steps of `fold`, which may be negative.
void addFolds(QPainterPath &path, const QPointF &from, qreal fold, int folds)
{
    // A fold is the chord of a quarter circle, so the radius is the fold over the root of 2: 0.141
    // for 0.2, with the centre 0.1 along and 0.1 aside. The path must already be at `from`, or
    // arcTo adds a line to get there.
    const qreal radius = std::fabs(fold) * M_SQRT1_2;
    for (int i = 0; i < folds; ++i) {
        const int up = i % 2 ? -1 : 1;
        const QPointF centre = from + QPointF((i + 0.5) * fold, up * std::fabs(fold) / 2);
        const QRectF circle = centredRect(2 * radius, 2 * radius).translated(centre);
        path.arcTo(circle, up * (fold > 0 ? 135 : 45), up * (fold > 0 ? -90 : 90));
    }
}

} // namespace

QPainterPath formOutline(const ItemView &view)
{
    // The cone's tip is at the rectangle's bottom, its greatest y, which is the item's up. Forms
    // without a case of their own are drawn as rectangles.
    const int32_t form = view.item.typeCode();
    const QRectF rect = centredRect(view.width, view.height);
    QPainterPath path;
    if (form == FORM_SPHERE || (view.face == PLOT_PLAN && (form == FORM_CYLINDER || form == FORM_CONE)))
        path.addEllipse(rect);
    else if (form == FORM_CONE)
        path.addPolygon(QPolygonF({rect.topLeft(), {0, rect.bottom()}, rect.topRight(), rect.topLeft()}));
    else
        path.addRect(rect);
    return path;
}

QPainterPath modelOutline(const ItemView &view)
{
    const QRectF rect = centredRect(view.width, view.height);
    QPainterPath path;
    // Stretches the model's outline from the unit square to the item's rectangle. An item without
    // a model keeps the rectangle alone.
    if (const ModelDataPtr &model = static_cast<const ModelObject &>(view.item).model)
        path =
            QTransform(view.width, 0, 0, view.height, rect.x(), rect.y()).map(outlinePath(*model, view.face));
    path.addRect(rect);
    return path;
}

QPainterPath pipeOutline(const ItemView &view)
{
    QPainterPath path;
    path.addRect(centredRect(lengthInPlot(view), view.item.size.z()));
    return path;
}

// A truss's origin is the middle of its underside.
QPainterPath straightTrussOutline(const ItemView &view)
{
    // In the side view the face's own width is the length. As the origin is on the underside, the
    // plan centres the height on it and the other views put all of it above.
    const qreal length = view.face == PLOT_SIDE ? view.width : lengthInPlot(view);
    return latticeIn({-length / 2, view.face == PLOT_PLAN ? -view.height / 2 : 0, length, view.height});
}

QPainterPath curvedTrussOutline(const ItemView &view)
{
    const auto &truss = static_cast<const CurvedTrussObject &>(view.item);
    // The width divides the arc's length further on, and without a diameter there is no arc.
    if (!isDrawable(truss.diameter) || !isDrawable(truss.radialWidth))
        return {};
    return view.face == PLOT_PLAN ? curvedTrussFromAbove(view, truss) : curvedTrussFromBeside(view, truss);
}

QPointF curvedTrussMiddle(const ItemView &view)
{
    const auto &truss = static_cast<const CurvedTrussObject &>(view.item);
    // The radius halfway between both edges: 1.85 for a diameter of 4 and a width of 0.3.
    const float radius = (truss.diameter - truss.radialWidth) / 2;
    if (!isDrawable(radius))
        return {};
    const QPointF middle = arcDirection(view, 0) * radius;
    return view.face == PLOT_PLAN ? middle : QPointF(middle.x(), -view.height / 2);
}

QPainterPath drapeOutline(const ItemView &view)
{
    constexpr qreal fold_width = 0.2;
    const QVector3D &size = view.item.size;
    QPainterPath path;
    if (view.face != PLOT_PLAN) {
        // Width and depth both add to what is seen of a turned drape: 3 m by 0.2 m at 45 degrees
        // covers about 2.26 m.
        const qreal across =
            lengthOf(view.project({size.x(), 0, 0})) + lengthOf(view.project({0, 0, size.z()}));
        path.addRect(-across / 2, 0, across, view.height);
        return path;
    }
    const QRectF rect = centredRect(view.width, view.height);
    // The edges are drawn in opposite directions, and an odd count makes them bulge the same way
    // at the same place. It also turns 0 into 1, so the division below holds. 1.2 m takes 7 folds
    // of about 0.17.
    const int folds = repeatCount(view.width, fold_width) | 1;
    path.setFillRule(Qt::WindingFill);
    path.moveTo(rect.topLeft());
    addFolds(path, rect.topLeft(), view.width / folds, folds);
    path.lineTo(rect.bottomRight());
    addFolds(path, rect.bottomRight(), -view.width / folds, folds);
    path.closeSubpath();
    return path;
}
