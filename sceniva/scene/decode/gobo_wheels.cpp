/*
 * Decodes gobo wheels into a picture, an angle and a speed. The ranges of the wheel and of its
 * rotation channel are classified once, when the decoder is added, so that decoding a frame is
 * only table lookups and a little arithmetic. The decoders of a set write to the same state one
 * after the other, and icon 0 means open throughout, which lets a wheel in its open position leave
 * the state to the others.
 */
#include <QRegularExpression>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/icons/icons.h"
#include "sceniva/scene/decode/wheel_motion.h"

namespace
{

constexpr uint32_t OPEN_ICON = 0x0200006D;
constexpr uint32_t LAST_BEAM_IMAGE = 30; // up to here a slot holds the picture of the open beam

enum class SlotType { Fixed, Indexed, Rotating };

struct GoboSlot {
    uint32_t icon = 0; // 0 = open
    SlotType type = SlotType::Fixed;
};

// The pictures of the numbers 8 and 9 came later than those above.
uint32_t numeral_icon(int number)
{
    constexpr uint32_t numerals = 0x15; // a kind of gobo
    // So 7 gives 7, 8 gives 16, 9 gives 17 and 10 gives 9.
    return icon_id_of(numerals, uint32_t(number < 8 ? number : number < 10 ? number + 8 : number - 1));
}

bool is_picture(uint32_t icon)
{
    const uint32_t kind = icon_kind(icon);
    return kind == ICON_ATTRIBUTE_VALUES || kind == ICON_USER ||
           (kind >= ICON_FIRST_GOBO && kind <= ICON_LAST_GOBO);
}

// Slots without a picture show the number in their name.
uint32_t icon_of_range(const PersonRange &range)
{
    // Tested before the picture, so a range named "open", in upper or lower case, is open whatever
    // its icon is.
    if (range.icon == OPEN_ICON || !qstricmp(range.name, "open"))
        return 0;
    if (is_picture(range.icon))
        return range.icon;
    // The first run of digits counts: "Gobo 12 shake 5" gives 12. Being static, the expression is
    // compiled only once.
    static const QRegularExpression digits("([0-9]+)");
    const QRegularExpressionMatch number = digits.match(QString::fromLatin1(range.name));
    bool ok = false;
    const int value = number.captured(1).toInt(&ok);
    // Without digits, or with a number too large for an int, the conversion fails and the slot
    // counts as open.
    return ok ? numeral_icon(value) : 0;
}

std::optional<GoboSlot> gobo_slot_of_range(const PersonRange &range)
{
    // Every type gives a slot, the unlisted ones an open one. Shaking gobos are shown like fixed
    // ones.
    switch (range.flags & PERSON_RANGE_TYPE_MASK) {
    case RANGE_TYPE_GOBO_FIXED:
    case RANGE_TYPE_GOBO_SHAKE:
        return GoboSlot{icon_of_range(range), SlotType::Fixed};
    case RANGE_TYPE_GOBO_ROT:
        return GoboSlot{icon_of_range(range), SlotType::Rotating};
    case RANGE_TYPE_GOBO_INDEX:
        return GoboSlot{icon_of_range(range), SlotType::Indexed};
    default:
        return GoboSlot{};
    }
}

// The fields of the state that a wheel shows in. All but the second wheel share the first.
struct GoboFields {
    uint32_t ElementState::*slot;
    float ElementState::*angle;
    float ElementState::*speed;
};
constexpr GoboFields FIRST = {&ElementState::goboSlot1, &ElementState::goboAngle1, &ElementState::goboSpeed1};
constexpr GoboFields SECOND = {&ElementState::goboSlot2, &ElementState::goboAngle2,
                               &ElementState::goboSpeed2};

struct GoboRotation {
    DmxChannel channel; // none: the gobos don't turn
    RangeTable<RotationMode> table;
    RotationSpeeds speeds;
};

class GoboWheelDecoder : public AttributeDecoder
{
public:
    GoboWheelDecoder(int channel, const GoboFields &fields, RangeTable<GoboSlot> wheelSlots,
                     GoboRotation rotation)
        : channel(channel), fields(fields), wheelSlots(std::move(wheelSlots)), rotation(std::move(rotation))
    {
    }

    // An earlier wheel's gobo stays.
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        const auto *entry = find_range(wheelSlots, dmx[channel]);
        // An open slot and a byte outside all ranges both leave the state untouched, which is what
        // keeps an earlier wheel's picture.
        if (!entry || !entry->meaning.icon)
            return;
        // Wheels 1, 3 and 4 share a slot field. Only a value up to LAST_BEAM_IMAGE, which is no
        // more than the open beam, may be replaced.
        if (state.*fields.slot <= LAST_BEAM_IMAGE)
            state.*fields.slot = entry->meaning.icon;
        if (!rotation.channel)
            return;
        const WheelMotion motion = motionOf(entry->meaning.type, dmx);
        state.*fields.angle = motion.angle;
        state.*fields.speed = motion.speed;
    }
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        // The rotation channel sits inside GoboRotation, so the two channels are remapped one by
        // one on a full copy.
        auto copy = std::make_unique<GoboWheelDecoder>(*this);
        remap(copy->channel, map);
        remap(copy->rotation.channel, map);
        return copy;
    }

private:
    WheelMotion motionOf(SlotType type, const uint8_t *dmx) const
    {
        const float position = rotation.channel.position(dmx);
        // A fixed gobo gets speed 0, which holds the angle at 0, and not the STILL_SPEED of a
        // default WheelMotion.
        if (type == SlotType::Fixed)
            return {0, 0};
        // An index runs over the whole channel and ignores the rotation table: position 127.5
        // gives 180 degrees.
        if (type == SlotType::Indexed)
            return {position / 255 * 360, 0};
        // Only a rotating slot depends on the ranges of the rotation channel. Where none holds the
        // byte, the wheel stands still.
        const auto *range = find_range(rotation.table, rotation.channel.byte(dmx));
        return range ? wheel_motion(range->meaning, range->range.fraction(position), rotation.speeds)
                     : WheelMotion{};
    }

    int channel;
    GoboFields fields;
    RangeTable<GoboSlot> wheelSlots;
    GoboRotation rotation;
};

uint32_t rotation_attribute(uint32_t gobo)
{
    switch (gobo) {
    case ATTRIB_GOBO1:
        return ATTRIB_SPEED1;
    case ATTRIB_GOBO2:
        return ATTRIB_SPEED2;
    case ATTRIB_GOBO3:
        return ATTRIB_SPEED3;
    // Called only for the four gobo attributes, so this is the fourth.
    default:
        return ATTRIB_SPEED4;
    }
}

} // namespace

void addGoboWheelDecoder(SetBuilder &builder, uint32_t channel)
{
    // Without ranges no byte could ever select a gobo, so no decoder is added.
    if (builder.ranges(channel).empty())
        return;
    const uint32_t attribute = builder.record(channel).attribute;
    GoboRotation rotation = {
        builder.find(rotation_attribute(attribute)), {}, RotationSpeeds(builder.personality)};
    // The check has to come before the cast, because a missing channel has coarse -1, which would
    // become a huge channel number.
    if (rotation.channel)
        rotation.table = builder.table(uint32_t(rotation.channel.coarse), rotation_of_range);
    builder.add<GoboWheelDecoder>(int(channel), attribute == ATTRIB_GOBO2 ? SECOND : FIRST,
                                  builder.table(channel, gobo_slot_of_range), rotation);
}
