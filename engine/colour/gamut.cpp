// Works out emitter levels for colours, with a solver that gamut_mesh.cpp has built.

#include "engine/colour/gamut.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>

#include <Eigen/LU>

#include "engine/colour/gamut_mix.h"

namespace
{

// Compared with the result of sideOf, which is twice the area of a triangle and not a distance. On
// an edge 0.1 long the border is thus 1e-5 wide to either side, and wider still on a shorter edge.
constexpr float EDGE_WIDTH = 1e-6f;

// Positive when the point lies left of the way from a to b, which is inside for a counter-clockwise outline.
template <class Point> float sideOf(const Point &a, const Point &b, float x, float y)
{
    return (a.y - b.y) * (x - b.x) - (a.x - b.x) * (y - b.y);
}

// The angle around white, counter-clockwise from straight down.
double angleAround(const LightSum &white, double x, double y)
{
    return std::atan2(x - white.x(), -(y - white.y()));
}

// Brings an angle into 0 to 2π. fmod keeps the sign of its argument, so a negative remainder gets
// one more turn: -90 degrees becomes 270.
double wrapAngle(double angle)
{
    angle = std::fmod(angle, 2 * M_PI);
    return angle < 0 ? angle + 2 * M_PI : angle;
}

// The weights are the luminances at which the three corners together make white.
struct Corners {
    XyPair red, green, blue;
    float weights[3];
};

XyYColour emitterAt(XyPair xy)
{
    return {xy.x, xy.y, 1};
}

// The colour as RGB of the three corners. The largest component is 1.
RgbDouble cornerWeights(const Corners &corners, float x, float y)
{
    const XyYColour red = emitterAt(corners.red), green = emitterAt(corners.green),
                    blue = emitterAt(corners.blue);
    const auto [a, b, c] = corners.weights;
    LightSum white;
    white.add(red, a);
    white.add(green, b);
    white.add(blue, c);

    // Angles are counted from red, which makes red 0. The tests below need green to come before
    // blue, so the corners have to run counter-clockwise as red, green, blue. With green at 120
    // and blue at 240 degrees, a colour towards blue has its opposite at 60, between red and
    // green, so blue is the full one.
    double start = angleAround(white, red.x, red.y);
    double toGreen = wrapAngle(angleAround(white, green.x, green.y) - start);
    double toBlue = wrapAngle(angleAround(white, blue.x, blue.y) - start);
    // The point opposite the colour, seen from white, lies between two corners. The third corner has the
    // largest component.
    double opposite = wrapAngle(angleAround(white, x, y) - start - M_PI);

    LightSum full;
    if (opposite < toGreen) {
        full.add(blue, c);
        LuminancePair rest = gamut_solve_pair(red, green, full, x, y);
        // Dividing by the weights turns luminances into components, so that white itself comes out
        // as 1, 1, 1.
        return {rest.a / a, rest.b / b, 1};
    }
    if (opposite < toBlue) {
        full.add(red, a);
        LuminancePair rest = gamut_solve_pair(green, blue, full, x, y);
        return {1, rest.a / b, rest.b / c};
    }
    full.add(green, b);
    LuminancePair rest = gamut_solve_pair(red, blue, full, x, y);
    return {rest.a / a, 1, rest.b / c};
}

} // namespace

// A luminance L of an emitter adds L / y to the total and x * L / y to X. Asking that X be x times
// the total, and the luminance y times the total, gives two linear equations in the two unknown
// luminances, solved here by Cramer's rule. The results may be negative or more than an emitter
// can give: the caller has to check.
LuminancePair gamut_solve_pair(const XyYColour &a, const XyYColour &b, const LightSum &rest, double x,
                               double y)
{
    double ax = (a.x - x) / a.y, bx = (b.x - x) / b.y, cx = x * rest.total - rest.totalX;
    double ay = 1 - y / a.y, by = 1 - y / b.y, cy = y * rest.total - rest.luminance;
    double determinant = ax * by - bx * ay;
    // Zero when the target lies on one line with both emitters: they then move the mix along that
    // line only.
    if (determinant == 0)
        return {};
    return {(cx * by - bx * cy) / determinant, (ax * cy - cx * ay) / determinant, true};
}

