// Gobos that are computed point by point: clouds, water, glass and breakups.
#pragma once

#include "tools/generate/engine/icon_art/canvas.h"

#include <algorithm>
#include <array>

// ---- Noise, 0 to 1 ----

inline double lattice(int x, int y, uint32_t seed)
{
    // Unsigned arithmetic wraps round, so negative coordinates work too, and the same x, y and
    // seed always give the same value.
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + seed * 2246822519u;
    h = (h ^ (h >> 13)) * 1274126177u;
    return double((h ^ (h >> 16)) & 0xffffff) / double(0xffffff);
}

// Rises from 0 at low to 1 at high, level at both ends and clamped beyond them. The two must
// differ, since their difference divides. smooth(0.4, 0.66, 0.53) has t = 0.5 and gives 0.5.
inline double smooth(double low, double high, double value)
{
    const double t = std::clamp((value - low) / (high - low), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// Each lattice point has a slope of its own; values on a lattice would show its rows.
inline double slope(int column, int row, double x, double y, uint32_t seed)
{
    const double angle = 2 * pi * lattice(column, row, seed);
    return std::cos(angle) * (x - column) + std::sin(angle) * (y - row);
}

inline double noise(double x, double y, uint32_t seed)
{
    // A cast would turn -0.3 into 0. With floor, left is -1 and x lies 0.7 into its square.
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const double u = smooth(0, 1, x - left), v = smooth(0, 1, y - top);
    const double above = slope(left, top, x, y, seed) * (1 - u) + slope(left + 1, top, x, y, seed) * u;
    const double below =
        slope(left, top + 1, x, y, seed) * (1 - u) + slope(left + 1, top + 1, x, y, seed) * u;
    // A slope is 0 at its own lattice point, so the noise is 0.5 there. In the middle of a square
    // the four can reach 0.707 together, which 0.75 turns into 0.53 either way.
    return 0.5 + 0.75 * (above * (1 - v) + below * v);
}

inline double layered_noise(double x, double y, uint32_t seed, int layers)
{
    double sum = 0, weight = 0.5, total = 0;
    // With a factor of exactly 2, the lattice points of one layer would fall on those of the next
    // and line up.
    for (int i = 0; i < layers; ++i, x *= 2.03, y *= 2.03, weight /= 2) {
        sum += weight * noise(x, y, seed + uint32_t(i));
        total += weight;
    }
    // Dividing by the weights used keeps the middle at 0.5 for one layer or more: three layers
    // weigh 0.875 together.
    return sum / total;
}

// How far the nearest and the second nearest of scattered points are, and which one is the nearest.
struct Cell {
    // The difference of the two is 0 on the border between two cells and grows inwards, which is
    // how the textures find their lines.
    double nearest, second;
    uint32_t number;
};
inline Cell cell_at(double x, double y, uint32_t seed)
{
    Cell cell = {9, 9, 0};
    const int left = int(std::floor(x)), top = int(std::floor(y));
    // Points outside these five by five squares are at least 2 away. The square of x and y has a
    // point within 1.42 and its closest neighbour one within 1.81, so both distances are exact.
    for (int row = top - 2; row <= top + 2; ++row)
        for (int column = left - 2; column <= left + 2; ++column) {
            const double distance = std::hypot(column + lattice(column, row, seed) - x,
                                               row + lattice(column, row, seed + 77) - y);
            if (distance < cell.nearest) {
                // The former nearest moves to second place. At equal distances the one found first
                // stays the nearest.
                cell = {distance, cell.nearest, uint32_t(lattice(column, row, seed + 5) * 1000)};
            } else {
                cell.second = std::min(cell.second, distance);
            }
        }
    return cell;
}

// Draws light(x, y) over the whole square.
template <typename Light> void fill(QPainter &p, Light light)
{
    constexpr int size = 512;
    QImage image(size, size, QImage::Format_ARGB32);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Takes the middle of the pixel: x = 0 gives 0.5 / 256 - 1 = -0.998, and x = 511 gives
            // 0.998.
            const double value = light((x + 0.5) / (size / 2) - 1, (y + 0.5) / (size / 2) - 1);
            image.setPixel(x, y, qRgba(255, 255, 255, int(255 * std::clamp(value, 0.0, 1.0))));
        }
    p.drawImage(QRectF(-1, -1, 2, 2), image);
}

// ---- Textures ----

inline void clouds(QPainter &p)
{
    fill(p,
         [](double x, double y) { return smooth(0.4, 0.66, layered_noise(x * 2.2 + 9, y * 3 + 4, 3, 6)); });
}

inline void water(QPainter &p)
{
    fill(p, [](double x, double y) {
        // Noise shifts the coordinates before the cells are looked up, which bends their straight
        // borders.
        const double u = x * 3.2 + 0.9 * noise(x * 3, y * 3, 1), v = y * 3.2 + 0.9 * noise(x * 3, y * 3, 2);
        const Cell coarse = cell_at(u, v, 6), fine = cell_at(u * 1.7 + 3, v * 1.7, 9);
        // 1 on a border and about 0.5 where the distances differ by 0.1. The sum below can pass 1,
        // and fill clamps it.
        const auto edge = [](const Cell &c) { return std::exp(-7 * (c.second - c.nearest)); };
        return 0.04 + edge(coarse) + 0.5 * edge(fine);
    });
}

inline void ripples(QPainter &p)
{
    fill(p, [](double x, double y) {
        const double bend = layered_noise(x * 1.3 + 5, y * 1.3, 12, 2);
        // Rings round (-0.5, -0.25), where both arguments of hypot are 0. The bend moves them in
        // and out.
        return smooth(0.1, 0.8, std::sin(32 * std::hypot(x * 0.8 + 0.4, y + 0.25) + 9 * bend) * 0.5 + 0.5);
    });
}

inline void lava(QPainter &p)
{
    fill(p, [](double x, double y) {
        const double warp = layered_noise(x * 2, y * 2, 31, 4);
        const double n = layered_noise(x * 2.4 + 2.5 * warp, y * 2.4 + 2.5 * warp, 40, 5);
        // Brightest where n is 0.5, so the light follows the lines of middle level. It ends where
        // n is 0.07 away from that.
        return smooth(0.86, 0.99, 1 - std::fabs(2 * n - 1));
    });
}

// ---- Breakups ----

inline void soft_breakup(QPainter &p)
{
    fill(p, [](double x, double y) {
        return smooth(0.5, 0.53, layered_noise(x * 4.6 + 1, y * 4.6 + 7, 21, 3));
    });
}

inline void broken_glass(QPainter &p)
{
    fill(p, [](double x, double y) {
        const Cell cell = cell_at(x * 3.1 + 20, y * 3.1 + 5, 4);
        // Cells whose number divides by 3 stay dark, so whole pieces are missing besides the
        // borders.
        return smooth(0.07, 0.1, cell.second - cell.nearest) * (cell.number % 3 ? 1 : 0);
    });
}

inline void long_breakup(QPainter &p)
{
    fill(p, [](double x, double y) {
        // 0.8 and 0.6 make a turn without a change of size. The factors 2.2 and 9 then make the
        // patches about four times as long as wide.
        const double along = x * 0.8 + y * 0.6, across = y * 0.8 - x * 0.6;
        return smooth(0.52, 0.55, layered_noise(along * 2.2 + 3, across * 9, 14, 3));
    });
}

inline void angular_breakup(QPainter &p)
{
    Random random(6);
    for (const Circle &c : pack_circles(40, 0.2, 0.045, 0.01)) {
        QPolygonF corners;
        // Corners are 90 degrees apart and move by up to 25, so neighbours keep at least 40
        // between them and the sides don't cross.
        const double turn = random.between(0, 90);
        for (int i = 0; i < 4; ++i)
            corners << c.centre + polar(turn + 90 * i + random.between(-25, 25),
                                        c.radius * random.between(0.8, 1.25));
        p.drawPolygon(corners);
    }
}

// ---- Colour ----

inline void three_colours(QPainter &p)
{
    int angle = 0;
    for (const QColor &colour : {QColor(255, 30, 30), QColor(40, 220, 60), QColor(50, 90, 255)}) {
        p.setBrush(colour);
        p.drawPath(wedge(angle, 116, 0.06, 1));
        angle += 120;
    }
}

inline void colour_dots(QPainter &p)
{
    Random random(2);
    for (const Circle &c : pack_circles(50, 0.24, 0.06, 0.03)) {
        p.setBrush(QColor::fromHsv(int(random.between(0, 359)), 215, 255));
        disc(p, c.centre, c.radius);
    }
}

inline void stained_glass(QPainter &p)
{
    constexpr int size = 512;
    const std::array<QRgb, 6> glass = {qRgb(230, 30, 40), qRgb(255, 170, 20),  qRgb(30, 90, 240),
                                       qRgb(30, 180, 90), qRgb(250, 240, 120), qRgb(150, 40, 200)};
    QImage image(size, size, QImage::Format_ARGB32);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Does the work of fill itself, because fill draws in white alone. About seven cells
            // fit across the image.
            const Cell cell = cell_at(x * 7.0 / size + 40, y * 7.0 / size, 8);
            const QRgb colour = glass[cell.number % glass.size()];
            const double lead = smooth(0.06, 0.1, cell.second - cell.nearest);
            image.setPixel(x, y, qRgba(qRed(colour), qGreen(colour), qBlue(colour), int(255 * lead)));
        }
    p.drawImage(QRectF(-1, -1, 2, 2), image);
}

inline void rainbow(QPainter &p)
{
    for (int i = 0; i < 7; ++i) {
        // Hues from 0 to 270: going on towards 360 would come back to red.
        p.setBrush(QColor::fromHsv(i * 45, 235, 255));
        box(p, -1 + i * 2.0 / 7, -1, 2.0 / 7 - 0.025, 2);
    }
}
