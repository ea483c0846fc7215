/*
 * Builds the colour controllers of a fixture type, one for each element whose setup has what its
 * kind needs. The setup found for the element picks the class, the solver map supplies the emitter
 * mix, and the result is a list by element number with null where there is no controller. RGB
 * spaces go through a cache that the caller passes in, so equal primaries share one. Outlines for
 * colour pickers are worked out from a solver's hull and carry a hash of their points.
 */
#include "engine/personality/controllers/colour_controller.h"

#include <QByteArray>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/controllers/direct_controllers.h"
#include "engine/personality/controllers/emitter_controllers.h"
#include "engine/personality/controllers/person_reports.h"

namespace
{

// The white point of each space that usePrimaries makes; it is part of the cache key as well.
constexpr XyPair D65 = {0.3127f, 0.3290f};

uint64_t outline_hash(const std::vector<ColourPoint> &outline, const std::vector<ColourPoint> &corners)
{
    // The same value that a default GamutOutline has, so all empty outlines compare equal.
    if (outline.empty() && corners.empty())
        return ~uint64_t(0);
    QByteArray text;
    // The marks keep the two lists apart: the same points as outline or as corners give different
    // texts. Six significant digits mean that a smaller change leaves the hash alone.
    const auto add = [&text](char mark, const std::vector<ColourPoint> &points) {
        text += mark;
        for (const ColourPoint &point : points)
            text += QByteArray::number(point.x, 'g', 6) + QByteArray::number(point.y, 'g', 6);
    };
    add('p', outline);
    add('c', corners);
    return colour_text_hash({text.constData(), size_t(text.size())});
}

// FNV-1 over the file stem and the element as eight bytes.
uint64_t controller_hash(const char *file_stem, int element)
{
    uint64_t hash = 0xcbf29ce484222325;
    // The multiplication comes before the XOR. Swapping them makes another hash, and values kept
    // under the old ones would no longer be found.
    const auto add = [&hash](uint8_t byte) { hash = hash * 0x100000001b3 ^ byte; };
    for (; *file_stem; ++file_stem)
        add(uint8_t(*file_stem));
    // Highest byte first. Element 1 adds seven zero bytes and then a 1; a negative number is
    // sign-extended, so -1 adds eight bytes of 255.
    for (int shift = 56; shift >= 0; shift -= 8)
        add(uint8_t(uint64_t(int64_t(element)) >> shift));
    return hash;
}

// Null when the element lacks what its kind of controller needs.
ColourControllerPtr create_controller(const Personality &personality, int element,
                                      const ElementColour &colour, const SolverMap &solvers,
                                      RgbSpaceCache &rgbSpaces)
{
    // A missing solver isn't an error yet: XY, CTC and wheel elements do without one.
    const auto found = solvers.find(element);
    const CIEGamutSolver::Ptr solver = found == solvers.end() ? nullptr : found->second;
    const ColourChannelRef *cyan = colour.channelOf(ATTRIB_CYAN);
    const ColourChannelRef *magenta = colour.channelOf(ATTRIB_MAGENTA);
    const std::vector<EmitterChannel> emitters = element_emitter_channels(colour);

    switch (colour.kind) {
    case COLOUR_SETUP_EMITTERS:
        if (solver && !emitters.empty())
            return std::make_shared<EmitterMixController>(emitters, solver, colour.defaultEmitters,
                                                          personality, element, rgbSpaces);
        break;
    case COLOUR_SETUP_CMY:
        if (solver && !emitters.empty())
            return std::make_shared<SubtractiveMixController>(emitters, solver, personality, element,
                                                              rgbSpaces);
        break;
    case COLOUR_SETUP_HSI:
        if (solver && cyan && magenta)
            return std::make_shared<HsiController>(personality, element, solver, cyan->channel,
                                                   magenta->channel);
        break;
    // The cyan and magenta channels carry x and y if both exist. Otherwise COL1 and COL2 do, again
    // only as a pair.
    case COLOUR_SETUP_XY: {
        if (cyan && magenta)
            return std::make_shared<XyController>(personality, element, cyan->channel, magenta->channel);
        const ColourChannelRef *x = colour.channelOf(ATTRIB_COL1), *y = colour.channelOf(ATTRIB_COL2);
        if (x && y)
            return std::make_shared<XyController>(personality, element, x->channel, y->channel);
        break;
    }
    // The only kind whose needs aren't checked here; what ctc_controller_create returns is passed
    // on as it is.
    case COLOUR_SETUP_CTC:
        return ctc_controller_create(personality, element, colour);
    case COLOUR_SETUP_WHEEL:
        if (!colour.wheel.empty())
            return std::make_shared<ColourWheelController>(personality, element, colour.wheel);
        break;
    }
    return nullptr;
}

} // namespace

