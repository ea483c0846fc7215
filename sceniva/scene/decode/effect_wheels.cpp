// Prisms, and the wheels that multiply a beam like them.

#include "engine/foundation/vocabulary/fixture.h"
#include "sceniva/scene/decode/wheel_motion.h"
#include "sceniva/scene/fixture/element_layout.h"

namespace
{

constexpr int32_t UNKNOWN_SHAPE = -1;

enum class EffectKind { Static, Indexed, ByRotationChannel, ByItself };

struct EffectSlot {
    int32_t shape = 0; // 0 = none
    EffectKind kind = EffectKind::Static;
    RotationMode mode = RotationMode::None; // for those that turn by themselves
};

// Sorts a slot by what turns it: the rotation channel, the slot itself in a fixed direction, or
// nothing. The shape passes through unchanged, and a type not listed here stays Static.
EffectSlot slot_of_type(int32_t shape, uint32_t type)
{
    switch (type) {
    case RANGE_TYPE_PRISM_ROT:
        return {shape, EffectKind::ByRotationChannel};
    case RANGE_TYPE_PRISM_ROT_CW_FS:
        return {shape, EffectKind::ByItself, RotationMode::ClockwiseDown};
    case RANGE_TYPE_PRISM_ROT_CCW_SF:
        return {shape, EffectKind::ByItself, RotationMode::CounterUp};
    case RANGE_TYPE_PRISM_ROT_CW_SF:
        return {shape, EffectKind::ByItself, RotationMode::ClockwiseUp};
    case RANGE_TYPE_PRISM_ROT_CCW_FS:
        return {shape, EffectKind::ByItself, RotationMode::CounterDown};
    case RANGE_TYPE_PRISM_INDEX:
        return {shape, EffectKind::Indexed};
    default:
        return {shape};
    }
}

// A range without a known shape is an effect too, unless something tells that it is where there is none: its
// name, the bottom of the channel, or a value that the fixture goes home to.
EffectSlot slot_of_range(const PersonRange &range, const PersonChannel &channel)
{
    const uint32_t type = range.flags & PERSON_RANGE_TYPE_MASK;
    // A known shape settles the matter before the tests below, so such a range is an effect even
    // if it starts at 0 or has "off" in its name.
    if (ElementLayoutTable::contains(range.icon))
        return slot_of_type(int32_t(range.icon), type);
    const QString name = QString::fromLatin1(range.name).toLower();
    const bool named_off = name.contains("off") || name.contains("no") || name.contains("open");
    // Only the low byte of the word is compared, and only if PERSON_VALUE_SET is on. A set value
    // of 20 makes a range of 10 to 30 the place without an effect.
    const auto home = [&range](uint16_t word) {
        return word & PERSON_VALUE_SET && range.low <= (word & 0xFF) && (word & 0xFF) <= range.high;
    };
    if (named_off || range.low == 0 || home(channel.locate_value) || home(channel.default_value))
        return {};
    return {UNKNOWN_SHAPE, slot_of_type(0, type).kind};
}

// Only an index sets the angle. A wheel that turns at speed 0 stays where it is.
WheelMotion effect_motion(RotationMode mode, float fraction, const RotationSpeeds &speeds)
{
    WheelMotion motion = wheel_motion(mode, fraction, speeds);
    // With a slow speed of 0, ClockwiseUp at fraction 0 gives exactly 0. STILL_SPEED replaces it,
    // so that a plain 0 is left to Index, where the angle counts.
    if (mode != RotationMode::Index && motion.speed == 0)
        motion.speed = STILL_SPEED;
    return motion;
}

// Pointers to members let one decoder class write either the prism or the effect fields of the
// state.
struct EffectFields {
    int32_t ElementState::*slot;
    float ElementState::*angle;
    float ElementState::*speed;
};
constexpr EffectFields PRISM = {&ElementState::prismSlot, &ElementState::prismAngle,
                                &ElementState::prismSpeed};
constexpr EffectFields EFFECT = {&ElementState::effectSlot, &ElementState::effectAngle,
                                 &ElementState::effectSpeed};

class EffectWheelDecoder : public AttributeDecoder
{
public:
    EffectWheelDecoder(int channel, const EffectFields &fields, RangeTable<EffectSlot> wheelSlots,
                       DmxChannel rotation, RangeTable<RotationMode> rotations, const RotationSpeeds &speeds)
        : channel(channel), fields(fields), wheelSlots(std::move(wheelSlots)), rotation(rotation),
          rotations(std::move(rotations)), speeds(speeds)
    {
    }

    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        // A byte that no range holds gives no entry. It then counts as shape 0, with the default
        // motion.
        const auto *entry = find_range(wheelSlots, dmx[channel]);
        const WheelMotion motion = entry ? motionOf(*entry, dmx) : WheelMotion{};
        // All three fields are written on every call, even for an empty slot. Of two wheels with
        // the same fields the later decoder therefore wins, unlike gobo wheels, where the earlier
        // gobo stays.
        state.*fields.slot = entry ? entry->meaning.shape : 0;
        state.*fields.angle = motion.angle;
        // Beams turn the other way round than pictures.
        state.*fields.speed = motion.speed == STILL_SPEED ? STILL_SPEED : -motion.speed;
    }
    // Both members that hold channel numbers are named here. A new one must be added, or the copy
    // keeps the old number for it.
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &EffectWheelDecoder::channel, &EffectWheelDecoder::rotation);
    }

