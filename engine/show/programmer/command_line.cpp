/*
 * Keeps the command line in parallel global buffers, where the tag at an index belongs to the
 * character at that index, together with a filter and a flag. Saving copies all four onto a small
 * stack and restoring takes back the newest copy. Messages pass through cmd_report, which empties
 * the line before the host shows the text.
 */
#include "engine/show/programmer/command_line.h"

#include <cctype>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "engine/foundation/host/host.h"

char cmd_line[CMD_LINE_SIZE];
uint8_t cmd_tags[CMD_LINE_SIZE];
AttribFilter cmd_attr_filter;
int cmd_fx_only;
uint8_t key_held[256];
char engine_message_text[200];
char last_action_text[200];

namespace
{

struct SavedLine {
    char text[CMD_LINE_SIZE];
    uint8_t tags[CMD_LINE_SIZE];
    AttribFilter filter;
    int fx_only;
};

constexpr size_t saved_lines_max = 10;
std::vector<SavedLine> saved_lines;

void empty_line()
{
    memset(cmd_line, 0, sizeof cmd_line);
    memset(cmd_tags, 0, sizeof cmd_tags);
    cmd_attr_filter = {};
    cmd_fx_only = 0;
}

} // namespace

// The host hears of a change only here; cmd_set_text and cmd_pop alter the line without telling
// it.
void cmd_clear()
{
    empty_line();
    host_command_line_cleared();
}

void cmd_set_text(const char *text)
{
    const std::string copy(text); // `text` may point into cmd_line itself
    // With all tags at 0 the new text counts as typed. The filter and cmd_fx_only stay as they
    // are.
    memset(cmd_tags, 0, sizeof cmd_tags);
    snprintf(cmd_line, sizeof cmd_line, "%s", copy.c_str());
}

void cmd_report(const char *text, int is_error)
{
    // Copied first, since cmd_clear would wipe a text that lies in cmd_line.
    const std::string copy(text);
    cmd_clear();
    if (is_error)
        host_error_message("%s", copy.c_str());
    else
        host_info_message("%s", copy.c_str());
}

void cmd_messagef2(int is_error, const char *format, ...)
{
    char text[CMD_LINE_SIZE];
    va_list arguments;
    va_start(arguments, format);
    // Formatted before cmd_report clears the line, so the arguments may point into cmd_line.
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    cmd_report(text, is_error);
}

void cmd_clear_message()
{
    cmd_report("", 0);
}

void cmd_push()
{
    // An eleventh push drops the oldest line, whose matching cmd_pop then finds nothing and leaves
    // the line alone.
    if (saved_lines.size() == saved_lines_max)
        saved_lines.erase(saved_lines.begin());
    SavedLine &saved = saved_lines.emplace_back();
    memcpy(saved.text, cmd_line, sizeof cmd_line);
    memcpy(saved.tags, cmd_tags, sizeof cmd_tags);
    saved.filter = cmd_attr_filter;
    saved.fx_only = cmd_fx_only;
}

void cmd_push_clear()
{
    cmd_push();
    cmd_clear();
}

void cmd_pop()
{
    if (saved_lines.empty())
        return;
    const SavedLine &saved = saved_lines.back();
    memcpy(cmd_line, saved.text, sizeof cmd_line);
    memcpy(cmd_tags, saved.tags, sizeof cmd_tags);
    cmd_attr_filter = saved.filter;
    cmd_fx_only = saved.fx_only;
    // Comes last because `saved` refers to this entry.
    saved_lines.pop_back();
}

int cmd_is_number()
{
    // Looks at the characters, not their order, so "1-2" passes as well; an empty line does not.
    return cmd_line[0] && cmd_line[strspn(cmd_line, "0123456789-.")] == 0;
}

int cmd_tag_at(int position, int tag)
{
    return position >= 0 && position < CMD_LINE_SIZE && cmd_line[position] && cmd_tags[position] == tag;
}

void cmd_strip_tagged()
{
    int kept = 0;
    for (int i = 0; cmd_line[i]; ++i)
        if (!cmd_tags[i])
            cmd_line[kept++] = cmd_line[i];
    // Zeroing the rest also ends the shortened text: "1a2" with a tagged "a" becomes "12".
    memset(cmd_line + kept, 0, sizeof cmd_line - size_t(kept));
    memset(cmd_tags, 0, sizeof cmd_tags);
}
