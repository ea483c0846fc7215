// Gobos made of discs, bars, grids, spokes and stars.
#pragma once

#include "tools/generate/engine/icon_art/canvas.h"

// Fills the whole unit circle. Like the other gobos here it sets no brush, so the caller chooses
// the colour, and what is painted is where light passes.
inline void open_gobo(QPainter &p)
{
    disc(p, {}, 1);
}

// ---- Simple shapes and circles ----

inline void half_disc(QPainter &p)
{
    // Centred on 90 degrees and 180 wide, which is the right half.
    p.drawPath(wedge(90, 180, 0, 1));
}

inline void split_disc(QPainter &p)
{
    open_gobo(p);
    // The disc has to be there before the cut; the box then takes a slot 0.4 wide out of it.
    cut(p);
    box(p, -0.2, -1, 0.4, 2);
}

inline void plus(QPainter &p)
{
    box(p, -0.22, -0.9, 0.44, 1.8);
    box(p, -0.9, -0.22, 1.8, 0.44);
}

inline void rings(QPainter &p)
{
    disc(p, {}, 0.14);
    // The radii are the middles of the lines, so the rings cover 0.30 to 0.42, 0.56 to 0.68 and
    // 0.82 to 0.94.
    for (double radius : {0.36, 0.62, 0.88})
        ring(p, {}, radius, 0.12);
}

inline void crescent(QPainter &p)
{
    disc(p, {}, 0.9);
    cut(p);
    // The second disc reaches past the edge of the first at the upper right, so the bite is open
    // there and the thick part stays at the lower left.
    disc(p, {0.34, -0.16}, 0.76);
}

inline void bubbles(QPainter &p)
{
    // A line at 0.87 with width 0.26 reaches out to exactly 1.00 of the circle's radius, so the
    // gap from pack_circles is kept.
    for (const Circle &c : pack_circles(7, 0.36, 0.05, 0.02))
        ring(p, c.centre, c.radius * 0.87, c.radius * 0.26);
}

inline void woven_circles(QPainter &p)
{
    ring(p, {}, 0.46, 0.07);
    // The centres are as far out as the radius, so the six outer circles all run through the
    // middle.
    for (int i = 0; i < 6; ++i)
        ring(p, polar(60 * i, 0.46), 0.46, 0.07);
}

// ---- Dots ----

inline void dot_grid(QPainter &p)
{
    constexpr double step = 0.31;
    for (int row = -4; row <= 4; ++row)
        for (int column = -4; column <= 4; ++column) {
            // Odd rows move by half a step and rows lie 0.866 steps apart, so a dot has its six
            // neighbours at the same distance. For negative odd rows % gives -1, which counts as
            // true too.
            const QPointF centre(step * (column + (row % 2 ? 0.5 : 0)), step * row * 0.866);
            if (std::hypot(centre.x(), centre.y()) < 0.92)
                disc(p, centre, 0.095);
        }
}

inline void dot_ring(QPainter &p)
{
    for (int i = 0; i < 10; ++i)
        disc(p, polar(36 * i, 0.78), 0.16);
}

inline void dot_spray(QPainter &p)
{
    for (const Circle &c : pack_circles(21, 0.17, 0.025, 0.05))
        disc(p, c.centre, c.radius);
}

inline void dot_burst(QPainter &p)
{
    // Distance and size grow by the same factor, so the pattern keeps its proportions: the circles
    // lie at about 0.2, 0.29, 0.42, 0.61 and 0.88. Half a step of turn for each circle puts its
    // dots between those of the one before.
    double radius = 0.2, size = 0.035;
    for (int circle = 0; circle < 5; ++circle, radius *= 1.45, size *= 1.45)
        for (int i = 0; i < 14; ++i)
            disc(p, polar(360.0 / 14 * (i + circle * 0.5), radius), size);
}

inline void big_dots(QPainter &p)
{
    disc(p, {}, 0.25);
    // With 60 degrees between them, the outer dots are 0.68 apart, the same as their distance to
    // the middle one. The gap is 0.18 everywhere.
    for (int i = 0; i < 6; ++i)
        disc(p, polar(60 * i, 0.68), 0.25);
}

// ---- Lines ----

inline void bars(QPainter &p)
{
    for (int i = -2; i <= 2; ++i)
        box(p, 0.4 * i - 0.11, -1, 0.22, 2);
}

