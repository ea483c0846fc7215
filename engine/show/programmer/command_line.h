#pragma once
// The keypad's command line: its text, the keys held beside it, and the commands that it starts.

#include <cstdint>

#include "engine/show/programmer/programmer.h"

constexpr int CMD_LINE_SIZE = 1000;

extern char cmd_line[CMD_LINE_SIZE];
extern uint8_t cmd_tags[CMD_LINE_SIZE]; // by character: 0 typed, else the key that put it there
extern AttribFilter cmd_attr_filter;
extern int cmd_fx_only;
extern uint8_t key_held[256];
extern char engine_message_text[200]; // result of an engine operation
extern char last_action_text[200];    // describes the undo step

enum KeyCode {
    KEY_REPLACE_ICONS = 2,
    KEY_CTRL = 3,
    KEY_GROUP = 192,
    KEY_INTENSITY = 193,
    KEY_POSITION = 194,
    KEY_COLOUR = 195,
    KEY_BEAM = 196,
    KEY_FX = 210,
};

void cmd_clear();
void cmd_set_text(const char *text);
// Both functions clear the command line, so read it first.
void cmd_report(const char *text, int is_error);
void cmd_messagef2(int is_error, const char *format, ...) __attribute__((format(printf, 2, 3)));
void cmd_clear_message(); // clears the line too

// Operations that need the command line put the user's text aside with these functions.
void cmd_push();
void cmd_push_clear();
void cmd_pop();
int cmd_is_number();
int cmd_tag_at(int position, int tag);
void cmd_strip_tagged();

// Parsers. cmd_scan_selection gives the count; "1>3,7" is 1, 2, 3 and 7.
int cmd_scan_selection(uint32_t *values, int capacity, int numbers);
// "12", "12/" (relative) or "12/3" (step 3). 0 without a number.
int cmd_parse_number_slash(int *number, int *step, int *relative, int *has_step);
// "2-17", "2.17" or a channel index, with the same endings; "+" before it asks for free space from there.
// 0 without a valid address.
int cmd_parse_patch_address(int *start, int *step, int *relative, int *find_space, int *has_step,
                            int *no_universe);
// "1:02:03.5" in hundredths of a second. Without `decimal` the digits after the point count as written.
int32_t parse_time_hundredths(const char *text, int decimal);
// The time word of an automation, from the text that scheduled_time_text writes; "*" stands for any.
uint32_t parse_trigger_time(const char *text);

// What the keys start: "1>5@50" and ENTER selects heads 1 to 5 and sets their intensity.
int cmd_enter_selection();
void cmd_set_levels(); // the text after "@"
void cmd_reselect();
