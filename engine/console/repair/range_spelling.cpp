/*
 * Rewrites a range's name in place so that later matching meets one spelling. range_name_normalise
 * runs the steps in a fixed order: the trailing arrow, then colours on colour channels, then
 * shakes.
 */
#include "engine/console/repair/repair.h"

#include "engine/console/repair/split_colour.h"
#include "engine/personality/index/index_array.h"
#include "engine/show/heads/personality.h"

int range_name_replace(char *name, const char *pattern, const char *replacement)
{
    const char *found = strstr(name, pattern);
    if (!found)
        return 0;
    headidx_set_text(name, PERSON_NAME_SIZE,
                     QByteArray(name).replace(int(found - name), int(strlen(pattern)), replacement));
    return 1;
}

static bool spell_out_arrow(char *name)
{
    // One byte stays free for the terminator. The separating space is dropped first when room is
    // short. If the direction still doesn't fit, the name stays as it was, yet the result is true.
    constexpr int longest = PERSON_NAME_SIZE - 1;
    QByteArray text(name);
    if (text.size() < 2 || (text.back() != '>' && text.back() != '<'))
        return false;
    const char arrow = text.back();
    const QByteArray direction = arrow == '>' ? "CW" : "CCW";
    text.chop(text[text.size() - 2] == arrow ? 2 : 1);
    if (!text.endsWith(' ') && text.size() + direction.size() < longest)
        text += ' ';
    if (text.size() + direction.size() <= longest)
        strcpy(name, text + direction);
    return true;
}

static bool spell_colours(char *name)
{
    bool changed = false;
    const bool has_arrow = strchr(name, '>');
    // Stopping one short of both ends gives slash_is_fraction a neighbour on each side.
    for (size_t i = 1; !has_arrow && i + 1 < strlen(name); ++i)
        if (name[i] == '/' && !slash_is_fraction(name + i)) {
            name[i] = '>';
            changed = true;
        }
    for (const char *word : {"Uv", "Cto", "Ctb", "Ctc", "cto", "ctb", "ctc"})
        changed |= range_name_replace(name, word, QByteArray(word).toUpper()) != 0;
    for (const char *word : {"Colour", "colour", "Color", "color"})
        if (range_name_replace(name, word, "Col"))
            return true;
    return changed;
}

int range_name_normalise(char *name, int attribute)
{
    // This goes first because a trailing '>' would make spell_colours leave the slashes alone:
    // "Red/Blue>" becomes "Red/Blue CW", then "Red>Blue CW".
    bool changed = spell_out_arrow(name);
    if (attribute_has_colour_ranges(uint32_t(attribute)))
        changed |= spell_colours(name);
    changed |= range_name_replace(name, "shk", "Shake") || range_name_replace(name, "Shk", "Shake");
    return changed;
}