// Members are set in the order of their declaration, so the hash, declared first, is taken before
// the lists are moved away. Declared after them, it would be made from emptied lists.
GamutOutline::GamutOutline(std::vector<ColourPoint> outline, std::vector<ColourPoint> corners)
    : hash(outline_hash(outline, corners)), outline(std::move(outline)), corners(std::move(corners))
{
}

// Starts with the default RGB space, which stays unless a derived class calls usePrimaries.
ColourController::ColourController(const Personality &personality, int element)
    : rgbSpace(rgbspace_default()), hash(controller_hash(personality.file_stem, element))
{
}

void ColourController::usePrimaries(XyPair red, XyPair green, XyPair blue, RgbSpaceCache &rgbSpaces)
{
    // Looking up a new key adds a null entry. The reference points at that entry, so assigning to
    // it below fills the cache for the next controller with these primaries.
    RgbSpacePtr &shared = rgbSpaces[rgbspace_hash(red, green, blue, D65)];
    if (!shared) {
        auto space = std::make_shared<RgbSpace>();
        rgbspace_setup(*space, red, green, blue, D65);
        shared = space;
    }
    rgbSpace = shared;
}

std::vector<ColourControllerPtr> colour_controller_create(const Personality &personality,
                                                          unsigned elementCount, const SolverMap &solvers,
                                                          RgbSpaceCache &rgbSpaces)
{
    std::vector<ColourControllerPtr> controllers(elementCount);
    for (const auto &[element, colour] : pers_element_colour_setup(personality)) {
        // An element without colour is normal, so its place stays null and nothing is reported.
        if (colour.kind == COLOUR_SETUP_NONE)
            continue;
        ColourControllerPtr controller = create_controller(personality, element, colour, solvers, rgbSpaces);
        if (!controller) {
            pers_element_error_report(personality, element,
                                      "Failed to create Colour Controller for element.");
            continue;
        }
        // Element numbers can exceed the count given: with a count of 2, element 4 grows the list
        // to 5 and leaves places 2 and 3 null.
        if (element >= controllers.size())
            controllers.resize(element + 1u);
        controllers[element] = std::move(controller);
    }
    return controllers;
}

// Without a solver the controller keeps the outline it has. A solver with an empty hull replaces
// it with an empty one.
void gamut_outline_from_solver(ColourController &controller, const CIEGamutSolver::Ptr &solver)
{
    if (!solver)
        return;
    const std::vector<XyPair> &hull = solver->hull();
    std::vector<ColourPoint> outline, corners;
    if (!hull.empty()) {
        // Ten points a side: pickers bend the lines between them.
        for (size_t i = 0; i + 1 < hull.size(); ++i) {
            // Runs from 0 to 0.9, leaving out the end of the side because the next side starts
            // there. The last point is added after the loop, so a hull of 4 points gives 3 times
            // 10 plus 1, or 31.
            float a = 0;
            for (int step = 0; step < 10; ++step, a += 0.1f)
                outline.push_back(
                    {(1 - a) * hull[i].x + a * hull[i + 1].x, (1 - a) * hull[i].y + a * hull[i + 1].y});
        }
        outline.push_back({hull.back().x, hull.back().y});
        for (const XyYColour &emitter : solver->emitters)
            corners.push_back({emitter.x, emitter.y});
    }
    controller.gamut = GamutOutline(std::move(outline), std::move(corners));
}
