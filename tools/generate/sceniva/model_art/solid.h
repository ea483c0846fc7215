// Closed solids to make models of. Metres, y up.
#pragma once

#include <QMatrix4x4>
#include <QPointF>
#include <QVector>
#include <QVector3D>
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

// Holds a shape as points, with triangles and lines that refer to them by index. Shapes come about
// in two ways: `loft` puts a skin over rings, which lathes, balls and tubes supply, and `plate`
// gives thickness to a flat contour that `triangulate` has cut up. Matrices from the placing
// helpers then move the finished solid. Contours are closed without repeating their first point,
// and lengths are doubles until they become points.
struct Solid {
    std::vector<QVector3D> points;
    std::vector<std::array<uint32_t, 3>> faces;
    std::vector<std::array<uint32_t, 2>> lines; // to draw besides the sharp edges
};

using Contour = QVector<QPointF>;

constexpr double pi = 3.14159265358979;

inline QVector3D vec(double x, double y, double z)
{
    return QVector3D(float(x), float(y), float(z));
}

// ---- Placing -------------------------------------------------------------------------------------------

inline QMatrix4x4 at(const QVector3D &place)
{
    QMatrix4x4 matrix;
    matrix.translate(place);
    return matrix;
}

inline QMatrix4x4 at(double x, double y, double z)
{
    return at(vec(x, y, z));
}

// In a product of these matrices the rightmost acts first: at(...) * turn(...) * solid turns the
// solid round the origin and then moves it.
inline QMatrix4x4 turn(double degrees, double x, double y, double z)
{
    QMatrix4x4 matrix;
    matrix.rotate(float(degrees), float(x), float(y), float(z));
    return matrix;
}

// Turns y to a direction.
inline QMatrix4x4 aim(const QVector3D &direction)
{
    // This is the shortest turn, which leaves no choice of how the solid is turned about the
    // direction itself.
    QMatrix4x4 matrix;
    matrix.rotate(QQuaternion::rotationTo(QVector3D(0, 1, 0), direction));
    return matrix;
}

// Works on its own copy and moves just the points, as faces and lines are indices. A mirroring
// matrix would therefore turn the faces inside out.
inline Solid operator*(const QMatrix4x4 &matrix, Solid solid)
{
    for (QVector3D &point : solid.points)
        point = matrix.map(point);
    return solid;
}

// ---- Lofts: a skin over a row of rings -----------------------------------------------------------------

// An ellipse; a higher power makes it squarer.
struct Ring {
    QVector3D centre, across, deep; // half axes
    double power = 2;
};

// Raises cosine and sine to 2 / power and puts the sign back, since a negative base with a broken
// exponent gives no number. Power 2 leaves them as they are; with power 4 the 0.71 at 45 degrees
// becomes 0.84, closer to the corner.
inline QVector3D ring_point(const Ring &ring, double angle)
{
    const auto squared = [&](double value) {
        return float(std::copysign(std::pow(std::fabs(value), 2 / ring.power), value));
    };
    return ring.centre + ring.across * squared(std::cos(angle)) + ring.deep * squared(std::sin(angle));
}

// Needs at least two rings for a skin, all with the same number of sides. Faces look outwards when
// across x deep points from one ring to the next.
inline Solid loft(const std::vector<Ring> &rings, int sides = 16)
{
    Solid solid;
    for (const Ring &ring : rings)
        for (int i = 0; i < sides; ++i)
            solid.points.push_back(ring_point(ring, 2 * pi * i / sides));
    // Points lie ring after ring, so point i of a ring has its upper neighbour at i + n. `last` is
    // the index of the last ring's first point.
    const uint32_t n = uint32_t(sides), last = uint32_t(rings.size() - 1) * n;
    for (uint32_t row = 0; row < last; row += n)
        for (uint32_t i = 0; i < n; ++i) {
            const uint32_t j = (i + 1) % n;
            solid.faces.push_back({row + i, row + j, row + n + j});
            solid.faces.push_back({row + i, row + n + j, row + n + i});
            // Picks the quarter points: with 16 sides these are 0, 4, 8 and 12. A number of sides
            // not divisible by 4 gets fewer lines.
            if (i * 4 % n == 0) // what one sees as the outline from the front and the side
                solid.lines.push_back({row + i, row + n + i});
        }
    // Closes both ends with a fan round an added centre point. The first end runs the other way
    // round, as it faces back along the row.
    for (uint32_t end : {0u, last}) {
        const uint32_t centre = uint32_t(solid.points.size());
        solid.points.push_back(rings[end / n].centre);
        for (uint32_t i = 0; i < n; ++i) {
            const uint32_t j = (i + 1) % n;
            if (end == 0)
                solid.faces.push_back({centre, end + j, end + i});
            else
                solid.faces.push_back({centre, end + i, end + j});
        }
    }
    return solid;
}

