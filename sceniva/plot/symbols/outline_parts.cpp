/*
 * Builds the shapes that symbols are made of: fixture bodies, the marks on their edges, and the
 * patterns of trusses. A fixture's template type selects one body function, which adds to the path
 * and may answer a rectangle; the edge bar and tick are then placed on that rectangle from their
 * codes. An empty rectangle means that this view takes no marks. The functions keep no state and
 * append to the caller's path. Most body measures are fractions of the size, so that bodies scale
 * with the fixture.
 */
#include "sceniva/plot/symbols/outline_parts.h"

#include <algorithm>

#include "sceniva/plot/geometry.h"
#include "sceniva/scene/fixture/fixture_template_spec.h"

using Plot::centredRect;

namespace
{

void addLine(QPainterPath &path, const QPointF &from, const QPointF &to)
{
    path.moveTo(from);
    path.lineTo(to);
}

// Lower as QPainterPath sees it: the half with the greater y. Moving to the start first keeps a
// line from joining it to what was drawn before.
void addLowerHalf(QPainterPath &path, const QRectF &ellipse)
{
    path.arcMoveTo(ellipse, 180);
    path.arcTo(ellipse, 180, 180);
}

void addUpperHalf(QPainterPath &path, const QRectF &ellipse)
{
    path.arcMoveTo(ellipse, 0);
    path.arcTo(ellipse, 0, 180);
}

void addCircle(QPainterPath &path, qreal diameter, const QPointF &centre = {})
{
    path.addEllipse(centre, diameter / 2, diameter / 2);
}

// ---- Bodies. Each answers the rectangle that takes the edge marks, or an empty one -----------------------

QRectF addPanel(QPainterPath &path, qreal x, qreal z, PlotFace face)
{
    // The height is z in each view. Outside the plan a line across the panel takes the place of
    // the edge marks.
    const QRectF rect = centredRect(face == PLOT_SIDE ? z : x, z);
    path.addRect(rect);
    if (face == PLOT_PLAN)
        return rect;
    addLine(path, {rect.left(), -z / 8}, {rect.right(), -z / 8});
    return {};
}

QRectF addMovingHead(QPainterPath &path, int type, const QVector3D &size)
{
    // These two types take their second measure from y, the others from z. The face plays no part,
    // so the body and its marks are the same in every view.
    const bool flat = type == TEMPLATE_LED || type == TEMPLATE_RINGS;
    const QRectF rect = centredRect(size.x(), flat ? size.y() : size.z());
    // Circles are sized by the shorter side to stay within the body: a 0.4 by 0.3 spot gets a
    // circle 0.222 wide.
    const qreal m = std::min(rect.width(), rect.height());
    path.addRect(rect);
    if (type == TEMPLATE_SPOT) {
        addCircle(path, 0.74 * m);
        path.addEllipse(centredRect(0.9 * m, 0.74 * m));
    }
    // A beam gets both this circle and the next, a wash just the larger one.
    if (type == TEMPLATE_BEAM)
        addCircle(path, 0.6 * m);
    if (type == TEMPLATE_WASH || type == TEMPLATE_BEAM)
        addCircle(path, 0.8 * m);
    if (type == TEMPLATE_LED)
        path.addEllipse(centredRect(0.96 * m, 0.5 * m));
    return rect;
}

QRectF addScanner(QPainterPath &path, qreal x, qreal z, PlotFace face)
{
    const QRectF rect = centredRect(x, z);
    path.addRoundedRect(rect, x / 5, x / 5);
    if (face != PLOT_FRONT)
        addLine(path, {-x / 2, z / 4}, {x / 2, z / 4});
    // The marks belong to the plan; the other faces answer an empty rectangle.
    return face == PLOT_PLAN ? rect : QRectF();
}

// Lanterns are drawn from the side in every view, so that their direction shows. `z` is their diameter, `y`
// their length.
void addLantern(QPainterPath &path, int type, qreal y, qreal z)
{
    // Takes the right half from top to bottom, in fractions of diameter and length, and mirrors
    // it. Prepending the left points makes one line, up the left side and down the right, that is
    // open at the end with the greater y.
    const auto addSymmetric = [&](std::initializer_list<QPointF> rightHalf) {
        QPolygonF outline;
        for (const QPointF &point : rightHalf) {
            outline.prepend({-point.x() * z, point.y() * y});
            outline.append({point.x() * z, point.y() * y});
        }
        path.addPolygon(outline);
    };
    switch (type) {
    case TEMPLATE_PROFILE:
        addSymmetric({{0.5, -0.57}, {0.345, -0.47}, {0.345, -0.2}, {0.5, -0.06}, {0.46, 0.33}});
        path.closeSubpath();
        // The ellipse's middle, 0.23 + 0.1, is at 0.33, where the outline ends, so the curve sits
        // on that end.
        addLowerHalf(path, {-0.46 * z, 0.23 * y, 0.92 * z, 0.2 * y});
        path.closeSubpath();
        break;
    case TEMPLATE_PAR64_SHORT:
        addSymmetric({{0.5, -0.3}, {0.5, 0.3}});
        // Rounds off the open end: the ellipse's middle is at -0.1 + 0.4 = 0.3, the y of the last
        // point.
        addLowerHalf(path, {-z / 2, -0.1 * y, z, 0.8 * y});
        break;
    case TEMPLATE_PAR56_SHORT:
        addSymmetric({{0.5, -0.5}, {0.4, 0.1}});
        addLowerHalf(path, {-0.4 * z, -0.1 * y, 0.8 * z, 0.35 * y});
        break;
    default:
        path.setFillRule(Qt::WindingFill);
        path.addRect(-z / 2, -0.55 * y, z, 0.75 * y);
        addLowerHalf(path, {-z / 2, -0.05 * y, z, 0.5 * y});
        path.closeSubpath();
    }
}

void addBlinder(QPainterPath &path, const QVector3D &size, PlotFace face)
{
    const qreal x = size.x(), y = size.y(), z = size.z();
    if (face == PLOT_PLAN) {
        path.addRect(centredRect(x, z));
        for (const qreal across : {-0.25, 0.25})
            for (const qreal along : {-0.3, 0.1})
                addCircle(path, 0.2 * x, {across * x, along * z});
        return;
    }
    const bool side = face == PLOT_SIDE;
    // From the front the lamps are centred on a quarter of the width to both sides, as in the
    // plan: -0.375 + 0.125 = -0.25.
    const qreal w = side ? z : x, lamp = side ? 0.2 : 0.25;
    path.addRect(centredRect(w, y));
    // The ellipse's middle lies on the body's edge at -y / 2, so half of it stands out, as far as
    // -y.
    for (const qreal left : {side ? -0.4 : -0.375, side ? 0.1 : 0.125})
        addUpperHalf(path, {left * w, -y, lamp * w, y});
    for (const int sign : {-1, 1})
        addLine(path, {sign * 0.45 * w, -y / 2}, {sign * 0.2 * w, y / 2});
}

} // namespace

