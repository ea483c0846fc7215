/*
 * Picks a display colour for the wheel position that a channel's level selects. The icon of the
 * active range decides first, then the first two letters of the range's name, and white stands for
 * everything that gives no colour.
 */
#include "engine/palettes/grids/wheel_colour.h"

#include <cctype>

#include "engine/personality/icons/builtin_colours.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/palettes.h"

static uint32_t colour_by_name(const char *name)
{
    struct NamedColour {
        char start[3];
        uint32_t colour; // 0xBBGGRR
    };
    static constexpr NamedColour colours[] = {
        {"AM", 0x008CFF}, {"BL", 0xFF0000}, {"CY", 0xFFFF00}, {"GR", 0x008000},
        {"MA", 0x800080}, {"OR", 0x00A5FF}, {"PI", 0xCBC0FF}, {"PU", 0x800080},
        {"RE", 0x0000FF}, {"UV", 0x82004B}, {"YE", 0x00FFFF},
    };
    constexpr uint32_t white = 0xFFFFFF;
    // A name such as "Light blue" starts with no known pair and gives white. An empty name fails
    // at its first letter, so the second isn't read. The casts are needed because toupper takes no
    // negative characters.
    for (const NamedColour &colour : colours)
        if (toupper(uint8_t(name[0])) == colour.start[0] && toupper(uint8_t(name[1])) == colour.start[1])
            return colour.colour;
    return white;
}

uint32_t grid_wheel_colour(const uint8_t *levels, int channel)
{
    constexpr uint32_t white = 0xFFFFFF;
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return white;
    // For channel 3 this is byte 13.
    const int level = levels[size_t(channel) * 4 + 1];
    const PersonRange *range = head_active_range_fresh(channel, level, 0);
    // 0 means that there is no colour, so the search goes on with the name.
    if (const uint32_t colour = range ? builtin_colour_rgb(range->icon) : 0)
        return colour;
    const bool follows_palette =
        (record->prog_palette & PALETTE_REF) && (record->prog_palette & PALETTE_TYPE_MASK);
    // While the level is still the one programmed through a palette, the name isn't used and the
    // cell stays white. The test for a missing range also guards the use of its name below.
    if (!range || (follows_palette && record->prog_level == level))
        return white;
    return colour_by_name(range->name);
}
