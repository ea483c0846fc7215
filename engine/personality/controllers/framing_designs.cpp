/*
 * Converts between channel levels and blades, in both directions, for five shutter designs. The
 * two corner designs work on a quad in coordinates from -1 to 1 and derive the blades from it at
 * the end. The two designs with angled blades share a base class that loops over the blades,
 * leaves each one to readBlade or writeBlade and deals with the rotation itself, while the last
 * design drives four insertions directly. Writing returns blades worked out from the limited
 * values, so the caller can see where the result differs from the request. No conversion changes
 * the controller; levels pass only through the reader and writer given.
 */
#include "engine/personality/controllers/framing_designs.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double RADIANS = M_PI / 180;

double part_of_width(double coordinate)
{
    return 0.5 * coordinate + 0.5;
}

} // namespace

// The channel list is built from the parameter, not from the member of the same name: channels is
// declared before pairs, so the member isn't initialised yet at that point.
FramingController::FramingController(uint32_t capabilities, const FramingPairs &pairs)
    : capabilities(capabilities), channels(channel_pair_offsets({pairs.begin(), pairs.end()})), pairs(pairs)
{
}

// ---- Keystone --------------------------------------------------------------------------------------------

KeystoneController::KeystoneController(const FramingPairs &pairs)
    : FramingController(FRAMING_SETS_BLADES | FRAMING_MOVES_CORNERS | FRAMING_SETS_ANGLES, pairs)
{
}

std::unique_ptr<FramingController> KeystoneController::clone() const
{
    // Copies through the concrete type, so that the settings of the derived class come along with
    // those of the base.
    return std::make_unique<KeystoneController>(*this);
}

FramingBlades KeystoneController::bladesFromLevels(const LevelReader &read, int base) const
{
    FramingQuad quad;
    for (size_t j = 0; j < 4; ++j) {
        quad.corners[j].y = 2 * channel_pair_read(pairs[2 * j + 1], read, base).level - 1;
        quad.corners[j].x = 2 * channel_pair_read(pairs[2 * j], read, base).level - 1;
    }
    return framing_blades_from_quad(quad);
}

FramingBlades KeystoneController::levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                                   int base) const
{
    // The blades become a quad and are clipped before any level is written, because a corner
    // depends on more than one blade and can't be limited blade by blade.
    FramingQuad quad = framing_quad_clip(framing_quad_from_blades(wanted));
    for (size_t j = 0; j < 4; ++j) {
        const double x = std::clamp(part_of_width(quad.corners[j].x), 0.0, 1.0);
        const double y = std::clamp(part_of_width(quad.corners[j].y), 0.0, 1.0);
        channel_pair_write(pairs[2 * j], write, base, float(x));
        channel_pair_write(pairs[2 * j + 1], write, base, float(y));
        // Puts the clamped corner back into the quad, so that the blades returned below match the
        // levels just written and not the request.
        quad.corners[j] = {2 * x - 1, 2 * y - 1};
    }
    return framing_blades_from_quad(quad);
}

// ---- Corners ---------------------------------------------------------------------------------------------

namespace
{

// The coordinate that each pair moves. Away from the left and the bottom side it grows.
struct CornerCoordinate {
    int corner;
    double FramingPoint::*axis;
    bool grows;
};

// The index is that of the pair, so the order must follow the channel order of the design. Corners
// 0 and 3 start at the left side, 0 and 1 at the top; a coordinate grows where its side lies at -1
// and shrinks where it lies at 1.
constexpr CornerCoordinate CORNER_COORDINATES[8] = {
    {0, &FramingPoint::x, true},  {0, &FramingPoint::y, false}, {1, &FramingPoint::x, false},
    {1, &FramingPoint::y, false}, {2, &FramingPoint::x, false}, {2, &FramingPoint::y, true},
    {3, &FramingPoint::x, true},  {3, &FramingPoint::y, true},
};

} // namespace

CornersFramingController::CornersFramingController(const FramingPairs &pairs, float travel)
    : FramingController(FRAMING_SETS_BLADES | FRAMING_MOVES_CORNERS | FRAMING_SETS_ANGLES, pairs),
      travel(travel)
{
}

std::unique_ptr<FramingController> CornersFramingController::clone() const
{
    return std::make_unique<CornersFramingController>(*this);
}

