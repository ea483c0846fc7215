// The datum, and the measuring frame round the plot.

#include <algorithm>
#include <array>

#include <QPainter>

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/ruler.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/objects/room_objects.h"

namespace Plot
{

namespace
{

// The part of the endless line through `origin` that lies in the rectangle.
void drawAxis(QPainter &painter, const QRectF &rect, const QPointF &origin, const QPointF &direction)
{
    constexpr qreal straight = 0.001;
    if (std::fabs(direction.y()) < straight) {
        if (origin.y() > rect.top() && origin.y() < rect.bottom())
            painter.drawLine(QLineF(rect.left() - 1, origin.y(), rect.right() + 1, origin.y()));
        return;
    }
    if (std::fabs(direction.x()) < straight) {
        if (origin.x() > rect.left() && origin.x() < rect.right())
            painter.drawLine(QLineF(origin.x(), rect.top() - 1, origin.x(), rect.bottom() + 1));
        return;
    }
    std::array<qreal, 4> crossings = {
        (rect.left() - origin.x()) / direction.x(), (rect.right() - origin.x()) / direction.x(),
        (rect.top() - origin.y()) / direction.y(), (rect.bottom() - origin.y()) / direction.y()};
    std::sort(crossings.begin(), crossings.end());
    const QLineF line(origin + crossings[1] * direction, origin + crossings[2] * direction);
    if (rect.contains(line.center()))
        painter.drawLine(line);
}

// Two opposite sides of the frame.
struct Bands {
    QPainter &painter;
    QRectF outer;
    qreal width;
    QColor figures, backing; // the backing dims the lines that run through the figures
    bool horizontal;         // true: draws the bands at the top and the bottom, false: at the sides

    QPoint point(qreal along, qreal across) const
    {
        return horizontal ? QPoint(int(along), int(across)) : QPoint(int(across), int(along));
    }

    // Draws all ticks before the figures: a figure at the sides is as wide as the band, and would be struck
    // through by later ticks.
    template <typename PixelOf, typename TextOf>
    void draw(const std::vector<RulerTick> &ticks, PixelOf pixelOf, TextOf textOf) const
    {
        for (const RulerTick &tick : ticks)
            drawTick(pixelOf(tick.value), tick.major);
        const QPen pen = painter.pen();
        painter.setPen(figures);
        for (const RulerTick &tick : ticks)
            if (tick.major)
                drawFigure(pixelOf(tick.value) + int(width / 4), textOf(tick.value));
        painter.setPen(pen);
    }

private:
    qreal first() const { return horizontal ? outer.top() : outer.left(); }
    qreal second() const { return (horizontal ? outer.bottom() : outer.right()) - width; }

    void drawTick(qreal pixel, bool major) const
    {
        const qreal inset = major ? 0 : width / 2;
        painter.drawLine(point(pixel, first() + inset), point(pixel, first() + width));
        painter.drawLine(point(pixel, second() + 1), point(pixel, second() + width - inset));
    }

    void drawFigure(qreal pixel, const QString &text) const
    {
        write(point(pixel, first()), Qt::AlignLeft, text);
        if (horizontal)
            write(point(pixel, second()), Qt::AlignLeft, text);
        else // right-aligned, or the figures would run off the screen
            write(point(pixel, second() + width - 1), Qt::AlignRight, text);
    }