private:
    WheelMotion motionOf(const RangeEntry<EffectSlot> &entry, const uint8_t *dmx) const
    {
        const EffectSlot &slot = entry.meaning;
        // Without a rotation channel only a slot that turns by itself can move, and its speed
        // follows the place within the wheel's own range: byte 150 in a range of 100 to 200 is
        // fraction 0.5.
        if (!rotation)
            return slot.kind == EffectKind::ByItself
                       ? effect_motion(slot.mode, entry.range.fraction(dmx[channel]), speeds)
                       : WheelMotion{};
        const auto *range = find_range(rotations, rotation.byte(dmx));
        // The coarse byte picks the range, while the finer position gives the fraction. Without a
        // range the whole channel counts: coarse 128 and fine 0 are position 127.5, about half
        // way, which an index turns into 180 degrees.
        const float fraction = (range ? range->range : DmxRange()).fraction(rotation.position(dmx));
        switch (slot.kind) {
        case EffectKind::Indexed:
            return effect_motion(RotationMode::Index, fraction, speeds);
        // The direction comes from the range of the rotation channel, so without one there is
        // nothing to turn by.
        case EffectKind::ByRotationChannel:
            return range ? effect_motion(range->meaning, fraction, speeds) : WheelMotion{};
        // The wheel slot fixes the direction here, and the rotation channel gives only the speed.
        case EffectKind::ByItself:
            return effect_motion(slot.mode, fraction, speeds);
        default:
            return {};
        }
    }

    int channel;
    EffectFields fields;
    RangeTable<EffectSlot> wheelSlots;
    DmxChannel rotation; // none: it turns by itself or not at all
    RangeTable<RotationMode> rotations;
    RotationSpeeds speeds;
};

} // namespace

void addEffectWheelDecoder(SetBuilder &builder, uint32_t channel)
{
    const PersonChannel &described = builder.record(channel);
    const bool prism = described.attribute == ATTRIB_FX1;
    // The classifier returns a value for every range, so ranges without an effect stay in the
    // table as shape 0.
    const auto wheelSlots = builder.table(channel, [&described](const PersonRange &range) {
        return std::optional(slot_of_range(range, described));
    });
    DmxChannel rotation = builder.find(prism ? ATTRIB_SPEED4 : ATTRIB_SPEED3);
    // A rotation channel without ranges is dropped. Otherwise motionOf() would take the speed of
    // self-turning slots from it instead of from the wheel's own range.
    if (rotation && builder.ranges(uint32_t(rotation.coarse)).empty())
        rotation = {};
    const auto rotations =
        rotation ? builder.table(uint32_t(rotation.coarse), rotation_of_range) : RangeTable<RotationMode>();
    builder.add<EffectWheelDecoder>(int(channel), prism ? PRISM : EFFECT, wheelSlots, rotation, rotations,
                                    RotationSpeeds(builder.personality));
}
