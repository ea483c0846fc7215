// The outlines of fixtures, and their cells.

#include <algorithm>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/symbols/item_view.h"
#include "sceniva/plot/symbols/outline_parts.h"
#include "sceniva/plot/symbols/plot_element_symbol.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

using namespace Plot;

namespace
{

// The cast isn't checked, so the views given to this file's functions must be of fixtures.
const FixtureRenderObject &fixtureOf(const ItemView &view)
{
    return static_cast<const FixtureRenderObject &>(view.item);
}

// The size is the caller's, since moving heads and multi-tilt bars measure their body by more than
// the item's own size. The first template extra places the edge bar, the second the edge tick.
QPainterPath bodyOf(const ItemView &view, const QVector3D &size)
{
    const FixtureRenderObject &fixture = fixtureOf(view);
    return fixtureBodyOutline(fixture.templateType, size, view.face, fixture.templateExtra[0],
                              fixture.templateExtra[1]);
}

// Maps the x and z of a fixture's cells to its plan. Cells lie at the ends where they are in the room, also
// when the fixture stands on its head, but aren't foreshortened, since the body isn't either.
QTransform cellPlane(const ItemView &view)
{
    // Finds the page axis that the item's x mostly follows, then keeps the signs of the
    // projections and drops their lengths. If x is seen as (0, -1) and z as (1, 0), a cell at x
    // 0.3 and z 0.1 lands at (0.1, -0.3). copysign gives 1 or -1 even for 0, so neither axis
    // collapses.
    const QPointF x = view.project({1, 0, 0}), z = view.project({0, 0, 1});
    if (std::fabs(x.x()) >= std::fabs(x.y()))
        return QTransform::fromScale(std::copysign(1, x.x()), std::copysign(1, z.y()));
    return {0, std::copysign(1, x.y()), std::copysign(1, z.x()), 0, 0, 0};
}

bool showsCells(const ItemView &view)
{
    return view.face == PLOT_PLAN && fixtureOf(view).lenses.size() > 2;
}

// Elements count from 1, as 0 is the fixture's root element. The number rises with the lens, not
// the cell: a lens without drawable cells still uses up its number, and several cells of one lens
// share theirs.
void addCells(PlotObjectSymbol &symbol, const ItemView &view)
{
    constexpr qreal ring_gap = 0.003;
    const FixtureRenderObject &fixture = fixtureOf(view);
    const QTransform plane = cellPlane(view);
    uint32_t element = 0;
    int rings = 0;
    for (const FixtureElement &lens : fixture.lenses) {
        ++element;
        for (const QVector3D &cell : lens.cellPositions) {
            qreal outer = lens.lensRadius, inner = 0;
            if (fixture.templateType == TEMPLATE_RINGS) {
                // The rings share one radius, from the inside out. With four lenses of one cell
                // and a radius of 0.4, a ring is 0.1 wide and the second runs from 0.103 to 0.2.
                // The first hole, 0.003, is so small that the symbol becomes a full circle.
                const qreal ring = lens.lensRadius / qreal(fixture.lenses.size());
                inner = rings++ * ring + ring_gap;
                outer = rings * ring;
            }
            const QVector3D place = cell + fixture.firstElementOffset;
            if (isDrawable(place) && isDrawable(lens.lensRadius))
                symbol.addCell(new PlotElementSymbol(fixture.id, element, outer, inner),
                               plane.map(QPointF(place.x(), place.z())));
        }
    }
}

// The sign of a fixture that mixes its colours.
void addThreeDots(QPainterPath &path, qreal height)
{
    // The centres form an equilateral triangle, as 0.577 is the tangent of 30 degrees. A height of
    // 0.4 gives a radius of 0.02, the first dot at y 0.185 and the others 0.024 aside at about
    // 0.143.
    const qreal radius = std::min(height / 10, 0.02), edge = radius / 2 + 0.005, aside = 1.2 * radius;
    const qreal first = height / 2 - edge, others = first - aside / 0.577;
    for (const QPointF &centre : {QPointF(0, first), QPointF(-aside, others), QPointF(aside, others)})
        path.addEllipse(centre, radius, radius);
}

} // namespace

