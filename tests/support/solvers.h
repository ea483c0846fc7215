#pragma once

#include "engine/personality/controllers/colour_controller.h"
#include "engine/personality/controllers/emitter_controllers.h"

// The solvers that a fixture's colour controllers need, built at once and on this thread.
inline SolverMap build_solvers(const Personality &personality)
{
    SolverMap solvers;
    for (const auto &[element, colour] : pers_element_colour_setup(personality)) {
        std::vector<XyYColour> emitters;
        for (const EmitterChannel &e : element_emitter_channels(colour))
            emitters.push_back({e.x, e.y, e.luminosity});
        if (!emitters.empty())
            solvers[element] = std::make_shared<const CIEGamutSolver>(emitters);
    }
    return solvers;
}
