// The colour of an element, and the blades that frame its beam.

#include "engine/colour/rgb_space.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/personality/icons/icons.h"
#include "sceniva/scene/decode/set_builder.h"

namespace
{

// Multiplies instead of assigning, so several colour decoders act like filters one behind the
// other, in whatever order: two that each let half the red through leave a quarter.
void filter(ElementState &state, const RgbColour &colour)
{
    state.red *= colour.r;
    state.green *= colour.g;
    state.blue *= colour.b;
}

class ColourControllerDecoder : public AttributeDecoder
{
public:
    ColourControllerDecoder(ColourControllerPtr controller, int firstChannel)
        : controller(std::move(controller)), firstChannel(firstChannel)
    {
    }
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        // This indexes the head's channels directly, so the controller has to ask for channels
        // with firstChannel already added.
        const auto read = [dmx](int channel) { return ChannelLevel(dmx[channel]); };
        const XyYColour colour = controller->colourFromLevels(read, firstChannel);
        // A colour that isn't known leaves the state unfiltered. Others are brought into the gamut
        // first, because xyY colours outside of it convert to negative components, which make no
        // sense as factors.
        if (colour_xy_known(colour.x, colour.y))
            filter(state, colour_rgb_into_gamut(colour_xyY_to_rgb(colour, nullptr)));
    }
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &ColourControllerDecoder::firstChannel);
    }

private:
    ColourControllerPtr controller;
    int firstChannel;
};

// Stands in for the colour controller of a fixture with hue and saturation, until that has arrived.
class HueSaturationDecoder : public AttributeDecoder
{
public:
    HueSaturationDecoder(DmxChannel hue, DmxChannel saturation, DmxChannel value)
        : hue(hue), saturation(saturation), value(value)
    {
    }
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        // A missing channel takes a neutral value: no saturation means white, no value channel
        // means full brightness. Hue 85 with saturation 255 and no value channel is 120 degrees, a
        // pure green.
        const auto level = [dmx](DmxChannel channel, double without) {
            return channel ? channel.byte(dmx) / 255.0 : without;
        };
        const RgbDouble rgb = colour_hsv_to_rgb(level(hue, 0) * 360, level(saturation, 0), level(value, 1));
        filter(state, {float(rgb.r), float(rgb.g), float(rgb.b)});
    }
    // Channels that the fixture lacks are negative and pass through the map unchanged.
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &HueSaturationDecoder::hue, &HueSaturationDecoder::saturation,
                            &HueSaturationDecoder::value);
    }

private:
    DmxChannel hue, saturation, value;
};

class ColourWheelDecoder : public AttributeDecoder
{
public:
    ColourWheelDecoder(int channel, RangeTable<RgbColour> colours)
        : channel(channel), colours(std::move(colours))
    {
    }
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        // Between the slots, or in one without a known colour, the light stays as it was.
        if (const auto *slot = find_range(colours, dmx[channel]))
            filter(state, slot->meaning);
    }
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &ColourWheelDecoder::channel);
    }

private:
    int channel;
    RangeTable<RgbColour> colours;
};

std::optional<RgbColour> colour_of_range(const PersonRange &range)
{
    // The low 24 bits are the index of the colour. It is checked before the lookup, so that an
    // icon beyond the built-in ones gives no colour.
    if (icon_kind(range.icon) != ICON_COLOURS || (range.icon & 0xFFFFFF) >= BUILTIN_COLOURS)
        return {};
    const uint32_t rgb = builtin_colour_rgb(range.icon);
    // Red is in the lowest byte: 0x0080FF gives red 1, green 0.502 and blue 0.
    return RgbColour{float(rgb & 0xFF) / 255, float(rgb >> 8 & 0xFF) / 255, float(rgb >> 16 & 0xFF) / 255};
}