// The range tests rely on the order of TemplateType: a type inserted between the first and last of
// a range gets that range's body. A type that matches nothing leaves the path empty and unmarked.
QPainterPath fixtureBodyOutline(int bodyType, const QVector3D &size, PlotFace face, uint32_t markA,
                                uint32_t markB)
{
    QPainterPath path;
    QRectF marked;
    if (bodyType == TEMPLATE_MATRIX || bodyType == TEMPLATE_TILT_BAR)
        marked = addPanel(path, size.x(), size.z(), face);
    else if (bodyType >= TEMPLATE_SPOT && bodyType <= TEMPLATE_RINGS)
        marked = addMovingHead(path, bodyType, size);
    else if (bodyType == TEMPLATE_SCANNER)
        marked = addScanner(path, size.x(), size.z(), face);
    else if (bodyType >= TEMPLATE_PROFILE && bodyType <= TEMPLATE_PAR56_SHORT)
        addLantern(path, bodyType, size.y(), size.z());
    else if (bodyType == TEMPLATE_BLINDER)
        addBlinder(path, size, face);
    if (!marked.isEmpty()) {
        addEdgeBar(path, marked, markA);
        addEdgeTick(path, marked, markB);
    }
    return path;
}

// ---- Edge marks ------------------------------------------------------------------------------------------