inline void line_fan(QPainter &p)
{
    for (int i = -3; i <= 3; ++i) {
        const QPointF foot(0.06 * i, 0.95);
        // A ray is 2.2 long, so its far end lies outside the square. It widens on the way from
        // 0.024 to 0.28.
        const QPointF head = foot + polar(11.0 * i, 2.2);
        p.drawPolygon(Points{foot - QPointF(0.012, 0), foot + QPointF(0.012, 0), head + QPointF(0.14, 0),
                             head - QPointF(0.14, 0)});
    }
}

inline void wavy_lines(QPainter &p)
{
    for (int row = -4; row <= 4; ++row) {
        // Starts left of the square, so the short step from the middle of the row to the first
        // point of the wave can't be seen.
        QPainterPath path(QPointF(-1.1, 0.25 * row));
        for (double x = -1.1; x <= 1.1; x += 0.02)
            path.lineTo(x, 0.25 * row + 0.085 * std::sin(x * 7));
        stroke(p, path, 0.095);
    }
}

inline void zigzag(QPainter &p)
{
    for (int row = -3; row <= 3; ++row) {
        QPainterPath path(QPointF(-1.25, 0.34 * row));
        // Ten steps of 0.25 lead from -1.25 to 1.25, past both sides, so the ends of the line stay
        // hidden.
        for (int i = 0; i <= 10; ++i)
            path.lineTo(-1.25 + 0.25 * i, 0.34 * row + (i % 2 ? -0.13 : 0.13));
        stroke(p, path, 0.12);
    }
}

inline void rain(QPainter &p)
{
    Random random(5);
    // The first drop of a column starts above the square at a random height, so the columns don't
    // line up. A round moves y down by at least 0.12 + 0.14, which ends the loop. The round caps
    // take 0.055 from each gap.
    for (int column = -7; column <= 7; ++column)
        for (double y = random.between(-1.3, -1); y < 1;) {
            const double length = random.between(0.12, 0.55);
            line(p, {0.135 * column, y}, {0.135 * column, y + length}, 0.055, Qt::RoundCap);
            y += length + random.between(0.14, 0.3);
        }
}

// ---- Triangles ----

inline void triangle(QPainter &p)
{
    p.drawPolygon(polygon(3, 0.95));
}

inline void triangle_ring(QPainter &p)
{
    for (int i = 0; i < 8; ++i)
        p.drawPolygon(Points{polar(45 * i, 0.3), polar(45 * i - 16, 0.95), polar(45 * i + 16, 0.95)});
}

inline void nested_triangles(QPainter &p, const QPolygonF &corners, int depth)
{
    // Just a depth of 0 draws and ends the recursion, so the depth must not be negative. A level
    // keeps the three corner triangles and leaves the middle one open.
    if (!depth) {
        p.drawPolygon(corners);
        return;
    }
    for (int i = 0; i < 3; ++i) {
        // Rotating the corners makes each of them `a` once, and the halves of its two sides give
        // the smaller triangle.
        const QPointF &a = corners[i], &b = corners[(i + 1) % 3], &c = corners[(i + 2) % 3];
        nested_triangles(p, Points{a, (a + b) / 2, (a + c) / 2}, depth - 1);
    }
}

inline void triangle_sieve(QPainter &p)
{
    // Depth 4 gives 3 x 3 x 3 x 3 = 81 small triangles.
    nested_triangles(p, polygon(3, 0.98), 4);
}

inline void shards(QPainter &p)
{
    Random random(11);
    for (int i = 0; i < 26; ++i) {
        // Evenly spread at first, then moved by up to 5 degrees, so the shards look random but
        // leave no large part of the circle empty.
        const double angle = 360.0 / 26 * i + random.between(-5, 5);
        const double from = random.between(0.12, 0.5), to = random.between(0.7, 1.1);
        p.drawPolygon(Points{polar(angle, from), polar(angle - random.between(2, 6), to),
                             polar(angle + random.between(1, 5), to * random.between(0.8, 1))});
    }
}

// ---- Grids ----

inline void grid(QPainter &p)
{
    // The 0.04 on both sides of a box makes gaps of 0.08 and centres the pattern, which runs from
    // -0.98 to 0.98.
    for (int row = -3; row < 3; ++row)
        for (int column = -3; column < 3; ++column)
            box(p, 0.34 * column + 0.04, 0.34 * row + 0.04, 0.26, 0.26);
}

inline void checks(QPainter &p)
{
    for (int row = -4; row < 4; ++row)
        for (int column = -4; column < 4; ++column)
            if ((row + column) % 2 == 0)
                box(p, 0.25 * column, 0.25 * row, 0.25, 0.25);
}

