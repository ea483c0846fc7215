#pragma once
// Beams and rotations in space.

#include <cstdint>

struct Vector3 {
    float x = 0, y = 0, z = 0;
};

// Pan and tilt of a head that sweeps its beam between two points of a surface that faces it.
struct PanTiltLine {
    bool valid = false;
    double panScale = 0, tiltScale = 0; // degrees per 16-bit step
    double pan1 = 0;                    // degrees
    double halfSpan = 0;                // half the pan difference in degrees
    double cosHalfSpan = 0;
};

struct PanTiltRange {
    uint16_t pan = 0, tilt = 0; // degrees
};

void pan_tilt_line_setup(PanTiltLine &line, uint16_t pan1, uint16_t tilt1, uint16_t pan2, uint16_t tilt2,
                         PanTiltRange head);
// The tilt that keeps the beam on the straight line, as an offset from the centre; without a valid line the
// tilt as it came.
int pan_tilt_line_tilt(const PanTiltLine &line, uint16_t pan, uint16_t tilt);

struct ClosestPoint {
    Vector3 point;
    bool valid = false;
};

// Halfway between the two lines (a point and a direction each) where they pass closest.
ClosestPoint line_closest_midpoint(Vector3 p1, Vector3 d1, Vector3 p2, Vector3 d2);

// Euler angles: x pitch, y yaw, z roll, in degrees. Rotation vector: axis times radians, its z negated.
Vector3 rotation_vector_to_euler(Vector3 rotation);
Vector3 euler_to_rotation_vector(Vector3 euler);