// Adds the colour wheels, except those that `controller` decodes already.
void add_colour_wheels(SetBuilder &builder, const ColourController *controller)
{
    for (uint32_t channel : builder.channels()) {
        const PersonChannel &described = builder.record(channel);
        const bool wheel = described.attribute == ATTRIB_COL1 || described.attribute == ATTRIB_COL2 ||
                           described.attribute == ATTRIB_UVLIME;
        // Compares the controller's channels, which count from its first channel, with ones that
        // count from the head's. They agree because a controller is passed only for a besideBody
        // set, and that starts at 0.
        const auto shown = [&](const std::vector<uint16_t> &channels) {
            return std::find(channels.begin(), channels.end(), channel) != channels.end();
        };
        // The attribute alone doesn't make a wheel: a channel without any range that shows a
        // colour gets no decoder.
        if (wheel && !(controller && shown(controller->channels)))
            if (const auto colours = builder.table(channel, colour_of_range); !colours.empty())
                builder.add<ColourWheelDecoder>(int(channel), colours);
    }
}

// Returns true when it added a decoder. On false the caller tries the colour wheels instead.
bool add_hue_and_saturation(SetBuilder &builder)
{
    if (!(builder.personality.options & HEAD_OPTIONS_HSI))
        return false;
    // With HEAD_OPTIONS_HSI these three attributes carry hue, saturation and value. One of them is
    // enough for a decoder.
    const DmxChannel hue = builder.find(ATTRIB_CYAN), saturation = builder.find(ATTRIB_MAGENTA),
                     value = builder.find(ATTRIB_YELLOW);
    if (hue || saturation || value)
        builder.add<HueSaturationDecoder>(hue, saturation, value);
    return hue || saturation || value;
}

class FramingDecoder : public AttributeDecoder
{
public:
    FramingDecoder(FramingControllerPtr controller, int firstChannel)
        : controller(std::move(controller)), firstChannel(firstChannel)
    {
    }
    void decode(const uint8_t *dmx, ElementState &state) const override
    {
        const auto read = [dmx](int channel) { return ChannelLevel(dmx[channel]); };
        const FramingBlades blades = controller->bladesFromLevels(read, firstChannel);
        // The insertions fill places 0 to 3 and the angles 4 to 7, so blade 2 is at 2 and 6. They
        // replace what was there, unlike colours, which multiply.
        for (int i = 0; i < 4; ++i) {
            state.framing[i] = blades.blades[i].insertion;
            state.framing[4 + i] = blades.blades[i].angle;
        }
        state.framingRotation = blades.rotation;
    }
    std::unique_ptr<AttributeDecoder> cloneRemapped(const ChannelMap &map) const override
    {
        return remappedCopy(*this, map, &FramingDecoder::firstChannel);
    }

private:
    FramingControllerPtr controller;
    int firstChannel;
};

} // namespace

// Some controllers arrive a moment after their personality. The room is then built anew.
void addColourDecoders(SetBuilder &builder)
{
    const ControllersEntry &entry = head_controllers_for(&builder.personality);
    const ColourControllerPtr controller = controllers_element_controller(entry, builder.colour.element);
    // This set only supplements the body's. Without a controller the body's set has already dealt
    // with hue and saturation or the wheels, and adding them here would filter the light twice.
    if (builder.colour.besideBody) {
        if (controller)
            add_colour_wheels(builder, controller.get());
        return;
    }
    if (controller) {
        // The decoder knows only its first channel, so the builder is told of the others here:
        // with firstChannel 12, the controller's channel 2 is 14.
        for (uint16_t channel : controller->channels)
            builder.reads(builder.colour.firstChannel + channel);
        builder.add<ColourControllerDecoder>(controller, builder.colour.firstChannel);
        return;
    }
    // Wheels are the last resort, for a fixture with neither a controller nor hue and saturation.
    if (!add_hue_and_saturation(builder))
        add_colour_wheels(builder, nullptr);
}

void addFramingDecoder(SetBuilder &builder)
{
    const FramingControllerPtr controller = head_controllers_for(&builder.personality).framingController;
    // Without a framing controller nothing is added, and no decoder of this set writes the blades.
    if (!controller)
        return;
    // Framing channels count from the start of the set, not from colour.firstChannel: with a base
    // of 30, channel 4 is 34.
    for (uint16_t channel : controller->channels)
        builder.reads(int(builder.base) + channel);
    builder.add<FramingDecoder>(controller, int(builder.base));
}
