#pragma once
// The colour controllers that need a gamut solver: emitters, CMY and HSI.

#include "engine/personality/controllers/colour_controller.h"
#include "engine/personality/controllers/element_colour.h"

struct EmitterChannel {
    ChannelPair channel;
    float x = 0, y = 0;
    float luminosity = 0; // relative output at full
};

// The emitters that mix an element's colour, in the order that its solver and its controller share. Empty for
// elements that need no solver.
std::vector<EmitterChannel> element_emitter_channels(const ElementColour &element);

class SolverColourController : public ColourController
{
public:
    CIEGamutSolver::Ptr solver;

protected:
    SolverColourController(const Personality &personality, int element, CIEGamutSolver::Ptr solver);
};

class EmitterMixController : public SolverColourController
{
public:
    std::vector<EmitterChannel> emitters;
    bool accurate;

    EmitterMixController(std::vector<EmitterChannel> emitters, CIEGamutSolver::Ptr solver,
                         bool defaultEmitters, const Personality &personality, int element,
                         RgbSpaceCache &rgbSpaces);

    // The level is that of the brightest emitter.
    XyYColour colourFromLevels(const LevelReader &read, int base) const override;
    void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                          float mixParameter) const override;
    bool isAccurate() const override { return accurate; }
    int kind() const override { return COLOUR_SETUP_EMITTERS; }
    std::unique_ptr<ColourController> clone() const override;
};

// Filters take away what an emitter would give: the same mix with every level turned round.
class SubtractiveMixController : public EmitterMixController
{
public:
    SubtractiveMixController(std::vector<EmitterChannel> emitters, CIEGamutSolver::Ptr solver,
                             const Personality &personality, int element, RgbSpaceCache &rgbSpaces);

    XyYColour colourFromLevels(const LevelReader &read, int base) const override;
    void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                          float mixParameter) const override;
    int kind() const override { return COLOUR_SETUP_CMY; }
    std::unique_ptr<ColourController> clone() const override;
};

class HsiController : public SolverColourController
{
public:
    ChannelPair hueChannel, saturationChannel;

    HsiController(const Personality &personality, int element, CIEGamutSolver::Ptr solver,
                  ChannelPair hueChannel, ChannelPair saturationChannel);

    XyYColour colourFromLevels(const LevelReader &read, int base) const override;
    void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                          float mixParameter) const override;
    bool isAccurate() const override { return false; }
    int kind() const override { return COLOUR_SETUP_HSI; }
    std::unique_ptr<ColourController> clone() const override;
};
