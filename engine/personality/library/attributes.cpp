#include "engine/personality/library/attributes.h"

#include <algorithm>
#include <cstdio>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/personality.h"

static const char *const short_names[PERSON_ATTRIBUTES] = {
    "Int",     "Int mode", "Shutter",   "Iris",       "Pan",     "Tilt",    "Col1",      "Col2",
    "Gobo1",   "Gobo2",    "Rotate1",   "Rotate2",    "Focus",   "Zoom",    "FX1 Prism", "FX2",
    "Cyan",    "Magenta",  "Yellow",    "White",      "Cont1",   "Cont2",   "Macro1",    "Macro2",
    "CTC",     "CTO",      "Col Speed", "Amber",      "Gobo3",   "Gobo4",   "Rotate3",   "Pri Rot",
    "Frost1",  "Frost2",   "FX3",       "FX4",        "FX5",     "FX6",     "FX7",       "FX8",
    "Cont3",   "Cont4",    "Cont5",     "Cont6",      "Cont7",   "Cont8",   "Pos1",      "Pos2",
    "Pos3",    "Pos4",     "Pos5",      "Pos6-Speed", "Frame1A", "Frame1B", "Frame2A",   "Frame2B",
    "Frame3A", "Frame3B",  "Frame4A",   "Frame4B",    "LimeUV",  "Col5",    "Col6",      "Reserved",
};

static const uint8_t channel_codes[PERSON_ATTRIBUTES] = {
    0x07, 0x06, 0xc0, 0xc1, 0x47, 0x46, 0x87, 0x86, 0xc7, 0xc6, 0xc5, 0xc4, 0xc2, 0xc3, 0xca, 0xcb,
    0x80, 0x81, 0x82, 0x83, 0xd8, 0xd9, 0xd0, 0xd1, 0x88, 0x89, 0x8d, 0x84, 0xcf, 0xce, 0xcd, 0xcc,
    0xc8, 0xc9, 0xd2, 0xd3, 0xd7, 0xd6, 0xd5, 0xd4, 0xda, 0xdb, 0xdf, 0xde, 0xdd, 0xdc, 0x40, 0x41,
    0x42, 0x43, 0x44, 0x45, 0xe0, 0xe1, 0xe2, 0xe3, 0xe4, 0xe5, 0xe6, 0xe7, 0x85, 0x8a, 0x8b, 0x00,
};

const char *attr_short_name(int attribute)
{
    return attribute >= 0 && attribute < PERSON_ATTRIBUTES ? short_names[attribute] : "";
}

uint8_t attr_channel_code(int attribute)
{
    return attribute >= 0 && attribute < PERSON_ATTRIBUTES ? channel_codes[attribute] : 0;
}

std::vector<std::vector<int>> attribute_family_groups()
{
    return {
        {6, 7, 61, 62},                        // colour wheels
        {8, 9, 28, 29},                        // gobo wheels
        {10, 11, 30, 31},                      // speeds
        {14, 15, 34, 35, 36, 37, 38, 39},      // effects
        {20, 21, 40, 41, 42, 43, 44, 45},      // controls
        {46, 47, 48, 49, 50, 51},              // positions
        {32, 33},                              // frosts
        {52, 53, 54, 55, 56, 57, 58, 59},      // framing
        {22, 23},                              // macros
        {6, 7, 16, 17, 18, 19, 27, 60, 61, 62} // everything that colours
    };
}

// ---- Range types -----------------------------------------------------------------------------------------

static const RangeTypeName intensity_types[] = {
    {0x0000, "None"}, {0x1000, "Intensity"}, {0x2000, "Strobe"}, {0xf000, "No enc"}};
static const RangeTypeName shutter_types[] = {
    {0x0000, "None"},       {0x1000, "Open"},           {0x2000, "Closed"},         {0x3000, "Strobe S>F"},
    {0x4000, "Strobe F>S"}, {0x5000, "Rnd Strobe S>F"}, {0x6000, "Rnd Strobe F>S"}, {0x7000, "Pulse S>F"},
    {0x8000, "Pulse F>S"},  {0x9000, "Pulse Open"},     {0xa000, "Pulse Close"},    {0xf000, "No enc"}};
