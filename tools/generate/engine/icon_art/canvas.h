// Helpers for pictures that are drawn in a square from -1 to 1, y downwards.
#pragma once

#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cmath>
#include <cstdint>
#include <functional>

// A picture is a recipe, not an image: draw runs later, on a painter that the caller has set up.
// Whatever the function needs must therefore be captured by value, not by reference to a local
// variable.
struct Picture {
    uint32_t id;
    QString name;
    std::function<void(QPainter &)> draw;
};

using Points = QVector<QPointF>;

constexpr double pi = 3.14159265358979323846;

// 0 degrees is up, angles run clockwise.
inline QPointF polar(double degrees, double radius)
{
    // Sine gives x and minus cosine gives y, because y grows downwards: 0 degrees is (0, -radius)
    // and 90 degrees is (radius, 0).
    return {radius * std::sin(degrees * pi / 180), -radius * std::cos(degrees * pi / 180)};
}

// The same numbers at every run.
class Random
{
public:
    // The product wraps at 32 bits before it is widened, which is well defined for unsigned
    // numbers. Seed 0 gives state 1.
    explicit Random(uint32_t seed) : state(seed * 2654435761u + 1) {}
    double between(double low, double high)
    {
        // The state wraps at 64 bits. Its top 24 bits, divided by 2 to the 24th, give a share from
        // 0 up to but not including 1, so `low` can come out and `high` can't. The low bits of
        // such a generator repeat soon and are dropped.
        state = state * 6364136223846793005u + 1442695040888963407u;
        return low + (high - low) * double(state >> 40) / double(1u << 24);
    }
    // The square root spreads the points evenly over the area. Without it half of them would lie
    // within half the radius, which is a quarter of the disc.
    QPointF in_disc(double radius) { return polar(between(0, 360), radius * std::sqrt(between(0, 1))); }

private:
    uint64_t state;
};

// What is drawn next takes light away.
inline void cut(QPainter &p)
{
    // The mode stays on the painter until it is changed, so whatever should be visible has to be
    // drawn before this call. Just the opacity of later shapes counts, not their colour.
    p.setCompositionMode(QPainter::CompositionMode_DestinationOut);
}

inline void disc(QPainter &p, QPointF centre, double radius)
{
    p.drawEllipse(centre, radius, radius);
}

inline void stroke(QPainter &p, const QPainterPath &path, double width, Qt::PenCapStyle cap = Qt::FlatCap)
{
    // Takes the colour of the brush, so that lines match filled shapes and the caller sets one
    // colour for both.
    p.strokePath(path, QPen(p.brush().color(), width, Qt::SolidLine, cap, Qt::MiterJoin));
}

inline void ring(QPainter &p, QPointF centre, double radius, double width)
{
    // The radius runs to the middle of the line: radius 0.88 and width 0.12 cover 0.82 to 0.94.
    QPainterPath path;
    path.addEllipse(centre, radius, radius);
    stroke(p, path, width);
}

inline void line(QPainter &p, QPointF from, QPointF to, double width, Qt::PenCapStyle cap = Qt::FlatCap)
{
    QPainterPath path(from);
    path.lineTo(to);
    stroke(p, path, width, cap);
}

inline void box(QPainter &p, double x, double y, double width, double height)
{
    p.drawRect(QRectF(x, y, width, height));
}

// A star with `inner` < `outer`, a polygon with twice as many corners when they are equal.
inline QPolygonF star(int points, double outer, double inner, QPointF centre = {}, double turn = 0)
{
    QPolygonF corners;
    // Even corners lie outside, odd ones inside, and the first points up when `turn` is 0. Five
    // points give 10 corners, 36 degrees apart.
    for (int i = 0; i < 2 * points; ++i)
        corners << centre + polar(turn + 180.0 * i / points, i % 2 ? inner : outer);
    return corners;
}

inline QPolygonF polygon(int corners, double radius, QPointF centre = {}, double turn = 0)
{
    QPolygonF result;
    // The first corner points up, so a square stands on its tip unless it is turned by 45 degrees.
    for (int i = 0; i < corners; ++i)
        result << centre + polar(turn + 360.0 * i / corners, radius);
    return result;
}

// A wedge from the centre, `width` degrees wide.
inline QPainterPath wedge(double degrees, double width, double from, double to)
{
    QPainterPath path(polar(degrees - width / 2, from));
    // Qt counts angles from the right and anticlockwise, so an angle here becomes 90 minus itself,
    // and a negative sweep runs clockwise. wedge(90, 180, 0, 1) starts at the top and goes down
    // the right side.
    path.arcTo(QRectF(-to, -to, 2 * to, 2 * to), 90 - degrees + width / 2, -width);
    path.lineTo(polar(degrees + width / 2, from));
    // With `from` at 0 the line before has already reached the centre, and there is no inner arc
    // to draw.
    if (from > 0)
        path.arcTo(QRectF(-from, -from, 2 * from, 2 * from), 90 - degrees - width / 2, width);
    path.closeSubpath();
    return path;
}

// Circles that don't touch, the large ones first.
struct Circle {
    QPointF centre;
    double radius;
};
inline std::vector<Circle> pack_circles(uint32_t seed, double largest, double smallest, double gap)
{
    Random random(seed);
    std::vector<Circle> circles;
    // Sizes shrink by 8 percent a round, with 60 tries for each. Large circles need the room most,
    // so they go before the small ones fill it. `smallest` must be above 0.
    for (double radius = largest; radius >= smallest; radius *= 0.92)
        for (int attempt = 0; attempt < 60; ++attempt) {
            // A centre within 1 - radius keeps the whole circle inside the unit disc.
            const Circle c = {random.in_disc(1 - radius), radius};
            bool free = true;
            for (const Circle &other : circles) {
                const QPointF apart = c.centre - other.centre;
                free = free && std::hypot(apart.x(), apart.y()) > c.radius + other.radius + gap;
            }
            if (free)
                circles.push_back(c);
        }
    return circles;
}