inline void mesh(QPainter &p)
{
    // The outermost lines pass about 1.02 from the middle, so 13 in each direction are enough to
    // cover the circle.
    for (int i = -6; i <= 6; ++i) {
        line(p, {0.24 * i - 1.1, -1.1}, {0.24 * i + 1.1, 1.1}, 0.05);
        line(p, {0.24 * i + 1.1, -1.1}, {0.24 * i - 1.1, 1.1}, 0.05);
    }
}

inline void bricks(QPainter &p)
{
    // Even rows are moved by 0.23, half a brick with its joint. A brick is 0.04 smaller than its
    // place both ways, which is the joint.
    for (int row = -5; row < 5; ++row)
        for (int column = -3; column <= 3; ++column)
            box(p, 0.46 * column + (row % 2 ? 0 : -0.23) + 0.02, 0.21 * row + 0.02, 0.42, 0.17);
}

inline void window(QPainter &p)
{
    QPainterPath frame;
    frame.moveTo(-0.55, 0.8);
    frame.lineTo(-0.55, -0.3);
    // The arc is the top half of a circle around (0, -0.3), from the left side clockwise to the
    // right, so it meets both straight sides.
    frame.arcTo(QRectF(-0.55, -0.85, 1.1, 1.1), 180, -180);
    frame.lineTo(0.55, 0.8);
    frame.closeSubpath();
    p.drawPath(frame);
    // From here on the bars take light away. They run across the whole square, which does no harm
    // outside the frame as nothing is drawn there.
    cut(p);
    for (double x : {-0.2, 0.165})
        box(p, x, -1, 0.045, 2);
    for (double y : {-0.31, 0.06, 0.43})
        box(p, -1, y, 2, 0.045);
}

inline void blinds(QPainter &p)
{
    for (int i = -6; i <= 6; ++i)
        box(p, -0.8, 0.13 * i - 0.035, 1.6, 0.075);
    cut(p);
    for (double x : {-0.5, 0.47})
        box(p, x, -1, 0.03, 2);
}

inline void honeycomb(QPainter &p)
{
    constexpr double step = 0.36;
    // The hexagons have a corner at the top and flat sides left and right. These are 0.154 from
    // the centre, so a step of 0.36 leaves a gap of about 0.05.
    for (int row = -4; row <= 4; ++row)
        for (int column = -4; column <= 4; ++column)
            p.drawPolygon(polygon(6, 0.178, {step * (column + (row % 2 ? 0.5 : 0)), step * row * 0.866}));
}

// ---- Spokes ----

inline void spokes(QPainter &p, int count, double open_part)
{
    // `open_part` is the share of light, from 0 to 1: with a count of 8 and 0.5, wedges of 22.5
    // degrees start every 45.
    for (int i = 0; i < count; ++i)
        p.drawPath(wedge(360.0 * i / count, 360.0 / count * open_part, 0, 1));
}

inline void propeller(QPainter &p)
{
    for (int i = 0; i < 5; ++i) {
        QPainterPath blade(polar(72 * i, 0.12));
        blade.quadTo(polar(72 * i - 20, 0.6), polar(72 * i + 15, 1.05));
        // The outer edge is a straight line, not an arc. At 1.05 even its middle lies just outside
        // the unit circle, so the blade looks round there once the circle limits it.
        blade.lineTo(polar(72 * i + 48, 1.05));
        blade.quadTo(polar(72 * i + 25, 0.5), polar(72 * i, 0.12));
        p.drawPath(blade);
    }
}

inline void ray_burst(QPainter &p)
{
    // Every second ray starts further out, so that the tips don't run together near the middle.
    for (int i = 0; i < 24; ++i)
        p.drawPolygon(
            Points{polar(15 * i, i % 2 ? 0.42 : 0.2), polar(15 * i - 3, 1.02), polar(15 * i + 3, 1.02)});
}

// ---- Stars ----

inline void five_point_star(QPainter &p)
{
    p.drawPolygon(star(5, 0.95, 0.37));
}

inline void star_scatter(QPainter &p)
{
    Random random(9);
    // No gap is needed, since a star leaves much of its circle empty. Turning by up to 72 degrees
    // is enough because a star with five points looks the same again after that.
    for (const Circle &c : pack_circles(31, 0.26, 0.06, 0.0))
        p.drawPolygon(star(5, c.radius, c.radius * 0.4, c.centre, random.between(0, 72)));
}

inline void star_ring(QPainter &p)
{
    // The turn equals the angle of the place, so each small star points outwards.
    for (int i = 0; i < 8; ++i)
        p.drawPolygon(star(5, 0.23, 0.09, polar(45 * i, 0.74), 45 * i));
    p.drawPolygon(star(5, 0.4, 0.16));
}

