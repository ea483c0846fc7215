/*
 * Rewrites C texts byte by byte, to bring names into a comparable form or to strip what a field
 * can't take. Two loops carry the work: copy_kept drops characters and closes the gaps,
 * change_each replaces them one for one. The functions that make keys first copy the source into
 * the destination and then change that copy in place.
 */
#include "engine/foundation/text/name_keys.h"

#include "engine/foundation/host/host.h"

#include <cstring>

namespace
{

bool is_digit(char c)
{
    return c >= '0' && c <= '9';
}

bool is_ascii_punctuation(char c)
{
    return c >= ' ' && c <= '~' && !is_digit(c) && !(c >= 'A' && c <= 'Z') && !(c >= 'a' && c <= 'z');
}

char lower(char c)
{
    return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
}

char upper(char c)
{
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}

// Copies the characters that `keep` wants. Both texts may be the same. Returns the new end.
template <typename Keep> char *copy_kept(char *destination, const char *source, Keep keep)
{
    // With one buffer for both, the write position never passes the read position, so no unread
    // character is overwritten.
    for (; *source; ++source)
        if (keep(*source))
            *destination++ = *source;
    *destination = 0;
    return destination;
}

template <typename Change> int change_each(char *text, Change change)
{
    if (!text)
        return 0;
    for (; *text; ++text)
        *text = change(*text);
    return 1;
}

} // namespace

int text_capitalise_words(char *text)
{
    // This blank makes the first character count as the start of a word. Only a blank starts one:
    // "front-left wash" becomes "Front-left Wash".
    char before = ' ';
    return change_each(text, [&](char c) {
        const char changed = before == ' ' ? upper(c) : c;
        before = c;
        return changed;
    });
}

int text_apply_case_style(char *text)
{
    if (!text)
        return 0;
    // Other modes leave the text as it was typed.
    switch (host_text_case_mode()) {
    case 1:
    case 3:
    case 5:
        text_to_upper(text);
        break;
    case 2:
        text_capitalise_words(text);
        break;
    }
    return 1;
}

void text_to_lower(char *text)
{
    change_each(text, lower);
}

void text_to_upper(char *text)
{
    change_each(text, upper);
}

int text_lower_no_blanks(char *destination, const char *source)
{
    copy_kept(destination, source ? source : "", [](char c) { return c != ' '; });
    text_to_lower(destination);
    return 1;
}

int name_match_key(char *destination, const char *source)
{
    copy_kept(destination, source ? source : "", [](char c) { return !is_ascii_punctuation(c); });
    text_to_lower(destination);
    // A null source leaves an empty key and gives 0.
    return source != nullptr;
}

int name_match_key_nozeros(char *destination, const char *source)
{
    const int result = name_match_key(destination, source);
    char before = 0;
    copy_kept(destination, destination, [&](char c) {
        // A dropped zero doesn't become `before`, so a whole run of leading zeros goes: "007"
        // gives "7", while "100" keeps its zeros. A lone "0" goes too.
        if (c == '0' && !is_digit(before))
            return false;
        before = c;
        return true;
    });
    return result;
}

int text_remove_dashes_blanks(char *text)
{
    copy_kept(text, text, [](char c) { return c != '-' && c != ' '; });
    return 1;
}

int text_remove_underscores(char *text)
{
    copy_kept(text, text, [](char c) { return c != '_'; });
    return 1;
}

int text_remove_control_chars(char *text)
{
    copy_kept(text, text, [](char c) {
        return static_cast<unsigned char>(c) >= 32 && static_cast<unsigned char>(c) <= 127;
    });
    return 1;
}

int text_keep_number_chars(char *text)
{
    copy_kept(text, text, [](char c) { return is_digit(c) || c == '.'; });
    return 1;
}

int text_quotes_to_apostrophes(char *text)
{
    return change_each(text, [](char c) { return c == '"' ? '\'' : c; });
}

int text_to_file_name_chars(char *text)
{
    // strchr would also find the closing zero, but change_each stops before it.
    return change_each(text, [](char c) { return strchr("*/\\_", c) ? '-' : c; });
}

char *text_remove_blanks(char *text)
{
    // Taken before the blanks go: for "a b" it is text + 3, though the new text ends at text + 2.
    char *end = text + strlen(text);
    copy_kept(text, text, [](char c) { return c != ' '; });
    return end;
}

int text_is_number_list(const char *text)
{
    // An empty text passes, too.
    return text[strspn(text, "0123456789,.")] == 0;
}