// Turned round the y axis.
struct Turning {
    double radius, height;
};

// The profile must run from low to high. The negative z half axis makes across x deep point up, so
// a falling profile would turn the faces inwards.
inline Solid lathe(const std::vector<Turning> &profile, int sides = 16)
{
    std::vector<Ring> rings;
    for (const Turning &step : profile)
        rings.push_back({vec(0, step.height, 0), vec(step.radius, 0, 0), vec(0, 0, -step.radius)});
    return loft(rings, sides);
}

inline Solid cylinder(double radius, double height, int sides = 16)
{
    return lathe({{radius, 0}, {radius, height}}, sides);
}

// Stacks rings from the lower pole to the upper one, so `half` holds the half axes. With 12 sides
// there are 6 steps and 7 rings; those at the poles shrink to practically a point.
inline Solid ball(const QVector3D &half, int sides = 12)
{
    std::vector<Ring> rings;
    const int steps = sides / 2;
    for (int i = 0; i <= steps; ++i) {
        const double polar = pi * i / steps;
        const float wide = float(std::sin(polar));
        rings.push_back({vec(0, -half.y() * std::cos(polar), 0), vec(half.x() * wide, 0, 0),
                         vec(0, 0, -half.z() * wide)});
    }
    return loft(rings, sides);
}

// ---- Tubes along a line --------------------------------------------------------------------------------

struct Joint {
    QVector3D place;
    // Half widths, since they become the half axes of a ring: a tube with 0.1 here is 0.2 across.
    double wide;
    double deep = 0; // 0: as wide
};

// A curve through the joints.
inline std::vector<Joint> bent(std::vector<Joint> joints, int steps = 4)
{
    // Has to be filled in before blending, or a 0 meaning "as wide" would be mixed in as a real
    // depth.
    for (Joint &joint : joints)
        joint.deep = joint.deep > 0 ? joint.deep : joint.wide;
    std::vector<Joint> curve;
    const int count = int(joints.size());
    for (int i = 0; i + 1 < count; ++i) {
        // At the ends the missing neighbour is replaced by the end joint itself.
        const Joint &a = joints[std::max(0, i - 1)], &b = joints[i], &c = joints[i + 1],
                    &d = joints[std::min(count - 1, i + 2)];
        for (int step = 0; step < steps; ++step) {
            const double t = double(step) / steps, t2 = t * t, t3 = t2 * t;
            // A cubic from q to r whose slope at each is half the way between that joint's
            // neighbours, so the spans meet smoothly. At t = 0 it gives q exactly, so the curve
            // passes through the joints.
            const auto blend = [&](auto p, auto q, auto r, auto s) {
                using T = decltype(p);
                return T(q + (r - p) * float(0.5 * (t3 - 2 * t2 + t)) + (r - q) * float(3 * t2 - 2 * t3) +
                         (s - q) * float(0.5 * (t3 - t2)));
            };
            curve.push_back({blend(a.place, b.place, c.place, d.place), blend(a.wide, b.wide, c.wide, d.wide),
                             blend(a.deep, b.deep, c.deep, d.deep)});
        }
    }
    // Each span leaves out its own end, so the last joint is added here. Three joints with 4 steps
    // make 9.
    curve.push_back(joints.back());
    return curve;
}

