/*
 * Writes metres and kilograms as text and reads typed text back, converting from and to feet,
 * inches and pounds when show_units asks for them.
 */
#include "engine/display/units.h"

#include "engine/foundation/text/numbers.h"
#include "engine/show/settings/options.h"

#include <cstring>

constexpr float pounds_per_kilogram = 2.20462f;

static bool units_are_imperial()
{
    return show_units == UNITS_IMPERIAL;
}

int length_text(char *buffer, float metres)
{
    if (!units_are_imperial())
        return value_text_printf(buffer, "%2.2f", metres);
    float feet;
    // The feet carry the sign, so the inches drop theirs: -0.1 m becomes -0' 3.9", which
    // length_from_text reads back as negative.
    const float inches = std::fabs(std::modf(float(metres / METRES_PER_FOOT), &feet)) * 12;
    return inches >= 0.1f ? value_text_printf(buffer, "%.0f' %.1f\"", feet, inches)
                          : value_text_printf(buffer, "%.0f'", feet);
}

float length_from_text(const char *text)
{
    const float number = text_to_float(text);
    const char *mark = strpbrk(text, "'/");
    if (!mark && !units_are_imperial())
        return number;
    // The sign also counts when the feet are "-0".
    const float inches = mark ? std::copysign(text_to_float(mark + 1), number) : 0;
    // 3'4 is 3 + 4 / 12 feet, or 1.016 m.
    return float((number + inches / 12) * METRES_PER_FOOT);
}

float weight_text(char *buffer, float kilograms)
{
    if (!*buffer)
        return 0;
    const float shown = units_are_imperial() ? kilograms * pounds_per_kilogram : kilograms;
    value_text_printf(buffer, units_are_imperial() ? "%2.1flb" : "%2.1f", shown);
    return shown;
}

float weight_from_text(const char *text)
{
    return text_to_float(text) / (units_are_imperial() ? pounds_per_kilogram : 1);
}

float length_unit_factor(const char *text)
{
    // The first name found in the text wins, so mm and cm must stand before m, which both contain.
    // A text with none of these names counts as metres.
    static const struct {
        const char *name;
        float per_metre;
    } units[] = {{"mm", 1000}, {"cm", 100}, {"m", 1}, {"ft", 3.28084f}, {"in", 39.37008f}};
    for (const auto &unit : units)
        if (strstr(text, unit.name))
            return unit.per_metre;
    return 1;
}