FramingBlades CornersFramingController::bladesFromLevels(const LevelReader &read, int base) const
{
    FramingQuad quad;
    for (size_t i = 0; i < 8; ++i) {
        const auto [corner, axis, grows] = CORNER_COORDINATES[i];
        // The level is a share of the travel, and the factor 2 below turns a part of the width
        // into coordinates. With a travel of 0.5, level 0.5 is an inset of 0.25, which puts a
        // growing coordinate at -0.5 and a shrinking one at 0.5.
        const double inset = travel * channel_pair_read(pairs[i], read, base).level;
        quad.corners[corner].*axis = grows ? -1 + 2 * inset : 1 - 2 * inset;
    }
    return framing_blades_from_quad(quad);
}

FramingBlades CornersFramingController::levelsFromBlades(const FramingBlades &wanted,
                                                         const LevelWriter &write, int base) const
{
    FramingQuad quad = framing_quad_clip(framing_quad_from_blades(wanted));
    for (size_t i = 0; i < 8; ++i) {
        const auto [corner, axis, grows] = CORNER_COORDINATES[i];
        // A reference into the quad: the assignment further down replaces the requested corner by
        // the one that can be reached, and the blades returned are made from that.
        double &coordinate = quad.corners[corner].*axis;
        const float place = float(part_of_width(coordinate));
        // Measures from the side the corner starts at, then limits to the travel. With a travel of
        // 0.5, a growing coordinate of 0.4 lies at 0.7 of the width, is held at 0.5, and so is
        // written as level 1 and returned as 0. The travel has to be above zero, since it also
        // divides.
        const float inset = std::clamp(grows ? place : 1 - place, 0.0f, travel);
        coordinate = grows ? -1 + 2.0 * inset : 1 - 2.0 * inset;
        channel_pair_write(pairs[i], write, base, inset / travel);
    }
    return framing_blades_from_quad(quad);
}

// ---- Blades ----------------------------------------------------------------------------------------------

BladeFramingController::BladeFramingController(const FramingPairs &pairs, const BladeSettings &settings)
    : FramingController(FRAMING_SETS_BLADES | FRAMING_SETS_ANGLES, pairs),
      rotationChannel(settings.rotationChannel), travel(settings.travel),
      bladeAngleReverse(settings.bladeAngleReverse)
{
    // These two are members of the base class, whose constructor doesn't take them, so they can't
    // go into the initialiser list.
    rotationRange = settings.rotationRange;
    rotationReverse = settings.rotationReverse;
}

FramingBlades BladeFramingController::bladesFromLevels(const LevelReader &read, int base) const
{
    FramingBlades result;
    for (int k = 0; k < 4; ++k)
        result.blades[k] = readBlade(k, read, base);
    // A negative coarse channel means that the design has no rotation channel; the blades are then
    // complete as they are.
    if (rotationChannel.coarse < 0)
        return result;
    const PairLevel rotation = channel_pair_read(rotationChannel, read, base);
    if (rotation.available) {
        const float level = rotationReverse ? 1 - rotation.level : rotation.level;
        // Level 0.5 is the middle, without rotation. With a range of 45 degrees, level 0.75 gives
        // 2 * 45 * 0.25 = 22.5 degrees. The reversal has been undone before, so the sign holds for
        // both directions of the channel.
        framing_set_rotation(result, 2 * rotationRange * (level - 0.5f));
    }
    return result;
}

FramingBlades BladeFramingController::levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                                       int base) const
{
    FramingBlades result;
    for (int k = 0; k < 4; ++k)
        result.blades[k] = writeBlade(k, wanted.blades[k], write, base);
    if (rotationChannel.coarse < 0)
        return result;
    framing_set_rotation(result, std::clamp(wanted.rotation, -rotationRange, rotationRange));
    const float level = wanted.rotation / (2 * rotationRange) + 0.5f;
    channel_pair_write(rotationChannel, write, base, rotationReverse ? 1 - level : level);
    return result;
}

// Chooses the scale so that ends a full travel apart make exactly maxAngle: with a travel of 1 and
// 45 degrees it is 1. The angle must lie strictly between 0 and 90 degrees for the tangent to be
// usable.
DualPosFramingController::DualPosFramingController(const FramingPairs &pairs, const BladeSettings &settings)
    : BladeFramingController(pairs, settings),
      angleScale(float(settings.travel / std::tan(settings.maxAngle * RADIANS)))
{
}

std::unique_ptr<FramingController> DualPosFramingController::clone() const
{
    return std::make_unique<DualPosFramingController>(*this);
}

namespace
{

// The insertion is the mean of both ends and the angle comes from their difference, positive when
// b is further in. Reading and writing both end here, so they agree on what a pair of ends means.
FramingBlade blade_between(float a, float b, float angleScale)
{
    return {(a + b) / 2, float(std::atan((b - a) / angleScale) / RADIANS)};
}

} // namespace

