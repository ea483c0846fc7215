/*
 * Keeps three angles and derives from them the matrices between plot and room. Every accepted
 * change of an angle goes through recompute(), which also drops the view and object transforms.
 * Those affect view(), full() and viewDirection(), but not toRoom() and toPlot().
 */
#include "sceniva/plot/plot_projection.h"

#include <QtMath>
#include <cmath>

void PlotProjection::recompute()
{
    plotToRoom = {};
    plotToRoom.rotate(aboutUp, 0, 1, 0);
    plotToRoom.rotate(180 + tilt, 1, 0, 0);
    // A plot point is turned by this one first, then tilted, then turned about the room's y axis.
    plotToRoom.rotate(aboutView + (turned ? 90 : 0), 0, 0, 1);
    // For pure rotations the transpose is the inverse.
    roomToPlot = plotToRoom.transposed();
    setViewTransform({});
}

void PlotProjection::setViewTransform(const QMatrix4x4 &matrix)
{
    combined = plotToRoom * matrix;
    // So an object transform has to be set after the view transform.
    objectTransform = {};
}

void PlotProjection::setObjectTransform(const QMatrix4x4 &matrix)
{
    objectTransform = matrix;
}

void PlotProjection::setLandscape(bool landscape)
{
    turned = landscape;
    recompute();
}

void PlotProjection::setRotation(float degrees)
{
    // An unchanged angle returns early and so keeps the view transform.
    if (!qFuzzyCompare(degrees, aboutView))
        setAngles(tilt, aboutUp, degrees);
}

void PlotProjection::setAzimuth(float degrees)
{
    if (!qFuzzyCompare(degrees, aboutUp))
        setAngles(tilt, degrees, aboutView);
}

void PlotProjection::setElevation(float degrees)
{
    if (!qFuzzyCompare(degrees, tilt))
        setAngles(degrees, aboutUp, aboutView);
}

void PlotProjection::setAngles(float elevation, float azimuth, float rotation)
{
    // The sum is not finite if any of the three isn't. The old view then stays.
    if (!std::isfinite(elevation + azimuth + rotation))
        return;
    tilt = elevation;
    aboutUp = azimuth;
    aboutView = rotation;
    recompute();
}

void PlotProjection::loadPreset(Plot::Elevation preset)
{
    // Values beyond ELEVATION_DEFAULT change nothing.
    if (preset == Plot::ELEVATION_FRONT)
        setAngles(0, 0, 0);
    else if (preset == Plot::ELEVATION_SIDE)
        setAngles(0, -90, 0);
    else if (preset <= Plot::ELEVATION_DEFAULT)
        setAngles(-90, 0, 0);
}

void PlotProjection::alignWith(const QMatrix4x4 &objectRotation)
{
    // When the view is straight up or down, azimuth and rotation are the same turn, and the general formulas
    // give noise.
    constexpr float upright = 0.999999f;
    const auto angle = [](float y, float x) { return qRadiansToDegrees(std::atan2(y, x)); };
    QMatrix4x4 m = objectRotation;
    m.rotate(-90, 1, 0, 0);
    // m(1, 2) is the height of the object's y axis. An unturned object has 1 there and gives the
    // plan: -90, 0, 0. These two cases also keep the argument of asin() in range.
    if (m(1, 2) < -upright)
        setAngles(90, angle(m(0, 1), m(0, 0)), 0);
    else if (m(1, 2) > upright)
        setAngles(-90, angle(-m(0, 1), m(0, 0)), 0);
    else
        setAngles(-qRadiansToDegrees(std::asin(m(1, 2))), angle(m(0, 2), m(2, 2)), -angle(m(1, 0), m(1, 1)));
}

QVector3D PlotProjection::moveUnder(const QVector3D &inRoom, const QPointF &inPlot) const
{
    // In a plan, bringing (1, 5, 2) under the plot point (4, 3) gives the move (3, 0, 1), and the
    // height of 5 stays.
    return roomPoint(inPlot - plotPoint(inRoom));
}