    void write(const QPoint &corner, Qt::Alignment side, const QString &text) const
    {
        const int flags = int(side | Qt::AlignTop) | Qt::TextDontClip;
        const QRect place(corner, QSize(1, 1));
        painter.fillRect(painter.boundingRect(place, flags, text), backing);
        painter.drawText(place, flags, text);
    }
};

} // namespace

QPen Scene::guidePen(QPen pen) const
{
    pen.setWidthF(printMode ? PRINTED_LINE_DOTS : 1);
    return pen;
}

void Scene::drawDatum(QPainter &painter, const DrawingArea &area) const
{
    constexpr qreal at_the_viewer = 0.01;
    constexpr Qt::GlobalColor axis_colours[] = {Qt::red, Qt::green, Qt::blue};
    if (!showDatum || !area.isValid())
        return;
    const QPointF origin(std::trunc(area.pixelX(0)), std::trunc(area.pixelY(0)));
    painter.save();
    for (int axis = 0; axis < 3; ++axis) {
        const QPointF direction = plotProjection.toPlot().column(axis).toPointF();
        painter.setPen(guidePen(hairline(axis_colours[axis], Qt::DashLine)));
        if (lengthOf(direction) > at_the_viewer)
            drawAxis(painter, area.device, origin, direction);
    }
    if (area.scene.left() < 0 && area.scene.right() > 0 && area.scene.top() < 0 && area.scene.bottom() > 0) {
        painter.setBrush(Qt::NoBrush);
        painter.setPen(guidePen(hairline(theme->locusColour())));
        painter.drawRect(centredRect(locusSize, locusSize).translated(origin));
    }
    painter.restore();
}

QString Scene::rulerLabel(bool imperial, float metres)
{
    return imperial ? QString::number(std::llround(metres * FEET_PER_METRE)) + "ft"
                    : QString::number(std::llround(metres)) + "m";
}

// Along a truss or pipe that is shown by itself, a crew measures from its end.
std::optional<qreal> Scene::rulerOffset() const
{
    const RenderObject *object = findItem(attachObjectId);
    if (shownElevation != ELEVATION_CUSTOM || shownFilter != FILTER_ATTACH_OBJECT ||
        !symbolOf(attachObjectId) || !object ||
        (object->typeCode() != RIG_STRAIGHT_TRUSS && object->typeCode() != RIG_PIPE))
        return std::nullopt;
    return object->size.x() / 2 - plotProjection.plotPoint(object->origin).x();
}

// 1 when the frame's figures grow along this axis of the plot, else -1. The figures are the stage's own
// coordinates, as in the tables. They belong to the room's axis that runs along the plot's axis, or in a
// slanting view to the one that comes nearest.
int Scene::roomSignOf(int plotAxis) const
{
    const QVector3D inRoom = plotProjection.toRoom().column(plotAxis).toVector3D();
    float most = 0;
    for (const int axis : {0, 1, 2})
        if (std::fabs(inRoom[axis]) > std::fabs(most) + 1e-3f)
            most = inRoom[axis];
    return most < 0 ? -1 : 1;
}

QString Scene::frameLabel(Qt::Orientation along, qreal place) const
{
    const std::optional<qreal> offset = along == Qt::Horizontal ? rulerOffset() : std::nullopt;
    const qreal metres = offset ? place + *offset : place * roomSignOf(along == Qt::Horizontal ? 0 : 1);
    return rulerLabel(showIsImperial(), float(metres));
}

void Scene::drawFrame(QPainter &painter, const DrawingArea &area) const
{
    // Pixels between labels. A printer's are far smaller than a screen's, so there the band is the measure.
    const qreal leastAcross = printMode ? 2.2 * frameBand : 30, leastDown = printMode ? 1.4 * frameBand : 20;
    if (frameBand == 0 || !area.isValid())
        return;
    const QRectF inner = area.device.adjusted(frameBand, frameBand, -frameBand, -frameBand);
    painter.setPen(guidePen(theme->framePen()));
    painter.setBrush(Qt::NoBrush);
    painter.setFont(theme->frameFont(painter.font()));
    painter.drawRect(inner);
    painter.drawRect(area.device);

    const bool imperial = showIsImperial();
    const qreal offset = rulerOffset().value_or(0);
    const qreal bandX = frameBand / area.scaleX(), bandY = frameBand / area.scaleY();
    const QRectF span = area.scene.adjusted(bandX, bandY, -bandX, -bandY).translated(offset, 0);
    QColor backing = theme->backgroundColour();
    backing.setAlpha(150);

    Bands bands{painter, area.device, frameBand, theme->figureColour(), backing, true};
    bands.draw(
        ticksBetween(span.left(), span.right(), frameSteps(imperial, area.scaleX(), leastAcross)),
        [&](qreal value) { return area.pixelX(value - offset); },
        [&](qreal value) { return frameLabel(Qt::Horizontal, value - offset); });
    bands.horizontal = false;
    bands.draw(
        ticksBetween(span.top(), span.bottom(), frameSteps(imperial, area.scaleY(), leastDown)),
        [&](qreal value) { return area.pixelY(value); },
        [&](qreal value) { return frameLabel(Qt::Vertical, value); });
    painter.setClipRect(inner.toRect(), Qt::IntersectClip);
}

} // namespace Plot
