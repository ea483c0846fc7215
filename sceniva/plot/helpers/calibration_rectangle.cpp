/*
 * Draws the calibration rectangle as a dotted outline with six labels, for its corners and its two
 * lengths. A change of the data leads through updatePos() to applyProjection(), which stores the
 * projection, projects the corners, sets the outline and lays out the labels. After a zoom
 * layoutLabels() is enough, as it computes the corners again from the stored projection.
 */
#include "sceniva/plot/helpers/calibration_rectangle.h"

#include <algorithm>

#include "engine/show/items/placement.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/calibration_rectangle_data.h"
#include "sceniva/scene/hooks.h"

namespace Plot
{

CalibrationRectangle::CalibrationRectangle(QObject *parent) : QObject(parent)
{
    using Data = Vis::CalibrationRectangleData;
    const Data *data = vis_calibration_rectangle_data();
    setPen(hairline(Qt::yellow, Qt::DotLine));
    // There is no scene yet, so only the visibility is set here. The outline stays empty until
    // updatePos() or applyProjection() runs.
    setVisible(data->isActive());
    connect(data, &Data::allChanged, this, &CalibrationRectangle::updatePos);
    connect(data, &Data::activeChanged, this, &CalibrationRectangle::updateActive);
    for (QGraphicsSimpleTextItem *&label : labels) {
        label = new QGraphicsSimpleTextItem(this);
        label->setBrush(Qt::yellow);
        label->setPen(QPen(Qt::black));
        label->setFont(QFont(QFont().family(), 20));
    }
}

void CalibrationRectangle::updateActive(bool active)
{
    setVisible(active);
}

void CalibrationRectangle::updatePos()
{
    if (const auto *plot = qobject_cast<Scene *>(scene()))
        applyProjection(plot->projection());
}

std::array<QVector3D, 4> CalibrationRectangle::corners() const
{
    const Vis::CalibrationRectangleData &data = *vis_calibration_rectangle_data();
    // Read from the last factor to the first: a corner is turned about the rectangle's centre,
    // moved to its place in the room and then taken into the plot.
    QMatrix4x4 toPlot = shownProjection.toPlot();
    toPlot.translate(data.position());
    toPlot *= item_rotation({data.xRotation(), data.yRotation(), data.zRotation()});
    const float x = data.width() / 2, z = data.length() / 2;
    // In the order of Corner, which also goes once round the outline. A width of 4 and a length of
    // 2 put USR at (-2, 0, -1) and DSL at (2, 0, 1) before the turn.
    const std::array<QVector3D, 4> points = {toPlot.map(QVector3D(-x, 0, -z)),
                                             toPlot.map(QVector3D(-x, 0, z)), toPlot.map(QVector3D(x, 0, z)),
                                             toPlot.map(QVector3D(x, 0, -z))};
    const bool drawable = std::ranges::all_of(points, [](const QVector3D &p) { return isDrawable(p); });
    // One corner that can't be drawn is enough to collapse all four to the origin.
    return drawable ? points : std::array<QVector3D, 4>();
}

void CalibrationRectangle::applyProjection(const PlotProjection &projection)
{
    // Has to come first, since corners() reads it.
    shownProjection = projection;
    QPolygonF outline;
    for (const QVector3D &corner : corners())
        outline.append(corner.toPointF());
    setPolygon(outline);
    layoutLabels();
}

void CalibrationRectangle::layoutLabels()
{
    constexpr float scale_without_view = 100;
    const auto *plot = qobject_cast<Scene *>(scene());
    if (!plot)
        return;
    // A view scale of 1 counts as no view yet.
    const qreal scale = qFuzzyCompare(plot->viewScale(), 1.0f) ? scale_without_view : plot->viewScale();
    const Vis::CalibrationRectangleData &data = *vis_calibration_rectangle_data();
    const auto metres = [](float length) { return QString::number(length, 'f', 2) + "m"; };
    const std::array<QVector3D, 4> at = corners();
    const std::pair<QString, QVector3D> texts[] = {{"DSR", at[DSR]},
                                                   {"USR", at[USR]},
                                                   {"USL", at[USL]},
                                                   {"DSL", at[DSL]},
                                                   {metres(data.width()), (at[DSR] + at[DSL]) / 2},
                                                   {metres(data.length()), (at[DSR] + at[USR]) / 2}};
    for (size_t i = 0; i < labels.size(); ++i) {
        const auto &[text, anchor] = texts[i];
        labels[i]->setText(text);
        labels[i]->setScale(1 / scale);
        // The centre of the text goes on the anchor. It is in the label's own units, so at a scale
        // of 50 a centre 30 units in moves the label by 0.6 m. The text has to be set before, as
        // it decides the size.
        labels[i]->setPos(anchor.toPointF() - labels[i]->boundingRect().center() / scale);
        // Depth grows into the page, so the nearest label gets the highest value.
        // hideCoveredLabels() compares these.
        labels[i]->setZValue(-anchor.z());
        // An earlier layout may have hidden it.
        labels[i]->show();
    }
    hideCoveredLabels();
}

// Of two overlapping labels the one nearer to the viewer stays.
void CalibrationRectangle::hideCoveredLabels()
{
    // At equal depth the later label goes, so a corner's name wins over a length.
    for (size_t i = 0; i < labels.size(); ++i)
        for (size_t j = i + 1; j < labels.size(); ++j)
            if (labels[i]->sceneBoundingRect().intersects(labels[j]->sceneBoundingRect()))
                labels[labels[i]->zValue() < labels[j]->zValue() ? i : j]->hide();
}

} // namespace Plot
