#pragma once
// A colour controller translates between the DMX levels of one element and a colour. It never changes once
// built, takes no locks, and reading a colour allocates nothing.

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "engine/colour/colour.h"
#include "engine/colour/gamut.h"
#include "engine/colour/rgb_space.h"
#include "engine/personality/controllers/channel_levels.h"

struct Personality;

struct ColourPoint {
    double x = 0, y = 0;
};

// What an element can reach, for a colour picker to draw.
struct GamutOutline {
    uint64_t hash = ~uint64_t(0); // tells that the outline changed; all bits set while it is empty
    std::vector<ColourPoint> outline;
    std::vector<ColourPoint> corners; // points to mark, such as the emitters

    GamutOutline() = default;
    GamutOutline(std::vector<ColourPoint> outline, std::vector<ColourPoint> corners);
};

// Controllers with the same primaries share one RGB space.
using RgbSpaceCache = std::map<uint64_t, RgbSpacePtr>;

using SolverMap = std::map<int, CIEGamutSolver::Ptr>; // by element number

class ColourController
{
public:
    RgbSpacePtr rgbSpace;
    std::vector<uint16_t> channels; // the channels that the controller drives
    GamutOutline gamut;
    uint64_t hash; // of the fixture type and the element, for caches

    virtual ~ColourController() = default;

    // x and y are 0 when the channels aren't available.
    virtual XyYColour colourFromLevels(const LevelReader &read, int base) const = 0;
    // The mix parameter is the balance of CIEGamutSolver::solveLevels: 0.5 for the brightest mix.
    virtual void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                                  float mixParameter) const = 0;
    virtual bool isAccurate() const = 0; // the fixture itself describes its colours
    virtual int kind() const = 0;        // ColourSetupKind
    virtual std::unique_ptr<ColourController> clone() const = 0;

protected:
    ColourController(const Personality &personality, int element);
    ColourController(const ColourController &) = default;

    void usePrimaries(XyPair red, XyPair green, XyPair blue, RgbSpaceCache &rgbSpaces);
};

using ColourControllerPtr = std::shared_ptr<const ColourController>;

// By element number; null for elements without colour. Needs the solver of every element that mixes emitters.
std::vector<ColourControllerPtr> colour_controller_create(const Personality &personality,
                                                          unsigned elementCount, const SolverMap &solvers,
                                                          RgbSpaceCache &rgbSpaces);

void gamut_outline_from_solver(ColourController &controller, const CIEGamutSolver::Ptr &solver);