static const RangeTypeName iris_types[] = {{0x0000, "None"},           {0x1000, "Open"},
                                           {0x2000, "Closed"},         {0x3000, "Open to Closed"},
                                           {0x4000, "Closed to Open"}, {0xf000, "No enc"}};
static const RangeTypeName colour_wheel_types[] = {
    {0x0000, "None"},    {0x1000, "Fixed"},  {0x2000, "Split"},   {0x3000, "CW F>S"},
    {0x4000, "CCW S>F"}, {0x5000, "CW S>F"}, {0x6000, "CCW F>S"}, {0xf000, "No enc"}};
// "Index" was added late and stands where users expect it, not in the order of the values.
static const RangeTypeName gobo_types[] = {
    {0x0000, "None"},   {0x1000, "Fixed"},   {0x8000, "Index"},  {0x2000, "Rotate"},  {0x3000, "Shake"},
    {0x4000, "CW F>S"}, {0x5000, "CCW S>F"}, {0x6000, "CW S>F"}, {0x7000, "CCW F>S"}, {0xf000, "No enc"}};
static const RangeTypeName speed_types[] = {{0x0000, "None"},    {0x1000, "Stop"},   {0x2000, "CW F>S"},
                                            {0x3000, "CCW S>F"}, {0x4000, "CW S>F"}, {0x5000, "CCW F>S"},
                                            {0x6000, "Index"},   {0xf000, "No enc"}};
static const RangeTypeName zoom_types[] = {{0x0000, "None"},           {0x1000, "Wide"},
                                           {0x2000, "Narrow"},         {0x3000, "Wide to Narrow"},
                                           {0x4000, "Narrow to Wide"}, {0xf000, "No enc"}};
static const RangeTypeName control_types[] = {
    {0x0000, "None"}, {0x1000, "Lamp On"}, {0x2000, "Lamp Off"}, {0x3000, "Reset"}, {0x4000, "Reset no P/T"}};
static const RangeTypeName other_types[] = {
    {0x0000, "None"}, {0x1000, "Inc %"}, {0x2000, "Dec %"}, {0xf000, "No enc"}};

template <int size> static const RangeTypeName *table(const RangeTypeName (&entries)[size], int *count)
{
    *count = size;
    return entries;
}

const RangeTypeName *attr_range_type_table(int attribute, int *count)
{
    switch (attribute) {
    case ATTRIB_INTENSITY:
        return table(intensity_types, count);
    case ATTRIB_SHUT:
        return table(shutter_types, count);
    case ATTRIB_IRIS:
        return table(iris_types, count);
    case ATTRIB_COL1:
    case ATTRIB_COL2:
        return table(colour_wheel_types, count);
    case ATTRIB_GOBO1:
    case ATTRIB_GOBO2:
    case ATTRIB_GOBO3:
    case ATTRIB_FX1:
    case ATTRIB_FX2:
        return table(gobo_types, count);
    case ATTRIB_SPEED1:
    case ATTRIB_SPEED2:
    case ATTRIB_SPEED3:
    case ATTRIB_SPEED4:
        return table(speed_types, count);
    case ATTRIB_ZOOM:
        return table(zoom_types, count);
    case ATTRIB_CONT1:
    case ATTRIB_CONT2:
    case ATTRIB_CONT3:
        return table(control_types, count);
    default:
        return table(other_types, count);
    }
}

// The types that say more about a value than the range's own name does.
static bool type_is_shown(int attribute, uint32_t value)
{
    switch (attribute) {
    case ATTRIB_SHUT:
    case ATTRIB_IRIS:
    case ATTRIB_ZOOM:
    case ATTRIB_SPEED1:
    case ATTRIB_SPEED2:
    case ATTRIB_SPEED3:
    case ATTRIB_SPEED4:
    case ATTRIB_CONT1:
        return true;
    case ATTRIB_COL1:
    case ATTRIB_COL2:
        return value != 0x1000 && value != 0x2000;
    case ATTRIB_GOBO1:
    case ATTRIB_GOBO2:
    case ATTRIB_GOBO3:
        return value != 0x1000 && value != 0x2000 && value != 0x3000 && value != 0x8000;
    default:
        return false;
    }
}

