// The harmless least of the command line, which isn't built yet.

#include "engine/programmer/command_line.h"

char cmd_line[CMD_LINE_SIZE];

int cmd_is_number()
{
    return 0;
}

void cmd_clear_message() {}