// `across` is where the wide side of flat tubes lies.
inline Solid tube(const std::vector<Joint> &joints, int sides = 8, QVector3D across = {1, 0, 0},
                  bool round_ends = false, double power = 2)
{
    std::vector<Ring> rings;
    const auto add = [&](const QVector3D &centre, const Joint &joint, const QVector3D &direction,
                         double scale) {
        // Takes out the part along the direction, so that the ring stands square to the tube.
        // `across` is carried from ring to ring, which keeps the tube from twisting, so rings must
        // be added in order.
        across = (across - direction * QVector3D::dotProduct(across, direction)).normalized();
        const QVector3D deep = QVector3D::crossProduct(direction, across).normalized();
        const double depth = joint.deep > 0 ? joint.deep : joint.wide;
        rings.push_back({centre, across * float(joint.wide * scale), deep * float(-depth * scale), power});
    };
    // At least two joints are needed, and the first two must differ to give a direction.
    const size_t last = joints.size() - 1;
    const QVector3D start = (joints[1].place - joints[0].place).normalized();
    // An `across` nearly along the tube would leave almost nothing after that projection. A tube
    // along x with the default takes y instead; one along y that was given y takes z.
    if (std::fabs(QVector3D::dotProduct(across, start)) > 0.95f)
        across = std::fabs(start.y()) < 0.9f ? QVector3D(0, 1, 0) : QVector3D(0, 0, 1);
    const QVector3D end = (joints[last].place - joints[last - 1].place).normalized();
    // Adds a ring of a rounded end, which reaches beyond the joint. At 80 degrees it lies 0.98 of
    // the smaller half width out and has 0.17 of the size; `loft` closes the small rest flat.
    const auto cap = [&](const Joint &joint, const QVector3D &direction, double degrees) {
        const double angle = degrees * pi / 180,
                     reach = joint.deep > 0 ? std::min(joint.deep, joint.wide) : joint.wide;
        add(joint.place + direction * float(reach * std::sin(angle)), joint, direction, std::cos(angle));
    };
    if (round_ends)
        for (double degrees : {-80, -45})
            cap(joints[0], start, degrees);
    for (size_t i = 0; i <= last; ++i) {
        // Inner rings follow the line from the joint before to the joint after, and so halve the
        // bend.
        const QVector3D direction = joints[std::min(last, i + 1)].place - joints[i == 0 ? 0 : i - 1].place;
        add(joints[i].place, joints[i], direction.normalized(), 1);
    }
    if (round_ends)
        for (double degrees : {45, 80})
            cap(joints[last], end, degrees);
    return loft(rings, sides);
}

inline Solid rod(const QVector3D &from, const QVector3D &to, double radius, int sides = 8)
{
    return tube({{from, radius}, {to, radius}}, sides);
}

// ---- Plates: an outline in x and y, thick along z ------------------------------------------------------

inline double turn_of(const QPointF &a, const QPointF &b, const QPointF &c)
{
    return (b.x() - a.x()) * (c.y() - a.y()) - (b.y() - a.y()) * (c.x() - a.x());
}

// Adds up signed triangles from the origin; what lies outside the outline cancels out. The result
// is positive for a counter-clockwise outline.
inline double area_of(const Contour &outline)
{
    double area = 0;
    for (int i = 0; i < outline.size(); ++i)
        area += turn_of({}, outline[i], outline[(i + 1) % outline.size()]) / 2;
    return area;
}

// Cuts off ears. The outline runs counter-clockwise and may touch itself.
inline std::vector<std::array<uint32_t, 3>> triangulate(const Contour &outline)
{
    std::vector<uint32_t> rest(outline.size());
    for (size_t i = 0; i < rest.size(); ++i)
        rest[i] = uint32_t(i);
    std::vector<std::array<uint32_t, 3>> faces;
    // An ear turns left and holds no other remaining point, not even on its edges. Points equal to
    // a corner don't count, because the cut made by `with_hole` puts two points in one place and
    // the twin would block the ear.
    const auto is_ear = [&](const QPointF &a, const QPointF &b, const QPointF &c) {
        if (turn_of(a, b, c) <= 1e-12)
            return false;
        return std::none_of(rest.begin(), rest.end(), [&](uint32_t index) {
            const QPointF &p = outline[index];
            return p != a && p != b && p != c && turn_of(a, b, p) >= 0 && turn_of(b, c, p) >= 0 &&
                   turn_of(c, a, p) >= 0;
        });
    };
    // Starts again after each cut, so the loop ends when a round finds no ear. Normally n points
    // give n - 2 triangles, the last being the three that remain, so at least three points are
    // needed.
    size_t tries = 0;
    for (size_t i = 0; rest.size() > 3 && tries < rest.size(); ++i, ++tries) {
        const size_t n = rest.size(), b = i % n, a = (b + n - 1) % n, c = (b + 1) % n;
        if (!is_ear(outline[rest[a]], outline[rest[b]], outline[rest[c]]))
            continue;
        faces.push_back({rest[a], rest[b], rest[c]});
        rest.erase(rest.begin() + b);
        tries = 0;
    }
    faces.push_back({rest[0], rest[1], rest[2]});
    return faces;
}

