/*
 * Gives the debug texts for four sets of flags. Each function hands its word and its own table to
 * vocabulary_flag_text and leaves the field at 0, so table entries are tested as separate flags.
 */
#include "engine/foundation/vocabulary/playback.h"

namespace
{

// The tables are expanded from the lists at compile time, so an entry added to a list is printed
// without a change here.
constexpr VocabularyName stack_step_settings_names[] = {STACK_STEP_SETTINGS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName stack_step_status_names[] = {STACK_STEP_STATUS_LIST(VOCABULARY_NAME)};
constexpr VocabularyName pb_flag_names[] = {PB_FLAG_LIST(VOCABULARY_NAME)};
constexpr VocabularyName start_settings_names[] = {START_SETTINGS_LIST(VOCABULARY_NAME)};

} // namespace

QString debug_text_stack_step_settings(uint32_t settings)
{
    return vocabulary_flag_text("STACK_STEP_SETTINGS", settings, stack_step_settings_names);
}

QString debug_text_stack_step_status(uint32_t status)
{
    return vocabulary_flag_text("STACK_STEP_STATUS", status, stack_step_status_names);
}

QString debug_text_pb_flag(uint32_t flags)
{
    return vocabulary_flag_text("PB_FLAG", flags, pb_flag_names);
}

QString debug_text_start_settings(uint16_t settings)
{
    return vocabulary_flag_text("START_SETTINGS", settings, start_settings_names);
}
