#pragma once
// The rectangle on the stage that heads are calibrated by, with its corners' names and its two lengths. It
// only shows Vis::CalibrationRectangleData.

#include <array>

#include <QGraphicsPolygonItem>
#include <QObject>

#include "sceniva/plot/plot_projection.h"

namespace Plot
{

class CalibrationRectangle : public QObject, public QGraphicsPolygonItem
{
    Q_OBJECT

public:
    explicit CalibrationRectangle(QObject *parent = nullptr);

    int type() const override { return TYPE_CALIBRATION_RECTANGLE; }
    void applyProjection(const PlotProjection &projection);
    void layoutLabels(); // after a zoom

public slots:
    void updatePos();
    void updateActive(bool active);

private:
    enum Corner { USR, DSR, DSL, USL };
    std::array<QVector3D, 4> corners() const; // in the plot, with their depth
    void hideCoveredLabels();

    std::array<QGraphicsSimpleTextItem *, 6> labels;
    PlotProjection shownProjection;
};

} // namespace Plot
