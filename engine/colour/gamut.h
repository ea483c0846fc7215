#pragma once
// What colours a set of emitters can make, and with which levels.

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/colour/colour.h"

struct EmitterLevels {
    std::vector<float> levels; // one per emitter, in the solver's order
    float Y = -1;              // brightness of the mix; -1: there is no solution
};

struct HueSaturation {
    float hue = 0, saturation = 0; // hue in degrees
};

// The colours reached by varying two emitters while every other one stays off or full.
struct GamutCell {
    XyYColour corners[4]; // counter-clockwise
    uint64_t key = 0;     // which emitters are on in each corner, 16 bits a corner, the first one highest
    uint32_t freeA = 0, freeB = 0;
    float area = 0;

    int side(float x, float y) const; // -1 outside, 0 on an edge, 1 inside
};

// Built once per set of emitters, which takes a while, and never changed afterwards: any thread may read it.
// It serves at most 16 emitters.
class CIEGamutSolver
{
public:
    using Ptr = std::shared_ptr<const CIEGamutSolver>;

    explicit CIEGamutSolver(std::span<const XyYColour> emitters);

    XyYColour mix(std::span<const float> levels) const;
    int inGamut(float x, float y) const; // -1 outside, else 0
    XyPair closestPoint(float x, float y) const;
    // The brightest levels that give this colour, or the nearest colour that the emitters reach.
    EmitterLevels levelsFor(float x, float y) const;
    // Trades emitters against each other without changing the colour: 0.5 changes nothing, 0 and 1 go as far
    // as the levels allow. Only four and more emitters leave room for it.
    EmitterLevels solveLevels(const EmitterLevels &levels, float mixParameter) const;
    HueSaturation hueSaturation(float x, float y) const;
    XyPair xyFromHueSaturation(float hue, float saturation) const;
    const std::vector<XyPair> &hull() const; // the outline; the built-in solver's while this one has none
    void writePly() const;                   // the mesh, to the standard output

    std::vector<XyYColour> emitters; // the emitters in use, with weights that sum to 1
    std::vector<GamutCell> cells;
    std::vector<XyPair> outline; // closed, counter-clockwise
    XyPair redCorner, greenCorner, blueCorner;
    float whiteBalance[3] = {};
    bool whiteValid = false;
    float area = 0;
    bool meshValid = false;

private:
    void buildMesh();
    void buildCells();
    void addCell(uint32_t a, uint32_t b, uint32_t full);
    void computeWhiteBalance();
    EmitterLevels solveInCell(const GamutCell &cell, float x, float y) const;
    EmitterLevels solveTwoEmitters(float x, float y) const;
    EmitterLevels solveInMesh(float x, float y) const;
};

// The emitters of one element as they go to the thread that builds their solver. Whoever asks for the solver
// doesn't change them afterwards.
using GamutEmittersPtr = std::shared_ptr<const std::vector<XyYColour>>;

// The sRGB primaries: stands in for a solver that isn't ready.
const CIEGamutSolver &default_gamut_solver();

// The convex hull as indices, counter-clockwise from the lowest point, which also ends the list.
std::vector<int> convex_hull_build(std::span<const XyPair> points);
