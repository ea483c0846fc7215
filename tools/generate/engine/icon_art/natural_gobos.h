// Gobos of suns, flames, leaves and trees, and a few plain signs.
#pragma once

#include "tools/generate/engine/icon_art/canvas.h"

// ---- Sun and fire ----

inline void sun(QPainter &p)
{
    disc(p, {}, 0.4);
    for (int i = 0; i < 16; ++i) {
        // A ray's foot is 16 degrees wide and the rays are 22.5 apart, so 6.5 degrees stay dark
        // between them.
        const double angle = 22.5 * i, length = i % 2 ? 0.78 : 0.98;
        QPainterPath ray(polar(angle - 8, 0.48));
        // The tip sits 5 degrees past the ray's middle and both sides bend the same way, which
        // makes all rays curl clockwise.
        ray.quadTo(polar(angle - 9, length * 0.78), polar(angle + 5, length));
        ray.quadTo(polar(angle + 1, length * 0.75), polar(angle + 8, 0.48));
        p.drawPath(ray);
    }
}

// A tongue of fire that stands on its foot, swings and leans to one side.
inline QPolygonF flame(double width, double height, double lean)
{
    QPolygonF left, right;
    for (int i = 0; i <= 60; ++i) {
        // Squaring i packs the points where the outline turns fastest: the first step covers
        // 1/3600 of the height, the last about 1/30.
        const double t = i * i / 3600.0; // closest at the round foot
        // The swing is zero at both ends, so the foot stays at x = 0 and the tip ends exactly at
        // lean.
        const double middle = lean * t * t + 0.35 * lean * std::sin(t * 2 * pi) * t;
        // The half width is zero at t = 0 and t = 1, which closes the outline at foot and tip. The
        // root moves the widest part down to about a quarter of the height.
        const double half = width * std::sin(pi * std::pow(t, 0.5)) * (1 - 0.35 * t);
        left << QPointF(middle - half, -height * t);
        // The right side is prepended so that it runs from tip to foot. Put after the left side,
        // it completes a single outline without crossing it.
        right.prepend(QPointF(middle + half, -height * t));
    }
    return left + right;
}

inline void flames(QPainter &p)
{
    struct Tongue {
        double x, width, height, lean;
    };
    for (const Tongue &t : {Tongue{-0.62, 0.2, 0.95, -0.1},
                            {-0.3, 0.24, 1.45, 0.12},
                            {0.04, 0.27, 1.8, -0.14},
                            {0.38, 0.24, 1.35, 0.14},
                            {0.68, 0.18, 0.85, 0.05}}) {
        // Both tongues go into one path because the odd-even rule then leaves the inner one empty.
        // Drawn one by one they would both be filled.
        QPainterPath path;
        path.addPolygon(flame(t.width, t.height, t.lean));
        path.addPolygon(flame(t.width * 0.4, t.height * 0.45, t.lean * 0.5).translated(0, -t.height * 0.06));
        // The feet follow a curve to stay inside the round picture: the flame at 0.04 stands at y
        // = 0.92, the one at -0.62 at about 0.71.
        p.drawPath(path.translated(t.x, 0.92 - 0.55 * t.x * t.x)); // the inner flame stays dark
    }
}

inline void fire_ring(QPainter &p)
{
    for (int i = 0; i < 12; ++i) {
        p.save();
        p.translate(polar(30 * i, 0.4));
        // flame() grows upwards from its foot, so turning it by its own place on the ring points
        // it outwards. The long ones reach 0.4 + 0.58 = 0.98.
        p.rotate(30 * i);
        p.drawPolygon(flame(0.12, i % 2 ? 0.58 : 0.46, 0.14));
        p.restore();
    }
}

// ---- Leaves and trees ----

// A leaf of length 1 on its stalk. Made large, because paths are combined to whole units.
inline QPainterPath leaf_shape()
{
    constexpr double size = 1000;
    const auto at = [](double x, double y) { return QPointF(x * size, y * size); };
    QPainterPath path(at(0, -0.12));
    path.cubicTo(at(-0.5, -0.2), at(-0.36, -0.72), at(0, -1));
    path.cubicTo(at(0.36, -0.72), at(0.5, -0.2), at(0, -0.12));
    QPainterPath ribs;
    ribs.addPolygon(Points{at(-0.02, 0), at(0.02, 0), at(0, -0.85)});
    for (int side : {-1, 1})
        for (double y : {-0.24, -0.42, -0.6})
            ribs.addPolygon(Points{at(0, y), at(0.24 * side, y - 0.13), at(0, y - 0.04)});
    QPainterPath stalk;
    stalk.addRect(QRectF(at(-0.02, -0.15), at(0.02, 0.02)));
    // The stalk is added after the ribs are taken away. The middle rib starts at the foot of the
    // leaf and would otherwise split the stalk. The last step scales the result back to length 1.
    return QTransform::fromScale(1 / size, 1 / size).map(path.subtracted(ribs).united(stalk));
}

