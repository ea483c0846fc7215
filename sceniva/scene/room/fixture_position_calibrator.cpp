#include "sceniva/scene/room/fixture_position_calibrator.h"

#include <algorithm>
#include <array>
#include <cmath>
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

Pyramid pyramid_of(const Four &beams, const Four &targets)
{
    return {beams[0].dot(beams[1]),
            beams[1].dot(beams[2]),
            beams[2].dot(beams[0]),
            (targets[0] - targets[1]).squaredNorm(),
            (targets[1] - targets[2]).squaredNorm(),
            (targets[2] - targets[0]).squaredNorm()};
}

// With edge 1 of a length, each neighbour can end in two places.
double neighbour(double edge, double cosine, double side, int sign)
{
    return edge * cosine + sign * std::sqrt(std::max(edge * edge * (cosine * cosine - 1) + side, 0.0));
}

// The lengths of the edges with which the third side fits best. A few are near the right ones, which the fit
// of all four beams then finds; looking for exact ones misses some where two lie close together.
std::vector<Vector3d> possible_edges(const Pyramid &p)
{
    constexpr int steps = 200;
    const double longest =
        std::sqrt(std::min(p.side12 / (1 - p.cos12 * p.cos12), p.side01 / (1 - p.cos01 * p.cos01)));
    std::vector<Vector3d> possible;
    for (int sign0 : {1, -1}) {
        for (int sign2 : {1, -1}) {
            std::array<Vector3d, steps + 1> edges;
            std::array<double, steps + 1> errors;
            for (int i = 0; i <= steps; ++i) {
                const double edge = longest * i / steps;
                const double edge0 = neighbour(edge, p.cos01, p.side01, sign0);
                const double edge2 = neighbour(edge, p.cos12, p.side12, sign2);
                edges[i] = {edge0, edge, edge2};
                errors[i] = std::fabs(edge0 * edge0 + edge2 * edge2 - 2 * edge0 * edge2 * p.cos20 - p.side20);
            }
            for (int i = 1; i <= steps; ++i)
                if (errors[i] <= errors[i - 1] && (i == steps || errors[i] <= errors[i + 1]) &&
                    edges[i].minCoeff() > 0)
                    possible.push_back(edges[i]);
        }
    }
    return possible;
}

Pose triangle_frame(const Three &corners)
{
    const Vector3d centre = (corners[0] + corners[1] + corners[2]) / 3;
    const Vector3d u = (corners[0] - centre).normalized();
    const Vector3d w = (corners[0] - corners[1]).cross(corners[2] - corners[1]).normalized();
    Pose frame = Pose::Identity();
    frame.linear() << u, w.cross(u), w;
    frame.translation() = centre;
    return frame;
}

std::vector<Pose> first_poses(const Four &beams, const Four &targets)
{
    const Pyramid p = pyramid_of(beams, targets);
    const Pose stage = triangle_frame({targets[0], targets[1], targets[2]});
    std::vector<Pose> poses;
    for (const Vector3d &edges : possible_edges(p))
        poses.push_back(
            stage *
            triangle_frame({edges[0] * beams[0], edges[1] * beams[1], edges[2] * beams[2]}).inverse());
    return poses;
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

Fit refined(Pose pose, const Four &beams, const Four &targets, int steps)
{
    Fit fit;
    for (int step = 0; step < steps; ++step) {
        Eigen::Matrix<double, 3 * MEASUREMENTS, 6> jacobian;
        Eigen::Matrix<double, 3 * MEASUREMENTS, 1> residuals;
        fit.meanResidual = 0;
        for (size_t i = 0; i < MEASUREMENTS; ++i) {
            const Vector3d beam = pose.linear() * beams[i];
            const Vector3d reached = beam.dot(targets[i] - pose.translation()) * beam;
            const Vector3d residual = targets[i] - (pose.translation() + reached);
            const auto row = Eigen::Index(3 * i);
            residuals.segment<3>(row) = residual;
            jacobian.block<3, 3>(row, 0).setIdentity();
            jacobian.block<3, 3>(row, 3) << 0, -reached.z(), reached.y(), //
                reached.z(), 0, -reached.x(),                             //
                -reached.y(), reached.x(), 0;
            fit.meanResidual += residual.norm() / MEASUREMENTS;
        }
        const Eigen::Matrix<double, 6, 6> square = jacobian.transpose() * jacobian;
        pose = update_of(square.partialPivLu().solve(jacobian.transpose() * residuals)) * pose;
    }
    fit.pose = pose;
    return fit;
}

double angular_error(const Pose &pose, const Four &beams, const Four &targets)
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
    for (const Pose &first : first_poses(beams, targets)) {
        const Pose pose = refined(first, beams, targets, toCompare).pose;
        const double error = angular_error(pose, beams, targets);
        if (error < leastError) {
            leastError = error;
            best = pose;
        }
    }
    return refined(best, beams, targets, toFinish);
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

CalibrationResult FixturePositionCalibrator::solve(const std::vector<PanTiltAngles> &angles, QString &report,
                                                   float pivotOffset) const
{
    if (angles.size() != MEASUREMENTS || targetPoints.size() != MEASUREMENTS)
        return {};
    if (has_duplicates(angles)) {
        report += "Error: duplicated pan and tilt values";
        return {};
    }
    Four beams, targets;
    for (size_t i = 0; i < MEASUREMENTS; ++i) {
        beams[i] = beam_direction(angles[i]);
        targets[i] = {targetPoints[i].x(), targetPoints[i].y(), targetPoints[i].z()};
    }
    const Sense sense = sense_of(beams);
    if (sense == CROSSED) {
        report += "Error: palettes are in wrong order";
        return {};
    }
    if (sense == MIRRORED)
        report += "Warning: pan might be inverted, or left and right incorrect";

    constexpr double tolerance = 0.05;
    const Fit fit = best_fit(beams, targets);
    const Vector3d place = fit.pose * Vector3d(0, pivotOffset, 0);
    CalibrationResult result;
    result.x = float(place.x());
    result.y = float(place.y());
    result.z = float(place.z());
    set_rotation(result, fit.pose.linear());
    result.valid = true;
    result.accurate = fit.meanResidual < tolerance;
    result.panInverted = sense == MIRRORED;
    return result;
}

} // namespace fixtureCalibrator
