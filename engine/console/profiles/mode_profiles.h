#pragma once
// The three playback modes of the simplified consoles, and what new cue stacks start with in each.

#include <QStringList>
#include <cstdint>

#include "engine/show/settings/settings.h"

struct CueStack;

// Values of the options "Quiram action" and "Quiram+Morlune".
constexpr uint32_t QUIRAM_ACTION_FILM = 0x10000;
constexpr uint32_t QUIRAM_RACK_BUTTONS = 0x1;

// The low bits of `colour_function_mode`: how the quick colour functions work.
enum ColourFunctions { COLOUR_FUNCTIONS_CHANNELS = 0, COLOUR_FUNCTIONS_HEAD_STATES = 2 };
inline constexpr uint16_t &colour_function_mode = show_settings.keypad[0];
int colour_functions();

inline int playback_mode_kind()
{
    return playback_mode & 0xF;
} // PlaybackMode

void profile_theatre();
void profile_standard();
QStringList profile_film(); // gives what it took out of the stacks
void profile_clear_modes();
int show_has_programming(); // 1 when the film mode would take something out of the show

// The options of a cue stack that the playback mode chooses. 0 when the stack isn't on a main playback.
uint32_t mode_options_of(const CueStack *stack);

void profile_name_theatre_stack(CueStack *stack);
void profile_clear_playback(int playback); // the theatre stack is emptied, and stays

void default_options_follow_chase();
void default_options_chase();
void default_options_cue_stack();

// The defaults that default_options_for_playback has changed for one recording onto a playback (-1 = none).
struct SavedDefaults {
    uint32_t multi_step;
    uint32_t single_step;
    uint16_t times[DEFAULT_TIMES];
};
void default_options_for_playback(SavedDefaults &saved, int playback, int recording);
void default_options_restore(const SavedDefaults &saved);