int pers_type_value_text(int attribute, uint32_t value, char *text)
{
    text[0] = 0;
    if (value == 0 || value == 0xf000 || !type_is_shown(attribute, value))
        return 0;
    int count;
    const RangeTypeName *types = attr_range_type_table(attribute, &count);
    for (int i = 0; i < count; ++i)
        if (types[i].value == value) {
            snprintf(text, sizeof(RangeTypeName::name), "%s", types[i].name);
            return 1;
        }
    return 0;
}

uint32_t attr_next_range_type(int attribute, uint32_t value)
{
    int count;
    const RangeTypeName *types = attr_range_type_table(attribute, &count);
    for (int i = 0; i < count; ++i)
        if (types[i].value == value)
            return types[(i + 1) % count].value;
    return 0;
}

// ---- Framing blades --------------------------------------------------------------------------------------

static constexpr int blade_orders[BLADE_ORDER_NONE][4] = {
    {0, 1, 2, 3}, {0, 1, 3, 2}, {0, 2, 1, 3}, {0, 2, 3, 1}, {0, 3, 2, 1}, {0, 3, 1, 2},
    {1, 0, 2, 3}, {1, 0, 3, 2}, {1, 2, 0, 3}, {1, 2, 3, 0}, {1, 3, 0, 2}, {1, 3, 2, 0},
    {2, 0, 1, 3}, {2, 0, 3, 1}, {2, 1, 0, 3}, {2, 1, 3, 0}, {2, 3, 0, 1}, {2, 3, 1, 0},
    {3, 0, 1, 2}, {3, 0, 2, 1}, {3, 1, 0, 2}, {3, 1, 2, 0}, {3, 2, 0, 1}, {3, 2, 1, 0},
};

// Each blade has two channels.
static uint32_t blade_attribute(int order, int slot)
{
    return ATTRIB_FRAME1 + 2 * blade_orders[order][slot / 2] + slot % 2;
}

static bool is_framing(const PersonChannel &channel)
{
    return channel.attribute >= ATTRIB_FRAME1 && channel.attribute <= ATTRIB_FRAME8;
}

static bool has_all_framing(const Personality *personality)
{
    uint32_t found = 0;
    for (int i = 0; i < personality->channel_count; ++i)
        if (is_framing(personality->channels[i]))
            found |= 1u << (personality->channels[i].attribute - ATTRIB_FRAME1);
    return found == 0xff;
}

int pers_blade_order(const Personality *personality)
{
    if (!personality || !has_all_framing(personality))
        return BLADE_ORDER_NONE;
    std::vector<int> blades;
    for (int i = 0; i < personality->channel_count; ++i) {
        const PersonChannel &channel = personality->channels[i];
        if (!is_framing(channel))
            continue;
        const int blade = int(channel.attribute - ATTRIB_FRAME1) / 2;
        if (blades.empty() || blades.back() != blade)
            blades.push_back(blade);
    }
    for (int order = 0; order < BLADE_ORDER_NONE && blades.size() >= 4; ++order)
        if (std::equal(blade_orders[order], blade_orders[order] + 4, blades.begin()))
            return order;
    return BLADE_ORDER_NONE;
}

int pers_apply_blade_order(Personality *personality, int order)
{
    if (!personality || order < 0 || order >= BLADE_ORDER_NONE || !has_all_framing(personality))
        return 0;
    int slot = -1;
    uint32_t previous = ATTRIB_NONE;
    for (int i = 0; i < personality->channel_count; ++i) {
        PersonChannel &channel = personality->channels[i];
        if (!is_framing(channel))
            continue;
        // The fine channel of a pair has the attribute of its coarse one, and stays with it.
        if (channel.attribute != previous)
            slot = (slot + 1) % 8;
        previous = channel.attribute;
        channel.attribute = blade_attribute(order, slot);
        channel.type2 =
            (channel.type2 & ~PERSON_CHANNEL_CODE_MASK) | attr_channel_code(int(channel.attribute));
    }
    return 1;
}
