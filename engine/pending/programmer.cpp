// The harmless least of programmer, selection and command-line calls that aren't built yet.

#include <cstdarg>

#include "engine/foundation/host/host.h"
#include "engine/programmer/command_line.h"
#include "engine/programmer/cue_times.h"
#include "engine/programmer/selection.h"
#include "engine/programmer/users.h"

char cmd_line[CMD_LINE_SIZE];
HeadRecord *last_selected_head;
int head_type_filter;
User user_table[USER_SLOTS];
uint16_t current_user;
SpeedMaster speed_masters[SPEED_MASTERS];

void cmd_report(const char *text, int is_error)
{
    if (is_error)
        host_error_message("%s", text);
    else
        host_info_message("%s", text);
}

void cmd_messagef2(int is_error, const char *format, ...)
{
    char text[200];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    cmd_report(text, is_error);
}

int cmd_is_number()
{
    return 0;
}

void cmd_clear_message() {}

int sel_add_head(int)
{
    return 0;
}

int sel_remove_head(int)
{
    return 0;
}

int prog_clear_head(int, int)
{
    return 0;
}

int prog_clear_channel(int, int)
{
    return 0;
}

void head_mark_virtual_intensity(HeadRecord *) {}

void head_names_refresh() {}

void head_notify_changes() {}

void head_update_megapixel(int) {}

uint32_t cue_times_pack_flags(const CueTimes *)
{
    return 0;
}

void cue_times_unpack_flags(CueTimes *, uint32_t) {}