std::optional<EdgeMark> decodeEdgeMark(uint32_t code)
{
    constexpr uint32_t edge_bits = 0xF, elsewhere_bits = 0xF0, shift_bits = 0xF00;
    constexpr uint32_t left = 2, top = 3, right = 4, back = 0x100, forth = 0x200;
    // A code with any of these bits names a place that isn't on an edge, so nothing is drawn for
    // it.
    if (code & elsewhere_bits)
        return std::nullopt;
    const uint32_t edge = code & edge_bits, shift = code & shift_bits;
    // Edges other than left, top and right count as the bottom one, so 0 is the middle of the
    // bottom edge. 0x102 is the left edge, shifted by -1.
    return EdgeMark{edge == left || edge == right, edge == left || edge == top ? -1 : 1,
                    shift == back    ? -1
                    : shift == forth ? 1
                                     : 0};
}

// `along` the edge and `across` the body, both in fractions of the body from its middle.
static QPointF onEdge(const QRectF &rect, const EdgeMark &mark, qreal along, qreal across)
{
    // Moves from the middle to the marked edge: on a body 0.2 high, the top edge is at -0.1. The
    // rectangle must be centred on the origin, since its position isn't added.
    across += mark.sign * 0.5;
    return mark.vertical ? QPointF(across * rect.width(), along * rect.height())
                         : QPointF(along * rect.width(), across * rect.height());
}

void addEdgeBar(QPainterPath &path, const QRectF &rect, uint32_t code)
{
    // The bar covers a quarter of the edge and straddles it. Unshifted it runs from -0.125 to
    // 0.125 of the side, shifted by 1 from 0 to 0.25.
    if (const auto mark = decodeEdgeMark(code))
        path.addRect({onEdge(rect, *mark, 0.125 * (mark->shift - 1), -0.025),
                      onEdge(rect, *mark, 0.125 * (mark->shift + 1), 0.025)});
}

void addEdgeTick(QPainterPath &path, const QRectF &rect, uint32_t code)
{
    const auto mark = decodeEdgeMark(code);
    if (!mark)
        return;
    // Two short lines across the edge, which reach further than the bar and so show where both
    // marks meet. At a shift of 1 they stand at 0.205 and 0.245.
    for (const qreal aside : {-0.02, 0.02}) {
        const qreal along = 0.225 * mark->shift + aside;
        addLine(path, onEdge(rect, *mark, along, -0.055), onEdge(rect, *mark, along, 0.055));
    }
}

// ---- Patterns --------------------------------------------------------------------------------------------

int repeatCount(qreal length, qreal step)
{
    constexpr qreal most = 1000;
    constexpr qreal float_error = 1e-4; // 1.2 m holds 0.2 m six times
    const qreal count = length / step + float_error;
    // The bound comes before the cast, since a number too large for an int has no defined result.
    // A step of 0 gives 1000 for any positive length; negative and undefined counts fail the test
    // and give 0.
    return count >= 1 ? int(std::min(count, most)) : 0;
}

void addLattice(QPainterPath &path, const QRectF &rect)
{
    // Legs are stretched to fill the width: 1 m by 0.3 m takes 3 legs of 0.333. A rectangle
    // narrower than it is high has none, so nothing is divided by 0.
    const int legs = repeatCount(rect.width(), rect.height());
    path.moveTo(rect.bottomLeft());
    for (int i = 1; i <= legs; ++i)
        path.lineTo(rect.x() + i * rect.width() / legs, i % 2 ? rect.top() : rect.bottom());
}

void addArch(QPainterPath &path, const QRectF &rect)
{
    // The half ellipse takes the lowest third, and its box reaches equally far above the rim. The
    // sides are at plus and minus half the width, so the rectangle must be centred across the
    // origin, though not along y.
    const qreal half = rect.width() / 2, bowl = rect.height() / 3, rim = rect.bottom() - bowl;
    path.addPolygon(QPolygonF({{-half, rim}, {-half, rect.top()}, {half, rect.top()}, {half, rim}}));
    addLowerHalf(path, {rect.x(), rim - bowl, rect.width(), 2 * bowl});
}