inline void leaf(QPainter &p, QPointF stem, double length, double angle)
{
    // The shape is combined once, on the first call, and then shared by all leaves; combining
    // paths for each leaf would be wasted work.
    static const QPainterPath shape = leaf_shape();
    p.save();
    p.translate(stem);
    p.rotate(angle);
    p.scale(length, length);
    p.drawPath(shape);
    p.restore();
}

// Leaves that cover a disc each, turned at random.
inline void scattered_leaves(QPainter &p, uint32_t seed, double largest, double smallest, double gap)
{
    Random random(seed);
    for (const Circle &c : pack_circles(seed, largest, smallest, gap)) {
        const double angle = random.between(0, 360);
        // The stem starts on the rim of the circle and the leaf is one diameter long, so it passes
        // through the centre. With a radius of 0.2 and an angle of 90 it runs from 0.2 left of the
        // centre to 0.2 right of it.
        leaf(p, c.centre - polar(angle, c.radius), c.radius * 2, angle);
    }
}

inline void leaves(QPainter &p)
{
    scattered_leaves(p, 17, 0.32, 0.09, -0.07);
}

inline void branch(QPainter &p, QPointF from, double angle, double length, double width, Random &random)
{
    const QPointF to = from + polar(angle, length);
    line(p, from, to, width, Qt::RoundCap);
    // This ends the recursion. Every level shortens the twig to 0.58 to 0.72 of its parent, so a
    // trunk of 0.56 gets here after four to six levels.
    if (length < 0.1) {
        leaf(p, to, 0.15, angle + random.between(-30, 30));
        return;
    }
    // The generator is passed by reference so that each twig goes on in the same sequence. Copies
    // would give sister twigs the same numbers.
    for (double turn : {-33.0, 4.0, 36.0})
        branch(p, to, angle + turn + random.between(-10, 10), length * random.between(0.58, 0.72),
               width * 0.6, random);
}

inline void tree(QPainter &p)
{
    Random random(4);
    branch(p, {0, 0.98}, 0, 0.56, 0.11, random);
}

inline void forest(QPainter &p)
{
    // The whole disc is lit first and the trees are then cut out of it, so they appear dark. All
    // that follows depends on this order.
    disc(p, {}, 1);
    cut(p);
    Random random(8);
    for (double x : {-0.82, -0.52, -0.17, 0.12, 0.5, 0.78}) {
        const double width = random.between(0.05, 0.13), lean = random.between(-0.08, 0.08);
        p.drawPolygon(
            Points{{x - width / 2, -1}, {x + width / 2, -1}, {x + lean + width, 1}, {x + lean - width, 1}});
        for (int i = 0; i < 5; ++i) {
            const double y = random.between(-0.9, 0.3);
            // The start follows the trunk's slanted middle line: the offset is 0 at y = -1, half
            // the lean at y = 0 and the full lean at y = 1. A branch leaves to the left or right
            // with equal chance.
            branch(p, {x + lean * (y + 1) / 2, y}, random.between(0, 1) < 0.5 ? -58 : 58, 0.24, 0.035,
                   random);
        }
    }
}

inline void palm(QPainter &p)
{
    const QPointF crown(0.06, -0.28);
    QPainterPath trunk(QPointF(-0.26, 1));
    trunk.quadTo(-0.16, 0.2, crown.x() - 0.03, crown.y());
    trunk.lineTo(crown.x() + 0.04, crown.y());
    trunk.quadTo(-0.02, 0.3, -0.08, 1);
    p.drawPath(trunk);
    for (double angle : {-118.0, -82.0, -46.0, -12.0, 24.0, 58.0, 92.0, 124.0}) {
        // A frond hangs down towards its end and carries narrow leaves on both sides.
        QPointF at = crown;
        double direction = angle;
        for (int i = 0; i < 16; ++i) {
            const QPointF next = at + polar(direction, 0.053);
            line(p, at, next, 0.022, Qt::RoundCap);
            // The leaves are longest, 0.2, in the middle of the frond. The offset of 2.5 keeps
            // them from vanishing at the ends: the first is about 0.08 long and the last 0.05.
            const double size = 0.2 * std::sin((i + 2.5) / 19 * pi);
            for (int side : {-1, 1})
                p.drawPolygon(Points{at, next, next + polar(direction + 52 * side, size)});
            at = next;
            // Fronds on the left turn anticlockwise and the others clockwise, so all bend
            // downwards, by 63 degrees from the first piece to the last.
            direction += (angle < 0 ? -1 : 1) * 4.2;
        }
    }
}