FramingBlade DualPosFramingController::readBlade(int blade, const LevelReader &read, int base) const
{
    // The reversal swaps which pair counts as a and which as b, which flips the sign of the angle
    // and leaves the insertion alone. writeBlade has to choose in the same way.
    const size_t first = size_t(2 * blade), a = first + bladeAngleReverse, b = first + !bladeAngleReverse;
    const float endA = travel * channel_pair_read(pairs[a], read, base).level;
    const float endB = travel * channel_pair_read(pairs[b], read, base).level;
    return blade_between(endA, endB, angleScale);
}

FramingBlade DualPosFramingController::writeBlade(int blade, FramingBlade wanted, const LevelWriter &write,
                                                  int base) const
{
    const size_t first = size_t(2 * blade), a = first + bladeAngleReverse, b = first + !bladeAngleReverse;
    // Half the distance between the ends, the inverse of blade_between.
    const float half = std::tan(wanted.angle * float(RADIANS)) * angleScale * 0.5f;
    // Each end is limited on its own, so a steep blade near a limit changes both its angle and its
    // insertion. With travel and scale 1, insertion 0.2 at 45 degrees asks for ends at -0.3 and
    // 0.7; it gets 0 and 0.7, which is insertion 0.35 at about 35 degrees.
    const float endA = std::clamp(wanted.insertion - half, 0.0f, travel);
    const float endB = std::clamp(wanted.insertion + half, 0.0f, travel);
    channel_pair_write(pairs[a], write, base, endA / travel);
    channel_pair_write(pairs[b], write, base, endB / travel);
    return blade_between(endA, endB, angleScale);
}

PosRotFramingController::PosRotFramingController(const FramingPairs &pairs, const BladeSettings &settings)
    : BladeFramingController(pairs, settings), maxAngle(settings.maxAngle)
{
}

std::unique_ptr<FramingController> PosRotFramingController::clone() const
{
    return std::make_unique<PosRotFramingController>(*this);
}

FramingBlade PosRotFramingController::readBlade(int blade, const LevelReader &read, int base) const
{
    const size_t first = size_t(2 * blade);
    const float position = channel_pair_read(pairs[first], read, base).level;
    const float level = channel_pair_read(pairs[first + 1], read, base).level;
    // Level 0.5 is a straight blade, and the ends of the channel are maxAngle to either side.
    return {travel * position, ((bladeAngleReverse ? 1 - level : level) - 0.5f) * 2 * maxAngle};
}

FramingBlade PosRotFramingController::writeBlade(int blade, FramingBlade wanted, const LevelWriter &write,
                                                 int base) const
{
    const size_t first = size_t(2 * blade);
    // Position and angle have channels of their own here, so limiting one doesn't alter the other.
    const FramingBlade set = {std::clamp(wanted.insertion, 0.0f, travel),
                              std::clamp(wanted.angle, -maxAngle, maxAngle)};
    // With a maxAngle of 45, an angle of 22.5 degrees becomes level 0.75, or 0.25 when reversed;
    // readBlade turns either back into 22.5.
    const float level = set.angle * 0.5f / maxAngle + 0.5f;
    channel_pair_write(pairs[first], write, base, set.insertion / travel);
    channel_pair_write(pairs[first + 1], write, base, bladeAngleReverse ? 1 - level : level);
    return set;
}

// ---- Mimik120 --------------------------------------------------------------------------------------------

Mimik120Controller::Mimik120Controller(const FramingPairs &pairs)
    : FramingController(FRAMING_SETS_BLADES | FRAMING_MOVES_CORNERS, pairs)
{
}

std::unique_ptr<FramingController> Mimik120Controller::clone() const
{
    return std::make_unique<Mimik120Controller>(*this);
}

FramingBlades Mimik120Controller::bladesFromLevels(const LevelReader &read, int base) const
{
    FramingBlades result;
    // Only the first four pairs are used. Angles and rotation keep the values a new FramingBlades
    // has, as no channel is read for them.
    for (size_t k = 0; k < 4; ++k)
        result.blades[k].insertion = channel_pair_read(pairs[k], read, base).level;
    return result;
}

FramingBlades Mimik120Controller::levelsFromBlades(const FramingBlades &wanted, const LevelWriter &write,
                                                   int base) const
{
    FramingBlades result;
    for (size_t k = 0; k < 4; ++k) {
        const float insertion = std::clamp(wanted.blades[k].insertion, 0.0f, 1.0f);
        // Only the insertion is carried over: a requested angle or rotation is dropped, and the
        // result shows that to the caller.
        result.blades[k].insertion = insertion;
        channel_pair_write(pairs[k], write, base, insertion);
    }
    return result;
}
