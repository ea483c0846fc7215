#include "sceniva/scene/room/fixture_position_calibrator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <limits>

#include <Eigen/Dense>

namespace fixtureCalibrator
{

namespace
{

constexpr size_t MEASUREMENTS = 4;
constexpr double DEGREE = M_PI / 180;

using Eigen::Matrix3d;
using Eigen::Vector3d;
using Pose = Eigen::Isometry3d; // from the head to the room
using Three = std::array<Vector3d, 3>;
using Four = std::array<Vector3d, MEASUREMENTS>;

// Where the beam goes, as the head sees it: down at pan and tilt 0.
Vector3d beam_direction(const PanTiltAngles &angles)
{
    const double pan = angles.pan * DEGREE, tilt = angles.tilt * DEGREE;
    return {std::sin(pan) * std::sin(tilt), -std::cos(tilt), -std::cos(pan) * std::sin(tilt)};
}

Four own_beams(const std::vector<PanTiltAngles> &angles)
{
    Four beams;
    std::ranges::transform(angles, beams.begin(), beam_direction);
    return beams;
}

Four as_vectors(const std::vector<QVector3D> &points)
{
    Four vectors;
    std::ranges::transform(points, vectors.begin(),
                           [](const QVector3D &p) { return Vector3d(p.x(), p.y(), p.z()); });
    return vectors;
}

double angle_between(const Vector3d &a, const Vector3d &b)
{
    return std::acos(std::clamp(a.normalized().dot(b.normalized()), -1.0, 1.0));
}

// ---- What was measured -----------------------------------------------------------------------------------

bool almost_equal(float a, float b)
{
    return std::fabs(a - b) * 100000 <= std::min(std::fabs(a), std::fabs(b));
}

bool has_duplicates(const std::vector<PanTiltAngles> &angles)
{
    for (size_t i = 0; i < angles.size(); ++i)
        for (size_t j = i + 1; j < angles.size(); ++j)
            if (almost_equal(angles[i].pan, angles[j].pan) && almost_equal(angles[i].tilt, angles[j].tilt))
                return true;
    return false;
}

// Beams that go round a rectangle all turn to the same side: to the other one when pan is inverted.
enum Sense { PLAIN, MIRRORED, CROSSED };

Sense sense_of(const Four &beams)
{
    int forwards = 0, backwards = 0;
    for (size_t i = 0; i < MEASUREMENTS; ++i) {
        const double volume =
            beams[i].dot(beams[(i + 1) % MEASUREMENTS].cross(beams[(i + 2) % MEASUREMENTS]));
        forwards += volume > 0;
        backwards += volume < 0;
    }
    return forwards == MEASUREMENTS ? PLAIN : backwards == MEASUREMENTS ? MIRRORED : CROSSED;
}

// ---- First guesses: the pyramid of the first three beams -------------------------------------------------

// Its apex is the head, its edges are the beams. Known are the angles at the apex and the base's sides.
struct Pyramid {
    double cos01, cos12, cos20;
    double side01, side12, side20; // squared
};

Vector3d rayAngles(const Four &beams)
{
    return {angle_between(beams[0], beams[1]), angle_between(beams[1], beams[2]),
            angle_between(beams[2], beams[0])};
}

Vector3d sideLengths(const Four &targets)
{
    return {(targets[0] - targets[1]).norm(), (targets[1] - targets[2]).norm(),
            (targets[2] - targets[0]).norm()};
}

Pyramid pyramid_of(const Four &beams, const Four &targets)
{
    const Vector3d cosines = rayAngles(beams).array().cos(), sides = sideLengths(targets).cwiseAbs2();
    return {cosines[0], cosines[1], cosines[2], sides[0], sides[1], sides[2]};
}

// The greatest length of edge 1: with a longer one the beams beside it would miss their corners.
double longest_edge(const Pyramid &p)
{
    return std::sqrt(std::min(p.side12 / (1 - p.cos12 * p.cos12), p.side01 / (1 - p.cos01 * p.cos01)));
}

// The length of an edge beside edge 1, when edge 1 has the length `edge`. Two lengths fit, and `sign` chooses
// one of them.
double neighbour(double edge, double cosine, double side, int sign)
{
    return edge * cosine + sign * std::sqrt(std::max(edge * edge * (cosine * cosine - 1) + side, 0.0));
}

// The two bits of a branch stand for the signs of edges 0 and 2.
constexpr int BRANCHES = 4;

Vector3d edges_of(const Pyramid &p, int branch, double edge)
{
    return {neighbour(edge, p.cos01, p.side01, branch % 2 ? 1 : -1), edge,
            neighbour(edge, p.cos12, p.side12, branch / 2 ? 1 : -1)};
}

// How far the square of the third side is off when edge 1 has the length `edge`.
double p3pResidual(const Pyramid &p, int branch, double edge)
{
    const Vector3d e = edges_of(p, branch, edge);
    return e[0] * e[0] + e[2] * e[2] - 2 * e[0] * e[2] * p.cos20 - p.side20;
}

// The lengths of edge 1 with which the third side fits best. A few are near the right ones, which the fit of
// all four beams then finds; looking for exact ones misses some where two lie close together.
std::vector<double> p3pRoots(const Pyramid &p, int branch)
{
    constexpr int steps = 200;
    const double step = longest_edge(p) / steps;
    std::array<double, steps + 1> errors;
    for (int i = 0; i <= steps; ++i)
        errors[i] = std::fabs(p3pResidual(p, branch, i * step));
    std::vector<double> roots;
    for (int i = 1; i <= steps; ++i)
        if (errors[i] <= errors[i - 1] && (i == steps || errors[i] <= errors[i + 1]))
            roots.push_back(i * step);
    return roots;
}

std::vector<Vector3d> p3pSolutions(const Pyramid &p)
{
    std::vector<Vector3d> solutions;
    for (int branch = 0; branch < BRANCHES; ++branch)
        for (const double root : p3pRoots(p, branch))
            if (const Vector3d edges = edges_of(p, branch, root); edges.minCoeff() > 0)
                solutions.push_back(edges);
    return solutions;
}

Pose triangleFrame(const Three &corners)
{
    const Vector3d centre = (corners[0] + corners[1] + corners[2]) / 3;
    const Vector3d u = (corners[0] - centre).normalized();
    const Vector3d w = (corners[0] - corners[1]).cross(corners[2] - corners[1]).normalized();
    Pose frame = Pose::Identity();
    frame.linear() << u, w.cross(u), w;
    frame.translation() = centre;
    return frame;
}

Pose poseFromSolution(const Four &beams, const Four &targets, const Vector3d &edges)
{
    return triangleFrame({targets[0], targets[1], targets[2]}) *
           triangleFrame({edges[0] * beams[0], edges[1] * beams[1], edges[2] * beams[2]}).inverse();
}

// ---- The best fit of all four beams ----------------------------------------------------------------------

struct Fit {
    Pose pose = Pose::Identity();
    double meanResidual = 0; // how far the beams missed before the last step
};

// The update turns about the room's origin.
Pose update_of(const Eigen::Matrix<double, 6, 1> &step)
{
    constexpr double none = 0.00001;
    const Vector3d turn = -step.tail<3>();
    Pose update = Pose::Identity();
    if (turn.norm() > none)
        update.linear() = Eigen::AngleAxisd(turn.norm(), turn.normalized()).toRotationMatrix();
    update.translation() = step.head<3>();
    return update;
}

using Distances = std::array<double, MEASUREMENTS>;
using Residuals = Eigen::Matrix<double, 3, MEASUREMENTS>; // a column for each beam
using Jacobian = Eigen::Matrix<double, 3 * MEASUREMENTS, 6>;

Four beamDirections(const Pose &pose, Four beams)
{
    for (Vector3d &beam : beams)
        beam = pose.linear() * beam;
    return beams;
}

// The distances along the beams to where each comes nearest to its target.
Distances beamDistances(const Pose &pose, const Four &directions, const Four &targets)
{
    Distances distances;
    for (size_t i = 0; i < MEASUREMENTS; ++i)
        distances[i] = directions[i].dot(targets[i] - pose.translation());
    return distances;
}

Residuals residuals(const Pose &pose, const Four &directions, const Four &targets, const Distances &distances)
{
    Residuals misses;
    for (size_t i = 0; i < MEASUREMENTS; ++i)
        misses.col(Eigen::Index(i)) = targets[i] - (pose.translation() + distances[i] * directions[i]);
    return misses;
}

Jacobian jacobian(const Four &directions, const Distances &distances)
{
    Jacobian rows;
    for (size_t i = 0; i < MEASUREMENTS; ++i) {
        const Vector3d reached = distances[i] * directions[i];
        const auto row = Eigen::Index(3 * i);
        rows.block<3, 3>(row, 0).setIdentity();
        rows.block<3, 3>(row, 3) << 0, -reached.z(), reached.y(), //
            reached.z(), 0, -reached.x(),                         //
            -reached.y(), reached.x(), 0;
    }
    return rows;
}

Fit refine(const Pose &first, const Four &beams, const Four &targets, int steps)
{
    Fit fit = {first};
    for (int step = 0; step < steps; ++step) {
        const Four directions = beamDirections(fit.pose, beams);
        const Distances distances = beamDistances(fit.pose, directions, targets);
        const Residuals misses = residuals(fit.pose, directions, targets, distances);
        const Jacobian slopes = jacobian(directions, distances);
        const Eigen::Matrix<double, 6, 6> square = slopes.transpose() * slopes;
        fit.meanResidual = misses.colwise().norm().mean();
        fit.pose = update_of(square.partialPivLu().solve(slopes.transpose() * misses.reshaped())) * fit.pose;
    }
    return fit;
}

double angularError(const Pose &pose, const Four &beams, const Four &targets)
{
    double sum = 0;
    for (size_t i = 0; i < MEASUREMENTS; ++i)
        sum += angle_between(pose.linear() * beams[i], targets[i] - pose.translation());
    return sum;
}

Fit best_fit(const Four &beams, const Four &targets)
{
    constexpr int toCompare = 20, toFinish = 1000; // steps
    Pose best = Pose::Identity();
    double leastError = std::numeric_limits<float>::max();
    for (const Vector3d &edges : p3pSolutions(pyramid_of(beams, targets))) {
        const Pose pose = refine(poseFromSolution(beams, targets, edges), beams, targets, toCompare).pose;
        const double error = angularError(pose, beams, targets);
        if (error < leastError) {
            leastError = error;
            best = pose;
        }
    }
    return refine(best, beams, targets, toFinish);
}

// Stage items turn about y, then x, then z.
void set_rotation(CalibrationResult &result, const Matrix3d &r)
{
    constexpr double upright = 0.9999999998;
    const double sine = r(1, 2);
    if (std::fabs(sine) > upright) {
        const double side = sine < 0 ? 1 : -1;
        result.rotationX = float(90 * side);
        result.rotationY = float(std::atan2(side * r(0, 1), r(0, 0)) / DEGREE);
        return;
    }
    result.rotationX = float(-std::asin(sine) / DEGREE);
    result.rotationY = float(std::atan2(r(0, 2), r(2, 2)) / DEGREE);
    result.rotationZ = float(std::atan2(r(1, 0), r(1, 1)) / DEGREE);
}

} // namespace

FixturePositionCalibrator::FixturePositionCalibrator(std::vector<QVector3D> targetPoints, QObject *parent)
    : QObject(parent), targetPoints(std::move(targetPoints))
{
}

void FixturePositionCalibrator::setTargetPoints(std::vector<QVector3D> points)
{
    targetPoints = std::move(points);
}

bool FixturePositionCalibrator::checkMeasurements(const std::vector<PanTiltAngles> &angles, QString &report)
{
    if (has_duplicates(angles)) {
        report += "Error: duplicated pan and tilt values";
        return false;
    }
    const Sense sense = sense_of(own_beams(angles));
    if (sense == CROSSED) {
        report += "Error: palettes are in wrong order";
        return false;
    }
    panInverted = sense == MIRRORED;
    if (panInverted)
        report += "Warning: pan might be inverted, or left and right incorrect";
    return true;
}

CalibrationResult FixturePositionCalibrator::solve(const std::vector<PanTiltAngles> &angles, QString &report,
                                                   float pivotOffset, float pivotAhead)
{
    panInverted = false;
    if (angles.size() != MEASUREMENTS || targetPoints.size() != MEASUREMENTS ||
        !checkMeasurements(angles, report))
        return {};

    constexpr double tolerance = 0.05;
    const Fit fit = best_fit(own_beams(angles), as_vectors(targetPoints));
    meanResidual = float(fit.meanResidual);
    const Vector3d place = fit.pose * Vector3d(0, pivotOffset, -pivotAhead);
    CalibrationResult result;
    result.x = float(place.x());
    result.y = float(place.y());
    result.z = float(place.z());
    set_rotation(result, fit.pose.linear());
    result.valid = true;
    result.accurate = fit.meanResidual < tolerance;
    result.panInverted = panInverted;
    return result;
}

void FixturePositionCalibrator::printResidualCurves(const std::vector<PanTiltAngles> &angles) const
{
    constexpr double step = 0.1, farthest = 1000; // metres; parallel beams have no longest edge
    if (angles.size() != MEASUREMENTS || targetPoints.size() != MEASUREMENTS)
        return;
    const Pyramid p = pyramid_of(own_beams(angles), as_vectors(targetPoints));
    for (int branch = 0; branch < BRANCHES; ++branch)
        for (int i = 0; i * step < std::min(longest_edge(p), farthest); ++i)
            printf("plot%d%d: %g %g\n", branch % 2, branch / 2, i * step, p3pResidual(p, branch, i * step));
}

} // namespace fixtureCalibrator
