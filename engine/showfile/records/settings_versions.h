// How the 'Y' record grew. `from` names the version of the settings that brought the fields behind it; a
// record without them gives the value that stands beside the field, or 0.
#pragma once

#include "engine/showfile/records/chosen_fields.h"

constexpr int settings_version = 201;

constexpr uint32_t SETTINGS_ALWAYS = 0x1;
constexpr uint32_t SETTINGS_PANEL = 0x2; // not taken when the panel keeps its own levels
constexpr uint32_t SETTINGS_VALUES = 0x4;
constexpr uint32_t SETTINGS_IMAGES = 0x8;

class SettingsWriter : public ChosenWriter
{
public:
    using ChosenWriter::ChosenWriter;

    static constexpr bool from(int) { return true; }
    template <typename T> void hex_else(const T &value, int, int digits = 2 * sizeof(T))
    {
        hex(value, digits);
    }
    template <typename T> void hex_unless_kept(const T &value, int) { hex(value); }
};

class SettingsReader : public ChosenReader
{
public:
    SettingsReader(FILE *file, uint32_t groups, int version, bool keep)
        : ChosenReader(file, groups), version(version), keep(keep)
    {
    }

    // False when the record is older.
    bool from(int needed) { return there = version >= needed; }

    template <typename T> void hex(T &value, int = 0)
    {
        if (there)
            ChosenReader::hex(value);
        else if (!keep)
            value = T();
    }
    template <typename T> void hex_else(T &value, int absent, int = 0)
    {
        if (there && more())
            ChosenReader::hex(value);
        else
            value = T(absent);
    }
    template <typename T> void hex_unless_kept(T &value, int absent)
    {
        hex_else(value, keep ? int(value) : absent);
    }
    template <size_t size> void text(char (&text)[size], int = 0)
    {
        if (there)
            ChosenReader::text(text);
        else
            text[0] = 0;
    }
    template <typename T> void number(T &value)
    {
        if (there)
            ChosenReader::number(value);
        else
            value = T();
    }
    template <typename... T> void words(T &...values) { (hex(values), ...); }
    template <typename T> void hex_or(T &value, int otherwise, int = 0)
    {
        hex_else(value, otherwise);
        value = value ? value : T(otherwise);
    }
    void unused(int digits, uint32_t value = 0)
    {
        if (there)
            ChosenReader::unused(digits, value);
    }

    const int version;
    const bool keep; // true: values that an older record lacks stay as they are

private:
    bool there = true;
};
