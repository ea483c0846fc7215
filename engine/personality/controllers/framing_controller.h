#pragma once
// A framing controller translates between the DMX levels of a fixture's framing shutter and its four blades.
// There is a class for each design; all are used alike. They never change once built.

#include <array>
#include <memory>
#include <vector>

#include "engine/colour/framing.h"
#include "engine/personality/controllers/channel_levels.h"

struct Personality;

enum FramingCapability : uint32_t {
    FRAMING_SETS_BLADES = 1,
    FRAMING_MOVES_CORNERS = 2, // no caller asks for it so far
    FRAMING_SETS_ANGLES = 4,
};

using FramingPairs = std::array<ChannelPair, 8>;

class FramingController
{
public:
    uint32_t capabilities;        // FramingCapability
    float rotationRange = 0;      // degrees to either side; 0 for designs that can't turn
    bool rotationReverse = false; // the rotation channel runs the other way
    std::vector<uint16_t> channels;
    FramingPairs pairs; // what each one drives depends on the design

    virtual ~FramingController() = default;

    virtual std::unique_ptr<FramingController> clone() const = 0;
    virtual FramingBlades bladesFromLevels(const LevelReader &read, int base) const = 0;
    // Returns what was set: the blades within the limits of the design.
    virtual FramingBlades levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                           int base) const = 0;
    virtual float maxInsertion() const = 0;

protected:
    FramingController(uint32_t capabilities, const FramingPairs &pairs);
    FramingController(const FramingController &) = default;
};

using FramingControllerPtr = std::shared_ptr<const FramingController>;

// Null for a fixture without framing, or with one that its channels don't describe well.
FramingControllerPtr framing_controller_create(const Personality &personality);
