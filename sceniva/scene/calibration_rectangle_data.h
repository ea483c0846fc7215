#pragma once
// The rectangle on the stage whose corners the calibration palettes aim at. There is one, on the GUI thread:
// see hooks.h.

#include <QObject>
#include <QVector3D>

namespace Vis
{

class CalibrationRectangleData : public QObject
{
    Q_OBJECT

public:
    bool isActive() const { return active; }
    QVector3D position() const { return pos; }
    float xRotation() const { return xRot; } // degrees; turned as stage items are
    float yRotation() const { return yRot; }
    float zRotation() const { return zRot; }
    float length() const { return lengthZ; } // along its own z
    float width() const { return widthX; }

signals:
    void activeChanged(bool active);
    void allChanged(QVector3D pos, float xRot, float yRot, float zRot, float length, float width);

public slots:
    void setAll(QVector3D pos, float xRot, float yRot, float zRot, float length, float width);
    void setActive(bool active);

private:
    bool active = false;
    QVector3D pos;
    float xRot = 0, yRot = 0, zRot = 0;
    float widthX = 5, lengthZ = 5;
};

} // namespace Vis
