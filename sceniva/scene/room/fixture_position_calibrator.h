#pragma once
// Finds where a moving head hangs and how it is turned. It is told four places on the stage, which go round a
// rectangle, and the angles with which the head's beam hits each of them.

#include <vector>

#include <QObject>
#include <QString>
#include <QVector3D>

namespace fixtureCalibrator
{

struct PanTiltAngles {
    float pan = 0, tilt = 0; // degrees
};

struct CalibrationResult {
    float x = 0, y = 0, z = 0;
    float rotationX = 0, rotationY = 0, rotationZ = 0; // degrees, turned as stage items are
    bool valid = false;
    bool accurate = false; // the beams miss by less than 5 cm
    bool panInverted = false;
};

class FixturePositionCalibrator : public QObject
{
    Q_OBJECT

public:
    explicit FixturePositionCalibrator(std::vector<QVector3D> targetPoints = {}, QObject *parent = nullptr);

    void setTargetPoints(std::vector<QVector3D> points);
    // `pivotOffset`: how far the head's origin lies above the point that it turns about, which may also lie
    // ahead. What is wrong with the angles is added to the report. Numbers that lead nowhere can give a place
    // that is NaN.
    CalibrationResult solve(const std::vector<PanTiltAngles> &angles, QString &report, float pivotOffset,
                            float pivotAhead = 0);
    // For finding faults: the four curves whose zeros are the first guesses, as lines on standard output.
    void printResidualCurves(const std::vector<PanTiltAngles> &angles) const;

    // Of the last solve.
    float meanResidual = 0; // how far the beams missed
    bool panInverted = false;

private:
    bool checkMeasurements(const std::vector<PanTiltAngles> &angles, QString &report);

    std::vector<QVector3D> targetPoints;
};

} // namespace fixtureCalibrator
