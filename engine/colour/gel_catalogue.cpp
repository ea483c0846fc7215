/*
 * Gives gels and standard colours 16-bit codes and finds their records by code or by name.
 * gel_catalogue_build has to run first: it enters each table into one map of codes, then walks
 * that map to fill the index of names. Both store a kind and an index instead of a record, so a
 * lookup goes back through gel_catalogue_table. Before the first build a search by name gives
 * white.
 */
#include "engine/colour/gel_lists.h"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>

namespace
{

#include "engine/colour/data/gels.inc"

// rgb is written as 0xRRGGBB; makeStandardList passes it through gel_colour_swap before it goes
// into a record.
struct NamedColour {
    const char *name;
    uint32_t rgb;
};

// The number of a standard colour is its place here. The first three stand for no gel, the fixture's colour
// wheel and its colour mixing.
constexpr NamedColour NAMED_COLOURS[] = {
    {"No col", 0xFFFFFF},
    {"Wheel", 0xFFFFFF},
    {"Mix", 0xFFFFFF},
    {"Maroon", 0x800000},
    {"SaddleBrown", 0x8B4513},
    {"DarkRed", 0x8B0000},
    {"Sienna", 0xA0522D},
    {"Brown", 0xA52A2A},
    {"Firebrick", 0xB22222},
    {"Crimson", 0xDC143C},
    {"Red", 0xFF0000},
    {"OrangeRed", 0xFF4500},
    {"IndianRed", 0xCD5C5C},
    {"Tomato", 0xFF6347},
    {"Chocolate", 0xD2691E},
    {"Coral", 0xFF7F50},
    {"LightCoral", 0xF08080},
    {"DarkSalmon", 0xE9967A},
    {"Salmon", 0xFA8072},
    {"LightSalmon", 0xFFA07A},
    {"SandyBrown", 0xF4A460},
    {"Peru", 0xCD853F},
    {"DarkGoldenrod", 0xB8860B},
    {"DarkOrange", 0xFF8C00},
    {"Amber", 0xFF8C00},
    {"Orange", 0xFFA500},
    {"Goldenrod", 0xDAA520},
    {"DarkKhaki", 0xBDB76B},
    {"BurlyWood", 0xDEB887},
    {"Tan", 0xD2B48C},
    {"Gold", 0xFFD700},
    {"Yellow", 0xFFFF00},
    {"Khaki", 0xF0E68C},
    {"GreenYellow", 0xADFF2F},
    {"YellowGreen", 0x9ACD32},
    {"LawnGreen", 0x7CFC00},
    {"Lime", 0x00FF00},
    {"SpringGreen", 0x00FF7F},
    {"LightGreen", 0x90EE90},
    {"PaleGreen", 0x98FB98},
    {"MediumSpringGreen", 0x00FA9A},
    {"LimeGreen", 0x32CD32},
    {"MediumSeaGreen", 0x3CB371},
    {"SeaGreen", 0x2E8B57},
    {"ForestGreen", 0x228B22},
    {"DarkGreen", 0x006400},
    {"Green", 0x008000},
    {"DarkOliveGreen", 0x556B2F},
    {"Olive", 0x808000},
    {"OliveDrab", 0x6B8E23},
    {"Teal", 0x008080},
    {"DarkCyan", 0x008B8B},
    {"LightSeaGreen", 0x20B2AA},
    {"MediumTurquoise", 0x48D1CC},
    {"DarkSeaGreen", 0x8FBC8B},
    {"Aquamarine", 0x7FFFD4},
    {"MediumAquamarine", 0x66CDAA},
    {"LightSkyBlue", 0x87CEFA},
    {"LightSteelBlue", 0xB0C4DE},
    {"SkyBlue", 0x87CEEB},
    {"Turquoise", 0x40E0D0},
    {"DeepSkyBlue", 0x00BFFF},
    {"DarkTurquoise", 0x00CED1},
    {"Cyan", 0x00FFFF},
    {"CadetBlue", 0x5F9EA0},
    {"LightSlateGray", 0x778899},
    {"CornflowerBlue", 0x6495ED},
    {"DodgerBlue", 0x1E90FF},
    {"SteelBlue", 0x4682B4},
    {"MediumSlateBlue", 0x7B68EE},
    {"SlateBlue", 0x6A5ACD},
    {"RoyalBlue", 0x4169E1},
    {"Blue", 0x0000FF},
    {"MediumBlue", 0x0000CD},
    {"DarkBlue", 0x00008B},
    {"MidnightBlue", 0x191970},
    {"Navy", 0x000080},
    {"Indigo", 0x4B0082},
    {"DarkSlateBlue", 0x483D8B},
    {"DarkMagenta", 0x8B008B},
    {"Purple", 0x800080},
    {"DarkViolet", 0x9400D3},
    {"BlueViolet", 0x8A2BE2},
    {"DarkOrchid", 0x9932CC},
    {"MediumOrchid", 0xBA55D3},
    {"MediumPurple", 0x9370DB},
    {"MediumVioletRed", 0xC71585},
    {"DeepPink", 0xFF1493},
    {"Magenta", 0xFF00FF},
    {"Fuchsia", 0xFF00FF},
    {"PaleVioletRed", 0xDB7093},
    {"RosyBrown", 0xBC8F8F},
    {"HotPink", 0xFF69B4},
    {"Orchid", 0xDA70D6},
    {"Violet", 0xEE82EE},
    {"Plum", 0xDDA0DD},
    {"Pink", 0xFFC0CB},
    {"LightPink", 0xFFB6C1},
    {"CTC", 0xD8BFD8},
    {"Silver", 0xC0C0C0},
    {"Lavender", 0xE6E6FA},
    {"Gainsboro", 0xDCDCDC},
    {"Straw", 0xF5DEB3},
    {"White", 0xFFFFFF},
    {"DarkGray", 0xA9A9A9},
    {"SlateGray", 0x708090},
    {"DimGray", 0x696969},
    {"Gray", 0x808080},
    {"DarkSlateGray", 0x2F4F4F},
    {"Black", 0x000000},
};

// Ordered by code, which buildNameIndex relies on. Nothing locks this map or the names, so a build
// mustn't run while another thread searches them.
std::map<uint16_t, GelPlace> places;
std::unordered_map<std::string, GelPlace> names; // in lower case, with and without the code

std::vector<GelRecord> makeStandardList()
{
    std::vector<GelRecord> list;
    for (const auto &[name, rgb] : NAMED_COLOURS) {
        uint32_t packed = gel_colour_swap(rgb);
        // The size before the insertion is the number of the new record. A colour inserted in the
        // middle of the table would therefore shift the codes of all that follow.
        list.push_back({uint16_t(list.size()), name, "", packed, packed, {}, GEL_IN_CATALOGUE});
    }
    return list;
}

// Rosco's E-Colour gels are the Lee gels under names of their own.
std::vector<GelRecord> makeEColourList()
{
    // The records keep bare pointers to these texts, so the texts must outlive them and never
    // move: hence static, and an array of fixed size. Another call would rewrite the texts under
    // an earlier list, so gel_catalogue_table makes the list just once.
    static std::array<std::string, std::size(LEE)> texts;
    std::vector<GelRecord> list(std::begin(LEE), std::end(LEE));
    for (size_t i = 0; i < list.size(); ++i) {
        // Replaces the first character of the Lee name by E, so L201 would become E201. The name
        // mustn't be empty.
        texts[i] = std::string("E") + (list[i].name + 1);
        list[i].name = texts[i].c_str();
    }
    return list;
}

std::string lowerCase(std::string text)
{
    // tolower is undefined for negative values, which a plain char may have, hence unsigned char.
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

// A code keeps the first gel that takes it.
void addToMap(int kind, int firstCode, int maximum)
{
    std::span<const GelRecord> table = gel_catalogue_table(kind);
    for (size_t i = 0; i < table.size(); ++i)
        if (table[i].number <= maximum)
            places.insert({uint16_t(firstCode + table[i].number), {kind, int(i)}});
}

void addApolloShortForms()
{
    std::span<const GelRecord> table = gel_catalogue_table(GEL_APOLLO);
    // Only numbers divisible by 10 fit into the thousand from 4000 without loss: 3150 becomes
    // 4315, and 9990 becomes 4999.
    for (size_t i = 0; i < table.size(); ++i)
        if (table[i].number % 10 == 0 && table[i].number < 10000)
            places.insert({uint16_t(4000 + table[i].number / 10), {GEL_APOLLO, int(i)}});
}

void buildNameIndex()
{
    names.clear();
    for (const auto &[code, place] : places) {
        const GelRecord &record = gel_record_at(place.kind, place.index);
        // A gel without a first colour can't be found by name. Standard colours are exempt, since
        // Black is 0 by right.
        if (record.colourSource1 == 0 && place.kind != GEL_STANDARD)
            continue;
        // insert keeps what is there and the codes come in rising order, so a name shared by
        // several gels leads to the one with the lowest code.
        names.insert({lowerCase(record.name), place});
        names.insert({lowerCase(gel_name_after_code(record)), place});
    }
}

} // namespace

void gel_catalogue_build()
{
    places.clear();
    addToMap(GEL_STANDARD, 0, 999);
    // Numbers up to 999 get a short code as well as a long one: Lee number 201 is found under both
    // 1201 and 10201.
    addToMap(GEL_LEE, 1000, 999);
    addToMap(GEL_LEE, 10000, 9999);
    addToMap(GEL_ROSCO, 2000, 999);
    addToMap(GEL_ROSCO, 20000, 9999);
    addToMap(GEL_PERMACOLOR, 30000, 9999);
    addToMap(GEL_ECOLOR, 40000, 9999);
    addToMap(GEL_GAM, 3000, 999);
    // 60000 + 5535 is 65535, the highest code that 16 bits hold.
    addToMap(GEL_GAM, 60000, 5535);
    addApolloShortForms();
    addToMap(GEL_APOLLO, 50000, 9999);
    // The kind itself selects the thousand: a kind of 7 would give the codes from 5000 to 5999.
    // Changing the values of the enumeration would move these codes.
    for (int kind = GEL_USER1; kind <= GEL_USER5; ++kind)
        addToMap(kind, (kind - 2) * 1000, 999);
    // Comes last, because it reads the finished map.
    buildNameIndex();
}

// The map and the names hold positions in the tables, so they go stale when a table changes.
void gel_catalogue_rebuild()
{
    gel_catalogue_build();
}

const std::map<uint16_t, GelPlace> &gel_catalogue_map()
{
    return places;
}

std::span<const GelRecord> gel_catalogue_table(int kind)
{
    static const std::vector<GelRecord> standard = makeStandardList(), eColour = makeEColourList();
    switch (kind) {
    case GEL_STANDARD:
        return standard;
    case GEL_LEE:
        return LEE;
    case GEL_ROSCO:
        return ROSCO;
    case GEL_GAM:
        return GAM;
    case GEL_APOLLO:
        return APOLLO;
    case GEL_PERMACOLOR:
        return PERMACOLOR;
    case GEL_ECOLOR:
        return eColour;
    default:
        return user_gels_table(kind);
    }
}

int gel_catalogue_size(int kind)
{
    return int(gel_catalogue_table(kind).size());
}

const GelRecord &gel_record_at(int kind, int index)
{
    // Static because a reference to it is returned. A bad index thus yields a blank record instead
    // of a failure.
    static const GelRecord none;
    std::span<const GelRecord> table = gel_catalogue_table(kind);
    return index >= 0 && index < int(table.size()) ? table[index] : none;
}

const GelRecord &gel_find(uint16_t code)
{
    auto found = places.find(code);
    // An unknown code gives the blank record as long as GEL_NO_KIND has an empty table.
    return found == places.end() ? gel_record_at(GEL_NO_KIND, 0)
                                 : gel_record_at(found->second.kind, found->second.index);
}

bool gel_code_exists(uint16_t code)
{
    // Codes 0 to 2 are in the map but stand for no gel, the wheel and the mixing, so they don't
    // count.
    return code > 2 && places.contains(code);
}

uint32_t gel_find_by_name(const char *name)
{
    auto found = names.find(lowerCase(name));
    // An empty or unknown name gives white, which the caller can't tell from a gel that is white.
    // The name mustn't be null, as it is turned into a string before this test.
    return *name == 0 || found == names.end()
               ? 0xFFFFFF
               : gel_record_at(found->second.kind, found->second.index).colourSource1;
}

bool gel_name_index_ready()
{
    return !names.empty();
}