inline void foliage(QPainter &p)
{
    scattered_leaves(p, 23, 0.125, 0.05, -0.035);
}

// ---- Signs ----

inline QPainterPath heart(double size)
{
    QPainterPath path(QPointF(0, 0.85 * size));
    // The two curves mirror each other: from the point at the bottom to the notch at -0.42 * size,
    // and back down on the other side.
    path.cubicTo(-1.5 * size, -0.1 * size, -0.75 * size, -1.15 * size, 0, -0.42 * size);
    path.cubicTo(0.75 * size, -1.15 * size, 1.5 * size, -0.1 * size, 0, 0.85 * size);
    return path;
}

inline void hearts(QPainter &p)
{
    for (const Circle &c : pack_circles(2, 0.36, 0.09, 0.0))
        p.drawPath(heart(c.radius).translated(c.centre));
}

inline void cog(QPainter &p, QPointF centre, double radius, int teeth, double turn)
{
    QPainterPath path;
    QPolygonF outline;
    // Positions are shares of one tooth's pitch. A tooth is 0.54 of it at the foot and 0.34 at the
    // top; the remaining 0.46 is the gap.
    for (int i = 0; i < teeth; ++i)
        for (const auto &[at, r] : {std::pair(-0.27, 0.82), {-0.17, 1.0}, {0.17, 1.0}, {0.27, 0.82}})
            outline << centre + polar(turn + (i + at) * 360.0 / teeth, radius * r);
    path.addPolygon(outline);
    path.closeSubpath();
    // The hub and the five holes stay empty by the odd-even rule. They must not overlap each
    // other: the hub ends at 0.2 and the holes start at 0.36 of the radius.
    path.addEllipse(centre, radius * 0.2, radius * 0.2);
    for (int i = 0; i < 5; ++i)
        path.addEllipse(centre + polar(turn + 72 * i, radius * 0.5), radius * 0.14, radius * 0.14);
    p.drawPath(path);
}

inline void cogs(QPainter &p)
{
    // The first two centres are about 0.96 apart while the radii add up to 1, so the teeth reach
    // into each other's gaps. Check the neighbours after changing a radius, a tooth count or a
    // turn.
    cog(p, {-0.3, 0.2}, 0.58, 14, 0);
    cog(p, {0.49, -0.35}, 0.42, 10, 8);
    cog(p, {0.47, 0.5}, 0.3, 8, 10);
    cog(p, {-0.28, -0.66}, 0.26, 8, 14);
}

inline void note(QPainter &p, QPointF at, double size, bool pair)
{
    const auto head = [&](double x) {
        p.save();
        p.translate(at + QPointF(x, 0));
        p.rotate(-22);
        p.drawEllipse(QPointF(), size * 0.24, size * 0.17);
        p.restore();
        // The stem is drawn after the restore, so it stays upright beside the tilted head.
        line(p, at + QPointF(x + size * 0.2, -size * 0.05), at + QPointF(x + size * 0.2, -size), size * 0.07);
    };
    head(0);
    if (pair) {
        head(size * 0.75);
        // The bar covers both stems to their outer edges. They stand at 0.2 and 0.95 and are 0.07
        // wide, hence 0.165 and 0.985.
        p.drawPolygon(Points{at + QPointF(size * 0.165, -size), at + QPointF(size * 0.985, -size * 1.08),
                             at + QPointF(size * 0.985, -size * 0.86),
                             at + QPointF(size * 0.165, -size * 0.78)});
        return;
    }
    QPainterPath flag(at + QPointF(size * 0.17, -size));
    flag.cubicTo(at + QPointF(size * 0.3, -size * 0.7), at + QPointF(size * 0.7, -size * 0.7),
                 at + QPointF(size * 0.48, -size * 0.3));
    flag.cubicTo(at + QPointF(size * 0.6, -size * 0.58), at + QPointF(size * 0.3, -size * 0.6),
                 at + QPointF(size * 0.17, -size * 0.68));
    p.drawPath(flag);
}

inline void notes(QPainter &p)
{
    note(p, {-0.6, 0.1}, 0.62, true);
    note(p, {0.32, 0.02}, 0.72, false);
    note(p, {-0.32, 0.78}, 0.5, false);
    note(p, {0.28, 0.68}, 0.42, true);
}
