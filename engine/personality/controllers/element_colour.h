#pragma once
// How each element of a fixture makes its colour, as the channels, functions and emitters of its personality
// tell it. Colour controllers are built from this.

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "engine/colour/colour.h"
#include "engine/personality/controllers/channel_levels.h"
#include "engine/show/heads/personality.h"

enum ColourSetupKind : int {
    COLOUR_SETUP_NONE = 0,
    COLOUR_SETUP_EMITTERS = 1, // additive: red, green, blue, white and more
    COLOUR_SETUP_CMY = 2,
    COLOUR_SETUP_HSI = 3,
    COLOUR_SETUP_XY = 4,
    COLOUR_SETUP_CTC = 5, // colour temperature
    COLOUR_SETUP_WHEEL = 6,
};

enum ColourAttributeBit : uint32_t {
    COLOUR_BIT_CYAN = 0x001, // red on additive fixtures, and so on
    COLOUR_BIT_MAGENTA = 0x002,
    COLOUR_BIT_YELLOW = 0x004,
    COLOUR_BIT_AMBER = 0x008,
    COLOUR_BIT_WHITE = 0x010,
    COLOUR_BIT_UVLIME = 0x020,
    COLOUR_BIT_COL1 = 0x040,
    COLOUR_BIT_COL2 = 0x080,
    COLOUR_BIT_CTC = 0x100,
    COLOUR_BIT_CTO = 0x200,
};
constexpr int COLOUR_ATTRIBUTE_COUNT = 10;

uint32_t colour_attribute_bit(uint32_t attribute); // 0: not a colour attribute
std::vector<int> colour_attribute_list(uint32_t mask);

struct ColourChannelRef {
    int attribute = 0;
    ChannelPair channel;
    std::string name;
};

// A colour wheel shows this colour from the DMX value on. x and y are 0 where none is known: the wheel may
// turn there.
struct WheelStep {
    uint8_t dmx = 0;
    float x = 0, y = 0;
    bool open = false; // no filter is in the beam
};
using ColourWheels = std::map<ChannelPair, std::vector<WheelStep>>; // steps in ascending order

struct ElementColour {
    int function = 0; // from 1; 0 when the channels have no element number
    int kind = COLOUR_SETUP_NONE;
    std::vector<ColourChannelRef> channels;             // one for each attribute
    uint32_t attributeMask = 0;                         // ColourAttributeBit
    std::map<uint16_t, const PersonEmitter *> emitters; // by attribute; for the first three kinds
    ColourWheels wheel;
    bool defaultEmitters = false; // some emitters are assumed, because the fixture doesn't describe them

    const ColourChannelRef *channelOf(int attribute) const; // null: none
};

// By element number, 0 for channels that belong to no element. It points into the personality.
using ElementColourMap = std::map<uint16_t, ElementColour>;

ElementColourMap pers_element_colour_setup(const Personality &personality);

// Emitters as good as any for fixtures that don't describe their own.
extern const PersonEmitter default_emitters[8];

// The colour of a wheel's slot, 0, 0 when the range isn't one.
XyPair range_colour_xy(const PersonRange &range);

// Whether this can be the colour of an emitter or a slot.
constexpr bool colour_xy_known(float x, float y)
{
    return 0 < x && x < 0.8f && 0 < y && y < 0.85f;
}
