/*
 * Gives attributes and their range types readable names, and builds one bit mask for each of the
 * four attribute classes. The names and the masks come from the same attribute list, expanded with
 * a different macro each time, so a new entry in the list reaches both. A range type has a name
 * only in connection with an attribute, which picks the table to search.
 */
#include "engine/foundation/vocabulary/attributes.h"

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/vocabulary/chan_type.h"

namespace
{

// The name is the spelling of the constant itself, so renaming a constant changes the debug text.
#define ATTRIBUTE_NAME(value, constant, attribute_class) {value, #constant},

// ATTRIB_NONE is added by hand after the list. The comma before it comes from the macro.
constexpr VocabularyName attribute_names[] = {ATTRIBUTE_LIST(ATTRIBUTE_NAME){ATTRIB_NONE, "ATTRIB_NONE"}};

constexpr VocabularyName intensity_ranges[] = {RANGE_TYPE_INTENSITY_LIST(VOCABULARY_NAME)};
constexpr VocabularyName shutter_ranges[] = {RANGE_TYPE_SHUTTER_LIST(VOCABULARY_NAME)};
constexpr VocabularyName iris_ranges[] = {RANGE_TYPE_IRIS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName colour_wheel_ranges[] = {RANGE_TYPE_COLOUR_WHEEL_LIST(VOCABULARY_NAME)};
constexpr VocabularyName gobo_ranges[] = {RANGE_TYPE_GOBO_LIST(VOCABULARY_NAME)};
constexpr VocabularyName speed_ranges[] = {RANGE_TYPE_SPEED_LIST(VOCABULARY_NAME)};
constexpr VocabularyName zoom_ranges[] = {RANGE_TYPE_ZOOM_LIST(VOCABULARY_NAME)};
constexpr VocabularyName prism_ranges[] = {RANGE_TYPE_PRISM_LIST(VOCABULARY_NAME)};
constexpr VocabularyName control_ranges[] = {RANGE_TYPE_CONTROL_LIST(VOCABULARY_NAME)};

// Attributes that work alike share a table. The tables have static storage, so the returned span
// stays valid.
std::span<const VocabularyName> range_names(uint32_t attribute)
{
    switch (attribute) {
    case ATTRIB_INTENSITY:
    case ATTRIB_INTENSITY2:
        return intensity_ranges;
    case ATTRIB_SHUT:
        return shutter_ranges;
    case ATTRIB_IRIS:
        return iris_ranges;
    case ATTRIB_COL1:
    case ATTRIB_COL2:
        return colour_wheel_ranges;
    case ATTRIB_GOBO1:
    case ATTRIB_GOBO2:
    case ATTRIB_GOBO3:
    case ATTRIB_GOBO4:
        return gobo_ranges;
    case ATTRIB_SPEED1:
    case ATTRIB_SPEED2:
    case ATTRIB_SPEED3:
    case ATTRIB_SPEED4:
        return speed_ranges;
    case ATTRIB_ZOOM:
        return zoom_ranges;
    case ATTRIB_FX1:
    case ATTRIB_FX2:
        return prism_ranges;
    case ATTRIB_CONT1:
    case ATTRIB_CONT2:
    case ATTRIB_CONT3:
    case ATTRIB_CONT4:
    case ATTRIB_CONT5:
    case ATTRIB_CONT6:
    case ATTRIB_CONT7:
    case ATTRIB_CONT8:
        return control_ranges;
    }
    // An attribute without a table gets an empty span, so its range types print without a name.
    return {};
}

// Expands to one test for each attribute of the list and sets the bits of those in the wanted
// class.
constexpr AttribMask class_mask(uint32_t wanted)
{
    AttribMask mask = {};
// Attribute 37 would be bit 5 of word 1. The words must cover the highest value in the list.
#define ATTRIBUTE_BIT(value, constant, attribute_class)                                                      \
    if (CHAN_##attribute_class == wanted)                                                                    \
        mask.words[value / 32] |= 1u << (value % 32);
    ATTRIBUTE_LIST(ATTRIBUTE_BIT)
    return mask;
}

} // namespace

// constinit makes the compiler work out the masks, so the constructors of other globals can use
// them before main starts.
constinit const AttribMask attrib_mask_intensity = class_mask(CHAN_DIM);
constinit const AttribMask attrib_mask_beam = class_mask(CHAN_BEAM);
constinit const AttribMask attrib_mask_colour = class_mask(CHAN_COL);
constinit const AttribMask attrib_mask_position = class_mask(CHAN_POS);

QString debug_text_attribute(uint32_t attribute)
{
    return vocabulary_decimal_text("ATTRIBUTE", attribute, attribute_names);
}

QString debug_text_range_options_type(uint16_t range_type, uint32_t attribute)
{
    // No range type is handled first, with no names, so the attribute doesn't matter here.
    if (range_type == RANGE_TYPE_NONE)
        return vocabulary_flag_text("RANGE_OPTIONS_TYPE", range_type, {});
    // A type that the attribute doesn't have prints no name at all: the number is one field.
    constexpr VocabularyName every_attribute[] = {{RANGE_TYPE_NO_ENC, "NO_ENC"}};
    // This type goes with every attribute, so its own table of one entry takes the place of the
    // attribute's.
    const bool any = range_type == RANGE_TYPE_NO_ENC;
    return vocabulary_flag_text(
        "RANGE_OPTIONS_TYPE", range_type,
        any ? std::span<const VocabularyName>(every_attribute) : range_names(attribute), 0xFFFF);
}