// Joins a hole to its outline by a cut, so that both are one line.
inline Contour with_hole(Contour outline, Contour hole)
{
    // Outline and hole must run in opposite directions, so that the material stays on the left all
    // along the joined line.
    if (area_of(outline) < 0)
        std::reverse(outline.begin(), outline.end());
    if (area_of(hole) > 0)
        std::reverse(hole.begin(), hole.end());
    // Looks for the two nearest corners, which gives the shortest cut between corners.
    int best_outer = 0, best_inner = 0;
    double best = 1e9;
    for (int i = 0; i < outline.size(); ++i)
        for (int j = 0; j < hole.size(); ++j) {
            const QPointF d = outline[i] - hole[j];
            if (QPointF::dotProduct(d, d) < best) {
                best = QPointF::dotProduct(d, d);
                best_outer = i;
                best_inner = j;
            }
        }
    Contour joined;
    for (int i = 0; i <= best_outer; ++i)
        joined << outline[i];
    // Goes once round the hole and back to where it began, and the outline then repeats its own
    // corner. Both ends of the cut thus appear twice: 4 corners and a hole of 24 make 30 points.
    for (int j = 0; j <= hole.size(); ++j)
        joined << hole[(best_inner + j) % hole.size()];
    for (int i = best_outer; i < outline.size(); ++i)
        joined << outline[i];
    return joined;
}

inline Solid plate(Contour outline, double thickness)
{
    // `triangulate` and the side walls both rely on a counter-clockwise outline.
    if (area_of(outline) < 0)
        std::reverse(outline.begin(), outline.end());
    const uint32_t n = uint32_t(outline.size());
    Solid solid;
    // The copy of point i on the far side is i + n. The thickness must be positive, or the faces
    // would look inwards.
    for (double z : {0.0, thickness})
        for (const QPointF &point : outline)
            solid.points.push_back(vec(point.x(), point.y(), z));
    for (const auto &[a, b, c] : triangulate(outline)) {
        // The side at z = 0 looks the other way, hence the swapped corners.
        solid.faces.push_back({a, c, b});
        solid.faces.push_back({a + n, b + n, c + n});
    }
    for (uint32_t i = 0; i < n; ++i) {
        const uint32_t j = (i + 1) % n;
        solid.faces.push_back({i, j, n + j});
        solid.faces.push_back({i, n + j, n + i});
    }
    return solid;
}

// A closed curve through points.
inline Contour curved(const Contour &points, int steps = 4)
{
    Contour curve;
    const int n = points.size();
    // The same cubic as in `bent`, but neighbours wrap round, so no end needs care. n points
    // become n * steps, the given ones among them.
    for (int i = 0; i < n; ++i) {
        const QPointF a = points[(i + n - 1) % n], b = points[i], c = points[(i + 1) % n],
                      d = points[(i + 2) % n];
        for (int step = 0; step < steps; ++step) {
            const double t = double(step) / steps, t2 = t * t, t3 = t2 * t;
            curve << b + (c - a) * 0.5 * (t3 - 2 * t2 + t) + (c - b) * (3 * t2 - 2 * t3) +
                         (d - b) * 0.5 * (t3 - t2);
        }
    }
    return curve;
}

inline Contour circle(const QPointF &centre, double radius, int sides = 24)
{
    Contour points;
    for (int i = 0; i < sides; ++i)
        points << centre + radius * QPointF(std::cos(2 * pi * i / sides), std::sin(2 * pi * i / sides));
    return points;
}

// Centred, with round corners.
inline Contour rounded(double width, double height, double radius, int steps = 3)
{
    // Walks counter-clockwise from the upper right corner, a quarter circle each. The radius must
    // not exceed half the shorter side. For 2 x 1 with radius 0.25 the first arc has its centre at
    // (0.75, 0.25) and runs from (1, 0.25) to (0.75, 0.5).
    Contour points;
    for (int corner = 0; corner < 4; ++corner) {
        const double x = (corner == 0 || corner == 3 ? 1 : -1) * (width / 2 - radius);
        const double y = (corner < 2 ? 1 : -1) * (height / 2 - radius);
        for (int step = 0; step <= steps; ++step) {
            const double angle = pi / 2 * (corner + double(step) / steps);
            points << QPointF(x + radius * std::cos(angle), y + radius * std::sin(angle));
        }
    }
    return points;
}

// From its lowest corner.
inline Solid block(double x, double y, double z, double width, double height, double depth)
{
    return at(x, y, z) * plate({{0, 0}, {width, 0}, {width, height}, {0, height}}, depth);
}

// Standing on a place.
inline Solid box(const QVector3D &place, double width, double height, double depth)
{
    // The place is the middle of the bottom, so x and z move back by half while y stays.
    return block(place.x() - width / 2, place.y(), place.z() - depth / 2, width, height, depth);
}