inline void snowflake(QPainter &p)
{
    for (int i = 0; i < 6; ++i) {
        const double angle = 60 * i;
        line(p, {}, polar(angle, 0.95), 0.085);
        // Side branches stand at 55 degrees to the arm and get shorter towards its tip: 0.276 long
        // at 0.32, and 0.188 at 0.76.
        for (double from : {0.32, 0.55, 0.76})
            for (int side : {-1, 1})
                line(p, polar(angle, from), polar(angle, from) + polar(angle + 55 * side, 0.34 - 0.2 * from),
                     0.065);
    }
}

inline void night_sky(QPainter &p)
{
    Random random(3);
    for (const Circle &c : pack_circles(12, 0.2, 0.055, 0.03))
        p.drawPolygon(star(4, c.radius, c.radius * 0.16, c.centre));
    // These specks are not checked against the stars and may lie on top of them.
    for (int i = 0; i < 70; ++i)
        disc(p, random.in_disc(0.97), random.between(0.008, 0.02));
}

// ---- Spirals ----

inline void spiral(QPainter &p)
{
    QPainterPath path;
    for (double turn = 0; turn <= 3.6; turn += 0.01)
        path.lineTo(polar(360 * turn, 0.29 * turn));
    stroke(p, path, 0.13);
}

inline void vortex(QPainter &p)
{
    constexpr int arms = 6;
    for (int arm = 0; arm < arms; ++arm) {
        const double start = 360.0 / arms * arm;
        QPolygonF outline;
        // Out along one edge of the arm and back along the other, so that the points form one
        // closed outline. The angle follows the logarithm of the radius and is 0 at 0.06, so that
        // number has to match the start of the loop.
        for (double r = 0.06; r <= 1.05; r += 0.02)
            outline << polar(start + 75 * std::log(r / 0.06), r);
        // The second edge is 30 degrees on, half the distance between two arms, so light and dark
        // are equally wide.
        for (double r = 1.05; r >= 0.06; r -= 0.02)
            outline << polar(start + 75 * std::log(r / 0.06) + 180.0 / arms, r);
        p.drawPolygon(outline);
    }
}

inline void seed_spiral(QPainter &p)
{
    // Turning by the golden angle keeps the dots from forming straight spokes, and the square root
    // spaces them evenly over the area. Dots 0 and 1 are left out, as they would crowd the middle.
    for (int i = 2; i < 150; ++i)
        disc(p, polar(137.508 * i, 0.078 * std::sqrt(i)), 0.012 + 0.0026 * std::sqrt(i) * 1.4);
}

inline void coil(QPainter &p)
{
    // A circle reaches from 0.08 to 0.92, so a small hole stays in the middle.
    for (int i = 0; i < 12; ++i)
        ring(p, polar(30 * i, 0.5), 0.42, 0.035);
}

// ---- Depth ----

inline void cubes(QPainter &p)
{
    constexpr double size = 0.26;
    // The three edges that meet at the front corner of a cube. They add up to zero, so the three
    // faces between them close to a hexagon without a gap.
    const QPointF right(size * 0.866, -size / 2), left(-size * 0.866, -size / 2), down(0, size);
    for (int row = -4; row <= 4; ++row)
        for (int column = -3; column <= 3; ++column) {
            // Spacing for hexagons with a corner at the top: 1.732 sizes across and 1.5 down, with
            // odd rows moved by half a step.
            const QPointF corner(size * 1.732 * (column + (row % 2 ? 0.5 : 0)), size * 1.5 * row);
            const auto face = [&](QPointF a, QPointF b, double light) {
                const QPointF middle = corner + (a + b) / 2;
                Points outline{corner, corner + a, corner + a + b, corner + b};
                // Shrinks the face around its own middle, which leaves thin dark lines between
                // faces.
                for (QPointF &point : outline)
                    point = middle + (point - middle) * 0.93;
                p.setOpacity(light);
                p.drawPolygon(outline);
            };
            // Three strengths of light, top, left and right, make the flat shapes look solid.
            face(right, left, 1);
            face(left, down, 0.45);
            face(right, down, 0.12);
        }
}

inline void tunnel(QPainter &p)
{
    double size = 1.5;
    for (int i = 0; i < 9; ++i, size *= 0.74) {
        QPainterPath frame;
        // A turn of 45 sets the first square upright, and each later one is 7 degrees further
        // round and 0.74 times as large.
        frame.addPolygon(polygon(4, size, {}, 45 + 7 * i));
        // Joins the last corner to the first; without it one side of the frame would be missing.
        frame.closeSubpath();
        stroke(p, frame, size * 0.11);
    }
}
