#pragma once
// The colour controllers whose channels name the colour: CIE xy, colour temperature and colour wheels.

#include <array>

#include "engine/personality/controllers/colour_controller.h"
#include "engine/personality/controllers/element_colour.h"

class XyController : public ColourController
{
public:
    ChannelPair xChannel, yChannel;
    double xRange, yRange; // x and y at full level

    XyController(const Personality &personality, int element, ChannelPair xChannel, ChannelPair yChannel);

    XyYColour colourFromLevels(const LevelReader &read, int base) const override;
    void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                          float mixParameter) const override;
    bool isAccurate() const override { return true; }
    int kind() const override { return COLOUR_SETUP_XY; }
    std::unique_ptr<ColourController> clone() const override;
};

using KelvinTable = std::array<float, 256>; // by DMX value

class CtcController : public ColourController
{
public:
    ChannelPair ctcChannel;
    ChannelPair tintChannel; // between magenta and green; not every fixture has it
    const KelvinTable kelvin;
    float tintRange; // largest distance from the Planckian locus that the outline shows

    CtcController(const Personality &personality, int element, ChannelPair ctcChannel,
                  ChannelPair tintChannel, const KelvinTable &kelvin, float tintRange);

    XyYColour colourFromLevels(const LevelReader &read, int base) const override;
    void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                          float mixParameter) const override;
    bool isAccurate() const override { return true; }
    int kind() const override { return COLOUR_SETUP_CTC; }
    std::unique_ptr<ColourController> clone() const override;

private:
    int nearestTo(float temperature) const; // the DMX value
    CctColour nearestWhite(const XyYColour &colour) const;

    std::array<PlanckPoint, 256> whites; // of the temperatures
};

// Reads the temperatures from the names of the channel's ranges. Null without a CTC channel.
std::shared_ptr<CtcController> ctc_controller_create(const Personality &personality, int element,
                                                     const ElementColour &colour);

class ColourWheelController : public ColourController
{
public:
    ColourWheels wheels;

    ColourWheelController(const Personality &personality, int element, const ColourWheels &wheels);

    XyYColour colourFromLevels(const LevelReader &read, int base) const override;
    // Takes the nearest slot of all wheels and opens the others.
    void levelsFromColour(const XyYColour &colour, const LevelWriter &write, int base,
                          float mixParameter) const override;
    bool isAccurate() const override { return false; }
    int kind() const override { return COLOUR_SETUP_WHEEL; }
    std::unique_ptr<ColourController> clone() const override;
};
