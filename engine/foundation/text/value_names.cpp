/*
 * Finds the words for numeric field values in tables that callers supply, and writes attribute
 * names to a stream from a table of its own. The searches in callers' tables go through value_row,
 * whose null result makes value_index fall back to 0 and value_name_lookup print the number.
 * Attributes take a separate path through vocabulary_name.
 */
#include "engine/foundation/text/value_names.h"

#include "engine/foundation/vocabulary/names.h"

#include <QTextStream>
#include <cstdio>
#include <cstring>

static const ValueName *value_row(const ValueName *table, int count, int value)
{
    // A null table counts as empty. When a value occurs twice, the first row wins.
    for (int i = 0; table && i < count; ++i)
        if (table[i].value == value)
            return &table[i];
    return nullptr;
}

int value_index(const ValueName *table, int count, int value)
{
    const ValueName *row = value_row(table, count, value);
    // 0 stands for the first row as well as for no row, so the result alone can't show whether the
    // value was found.
    return row ? int(row - table) : 0;
}

int value_name_lookup(char *buffer, size_t size, const ValueName *table, int count, int value)
{
    // snprintf cuts a name that doesn't fit and still closes it with a zero, as long as `size`
    // isn't 0.
    if (const ValueName *row = value_row(table, count, value))
        snprintf(buffer, size, "%s", row->name);
    else
        snprintf(buffer, size, "%i", value);
    return value_index(table, count, value);
}

int value_name_lookup_into(char *destination, const ValueName *table, int count, int value)
{
    // The destination must hold as many bytes as the name field of a row, 40, because no size is
    // passed in.
    return value_name_lookup(destination, sizeof ValueName::name, table, count, value);
}

// clang-format off
static constexpr VocabularyName attribute_stream_names[] = {
    {0, "Intensity"}, {1, "Intensity_2"}, {2, "Shutter"}, {3, "Iris"},
    {4, "Pan"}, {5, "Tilt"}, {6, "Colour_1"}, {7, "Colour_2"},
    {8, "Gobo_1"}, {9, "Gobo_2"}, {10, "Speed_1"}, {11, "Speed_2"},
    {12, "Focus"}, {13, "Zoom"}, {14, "FX_1"}, {15, "FX_2"},
    {16, "Cyan(red)"}, {17, "Magenta(green)"}, {18, "Yellow(blue)"}, {19, "White"},
    {20, "Control_1"}, {21, "Control_2"}, {22, "Macro_1"}, {23, "Macro_2"},
    {24, "CTC"}, {25, "CTO"}, {26, "Colour_Speed"}, {27, "Amber"},
    {28, "Gobo_3"}, {29, "Gobo_4"}, {30, "Speed_3"}, {31, "Speed_4"},
    {32, "Frost_1"}, {33, "Frost_2"}, {34, "FX_3"}, {35, "FX_4"},
    {36, "FX_5"}, {37, "FX_6"}, {38, "FX_7"}, {39, "FX_8"},
    {40, "Control_3"}, {41, "Control_4"}, {42, "Control_5(Frame_Rot)"}, {43, "Control_6"},
    {44, "Control_7"}, {45, "Control_8"}, {46, "Pos_1"}, {47, "Pos_2"},
    {48, "Pos_3"}, {49, "Pos_4"}, {50, "Pos_5"}, {51, "Pos_6"},
    {52, "Frame_North_A"}, {53, "Frame_North_B"}, {54, "Frame_East_A"}, {55, "Frame_East_B"},
    {56, "Frame_Sout_A"}, {57, "Frame_Sout_B"}, {58, "Frame_West_A"}, {59, "Frame_West_B"},
    {60, "UV/Lime"}, {61, "Colour_5"}, {62, "Colour_6"}, {63, "Reserved"},
    {64, "Max Attribs"}, {255, "None"},
};
// clang-format on

QTextStream &attribute_name_stream(QTextStream &stream, int attribute)
{
    const char *name = vocabulary_name(uint32_t(attribute), attribute_stream_names);
    // Without a name nothing is written, and the stream comes back either way so that output can
    // be chained.
    return name ? stream << name : stream;
}
