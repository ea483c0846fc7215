/*
 * Turns the error bits of a personality into text, either the name of one problem or a list of
 * short codes for all of them. Both functions look the text up in one table by bit number, and the
 * library reports take their column titles from the same table.
 */
#include "engine/personality/edit/error_names.h"

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/check.h"

#include <cstdio>
#include <cstring>

// The row number is the bit number, so rows can't be reordered on their own. A code may have at
// most three letters, or the buffer in pers_error_codes becomes too small.
const PersonErrorName person_error_names[PERSON_ERROR_COUNT] = {
    {"Attrib Clash", "ACL", "Attr Clash"},
    {"Enc Clash", "ECL", "Enc Clash"},
    {"Attrib Pos Speed", "APS", "Pos Sp"},
    {"Attrib Col Speed", "ACS", "Col Sp"},
    {"Attrib Beam Speed", "ABS", "Beam Sp"},
    {"Attrib Iris", "AIR", "Iris"},
    {"Attrib Frost", "AFR", "Frost"},
    {"Attrib Focus", "AFO", "Focus"},
    {"Attrib Zoom", "AZ", "Zoom"},
    {"Attrib Prism", "AP", "Prism"},
    {"Attrib Prism Rot", "APR", "PrisR"},
    {"Shutter Types", "ST", "Shut T"},
    {"Iris Types", "IT", "Iris T"},
    {"Col Types", "CT", "Col T"},
    {"Gobo Types", "GT", "Gobo T"},
    {"Speed Types", "ST", "Speed T"},
    {"Range Vals", "RV", "Rge Vals"},
    {"Attrib Extra Person", "EP", ""},
    {"Dimmer LTP/Type", "INT", "Int T/LTP"},
    {"Col Icons", "CI", "Col Icon"},
    {"Gobo Icons", "GI", "Gobo Icon"},
    {"Zoom Types", "ZT", "Zoom T"},
    {"Gobo Names", "GN", "Gobo N"},
    {"Head params", "PHY", "Params"},
    {"Weight", "W", "Weight"},
    {"Beam shape", "BS", "Beam Shape"},
    {"Grid size", "GD", "Grid"},
    {"DMX vals", "DMX", "DMX"},
    {"Attrib Col", "AC", "Col"},
    {"Attrib Int", "AI", "Int"},
};

const char *pers_error_name(uint32_t bits)
{
    // This bit wins over all others; otherwise the lowest set bit gives the name.
    if (bits & PERSON_ERROR_EXTRA_PERSON)
        bits = PERSON_ERROR_EXTRA_PERSON;
    for (int i = 0; i < PERSON_ERROR_COUNT; ++i)
        if (bits & 1u << i)
            return person_error_names[i].name;
    return "";
}

const char *pers_error_codes(uint32_t bits)
{
    // Wrong attributes come first, then missing range types, then the fixture's data.
    static constexpr int order[PERSON_ERROR_COUNT] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,
                                                      10, 29, 28, 11, 12, 13, 14, 15, 16, 18,
                                                      19, 20, 21, 22, 23, 25, 24, 17, 26, 27};
    // Three letters and a comma for each of the 30 bits, and the final zero, make 121 bytes. The
    // text lasts until the same thread calls again.
    static thread_local char codes[PERSON_ERROR_COUNT * 4 + 1];
    int length = 0;
    codes[0] = 0;
    // `order` holds each bit number once. Bits 11 and 29 give "AI,ST,", because 29 comes earlier
    // in it.
    for (const int bit : order)
        if (bits & 1u << bit)
            length += snprintf(codes + length, sizeof codes - length, "%s,", person_error_names[bit].code);
    return codes;
}