XyYColour gamut_mix(std::span<const XyYColour> emitters, std::span<const float> levels)
{
    if (levels.size() != emitters.size())
        return {0, 0, 0};
    LightSum light;
    for (size_t i = 0; i < levels.size(); ++i)
        light.add(emitters[i], double(levels[i]) * emitters[i].Y);
    // Without light x and y would be 0 divided by 0, so a neutral colour with no brightness stands
    // in.
    if (light.total == 0)
        return {0.3f, 0.3f, 0};
    return {float(light.x()), float(light.y()), float(light.luminance)};
}

int GamutCell::side(float x, float y) const
{
    // A point near one edge can't be reported at once: it may lie on the extension of that edge,
    // outside the cell, which only a later edge shows. So 0 is kept while the loop goes on, and -1
    // ends it. This needs the counter-clockwise corners that addCell ensures.
    int result = 1;
    for (int k = 0; k < 4; ++k) {
        float s = sideOf(corners[k], corners[(k + 1) % 4], x, y);
        if (std::fabs(s) < EDGE_WIDTH)
            result = 0;
        else if (s < 0)
            return -1;
    }
    return result;
}

// Built at the first call and kept until the program ends. Its white balance must be valid,
// because xyFromHueSaturation falls back on this solver and would otherwise call itself without
// end.
const CIEGamutSolver &default_gamut_solver()
{
    static const XyYColour primaries[] = {
        {0.64f, 0.33f, 0.2126f}, {0.30f, 0.60f, 0.7152f}, {0.15f, 0.06f, 0.0722f}};
    static const CIEGamutSolver solver(primaries);
    return solver;
}

XyYColour CIEGamutSolver::mix(std::span<const float> levels) const
{
    return gamut_mix(emitters, levels);
}

int CIEGamutSolver::inGamut(float x, float y) const
{
    // The outline repeats its first point at the end, so these pairs include the closing edge.
    // Writing k + 1 on the left keeps an empty outline from wrapping around below zero.
    for (size_t k = 0; k + 1 < outline.size(); ++k)
        if (sideOf(outline[k], outline[k + 1], x, y) < 0)
            return -1;
    return 0;
}

// Meant for points outside: one strictly inside passes over every edge and ends up at the nearest
// corner, so callers ask inGamut first. As the outline is convex, the first outer edge that has
// the foot of the perpendicular within it is the nearest.
XyPair CIEGamutSolver::closestPoint(float x, float y) const
{
    for (size_t k = 0; k + 1 < outline.size(); ++k) {
        XyPair a = outline[k], b = outline[k + 1];
        if (sideOf(a, b, x, y) > 0)
            continue;
        double dx = double(b.x) - a.x, dy = double(b.y) - a.y;
        // Where the foot lies on the edge, 0 at a and 1 at b. From (0.6, 0.3) to (0.2, 0.7), the
        // point (0.5, 0.6) gives 0.16 / 0.32 = 0.5, hence (0.4, 0.5).
        double t = ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy);
        if (t >= 0 && t <= 1)
            return {float(a.x + t * dx), float(a.y + t * dy)};
    }
    auto distance = [&](XyPair p) { return std::hypot(p.x - x, p.y - y); };
    auto nearest = std::min_element(outline.begin(), outline.end(),
                                    [&](XyPair a, XyPair b) { return distance(a) < distance(b); });
    return nearest == outline.end() ? XyPair{x, y} : *nearest;
}

EmitterLevels CIEGamutSolver::levelsFor(float x, float y) const
{
    if (!meshValid)
        return {};
    if (emitters.size() == 1)
        return {{1}, 1};
    if (emitters.size() == 2)
        return solveTwoEmitters(x, y);
    EmitterLevels result = solveInMesh(x, y);
    // The mesh is tried first because a cell also accepts points a hair outside its edges. Only a
    // colour that no cell takes and that lies outside is moved to the outline.
    if (result.levels.empty() && inGamut(x, y) < 0) {
        XyPair edge = closestPoint(x, y);
        result = solveInMesh(edge.x, edge.y);
    }
    return result;
}

