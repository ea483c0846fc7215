// Signs for positions, FX and curves, numerals, and the two "open" values of a wheel.
#pragma once

#include "tools/generate/engine/icon_art/canvas.h"
#include "tools/generate/engine/icon_art/heads.h"

// ---- Positions ----

inline void target(QPainter &p)
{
    ring(p, {}, 0.52, 0.12);
    disc(p, {}, 0.16);
    // The lines start on the ring's own radius, so they join it without a gap.
    for (int i = 0; i < 4; ++i)
        line(p, polar(90 * i, 0.52), polar(90 * i, 0.94), 0.12);
}

// An arrow; the far one ends at a wall.
inline std::function<void(QPainter &)> arrow(double degrees, bool far)
{
    return [=](QPainter &p) {
        // The arrow is drawn pointing up and the painter turned clockwise, so 90 points right and
        // 270 left. The wall turns with it. The rotation isn't undone here, so anything drawn
        // later with the same painter is turned too.
        p.rotate(degrees);
        // The far arrow is shorter to make room for the wall, which ends at -0.75 and leaves a gap
        // of 0.15 before the tip.
        const double tip = far ? -0.6 : -0.78;
        p.drawPolygon(Points{{0, tip},
                             {0.5, tip + 0.6},
                             {0.18, tip + 0.6},
                             {0.18, 0.75},
                             {-0.18, 0.75},
                             {-0.18, tip + 0.6},
                             {-0.5, tip + 0.6}});
        if (far)
            box(p, -0.62, -0.9, 1.24, 0.15);
    };
}

// The stage from above, the audience below, with one of the four calibration points.
inline std::function<void(QPainter &)> stage_corner(const char *letter, int side, int depth)
{
    // Only the pointer to the letter is copied, so the text must outlive the picture. The string
    // literals passed in signs() do.
    return [=](QPainter &p) {
        frame(p, -0.9, -0.7, 1.8, 1.4);
        disc(p, {0.62 * side, 0.42 * depth}, 0.17);
        // The letter moves away from the disc, towards the opposite corner, so the two don't
        // collide.
        text(p, letter, 0.5, {-0.2 * side, -0.1 * depth});
    };
}

// ---- Waves and curves ----

template <typename Height> void plot(QPainter &p, Height height, double width = 0.13)
{
    // Heights run from -1 to 1 and are flipped, because y grows downwards: a height of 1 lands at
    // -0.6.
    QPainterPath path(QPointF(-0.85, -0.6 * height(0.0)));
    // The curve is sampled in steps of 0.005. A jump, as in the square wave, becomes a line only
    // 0.0085 wide, which looks upright.
    for (double t = 0.005; t <= 1; t += 0.005)
        path.lineTo(-0.85 + 1.7 * t, -0.6 * height(t));
    stroke(p, path, width, Qt::RoundCap);
}

inline void sine_wave(QPainter &p)
{
    plot(p, [](double t) { return std::sin(t * 4 * pi); });
}

inline void triangle_wave(QPainter &p)
{
    // The shift of 0.5 makes the wave start at its lowest point: t = 0 gives |0.5 * 4 - 2| - 1 =
    // -1, and t = 0.25 gives |0 - 2| - 1 = 1.
    plot(p, [](double t) { return std::fabs(std::fmod(t * 2 + 0.5, 1) * 4 - 2) - 1; });
}

inline void square_wave(QPainter &p)
{
    plot(p, [](double t) { return std::fmod(t * 2, 1) < 0.5 ? 1.0 : -1.0; });
}

inline void ramp_wave(QPainter &p)
{
    plot(p, [](double t) { return std::fmod(t * 2, 1) * 2 - 1; });
}

inline void random_wave(QPainter &p)
{
    constexpr double steps[] = {-0.2, 0.8, -0.9, 0.3, 1, -0.5, 0.5, -1};
    // Without the limit, t = 1 would read index 8, one past the end of the eight steps.
    plot(p, [&](double t) { return steps[std::min(int(t * 8), 7)]; });
}

inline void chase(QPainter &p)
{
    for (int i = 0; i < 5; ++i) {
        p.setOpacity(0.2 + 0.2 * i);
        // Each bar's top is its height above 0.75, so all five stand on the same line.
        box(p, -0.9 + 0.37 * i, 0.75 - 0.36 * (i + 1), 0.3, 0.36 * (i + 1));
    }
}

inline void circle_fx(QPainter &p)
{
    constexpr double radius = 0.66, start = 35, end = 320;
    QPainterPath path(polar(start, radius));
    // polar() counts clockwise from the top and Qt anticlockwise from the right, hence 90 - start.
    // The sweep of 35 - 320 = -285 is negative to run clockwise.
    path.arcTo(QRectF(-radius, -radius, 2 * radius, 2 * radius), 90 - start, start - end);
    stroke(p, path, 0.13);
    // The head's base lies across the end of the arc, and its tip is 0.4 further along the
    // tangent, which is at end + 90 degrees.
    p.drawPolygon(Points{polar(end, radius + 0.27), polar(end, radius - 0.27),
                         polar(end, radius) + polar(end + 90, 0.4)});
}

inline void figure_eight(QPainter &p)
{
    QPainterPath path;
    // The limit is slightly above 1 so that rounding in the sum can't drop the last point, which
    // closes the figure.
    for (double t = 0; t <= 1.001; t += 0.005) {
        const QPointF at(0.8 * std::sin(t * 2 * pi), 0.5 * std::sin(t * 4 * pi));
        t == 0 ? path.moveTo(at) : path.lineTo(at);
    }
    stroke(p, path, 0.13);
}

