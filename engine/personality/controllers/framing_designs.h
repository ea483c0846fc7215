#pragma once
// The framing shutters that fixtures have. framing_controller_create chooses among them.

#include "engine/personality/controllers/framing_controller.h"

// The corners of a media layer. Pair 2j is corner j's x, pair 2j + 1 its y.
class KeystoneController : public FramingController
{
public:
    explicit KeystoneController(const FramingPairs &pairs);

    std::unique_ptr<FramingController> clone() const override;
    FramingBlades bladesFromLevels(const LevelReader &read, int base) const override;
    FramingBlades levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                   int base) const override;
    float maxInsertion() const override { return 1; }
};

// Each channel moves a corner inwards, away from one side of the beam.
class CornersFramingController : public FramingController
{
public:
    float travel; // how far, as a part of the beam's width

    CornersFramingController(const FramingPairs &pairs, float travel);

    std::unique_ptr<FramingController> clone() const override;
    FramingBlades bladesFromLevels(const LevelReader &read, int base) const override;
    FramingBlades levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                   int base) const override;
    float maxInsertion() const override { return 1; }
};

// What the two designs with real blades share: pairs 2k and 2k + 1 belong to blade k, and the whole may turn.
struct BladeSettings {
    ChannelPair rotationChannel;
    bool rotationReverse = false;
    bool bladeAngleReverse = false;
    float travel = 1;         // the insertion at full level
    float maxAngle = 45;      // degrees
    float rotationRange = 45; // degrees
};

class BladeFramingController : public FramingController
{
public:
    ChannelPair rotationChannel;
    float travel;
    bool bladeAngleReverse;

    FramingBlades bladesFromLevels(const LevelReader &read, int base) const override;
    FramingBlades levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                   int base) const override;
    float maxInsertion() const override { return travel; }

protected:
    BladeFramingController(const FramingPairs &pairs, const BladeSettings &settings);

    virtual FramingBlade readBlade(int blade, const LevelReader &read, int base) const = 0;
    virtual FramingBlade writeBlade(int blade, FramingBlade wanted, const LevelWriter &write,
                                    int base) const = 0;
};

// Each blade has two ends that move on their own.
class DualPosFramingController : public BladeFramingController
{
public:
    float angleScale; // the distance between the ends over the tangent of the blade's angle

    DualPosFramingController(const FramingPairs &pairs, const BladeSettings &settings);

    std::unique_ptr<FramingController> clone() const override;

protected:
    FramingBlade readBlade(int blade, const LevelReader &read, int base) const override;
    FramingBlade writeBlade(int blade, FramingBlade wanted, const LevelWriter &write,
                            int base) const override;
};

// Each blade has a position and an angle.
class PosRotFramingController : public BladeFramingController
{
public:
    float maxAngle; // degrees

    PosRotFramingController(const FramingPairs &pairs, const BladeSettings &settings);

    std::unique_ptr<FramingController> clone() const override;

protected:
    FramingBlade readBlade(int blade, const LevelReader &read, int base) const override;
    FramingBlade writeBlade(int blade, FramingBlade wanted, const LevelWriter &write,
                            int base) const override;
};

// Four straight blades, pair k driving blade k.
class Mimik120Controller : public FramingController
{
public:
    explicit Mimik120Controller(const FramingPairs &pairs);

    std::unique_ptr<FramingController> clone() const override;
    FramingBlades bladesFromLevels(const LevelReader &read, int base) const override;
    FramingBlades levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                   int base) const override;
    float maxInsertion() const override { return 1; }
};
