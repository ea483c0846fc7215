/*
 * Converts between four framing blades, given by insertion and angle, and the quadrilateral that
 * they leave open, and edits blades singly, with the opposite one or all together. The beam is the
 * square from -1 to 1, y upwards. Blades run clockwise from the top, and corner i lies where blade
 * i - 1 meets blade i, so corner 0 is top left. Indexes have to be 0 to 3, since they aren't
 * checked.
 */
#include "engine/colour/framing.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double RADIANS = M_PI / 180;
constexpr double PARALLEL = 1e-6; // sine of an angle at which two lines don't meet any more

// Where the rest position of each blade lies, from the centre: top, right, bottom, left.
constexpr FramingPoint SIDES[4] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};

struct Line {
    FramingPoint at, along;
};

Line lineOf(const FramingBlade &blade, int side)
{
    const FramingPoint out = SIDES[side];
    // Insertion 0 lies on the edge of the square, 0.5 at the centre and 1 on the opposite edge.
    double distance = 1 - 2.0 * blade.insertion;
    double cosine = std::cos(blade.angle * RADIANS), sine = std::sin(blade.angle * RADIANS);
    // At angle 0 the lines run clockwise around the square, and a positive angle turns them
    // clockwise: the top one points along cosine, -sine.
    return {{out.x * distance, out.y * distance},
            {out.y * cosine - out.x * sine, -out.x * cosine - out.y * sine}};
}

FramingPoint crossing(const Line &a, const Line &b)
{
    double sine = a.along.y * b.along.x - b.along.y * a.along.x;
    if (std::fabs(sine) < PARALLEL)
        return {};
    // The way along b from its own point to the crossing; along is a unit vector, so the sine is
    // the whole divisor.
    double t = (a.along.y * (a.at.x - b.at.x) - (a.at.y - b.at.y) * a.along.x) / sine;
    return {b.at.x + t * b.along.x, b.at.y + t * b.along.y};
}

// Moves a corner along the line to its neighbour until one of its coordinates is in the square.
void clipAlong(FramingPoint &corner, const FramingPoint &neighbour, double FramingPoint::*across,
               double FramingPoint::*along)
{
    double value = corner.*across;
    if (value >= -1 && value <= 1)
        return;
    double bound = value < -1 ? -1 : 1;
    // The share of the way to the neighbour. From -1.5, 0 towards 0.5, 1 it is 0.25, and the
    // corner moves to -1, 0.25. If both have the same value across, the division isn't finite and
    // the corner just moves to the bound.
    double part = (bound - value) / (neighbour.*across - value);
    if (std::isfinite(part))
        corner.*along += part * (neighbour.*along - corner.*along);
    corner.*across = bound;
}

float &valueOf(FramingBlade &blade, int which)
{
    return which == 0 ? blade.insertion : blade.angle;
}

} // namespace

FramingQuad framing_quad_from_blades(const FramingBlades &blades)
{
    FramingQuad quad;
    for (int i = 0; i < 4; ++i) {
        int before = (i + 3) % 4;
        quad.corners[i] = crossing(lineOf(blades.blades[before], before), lineOf(blades.blades[i], i));
    }
    return quad;
}

FramingBlades framing_blades_from_quad(const FramingQuad &quad)
{
    FramingBlades result;
    for (int i = 0; i < 4; ++i) {
        FramingPoint from = quad.corners[i], to = quad.corners[(i + 1) % 4];
        double dx = to.x - from.x, dy = to.y - from.y;
        double facing = SIDES[i].x * dy - SIDES[i].y * dx;
        // The side has no length or runs straight along the blade's own axis, so no insertion fits
        // it. The blade keeps its default.
        if (std::fabs(facing) < PARALLEL)
            continue;
        // Reverses lineOf, taking off a quarter turn per side. A line looks the same after half a
        // turn, so the angle is brought into -90 to 90: an untilted bottom blade starts at -360
        // and ends at 0.
        double angle = -std::atan2(dy, dx) / RADIANS - 90 * i;
        while (angle < -90)
            angle += 180;
        if (angle > 90)
            angle -= 180;
        // Where the side's line cuts the blade's axis. A top side at a y of 0.5 gives a distance
        // of 0.5 and an insertion of 0.25.
        double distance = (from.x * dy - from.y * dx) / facing;
        result.blades[i] = {float((1 - distance) / 2), float(angle)};
    }
    return result;
}

FramingQuad framing_quad_clip(FramingQuad quad)
{
    FramingPoint(&c)[4] = quad.corners;
    // The neighbours along the top or bottom side, and those along the left or right side. The x
    // pass slides corners along the former, the y pass along the latter.
    constexpr int besides[4] = {1, 0, 3, 2}, below[4] = {3, 2, 1, 0};
    for (int i = 0; i < 4; ++i)
        clipAlong(c[i], c[besides[i]], &FramingPoint::x, &FramingPoint::y);
    for (int i = 0; i < 4; ++i)
        clipAlong(c[i], c[below[i]], &FramingPoint::y, &FramingPoint::x);
    // A side that lies outside as a whole has been led along its line past the other edges.
    for (FramingPoint &corner : c)
        corner.x = std::clamp(corner.x, -1.0, 1.0);
    return quad;
}

void framing_set_rotation(FramingBlades &blades, float rotation)
{
    blades.rotation = rotation;
}

bool framing_blades_equal(const FramingBlades &a, const FramingBlades &b)
{
    return a.rotation == b.rotation &&
           std::equal(a.blades, a.blades + 4, b.blades, [](const FramingBlade &p, const FramingBlade &q) {
               return p.insertion == q.insertion && p.angle == q.angle;
           });
}

bool framing_blades_differ(const FramingBlades &a, const FramingBlades &b)
{
    return !framing_blades_equal(a, b);
}

void framing_set_value(FramingBlade *blades, int index, int which, int mode, float value)
{
    if (mode == FRAMING_ALL_BLADES) {
        for (int i = 0; i < 4; ++i)
            valueOf(blades[i], which) = value;
        return;
    }
    // Going through the pair means that in opposite mode the facing blade takes over both values,
    // not just the one set.
    FramingBlade pair = blades[index];
    valueOf(pair, which) = value;
    framing_set_pair(blades, index, pair, mode);
}

void framing_adjust(FramingBlade *blades, int index, int which, int mode, float delta)
{
    if (mode == FRAMING_ALL_BLADES) {
        for (int i = 0; i < 4; ++i)
            valueOf(blades[i], which) += delta;
        return;
    }
    valueOf(blades[index], which) += delta;
    // Unlike framing_set_value this keeps the difference between the two blades. Angles go
    // opposite ways, so that the pair stays mirrored.
    if (mode == FRAMING_OPPOSITE)
        valueOf(blades[(index + 2) % 4], which) += which == 0 ? delta : -delta;
}

void framing_set_pair(FramingBlade *blades, int index, FramingBlade pair, int mode)
{
    if (mode == FRAMING_ALL_BLADES) {
        std::fill_n(blades, 4, pair);
        return;
    }
    blades[index] = pair;
    if (mode == FRAMING_OPPOSITE)
        blades[(index + 2) % 4] = {pair.insertion, -pair.angle};
}

void framing_rotate_blades(FramingBlades &blades, bool back)
{
    // Forwards, the last blade comes first and the top one moves to the right side; back does the
    // reverse. Insertions and angles travel along, and the rotation value isn't touched.
    std::rotate(blades.blades, blades.blades + (back ? 1 : 3), blades.blades + 4);
}