inline std::function<void(QPainter &)> three_discs(QColor top, QColor right, QColor left, bool light)
{
    return [=](QPainter &p) {
        // Light adds up, so red and green overlap to yellow and all three to white. Inks multiply:
        // cyan and magenta leave blue, and all three leave black.
        p.setCompositionMode(light ? QPainter::CompositionMode_Plus : QPainter::CompositionMode_SourceOver);
        const QColor colours[] = {top, right, left};
        for (int i = 0; i < 3; ++i) {
            if (i && !light)
                p.setCompositionMode(QPainter::CompositionMode_Multiply);
            p.setBrush(colours[i]);
            disc(p, polar(120 * i, 0.38), 0.5);
        }
    };
}

template <typename Level> std::function<void(QPainter &)> curve(Level level)
{
    return [=](QPainter &p) {
        QPainterPath axes(QPointF(-0.85, -0.85));
        axes.lineTo(-0.85, 0.85);
        axes.lineTo(0.85, 0.85);
        stroke(p, axes, 0.08);
        // The path starts at level 0 without asking the function, so a level should be 0 at t = 0,
        // as it is for all curves here.
        QPainterPath path(QPointF(-0.75, 0.75));
        for (double t = 0.005; t <= 1; t += 0.005)
            path.lineTo(-0.75 + 1.5 * t, 0.75 - 1.5 * level(t));
        stroke(p, path, 0.13);
    };
}

inline std::vector<Picture> signs()
{
    // A quarter of a sine that rises fast and then levels out. The inverse S joins two halves of
    // it: t = 0.25 gives about 0.35, t = 0.75 about 0.65, and both meet at 0.5. That curve copies
    // this function because it is drawn after signs() has returned.
    const auto rise = [](double t) { return std::sin(t * pi / 2); };
    return {
        {0x01000024, "Soft Palette",
         [](QPainter &p) {
             frame(p, -0.8, -0.8, 1.6, 1.6, 0.1);
             text(p, "S", 0.95);
         }},
        {0x0200006D, "Open", [](QPainter &p) { disc(p, {}, 0.9); }},
        {0x0200008B, "Open Slot",
         [](QPainter &p) {
             ring(p, {}, 0.8, 0.12);
             disc(p, {}, 0.56);
         }},
        {0x03000001, "Sine", sine_wave},
        {0x03000002, "Triangle Wave", triangle_wave},
        {0x03000003, "Square Wave", square_wave},
        {0x03000004, "Ramp", ramp_wave},
        {0x03000005, "Random", random_wave},
        {0x03000006, "Dim Chase", chase},
        {0x03000007, "Circle", circle_fx},
        {0x03000008, "Figure Eight", figure_eight},
        {0x03000009, "RGB", three_discs({255, 0, 0}, {0, 255, 0}, {0, 0, 255}, true)},
        {0x0300000A, "CMY", three_discs({0, 255, 255}, {255, 0, 255}, {255, 255, 0}, false)},
        {0x05000001, "Centre", target},
        {0x05000002, "Down", arrow(180, false)},
        {0x05000005, "Far Down", arrow(180, true)},
        {0x05000008, "Far Left", arrow(270, true)},
        {0x05000009, "Far Right", arrow(90, true)},
        {0x0500000A, "Far Up", arrow(0, true)},
        {0x0500000D, "Left", arrow(270, false)},
        {0x0500000E, "Right", arrow(90, false)},
        {0x0500000F, "Up", arrow(0, false)},
        // Stage right is on the audience's left.
        {0x05000021, "CalB DSL", stage_corner("B", 1, 1)},
        {0x05000022, "CalA DSR", stage_corner("A", -1, 1)},
        {0x05000023, "CalC USL", stage_corner("C", 1, -1)},
        {0x05000024, "CalD USR", stage_corner("D", -1, -1)},
        {0x09000001, "Linear", curve([](double t) { return t; })},
        {0x09000002, "Square Law", curve([](double t) { return t < 0.5 ? 0.0 : 1.0; })},
        {0x09000003, "Inv S Law",
         curve([=](double t) { return t < 0.5 ? rise(2 * t) / 2 : 1 - rise(2 - 2 * t) / 2; })},
        {0x09000004, "S Law", curve([](double t) { return 0.5 - std::cos(t * pi) / 2; })},
        {0x09000005, "Sqrt", curve([](double t) { return std::sqrt(t); })},
    };
}

// ---- Numerals, for gobos whose picture isn't known ----

inline std::vector<Picture> numerals()
{
    // 8 and 9 have numbers apart from the rest.
    const auto id = [](int n) { return 0x15000000u + uint32_t(n < 8 ? n : n < 10 ? n + 8 : n - 1); };
    // The offsets don't collide: 0 to 7 keep their own number, 8 and 9 become 16 and 17, and 10 to
    // 16 move down to 9 to 15. Offset 8 stays free.
    std::vector<Picture> pictures;
    for (int n = 0; n <= 16; ++n)
        pictures.push_back({id(n), QString("Number %1").arg(n), [n](QPainter &p) {
                                ring(p, {}, 0.93, 0.1);
                                // Two digits are wider at the same height, so they are drawn
                                // smaller to fit inside the ring.
                                text(p, QString::number(n), n < 10 ? 1.05 : 0.8);
                            }});
    return pictures;
}
