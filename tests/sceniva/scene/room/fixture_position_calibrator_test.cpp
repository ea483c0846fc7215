/*
 * Checks that the calibrator finds where a head hangs and how it is turned from the pan and tilt
 * values that aim it at four markers. The tests go the opposite way first: they choose a pivot and
 * a rotation, compute the angles such a head would need, and let the solver recover the placement.
 * Spoilt angles then show which errors and warnings it reports.
 */
#include "sceniva/scene/room/fixture_position_calibrator.h"

#include <cmath>
#include <random>

#include <QMatrix4x4>
#include <QtMath>
#include <gtest/gtest.h>

using namespace fixtureCalibrator;

namespace
{

// Round the stage, as the user measures it.
const std::vector<QVector3D> markers = {{-3, 0, 2}, {-3, 0, -2}, {3, 0, -2}, {3, 0, 2}};

QMatrix4x4 turned(float x, float y, float z)
{
    QMatrix4x4 matrix;
    // Each call multiplies from the right, so a vector is turned about z first, then x, then y.
    // The angles found by the solver are put together in the same order.
    matrix.rotate(y, 0, 1, 0);
    matrix.rotate(x, 1, 0, 0);
    matrix.rotate(z, 0, 0, 1);
    return matrix;
}

// What a head with its pivot there has to be set to.
std::vector<PanTiltAngles> measured(const QVector3D &pivot, const QMatrix4x4 &rotation)
{
    std::vector<PanTiltAngles> angles;
    for (const QVector3D &marker : markers) {
        // The inverse rotation expresses the beam in the head's own axes. Straight down, (0, -1,
        // 0), gives tilt 0; along -z gives pan 0 and tilt 90.
        const QVector3D beam = rotation.inverted().mapVector(marker - pivot).normalized();
        angles.push_back({float(qRadiansToDegrees(std::atan2(beam.x(), -beam.z()))),
                          float(qRadiansToDegrees(std::acos(-beam.y())))});
    }
    return angles;
}

CalibrationResult solve(const std::vector<PanTiltAngles> &angles, QString &report, float offset = 0)
{
    return FixturePositionCalibrator(markers).solve(angles, report, offset);
}

} // namespace

TEST(FixturePositionCalibrator, FindsHeadsAboveTheStage)
{
    // A fixed seed repeats the same heads in each run, so a failing index can be looked at again.
    std::mt19937 random(5);
    const auto between = [&random](float a, float b) {
        return std::uniform_real_distribution<float>(a, b)(random);
    };
    for (int i = 0; i < 50; ++i) {
        const QVector3D pivot(between(-10, 10), between(3, 12), between(-10, 10));
        const QVector3D angles(between(-30, 30), between(-180, 180), between(-30, 30));
        const QMatrix4x4 rotation = turned(angles.x(), angles.y(), angles.z());
        QString report;
        const CalibrationResult found = solve(measured(pivot, rotation), report, 0.4f);
        // Stops here on failure, since the numbers of an invalid result mean nothing.
        ASSERT_TRUE(found.valid && found.accurate) << i << qPrintable(report);
        EXPECT_FALSE(found.panInverted);
        EXPECT_EQ(report, "");
        // The solver answers with the origin, which lies 0.4 from the pivot along the head's own y
        // axis.
        const QVector3D origin = pivot + rotation.mapVector({0, 0.4f, 0});
        EXPECT_LT((QVector3D(found.x, found.y, found.z) - origin).length(), 0.02f) << i;
        // Compares matrices because different angles can describe one rotation, such as 180 and
        // -180 about y.
        const QMatrix4x4 difference = turned(found.rotationX, found.rotationY, found.rotationZ) - rotation;
        for (int j = 0; j < 16; ++j)
            EXPECT_LT(std::fabs(difference.constData()[j]), 0.01f) << i;
    }
}

TEST(FixturePositionCalibrator, TellsWhatIsWrong)
{
    const std::vector<PanTiltAngles> good = measured({0, 6, 1}, {});
    std::vector<PanTiltAngles> twice = good, crossed = good, mirrored = good;
    twice[2] = twice[0];
    std::swap(crossed[1], crossed[2]);
    // Negating each pan still describes a placement that can be solved, so this is a warning and
    // not an error.
    for (PanTiltAngles &angles : mirrored)
        angles.pan = -angles.pan;

    QString report;
    EXPECT_FALSE(solve(twice, report).valid);
    EXPECT_EQ(report, "Error: duplicated pan and tilt values");
    report.clear();
    EXPECT_FALSE(solve(crossed, report).valid);
    EXPECT_EQ(report, "Error: palettes are in wrong order");
    report.clear();
    const CalibrationResult found = solve(mirrored, report);
    EXPECT_TRUE(found.valid && found.panInverted);
    EXPECT_EQ(report, "Warning: pan might be inverted, or left and right incorrect");

    std::vector<PanTiltAngles> rough = good;
    // One corner is 15 degrees off, so no placement fits all four.
    rough[0].tilt += 15;
    report.clear();
    EXPECT_FALSE(solve(rough, report).accurate);
    // Two measurements can't be matched to four markers.
    EXPECT_FALSE(solve({good[0], good[1]}, report).valid);
}
