#pragma once
// From where a plot looks at the room. Plot coordinates are metres: x to the right, y down the page, and the
// depth into it. The datum is the origin of both.

#include <QMatrix4x4>

#include "sceniva/plot/vocabulary.h"

class PlotProjection
{
public:
    PlotProjection() { recompute(); } // a plan

    bool landscape() const { return turned; }
    float rotation() const { return aboutView; } // all three in degrees
    float azimuth() const { return aboutUp; }
    float elevation() const { return tilt; } // -90 looks straight down

    void setLandscape(bool landscape); // a further quarter turn
    void setRotation(float degrees);
    void setAzimuth(float degrees);
    void setElevation(float degrees);
    void setAngles(float elevation, float azimuth, float rotation);
    void loadPreset(Plot::Elevation preset);
    void alignWith(const QMatrix4x4 &objectRotation); // looks down the object's own y axis
    void setViewTransform(const QMatrix4x4 &matrix);  // this and alignWith last until an angle changes
    void setObjectTransform(const QMatrix4x4 &matrix);

    const QMatrix4x4 &toRoom() const { return plotToRoom; }
    const QMatrix4x4 &toPlot() const { return roomToPlot; }
    const QMatrix4x4 &view() const { return combined; } // toRoom with the view transform
    QMatrix4x4 full() const { return combined * objectTransform; }

    QPointF plotPoint(const QVector3D &inRoom) const { return roomToPlot.map(inRoom).toPointF(); }
    QVector3D roomPoint(const QPointF &inPlot) const { return plotToRoom.map(QVector3D(inPlot)); } // depth 0
    QVector3D viewDirection() const { return combined.column(2).toVector3D(); }
    // The move that brings a place of the room under a point of the plot and leaves its depth alone.
    QVector3D moveUnder(const QVector3D &inRoom, const QPointF &inPlot) const;

private:
    void recompute();

    bool turned = false;
    float aboutView = 0, aboutUp = 0, tilt = -90;
    QMatrix4x4 objectTransform;
    QMatrix4x4 plotToRoom, roomToPlot, combined;
};
