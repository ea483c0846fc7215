/*
 * Works out the tilt that keeps a panning head on a straight line, the point where two lines pass
 * closest, and conversions between Euler angles and rotation vectors. pan_tilt_line_setup must
 * fill a PanTiltLine before pan_tilt_line_tilt reads it for each pan. The two rotation functions
 * must agree on the axis order and the sign of z.
 */
#include "engine/colour/rotation.h"

#include <algorithm>
#include <cmath>

#include <Eigen/Geometry>

namespace
{

constexpr double RADIANS = M_PI / 180;
constexpr int CENTRE = 0x8000; // of a 16-bit pan or tilt
constexpr double SMALL = 1e-5;

Eigen::Vector3d vectorOf(Vector3 v)
{
    return {v.x, v.y, v.z};
}

// The rotation vector counts z the other way round than the Euler angles.
Vector3 rotationVector(const Eigen::Vector3d &v)
{
    return {float(v.x()), float(v.y()), float(-v.z())};
}

} // namespace

void pan_tilt_line_setup(PanTiltLine &line, uint16_t pan1, uint16_t tilt1, uint16_t pan2, uint16_t tilt2,
                         PanTiltRange head)
{
    line.panScale = head.pan / 65535.0;
    line.tiltScale = head.tilt / 65535.0;
    double span = (pan2 - pan1) * line.panScale;
    bool sameSide = (tilt1 < CENTRE && tilt2 < CENTRE) || (tilt1 > CENTRE && tilt2 > CENTRE);
    // The tangent changes sign at the centre, so both ends must lie on one side of it. A tilt
    // range of 0 would make the scale a zero divisor in pan_tilt_line_tilt.
    line.valid = span < 180 && sameSide && head.tilt != 0;
    line.pan1 = pan1 * line.panScale;
    line.halfSpan = span / 2;
    line.cosHalfSpan = std::cos(line.halfSpan * RADIANS);
}

int pan_tilt_line_tilt(const PanTiltLine &line, uint16_t pan, uint16_t tilt)
{
    if (!line.valid)
        return tilt;
    double fromMiddle = line.halfSpan - pan * line.panScale + line.pan1;
    // At either end the cosines cancel and the tilt stays. Midway through a span of 90 degrees, 45
    // degrees of tilt become atan(0.707), about 35.3 degrees, or some 8559 steps from the centre
    // with a range of 270.
    double tangent = std::tan((tilt - CENTRE) * line.tiltScale * RADIANS) * line.cosHalfSpan /
                     std::cos(fromMiddle * RADIANS);
    return int(std::lround(std::atan(tangent) / RADIANS / line.tiltScale));
}

ClosestPoint line_closest_midpoint(Vector3 p1, Vector3 d1, Vector3 p2, Vector3 d2)
{
    const Eigen::Vector3d point1 = vectorOf(p1), way1 = vectorOf(d1), point2 = vectorOf(p2),
                          way2 = vectorOf(d2);
    const Eigen::Vector3d between = point1 - point2;
    double a = way1.dot(way1), b = way1.dot(way2), c = way2.dot(way2);
    double d = way1.dot(between), e = way2.dot(between);
    double apart = a * c - b * b;
    // The limit scales with both lengths, so only the angle counts: below about 0.02 degrees the
    // lines are taken as parallel. The negated test also catches NaN.
    if (!(apart > 1e-7 * a * c)) // parallel, or no direction at all
        return {};
    double t = (b * e - c * d) / apart, s = (a * e - b * d) / apart;
    Eigen::Vector3d middle = (point1 + t * way1 + point2 + s * way2) / 2;
    return {{float(middle.x()), float(middle.y()), float(middle.z())}, true};
}

Vector3 rotation_vector_to_euler(Vector3 rotation)
{
    const Eigen::Vector3d v(rotation.x, rotation.y, -rotation.z);
    const double angle = v.norm();
    const Eigen::Vector3d axis = angle > SMALL ? Eigen::Vector3d(v / angle) : Eigen::Vector3d::UnitX();
    const Eigen::Matrix3d r = Eigen::AngleAxisd(angle, axis).toRotationMatrix();

    // Looking straight up or down, yaw and roll turn about the same axis: yaw takes it all.
    constexpr double UPRIGHT = 0.9999999998;
    double pitch, yaw, roll = 0;
    // r(1, 2) is minus the sine of the pitch; near 1 or -1 the arguments of the usual atan2 calls
    // vanish. At pitch 90, yaw 50 with roll 20 comes back as yaw 30.
    if (r(1, 2) < -UPRIGHT) {
        pitch = M_PI / 2;
        yaw = std::atan2(r(0, 1), r(0, 0));
    } else if (r(1, 2) > UPRIGHT) {
        pitch = -M_PI / 2;
        yaw = std::atan2(-r(0, 1), r(0, 0));
    } else {
        pitch = -std::asin(r(1, 2));
        yaw = std::atan2(r(0, 2), r(2, 2));
        roll = std::atan2(r(1, 0), r(1, 1));
    }
    return {float(pitch / RADIANS), float(yaw / RADIANS), float(roll / RADIANS)};
}

Vector3 euler_to_rotation_vector(Vector3 euler)
{
    const Eigen::Matrix3d r = (Eigen::AngleAxisd(euler.y * RADIANS, Eigen::Vector3d::UnitY()) *
                               Eigen::AngleAxisd(euler.x * RADIANS, Eigen::Vector3d::UnitX()) *
                               Eigen::AngleAxisd(euler.z * RADIANS, Eigen::Vector3d::UnitZ()))
                                  .toRotationMatrix();
    const Eigen::Vector3d u(r(2, 1) - r(1, 2), r(0, 2) - r(2, 0), r(1, 0) - r(0, 1));
    // u is the axis times twice the sine of the angle, so it vanishes both at no turn and at half
    // a turn; the trace, 3 or -1, tells them apart. The clamp keeps rounding from handing acos a
    // value past 1.
    if (u.cwiseAbs().maxCoeff() > SMALL)
        return rotationVector(std::acos(std::clamp((r.trace() - 1) / 2, -1.0, 1.0)) * u.normalized());
    if (r.trace() > 0)
        return {};

    // Half a turn: R + I holds the axis in each column, best in the one with the largest diagonal.
    const Eigen::Matrix3d axes = r + Eigen::Matrix3d::Identity();
    int best;
    axes.diagonal().maxCoeff(&best);
    // Either sign of the axis gives the same half turn.
    return rotationVector(M_PI * axes.col(best).normalized());
}
