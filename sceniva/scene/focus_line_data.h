#pragma once
// The line, or the point, that heads are focused on. The user drags it in the plot or a 3D view, and consoles
// can send it. There is one, on the GUI thread: see hooks.h.

#include <QObject>
#include <QVector3D>

struct FocusLineRecord;

namespace Vis
{

class FocusLineData : public QObject
{
    Q_OBJECT

public:
    FocusLineData();

    bool isActive() const { return active; }
    bool isLine() const { return line; }
    QVector3D position() const { return place; }
    float yRotation() const { return turnY; }
    float zRotation() const { return turnZ; }
    float length() const { return extent; }
    QVector3D endPoint1() const { return end1; }
    QVector3D endPoint2() const { return end2; }

    void announce(); // sends the signals of the line anew

signals:
    void activeChanged(bool active);
    void isLineChanged(bool isLine);
    void cleared();
    void allChanged(QVector3D position, float yRotation, float zRotation, float length, bool isLine);
    void xPositionChanged(float x);
    void yPositionChanged(float y);
    void zPositionChanged(float z);
    void yRotationChanged(float degrees);
    void zRotationChanged(float degrees);
    void lengthChanged(float length);
    void lineChanged(QVector3D end1, QVector3D end2); // draw it there
    void recalcLine(QVector3D end1, QVector3D end2);  // focus the selected heads on it

    // updateKes: the console gets the new state too. False for what came from there.
public slots:
    void setActive(bool active, bool updateKes = true); // stays active while somebody edits it
    void setIsLine(bool isLine, bool updateKes = true, bool forceSetAll = false);
    void setAll(QVector3D position, float yRotation, float zRotation, float length, bool isLine,
                bool updateKes, bool updateEndpoints);
    void resetData(bool point = true);
    void clearData();

    void setPosition(QVector3D position);
    void setXPosition(float x);
    void setYPosition(float y);
    void setZPosition(float z);
    void setYRotation(float degrees);
    void setZRotation(float degrees);
    void setLength(float length);

    // These change a value by steps of an encoder: a quarter of a metre, or a degree.
    void adjustXPosition(float steps);
    void adjustYPosition(float steps);
    void adjustZPosition(float steps);
    void adjustYRotation(float steps);
    void adjustZRotation(float steps);
    void adjustLength(float steps);

    // These change a value to the next round number.
    void bumpXPosition(bool up);
    void bumpYPosition(bool up);
    void bumpZPosition(bool up);
    void bumpYRotation(bool up);
    void bumpZRotation(bool up);
    void bumpLength(bool up);

    void mirrorLine(); // to the other side of the stage

    void incEditors(); // somebody drags it
    void decEditors();

    void setV1(QVector3D end1);
    void setV2(QVector3D end2);
    void setEndpoints(QVector3D end1, QVector3D end2, bool alwaysSend);

private slots:
    void checkEditorCount();

private:
    void change(QVector3D position, float yRotation, float zRotation, float length);
    void sendToConsole(bool active) const;
    void updateEnds();

    bool active = false;
    bool line = false;
    QVector3D place;
    float turnY = 0, turnZ = 0; // degrees
    float extent = 5;
    bool editCheckPending = false;
    int editors = 0;
    QVector3D end1{-2.5f, 0, 0}, end2{2.5f, 0, 0};
};

} // namespace Vis
