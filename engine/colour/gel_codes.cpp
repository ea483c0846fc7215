// The 16-bit codes of gels and the texts that name one.

#include <cctype>
#include <cstdlib>
#include <cstring>

#include "engine/colour/gel_lists.h"
#include "engine/foundation/vocabulary/fixture.h"

namespace
{

struct KindInfo {
    const char *name, *prefix;
};

constexpr KindInfo KINDS[] = {
    {"Standard", ""},  {"Lee", "L"},        {"Rosco", "R"},        {"GAM", "G"},
    {"Apollo", "A"},   {"PermaColor", "P"}, {"Rosco EColor", "E"}, {"User 1", "U1-"},
    {"User 2", "U2-"}, {"User 3", "U3-"},   {"User 4", "U4-"},     {"User 5", "U5-"},
};

// Codes from `first` on, up to the next row, name gels of this kind.
struct CodeRange {
    int first, kind, factor;
};

constexpr CodeRange CODE_RANGES[] = {
    {60000, GEL_GAM, 1},      {50000, GEL_APOLLO, 1},   {40000, GEL_ECOLOR, 1}, {30000, GEL_PERMACOLOR, 1},
    {20000, GEL_ROSCO, 1},    {10000, GEL_LEE, 1},      {9000, GEL_USER5, 1},   {8000, GEL_USER1 + 3, 1},
    {7000, GEL_USER1 + 2, 1}, {6000, GEL_USER1 + 1, 1}, {5000, GEL_USER1, 1},   {4000, GEL_APOLLO, 10},
    {3000, GEL_GAM, 1},       {2000, GEL_ROSCO, 1},     {1000, GEL_LEE, 1},     {0, GEL_STANDARD, 1},
};

bool startsWith(const char *text, const char *start)
{
    return strncasecmp(text, start, strlen(start)) == 0;
}

// A kind and where its number starts in the text.
struct NumberText {
    int kind = GEL_NO_KIND;
    const char *number = "";
};

NumberText splitCodeText(const char *text)
{
    if (startsWith(text, "Lee"))
        return {GEL_LEE, text + 3};
    if (startsWith(text, "Ros"))
        return {GEL_ROSCO, text + std::min(strlen(text), strlen("Rosco"))};
    if (text[0] == '.')
        return {GEL_ROSCO, text + 1};
    if (isdigit(uint8_t(text[0])))
        return {GEL_LEE, text};
    for (int kind = GEL_LEE; kind <= GEL_USER5; ++kind)
        if (startsWith(text, KINDS[kind].prefix)) {
            const char *number = text + strlen(KINDS[kind].prefix);
            // People write "L 201"; an E, P or U with a blank starts a name.
            return kind <= GEL_APOLLO || *number != ' ' ? NumberText{kind, number} : NumberText{};
        }
    return {};
}

// Digits up to the end or a blank. After a blank ("Lee 201") anything goes.
bool isNumber(const char *text)
{
    if (*text == ' ' || *text == 0)
        return *text != 0;
    size_t length = strcspn(text, " ");
    return strspn(text, "0123456789") >= length;
}

uint16_t codeOfNumber(int kind, const char *text, bool alone)
{
    char *end;
    unsigned long number = strtoul(text, &end, 10);
    if (end == text || number > UINT16_MAX) // "Rosco Pink" has no number
        return 0;
    if (number == 0) { // no gel, except the few that really have this number
        uint16_t code = gel_code_encode(kind, 0);
        return gel_catalogue_map().contains(code) ? code : 0;
    }
    // The patch export writes the plain code of a gel that has no name.
    if (alone && number >= 1000)
        return uint16_t(number);
    // Apollo numbers have four digits; three are the short form without the last 0.
    if (kind == GEL_APOLLO && number < 1000)
        return uint16_t(4000 + number);
    return gel_code_encode(kind, int(number));
}

// The name, or the part of it after any of its blanks.
bool nameEndsWithWords(const char *name, const char *text)
{
    if (strcasecmp(name, text) == 0)
        return true;
    for (const char *blank = strchr(name, ' '); blank; blank = strchr(blank + 1, ' '))
        if (strcasecmp(blank + 1, text) == 0)
            return true;
    return false;
}

template <class Test> int firstCodeWhere(Test matches)
{
    for (const auto &[code, place] : gel_catalogue_map())
        if (matches(gel_record_at(place.kind, place.index).name))
            return code;
    return -1;
}

uint16_t findName(const char *text)
{
    for (uint16_t code : {GEL_NO_COLOUR, GEL_COL_WHEEL, GEL_COL_MIX})
        if (strcasecmp(text, gel_special_text(code).c_str()) == 0)
            return code;
    if (strcmp(text, "white") == 0) // as people type it; "White" is a standard colour
        return GEL_NO_COLOUR;
    int code = firstCodeWhere([&](const char *name) { return nameEndsWithWords(name, text); });
    if (code >= 0)
        return uint16_t(code);

    // People's words for colours that have no gel of that name.
    auto partOf = [&](const char *word) { return strcasestr(word, text) != nullptr; };
    if (partOf("white"))
        return GEL_NO_COLOUR;
    const char *pattern = partOf("congo") || partOf("uv") ? "violet" : partOf("teal") ? "cyan" : text;
    code = firstCodeWhere([&](const char *name) { return startsWith(name, text); });
    if (code < 0)
        code = firstCodeWhere([&](const char *name) { return strcasestr(name, pattern) != nullptr; });
    return code < 0 ? uint16_t(GEL_NO_COLOUR) : uint16_t(code);
}

} // namespace

