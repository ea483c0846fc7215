/*
 * Turns the numbers that describe a fixture into debug text. Each name table is expanded from the
 * list that also makes the enum, so a value and its name are changed in one place. Words made of
 * independent bits go through the flag function, and numbers that stand for one choice go through
 * the enum function. Picking the wrong one would split a single value into unrelated names, or
 * find no name for a combination.
 */
#include "engine/foundation/vocabulary/fixture.h"

namespace
{

// The entries carry their own values, so gaps in a list do no harm.
constexpr VocabularyName chan_type_names[] = {CHAN_TYPE_LIST(VOCABULARY_NAME)};
constexpr VocabularyName person_error_names[] = {PERSON_ERROR_LIST(VOCABULARY_NAME)};
constexpr VocabularyName head_options_names[] = {HEAD_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName head_options2_names[] = {HEAD_OPTIONS2_LIST(VOCABULARY_NAME)};
constexpr VocabularyName preset_options_names[] = {PRESET_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName colour_mix_names[] = {COLOUR_MIX_LIST(VOCABULARY_NAME)};
constexpr VocabularyName framing_type_names[] = {FRAMING_TYPE_LIST(VOCABULARY_NAME)};
constexpr VocabularyName gel_names[] = {GEL_LIST(VOCABULARY_NAME)};
constexpr VocabularyName led_order_names[] = {LED_ORDER_LIST(VOCABULARY_NAME)};
constexpr VocabularyName lamp_type_names[] = {LAMP_TYPE_LIST(VOCABULARY_NAME)};
constexpr VocabularyName power_options_names[] = {POWER_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName pos_names[] = {POS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName network_options_names[] = {NETWORK_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName dmx_options_names[] = {DMX_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName head_fn_type_names[] = {HEAD_FN_TYPE_LIST(VOCABULARY_NAME)};
constexpr VocabularyName head_fn_options_names[] = {HEAD_FN_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName shape_names[] = {SHAPE_LIST(VOCABULARY_NAME)};

} // namespace

QString debug_text_chan_type(uint32_t flags)
{
    // The mask keeps the class together: 0x31 is HTP with POS, not HTP with BEAM and COL. Class 0
    // has no bit to show, so the last text names DIM.
    return vocabulary_flag_text("CHAN_TYPE", flags, chan_type_names, CHAN_CLASS_MASK, "NONE | DIM");
}

QString debug_text_person_error(uint32_t errors)
{
    return vocabulary_flag_text("PERSON_ERROR", errors, person_error_names);
}

QString debug_text_head_options(uint32_t options)
{
    // These options are all single bits, so the field mask is 0 and only holds the place before
    // the text.
    return vocabulary_flag_text("HEAD_OPTIONS", options, head_options_names, 0, "NONE | DIM");
}

QString debug_text_head_options2(uint32_t options)
{
    return vocabulary_flag_text("HEAD_OPTIONS2", options, head_options2_names);
}

QString debug_text_preset_options(uint32_t options)
{
    // The class is a field here too, with COL_MIX outside it: 0x60 is COLOUR with COL_MIX.
    return vocabulary_flag_text("PRESET_OPTIONS", options, preset_options_names, PRESET_OPTIONS_CLASS,
                                "NONE | DIM");
}

QString debug_text_colour_mix_type(int32_t type)
{
    return vocabulary_enum_text("ColourMixType", type, colour_mix_names);
}

QString debug_text_framing_type(uint16_t type)
{
    return vocabulary_enum_text("FRAMING_TYPE", type, framing_type_names);
}

QString debug_text_gel(uint16_t gel)
{
    // Only codes 0 to 2 are in the table; the gels of the catalogue have no name here.
    return vocabulary_enum_text("GEL", gel, gel_names);
}

QString debug_text_led_order(uint16_t order)
{
    // An order is one number, although it is written in hex: 0x3 is TR2B, not TL2B with TR2L.
    return vocabulary_enum_text("LED_ORDER", order, led_order_names);
}

QString debug_text_lamp_type(uint32_t type)
{
    return vocabulary_enum_text("LAMP_TYPE", type, lamp_type_names);
}

QString debug_text_power_options(uint32_t options)
{
    // Looked up as a whole in spite of its name, because 0x3 is POWERCON and not CABLE with IEC.
    return vocabulary_enum_text("POWER_OPTIONS", options, power_options_names);
}

QString debug_text_pos(uint32_t place)
{
    // Zero has one entry that lists its three meanings, since the number alone doesn't tell which
    // is meant.
    return vocabulary_enum_text("POS", place, pos_names);
}

QString debug_text_network_options(uint32_t options)
{
    // Connector flags can be combined: 0x120 is GIG with ETHERCON.
    return vocabulary_flag_text("NETWORK_OPTIONS", options, network_options_names);
}

QString debug_text_dmx_options(uint32_t options)
{
    return vocabulary_flag_text("DMX_OPTIONS", options, dmx_options_names);
}

QString debug_text_head_fn_type(uint32_t type)
{
    return vocabulary_enum_text("HEAD_FN_TYPE", type, head_fn_type_names);
}

QString debug_text_head_fn_options(uint32_t options)
{
    return vocabulary_flag_text("HEAD_FN_OPTIONS", options, head_fn_options_names);
}

QString debug_text_shape(uint32_t shape)
{
    // The shape numbers jump from 7 to 16, so a shape can't serve as an index into the table.
    return vocabulary_enum_text("SHAPE", shape, shape_names);
}
