/*
 * Answers questions about the console type and gives the front end access to the shared command
 * line buffer.
 */
#include "engine/console/profiles/front_end.h"

#include <algorithm>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/product.h"

int console_is_brisko(int type)
{
    // The last three are models without a name.
    static constexpr int desks[] = {PRODUCT_JB16, PRODUCT_JB26, PRODUCT_JB36, 24, 25, 26};
    return std::ranges::count(desks, type) || console_is_brisko_rack(type);
}

int console_is_brisko_rack(int type)
{
    return type == PRODUCT_JBRACK || type == PRODUCT_JBDIN;
}

QStringList audio_file_filters()
{
    return {"*.wav", "*.mp3", "*.aiff", "*.aac", "*.flac", "*.m4a", "*.ogg", "*.webm"};
}

char *cmd_line_clear()
{
    cmd_set_text("");
    return cmd_line;
}

void cmd_line_set(const char *text)
{
    cmd_set_text(text);
    // Clears what a longer text before may have left behind the terminator, up to the end of the
    // buffer.
    std::fill(cmd_line + strlen(cmd_line), std::end(cmd_line), 0);
}

void text_copy_checked(char (&buffer)[CMD_LINE_SIZE], const char *text)
{
    qstrncpy(buffer, text, sizeof buffer);
    // The terminator needs a byte, so a text of exactly CMD_LINE_SIZE characters is already cut.
    if (strlen(text) >= sizeof buffer)
        host_log_debug("Buffer overflow: %s", text);
}
