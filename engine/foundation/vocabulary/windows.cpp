/*
 * Gives the debug texts for the type, shape and status words of windows. Types and shapes are
 * single values and go through the enum form, which needs an exact match; the status words are
 * sets of bits and go through the flag form, where several names can appear.
 */
#include "engine/foundation/vocabulary/windows.h"

namespace
{

constexpr VocabularyName win_type_names[] = {WIN_TYPE_LIST(VOCABULARY_OWN_NAME)};
constexpr VocabularyName win_status_names[] = {WIN_STATUS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName win_status2_names[] = {WIN_STATUS2_LIST(VOCABULARY_NAME)};
constexpr VocabularyName win_status3_names[] = {WIN_STATUS3_LIST(VOCABULARY_NAME)};
constexpr VocabularyName win_shape_names[] = {WIN_SHAPE_LIST(VOCABULARY_OWN_NAME)};
constexpr VocabularyName kes_win_names[] = {KES_WIN_LIST(VOCABULARY_OWN_NAME)};

} // namespace

QString debug_text_win_type(uint16_t type)
{
    return vocabulary_enum_text("WIN_TYPE", type, win_type_names);
}

QString debug_text_win_status(uint16_t status)
{
    return vocabulary_flag_text("WIN_STATUS", status, win_status_names);
}

QString debug_text_win_status2(uint16_t status)
{
    return vocabulary_flag_text("WIN_STATUS2", status, win_status2_names);
}

QString debug_text_win_status3(uint16_t status)
{
    return vocabulary_flag_text("WIN_STATUS3", status, win_status3_names);
}

QString debug_text_win_status4(uint16_t status)
{
    // With an empty table no bit has a name: 5 gives just "WIN_STATUS4: 0x00000005:", while 0
    // still ends in NONE.
    return vocabulary_flag_text("WIN_STATUS4", status, {});
}

QString debug_text_win_shape(uint16_t shape)
{
    return vocabulary_enum_text("WIN_SHAPE", shape, win_shape_names);
}

QString debug_text_kes_win(int32_t window)
{
    // A negative window number wraps to a large unsigned one before the lookup.
    return vocabulary_enum_text("KES_WIN", window, kes_win_names);
}