EmitterLevels CIEGamutSolver::solveInMesh(float x, float y) const
{
    // A colour on the border of small or narrow cells seems to lie in several. The cell that really holds it
    // needs no level below 0 or above 1, or exceeds these limits the least.
    EmitterLevels best;
    float bestExcess = INFINITY;
    for (const GamutCell &cell : cells) {
        if (cell.side(x, y) < 0)
            continue;
        EmitterLevels solved = solveInCell(cell, x, y);
        // Y is still -1 when the pair of this cell couldn't be solved, even though levels are
        // filled in.
        if (solved.Y < 0)
            continue;
        float a = solved.levels[cell.freeA], b = solved.levels[cell.freeB];
        // How far the worse of the two levels breaks its limits: 1.02 and 0.5 give 0.02, and two
        // proper levels give 0. On a tie the earlier cell stays.
        float excess = std::max({0.0f, -a, a - 1, -b, b - 1});
        if (excess < bestExcess) {
            best = std::move(solved);
            bestExcess = excess;
        }
    }
    for (float &level : best.levels)
        level = std::clamp(level, 0.0f, 1.0f);
    return best;
}

EmitterLevels CIEGamutSolver::solveInCell(const GamutCell &cell, float x, float y) const
{
    EmitterLevels result;
    result.levels.resize(emitters.size());
    LightSum rest;
    // The low 16 bits of the key are the mask of the last corner, which holds the full emitters
    // and one of the free ones. With emitters 0 and 1 free and 2 full it may be binary 110, so the
    // free ones must be left out by hand.
    for (size_t i = 0; i < emitters.size(); ++i)
        if (i != cell.freeA && i != cell.freeB && cell.key >> i & 1) {
            result.levels[i] = 1;
            rest.add(emitters[i], emitters[i].Y);
        }
    const XyYColour &a = emitters[cell.freeA], &b = emitters[cell.freeB];
    LuminancePair pair = gamut_solve_pair(a, b, rest, x, y);
    if (!pair.valid)
        return result;
    result.levels[cell.freeA] = float(pair.a / a.Y);
    result.levels[cell.freeB] = float(pair.b / b.Y);
    result.Y = float(rest.luminance + pair.a + pair.b);
    return result;
}

EmitterLevels CIEGamutSolver::solveTwoEmitters(float x, float y) const
{
    const XyYColour &a = emitters[0], &b = emitters[1];
    double dx = double(b.x) - a.x, dy = double(b.y) - a.y;
    double t = ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy);

    EmitterLevels result;
    if (t >= 1) {
        result.levels = {0, 1};
    } else if (!(t > 0)) {
        result.levels = {1, 0};
    } else {
        // At t the second emitter supplies the share t of X + Y + Z, and a level adds Y / y to
        // that sum, hence the y and Y factors. With t = 0.5, equal Y, and y of 0.3 and 0.6, the
        // ratio is 2 and the levels are 0.5 and 1. The larger level is 1 to get the most light.
        double ratio = t * b.y * a.Y / ((1 - t) * a.y * b.Y); // of level 1 to level 0
        result.levels = ratio > 1 ? std::vector{float(1 / ratio), 1.0f} : std::vector{1.0f, float(ratio)};
    }
    result.Y = mix(result.levels).Y;
    return result;
}

EmitterLevels CIEGamutSolver::solveLevels(const EmitterLevels &levels, float mixParameter) const
{
    constexpr int MAX_EMITTERS = 16;
    size_t count = emitters.size();
    // Keeping x, y and the luminance takes three equations, so up to three emitters leave nothing
    // to trade.
    if (count <= 3 || levels.levels.size() != count || qFuzzyCompare(mixParameter, 0.5f))
        return levels;

    LightSum light;
    for (size_t i = 0; i < count; ++i)
        light.add(emitters[i], double(levels.levels[i]) * emitters[i].Y);
    if (!(light.total > 0))
        return levels;

    // How x, y and the luminance follow each level. A step in the null space changes none of them.
    Eigen::Matrix<double, 3, Eigen::Dynamic, Eigen::ColMajor, 3, MAX_EMITTERS> slopes(3, count);
    for (size_t i = 0; i < count; ++i) {
        double part = emitters[i].Y / emitters[i].y / light.total;
        double slopeX = part * (emitters[i].x - light.x()), slopeY = part * (emitters[i].y - light.y());
        // An emitter that hardly moves the colour, being almost the same as the mix, ends the
        // attempt. The negated test also catches values that aren't numbers.
        if (!(std::hypot(slopeX, slopeY) >= 0.001))
            return levels;
        slopes.col(i) << slopeX, slopeY, emitters[i].Y;
    }
    // With four or more columns and three rows the kernel has at least one direction, and the
    // first is taken. Its sign comes from Eigen, so which emitters grow towards 1 isn't chosen
    // here.
    Eigen::VectorXd step = slopes.fullPivLu().kernel().col(0);

    // The longest step ends where the first level reaches 0 or 1.
    double direction = mixParameter > 0.5f ? 1 : -1, reach = FLT_MAX;
    // A level of 0.25 that changes by 0.5 has room for 1.5 steps, and one that changes by -0.5 for
    // 0.5 steps. The smallest room counts for all.
    for (size_t i = 0; i < count; ++i) {
        double change = direction * step[i], level = levels.levels[i];
        if (change != 0)
            reach = std::min(reach, (change > 0 ? 1 - level : -level) / change);
    }
    EmitterLevels result = levels;
    for (size_t i = 0; i < count; ++i)
        result.levels[i] += float((mixParameter - 0.5) * 2 * step[i] * reach);
    return result;
}