const char *gel_catalogue_name(int kind)
{
    return kind >= GEL_STANDARD && kind <= GEL_USER5 ? KINDS[kind].name : "";
}

bool gel_kind_is_user(int kind)
{
    return kind >= GEL_USER1 && kind <= GEL_USER5;
}

bool gel_code_is_filter(uint16_t code)
{
    return code != GEL_COL_WHEEL && code != GEL_COL_MIX;
}

GelCodeParts gel_code_decode(uint16_t code)
{
    const CodeRange *range = CODE_RANGES;
    while (code < range->first)
        ++range;
    return {range->kind, (code - range->first) * range->factor};
}

uint16_t gel_code_encode(int kind, int number)
{
    auto in = [number](int first, int count) {
        return number < count ? uint16_t(first + number) : uint16_t(0);
    };
    if (number < 0)
        return 0;
    switch (kind) {
    case GEL_STANDARD:
        return in(0, 1000);
    case GEL_LEE:
    case GEL_ROSCO:
        return number < 1000 ? in(1000 * kind, 1000) : in(10000 * kind, 10000);
    case GEL_GAM:
        return number < 1000 ? in(3000, 1000) : in(60000, 5536);
    case GEL_APOLLO:
        return number < 1000 && number % 10 == 0 ? uint16_t(4000 + number / 10) : in(50000, 10000);
    case GEL_PERMACOLOR:
        return in(30000, 10000);
    case GEL_ECOLOR:
        return in(40000, 10000);
    default:
        return gel_kind_is_user(kind) ? in((kind - 2) * 1000, 1000) : 0;
    }
}

std::string gel_code_format(GelCodeParts parts)
{
    if (parts.kind <= GEL_STANDARD || parts.kind > GEL_USER5)
        return "";
    return KINDS[parts.kind].prefix + std::to_string(parts.number);
}

std::string gel_parts_text(GelCodeParts parts)
{
    return parts.kind == GEL_STANDARD ? gel_record_at(GEL_STANDARD, parts.number).name
                                      : gel_code_format(parts);
}

std::string gel_code_text(uint16_t code)
{
    return gel_parts_text(gel_code_decode(code));
}

std::string gel_special_text(uint16_t code)
{
    switch (code) {
    case GEL_NO_COLOUR:
        return "No Gel";
    case GEL_COL_WHEEL:
        return "Colour Wheel";
    case GEL_COL_MIX:
        return "Colour Mix";
    default:
        return std::to_string(code);
    }
}

// The code has at most ten characters; a name without one is a name as a whole.
std::string gel_name_after_code(const GelRecord &record)
{
    const char *blank = strchr(record.name, ' ');
    return blank && blank - record.name < 11 ? blank + 1 : record.name;
}

uint16_t gel_code_parse(const char *text)
{
    if (gel_catalogue_map().empty())
        gel_catalogue_build();
    NumberText split = splitCodeText(text);
    return isNumber(split.number) ? codeOfNumber(split.kind, split.number, split.number == text)
                                  : findName(text);
}

GelCodeParts gel_code_parts_parse(const char *text)
{
    char *end = nullptr;
    long number = *text ? strtol(text + 1, &end, 10) : 0;
    if (!end || end == text + 1 || *end || number < 0 || number > UINT16_MAX)
        return {GEL_NO_KIND, 0};
    switch (toupper(uint8_t(*text))) {
    case 'L':
        return {GEL_LEE, int(number)};
    case 'R':
        return {GEL_ROSCO, int(number)};
    case 'G':
        return {GEL_GAM, int(number)};
    case 'P':
        return {GEL_PERMACOLOR, int(number)};
    case 'E':
        return {GEL_ECOLOR, int(number)};
    default:
        return {GEL_NO_KIND, int(number)};
    }
}
