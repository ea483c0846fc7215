// Builds a solver: the mesh of cells that tiles the colours which the emitters reach.

#include "engine/colour/gamut.h"

#include <algorithm>
#include <cmath>

#include "engine/colour/gamut_mix.h"

namespace
{

constexpr size_t MAX_EMITTERS = 16; // a corner's mask has 16 bits
constexpr float SMALLEST_WEIGHT = 1e-5f;

struct Point {
    double x, y;
};

// Above 0 when c lies left of the way from a to b.
template <class P> double turn(const P &a, const P &b, const P &c)
{
    return (double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x);
}

double squaredDistance(XyPair a, XyPair b)
{
    return (double(a.x) - b.x) * (double(a.x) - b.x) + (double(a.y) - b.y) * (double(a.y) - b.y);
}

XyPair nearestTo(XyPair target, const std::vector<XyPair> &points)
{
    return *std::min_element(points.begin(), points.end(), [&](XyPair a, XyPair b) {
        return squaredDistance(a, target) < squaredDistance(b, target);
    });
}

// An emitter listed twice counts once, with the weight that came first.
std::vector<XyYColour> withoutRepeats(std::span<const XyYColour> emitters)
{
    std::vector<XyYColour> result;
    for (const XyYColour &e : emitters) {
        auto same = [&](const XyYColour &other) { return other.x == e.x && other.y == e.y; };
        if (std::none_of(result.begin(), result.end(), same))
            result.push_back(e);
    }
    return result;
}

void normaliseWeights(std::vector<XyYColour> &emitters)
{
    double sum = 0;
    for (const XyYColour &e : emitters)
        sum += e.Y;
    for (XyYColour &e : emitters)
        e.Y = float(e.Y / sum);
    std::erase_if(emitters, [](const XyYColour &e) {
        return !(std::fabs(e.Y) > SMALLEST_WEIGHT) || !std::isfinite(e.Y);
    });
    if (emitters.size() > MAX_EMITTERS)
        emitters.resize(MAX_EMITTERS);
}

// Emitters on one line would leave open which cells cover that line. Each is moved by a hair in a direction
// of its own, so that no three of them share a line.
std::vector<Point> apart(const std::vector<XyYColour> &emitters)
{
    std::vector<Point> result;
    for (size_t i = 0; i < emitters.size(); ++i)
        result.push_back(
            {emitters[i].x + 1e-9 * std::sin(i * 1.7), emitters[i].y + 1e-9 * std::cos(i * 2.9)});
    return result;
}

XyYColour mixOf(const std::vector<XyYColour> &emitters, uint32_t mask)
{
    std::vector<float> levels(emitters.size());
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = mask >> i & 1;
    return gamut_mix(emitters, levels);
}

} // namespace

std::vector<int> convex_hull_build(std::span<const XyPair> points)
{
    if (points.empty())
        return {};
    int start = 0;
    for (int i = 1; i < int(points.size()); ++i)
        if (points[i].y < points[start].y ||
            (points[i].y == points[start].y && points[i].x < points[start].x))
            start = i;

    // The hull goes from each corner to the point that leaves no other point on the right of the way there.
    std::vector<int> hull = {start};
    while (hull.size() <= points.size()) {
        int current = hull.back(), next = start;
        for (int i = 0; i < int(points.size()); ++i) {
            if (squaredDistance(points[i], points[current]) == 0)
                continue;
            double side = next == current ? -1 : turn(points[current], points[next], points[i]);
            if (side < 0 || (side == 0 && squaredDistance(points[current], points[i]) >
                                              squaredDistance(points[current], points[next])))
                next = i;
        }
        hull.push_back(next);
        if (next == start)
            break;
    }
    return hull;
}

CIEGamutSolver::CIEGamutSolver(std::span<const XyYColour> given) : emitters(withoutRepeats(given))
{
    size_t before = emitters.size();
    if (before == 1 && !(emitters[0].Y > 0)) {
        emitters.clear();
        return;
    }
    normaliseWeights(emitters);
    bool complete = before <= 2 ? emitters.size() == before : emitters.size() > 2;
    if (emitters.empty() || !complete)
        return;

    for (const XyYColour &e : emitters)
        outline.push_back({e.x, e.y});
    meshValid = true;
    if (emitters.size() > 2)
        buildMesh();
}

void CIEGamutSolver::buildMesh()
{
    std::vector<XyPair> points;
    for (int i : convex_hull_build(outline))
        points.push_back(outline[i]);
    outline = points;
    for (size_t k = 0; k + 1 < outline.size(); ++k)
        area += float(turn(outline[0], outline[k], outline[k + 1]) / 2);

    buildCells();

    redCorner = nearestTo({1, 0}, outline);
    greenCorner = nearestTo({0.4f, 1}, outline);
    blueCorner = nearestTo({0, 0}, outline);
    computeWhiteBalance();
}

// At its brightest, a colour needs at most two emitters between off and full. Seen along the line through
// these two, every emitter on one side is full and every one on the other side off. So each pair of emitters
// has two cells, one for either side, except that a side without emitters has none. Together they tile the
// gamut.
void CIEGamutSolver::buildCells()
{
    const std::vector<Point> places = apart(emitters);
    for (uint32_t a = 0; a < emitters.size(); ++a)
        for (uint32_t b = a + 1; b < emitters.size(); ++b) {
            uint32_t left = 0, right = 0;
            for (uint32_t i = 0; i < emitters.size(); ++i)
                if (i != a && i != b)
                    (turn(places[a], places[b], places[i]) > 0 ? left : right) |= 1u << i;
            if (left)
                addCell(a, b, left);
            if (right)
                addCell(a, b, right);
        }
}

void CIEGamutSolver::addCell(uint32_t a, uint32_t b, uint32_t full)
{
    uint32_t masks[4] = {full, full | 1u << a, full | 1u << a | 1u << b, full | 1u << b};
    GamutCell cell;
    for (int i = 0; i < 4; ++i)
        cell.corners[i] = mixOf(emitters, masks[i]);
    auto areaOf = [](const XyYColour(&c)[4]) {
        return (turn(c[0], c[1], c[2]) + turn(c[0], c[2], c[3])) / 2;
    };
    if (areaOf(cell.corners) < 0) {
        std::swap(cell.corners[1], cell.corners[3]);
        std::swap(masks[1], masks[3]);
    }
    for (uint32_t mask : masks)
        cell.key = cell.key << 16 | mask;
    cell.freeA = a;
    cell.freeB = b;
    cell.area = float(areaOf(cell.corners));
    cells.push_back(cell);
}
