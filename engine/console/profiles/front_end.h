#pragma once
// Small services for the front end of the simplified consoles.

#include <QStringList>

#include "engine/show/programmer/command_line.h"

int console_is_brisko(int type); // a PRODUCT
int console_is_brisko_rack(int type);

QStringList audio_file_filters();

char *cmd_line_clear();
void cmd_line_set(const char *text);
void text_copy_checked(char (&buffer)[CMD_LINE_SIZE], const char *text); // logs a text that had to be cut
