// What lies under the symbols when the plot looks straight along one of the room's axes: the show's reference
// image, and the dimensions grid.

#include <algorithm>
#include <array>
#include <optional>

#include <QPainter>

#include "engine/showfile/show_images.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/ruler.h"
#include "sceniva/plot/scene/scene.h"

namespace Plot
{

namespace
{

// Shared by all scenes and indexed by ReferencePlane::imageView.
std::array<int, SHOW_IMAGE_VIEWS> referenceImageIds; // top, front, side

// The plane of the room that faces the viewer.
struct ReferencePlane {
    QPointF u, v; // its axes in the plot
    int imageView;
    bool endsAtFloor; // v is the height
};

// A column of the matrix tells where an axis of the room points in the plot, and its z part how
// far that is along the line of sight. For axes of length 1, the limit allows about 8 degrees off
// straight. Only one direction of each axis counts: seen from the opposite side there is no plane,
// and so neither image nor grid.
std::optional<ReferencePlane> planeOf(const QMatrix4x4 &toPlot)
{
    constexpr float straight = 0.99f;
    const QVector4D x = toPlot.column(0), y = toPlot.column(1), z = toPlot.column(2);
    if (y.z() < -straight)
        return ReferencePlane{x.toPointF(), z.toPointF(), 0, false};
    if (z.z() < -straight)
        return ReferencePlane{x.toPointF(), y.toPointF(), 1, true};
    if (x.z() > straight)
        return ReferencePlane{z.toPointF(), y.toPointF(), 2, true};
    return std::nullopt;
}

void drawReferenceImage(QPainter &painter, const ReferencePlane &plane, const QTransform &plotToPixels)
{
    ShowImage *entry =
        show_image_get(show_images(), plane.imageView, referenceImageIds[size_t(plane.imageView)]);
    if (!entry || entry->level == 0 || !isDrawable({entry->x, entry->y, entry->scale}))
        return;
    const QImage &image = show_image_current(*entry);
    if (image.isNull())
        return;
    // The grid is drawn after the image with lines already mapped to pixels, so the painter must
    // get its old transform back.
    painter.save();
    painter.setWorldTransform(plotToPixels);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // The painter applies these calls to the image in reverse: it is scaled, turned about its
    // centre, moved to its place, and last turned to the plane's u axis. The scale is a
    // percentage, with 100 for one metre to each unit of the rectangle.
    painter.rotate(directionOf(plane.u));
    painter.translate(entry->x, entry->y);
    painter.rotate(-entry->rotation);
    painter.scale(entry->scale / 100, entry->scale / 100);
    painter.drawImage(centredRect(image.width(), image.height()), image);
    painter.restore();
}

// Draws the grid without the lines along the room's axes, which the datum shows.
void drawGrid(QPainter &painter, const ReferencePlane &plane, const QTransform &plotToPixels,
              const QRectF &shown)
{
    // Takes a point (a, b) of the plane to a * u + b * v in the plot. In the product below, Qt
    // applies the left transform first.
    const QTransform planeToPlot(plane.u.x(), plane.u.y(), plane.v.x(), plane.v.y(), 0, 0);
    const QTransform toPixels = planeToPlot * plotToPixels;
    // Half the diagonal, so that the square below covers what is shown however the plane is
    // turned: 8 by 6 m gives a reach of 5 and a square of 10 by 10.
    const qreal reach = std::hypot(shown.width(), shown.height()) / 2;
    QRectF area = centredRect(2 * reach, 2 * reach).translated(planeToPlot.inverted().map(shown.center()));
    // In the plane's coordinates v grows upwards, so top() is the lowest height. An area wholly
    // under the floor gets its top above its bottom, becomes invalid and is left out.
    if (plane.endsAtFloor)
        area.setTop(std::max(area.top(), 0.0));
    if (!area.isValid())
        return;

    // The steps depend on the reach and not on the cut area, so the floor doesn't change their
    // spacing. A reach of 5 in metres gives lines at each 0.1 m, with a major one at each metre.
    const RulerSteps steps = gridSteps(showIsImperial(), reach);
    QVector<QLine> minor, major;
    const auto add = [&](const RulerTick &tick, const QLineF &line) {
        // Comparing with 0 exactly works because ticksBetween() multiplies whole numbers by the
        // step and doesn't add steps up.
        if (tick.value != 0)
            (tick.major ? major : minor).append(toPixels.map(line).toLine());
    };
    for (const RulerTick &u : ticksBetween(area.left(), area.right(), steps))
        add(u, {u.value, area.top(), u.value, area.bottom()});
    for (const RulerTick &v : ticksBetween(area.top(), area.bottom(), steps))
        add(v, {area.left(), v.value, area.right(), v.value});
    // Minor lines go first, so that the major ones cover them where they cross.
    painter.setPen(QColor(50, 30, 50));
    painter.drawLines(minor);
    painter.setPen(QColor(100, 60, 100));
    painter.drawLines(major);
}

} // namespace

void Scene::setReferenceImageIDs(int topId, int frontId, int sideId)
{
    referenceImageIds = {topId, frontId, sideId};
    update();
}

void Scene::setReferenceImageID(int view, int Id)
{
    // Values out of range are ignored; such a view would index outside the array.
    if (view < 0 || view >= SHOW_IMAGE_VIEWS || Id < 0 || Id >= SHOW_IMAGES)
        return;
    referenceImageIds[size_t(view)] = Id;
    update();
}

void Scene::drawReferences(QPainter &painter, const DrawingArea &area) const
{
    const std::optional<ReferencePlane> plane = planeOf(plotProjection.toPlot());
    // toDevice() divides by the area's width and height, which an invalid area may have as 0.
    if (!plane || !area.isValid())
        return;
    const QTransform plotToPixels = area.toDevice();
    drawReferenceImage(painter, *plane, plotToPixels);
    if (options & ShowDimensionsGrid)
        drawGrid(painter, *plane, plotToPixels, area.scene);
}

} // namespace Plot