// Needs the three corners, so buildMesh calls it last. White is all emitters at full, and the
// weights are the shares of the corners' luminances that reproduce it.
void CIEGamutSolver::computeWhiteBalance()
{
    XyYColour white = mix(std::vector<float>(emitters.size(), 1));
    RgbDouble w = cornerWeights({redCorner, greenCorner, blueCorner, {1, 1, 1}}, white.x, white.y);
    double sum = w.r + w.g + w.b;
    whiteBalance[0] = float(w.r / sum);
    whiteBalance[1] = float(w.g / sum);
    whiteBalance[2] = float(w.b / sum);
    // The sum isn't finite if any one of the three isn't, so one test covers them all.
    whiteValid = std::isfinite(whiteBalance[0] + whiteBalance[1] + whiteBalance[2]);
}

HueSaturation CIEGamutSolver::hueSaturation(float x, float y) const
{
    if (!whiteValid)
        return {};
    XyPair at = inGamut(x, y) < 0 ? closestPoint(x, y) : XyPair{x, y};
    const float(&w)[3] = whiteBalance;
    RgbDouble rgb = cornerWeights({redCorner, greenCorner, blueCorner, {w[0], w[1], w[2]}}, at.x, at.y);
    HsvDouble hsv = colour_rgb_to_hsv(rgb.r, rgb.g, rgb.b);
    return {float(hsv.hue), float(hsv.saturation)};
}

// The way back from hueSaturation: saturation 0 leaves just the white balance, which mixes to
// white. Value is fixed at 1, as brightness doesn't affect x and y.
XyPair CIEGamutSolver::xyFromHueSaturation(float hue, float saturation) const
{
    if (!whiteValid)
        return default_gamut_solver().xyFromHueSaturation(hue, saturation);
    RgbDouble rgb = colour_hsv_to_rgb(hue, saturation, 1);
    LightSum light;
    light.add(emitterAt(redCorner), rgb.r * whiteBalance[0]);
    light.add(emitterAt(greenCorner), rgb.g * whiteBalance[1]);
    light.add(emitterAt(blueCorner), rgb.b * whiteBalance[2]);
    return {float(light.x()), float(light.y())};
}

// A reference into the solver, so the caller must keep that solver alive. With one or two emitters
// it holds just their points and isn't closed.
const std::vector<XyPair> &CIEGamutSolver::hull() const
{
    return meshValid ? outline : default_gamut_solver().outline;
}

void CIEGamutSolver::writePly() const
{
    printf("ply\nformat ascii 1.0\nelement vertex %zu\n", 4 * cells.size());
    printf("property float32 x\nproperty float32 y\nproperty float32 z\n");
    printf("element face %zu\nproperty list uint8 int32 vertex_index\nend_header\n", cells.size());
    for (const GamutCell &cell : cells)
        for (const XyYColour &c : cell.corners)
            printf("%g %g %g\n", double(c.x), double(c.y), double(c.Y));
    for (size_t i = 0; i < cells.size(); ++i)
        printf("4 %zu %zu %zu %zu\n", 4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3);
}