// The body is drawn from the base's size; a base measure of 0 falls back to the item's own,
// separately for x and z.
QPainterPath movingFixtureOutline(PlotObjectSymbol &symbol, const ItemView &view)
{
    const auto &head = static_cast<const MovingHeadRenderObject &>(view.item);
    const QVector3D &base = head.baseSize, &size = head.size;
    QPainterPath path =
        bodyOf(view, {base.x() ? base.x() : size.x(), size.y(), base.z() ? base.z() : size.z()});
    if (head.templateType == TEMPLATE_MATRIX)
        path.addRect(centredRect(head.headSize.x(), head.headSize.z()));
    if (showsCells(view))
        addCells(symbol, view);
    return path;
}

// Heads are placed by their index and the pitch, not by their cells' positions, and they show
// however few there are.
QPainterPath multiTiltOutline(PlotObjectSymbol &symbol, const ItemView &view)
{
    const auto &bar = static_cast<const MultiTiltRenderObject &>(view.item);
    const qreal depth = bar.headSize.z(), pitch = bar.headSize.x();
    QPainterPath path = bodyOf(view, {bar.size.x(), bar.size.y(), bar.headSize.z()});
    if (view.face != PLOT_PLAN)
        return path;

    if (depth < bar.baseSize.z()) { // the base shows on both sides of the heads
        const qreal x = bar.baseSize.x() / 2;
        for (const int side : {-1, 1}) {
            // With heads 0.2 deep on a base of 0.3, the strips run from 0.1 to 0.15 on both sides.
            // They stay open on the inside, along the edge of the heads.
            const qreal inner = side * depth / 2, outer = side * bar.baseSize.z() / 2;
            path.addPolygon(QPolygonF({{-x, inner}, {-x, outer}, {x, outer}, {x, inner}}));
        }
    }
    const QTransform plane = cellPlane(view);
    // The row is centred on the origin: four heads at a pitch of 0.25 stand at -0.375, -0.125,
    // 0.125 and 0.375. A head without cells leaves a gap, but the numbers of the next ones don't
    // shift.
    const qreal middle = qreal(bar.lenses.size() - 1) / 2;
    for (uint32_t i = 0; i < bar.lenses.size(); ++i)
        if (!bar.lenses[i].cellPositions.empty())
            symbol.addCell(new PlotElementSymbol(bar.id, i + 1, bar.lenses[i].lensRadius),
                           plane.map(QPointF((i - middle) * pitch, 0)));
    return path;
}

QPainterPath staticFixtureOutline(PlotObjectSymbol &symbol, const ItemView &view)
{
    QPainterPath path = bodyOf(view, view.item.size);
    if (fixtureOf(view).emitterStyle)
        addThreeDots(path, view.height);
    if (showsCells(view)) {
        // Moves the label from the middle to the lower edge, clear of the cells around the origin.
        symbol.setLabelOffset({0, -view.height / 2});
        addCells(symbol, view);
    }
    return path;
}

// A string of lamps along the fixture's z axis.
QPainterPath stackedFixtureOutline(PlotObjectSymbol &symbol, const ItemView &view)
{
    QPainterPath path;
    if (view.face == PLOT_FRONT) {
        path.addEllipse(centredRect(view.width, view.height));
        return path;
    }
    const std::vector<FixtureElement> &lamps = fixtureOf(view).lenses;
    const auto placeOf = [](const FixtureElement &lamp) {
        return lamp.cellPositions.empty() ? 0 : lamp.cellPositions[0].z();
    };
    const QPointF z = view.project({0, 0, 1});
    if (lamps.empty() || z.isNull())
        return path;
    // A unit vector, so the string keeps its full length when tilted. Its sign puts the first lamp
    // at the start and the last at the end, whichever way their z runs.
    const QPointF forth = z / lengthOf(z) * (placeOf(lamps.back()) > placeOf(lamps.front()) ? 1 : -1);
    const qreal length = view.item.size.z(), radius = view.item.size.x() / 2;
    // Lamps are spread evenly over the length: four on 1.5 m stand 0.5 apart, from -0.75 to 0.75.
    // A single lamp has no step to divide by.
    const qreal step = lamps.size() > 1 ? length / qreal(lamps.size() - 1) : 0;
    for (uint32_t i = 0; i < lamps.size(); ++i) {
        const qreal along = i * step - length / 2;
        symbol.addCell(new PlotElementSymbol(view.item.id, i + 1, radius), forth * along);
        // Joins the rims of neighbouring lamps, not their centres, so that no line crosses a
        // circle.
        if (i > 0) {
            path.moveTo(forth * (along - step + radius));
            path.lineTo(forth * (along - radius));
        }
    }
    return path;
}
