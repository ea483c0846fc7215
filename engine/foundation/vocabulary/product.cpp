/*
 * Gives the debug texts for six words, pairing each with the table made from its list. The
 * formatter chosen decides the look: products are written in decimal, enumerations in hexadecimal
 * with one name, and option or settings words as a joined row of flags.
 */
#include "engine/foundation/vocabulary/product.h"

namespace
{

constexpr VocabularyName product_names[] = {PRODUCT_LIST(VOCABULARY_OWN_NAME)};
constexpr VocabularyName rk_brontel_names[] = {RK_BRONTEL_LIST(VOCABULARY_OWN_NAME)};
constexpr VocabularyName panel_mode_names[] = {PANEL_MODE_LIST(VOCABULARY_OWN_NAME)};
constexpr VocabularyName multiwindow_options_names[] = {MULTIWINDOW_OPTIONS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName wave_inst_settings2_names[] = {WAVE_INST_SETTINGS2_LIST(VOCABULARY_NAME)};
constexpr VocabularyName opcode_names[] = {OPCODE_LIST(VOCABULARY_NAME)};

} // namespace

QString debug_text_product(uint16_t product)
{
    // The number comes out unpadded, so 42 starts the text with "PRODUCT 42: ".
    return vocabulary_decimal_text("PRODUCT", product, product_names);
}

QString debug_text_rk_brontel(int32_t model)
{
    // The signed model is converted to uint32_t on the way in, so -1 would be printed as
    // 0xffffffff.
    return vocabulary_enum_text("RK_BRONTEL", model, rk_brontel_names);
}

QString debug_text_panel_mode(uint16_t mode)
{
    return vocabulary_enum_text("PANEL_MODE", mode, panel_mode_names);
}

QString debug_text_multiwindow_options(uint16_t options)
{
    return vocabulary_flag_text("MULTIWINDOW_OPTIONS", options, multiwindow_options_names);
}

QString debug_text_wave_inst_settings2(uint32_t settings)
{
    return vocabulary_flag_text("WAVE_INST_SETTINGS2", settings, wave_inst_settings2_names);
}

QString debug_text_opcode(uint32_t opcode)
{
    return vocabulary_enum_text("OPCODE", opcode, opcode_names);
}
