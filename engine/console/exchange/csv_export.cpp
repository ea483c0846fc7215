/*
 * Writes a personality's palettes, ranges and macros out as CSV text. The three exports each pass
 * export_csv a file suffix and a writer; export_csv works out the path, opens the file, runs the
 * writer and returns what finish() gives. The order of the columns has to stay in step with the
 * field enums in csv_import.cpp, which reads such files back.
 */
#include "engine/console/exchange/csv_exchange.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/library/library.h"

#include <cstring>
#include <span>

const char *csv_palette_type_word(unsigned options)
{
    // The import finds a class by comparing its word with the results of this function, so a word
    // changed here changes in both directions.
    switch (options & PRESET_OPTIONS_CLASS) {
    case PRESET_OPTIONS_BEAM:
        return "Beam";
    case PRESET_OPTIONS_COLOUR:
        return "Colour";
    case PRESET_OPTIONS_POS:
        return "Position";
    }
    return "Intensity";
}

namespace
{

// A name without the characters that would end the field or the line.
QByteArray name_field(const char *name)
{
    // The cast to uchar keeps the bytes of UTF-8 letters, which are negative as signed chars, from
    // counting as control characters.
    QByteArray field(name);
    for (char &c : field)
        if (uchar(c) < ' ' || c == ',' || c == ';')
            c = ' ';
    return field.replace('"', '\'');
}

void write_palettes(FILE *file, const Personality &personality)
{
    for (const Preset *preset = personality.presets; preset; preset = preset->next) {
        fprintf(file, "%s,%s,%i,%i,", csv_palette_type_word(preset->options),
                name_field(preset->name).constData(), preset->count, int(preset->icon));
        for (const PresetEntry &entry : std::span(preset->entries, preset->count))
            fprintf(file, "%i,%i,", int(entry.channel + 1), entry.value);
        fputc('\n', file);
    }
}

void write_ranges(FILE *file, const Personality &personality)
{
    for (const PersonRange &range : std::span(personality.ranges, personality.range_count))
        fprintf(file, "%i,%s,%i,%i,%i,%i,%i,%i\n", range.channel + 1, name_field(range.name).constData(),
                range.low, range.high, range.flags, int(range.icon), range.linked_channel,
                range.linked_value);
}

void write_macros(FILE *file, const Personality &personality)
{
    for (const PersonMacro *macro = personality.macros; macro; macro = macro->next) {
        fprintf(file, "%s,%i,", name_field(macro->name).constData(), macro->channel_count);
        // Unused channel columns hold 0, which keeps the step count in the thirteenth column.
        for (int i = 0; i < CSV_MACRO_CHANNELS; ++i)
            fprintf(file, "%i,", i < macro->channel_count ? macro->data[i] + 1 : 0);
        fprintf(file, "%i,", macro->step_count);
        // The data starts with the channel numbers; each step then has a time in tenths of a
        // second and one value per channel. With 2 channels and 3 steps that makes 2 + 3 * 3 = 11
        // bytes, and a time of 25 is written as 2.5.
        const uint8_t *cell = macro->data + macro->channel_count;
        for (int step = 0; step < macro->step_count; ++step) {
            fprintf(file, "%0.1f,", *cell++ / 10.0);
            for (int i = 0; i < macro->channel_count; ++i)
                fprintf(file, "%i,", *cell++);
        }
        fputc('\n', file);
    }
}

int export_csv(const Personality *personality, const char *suffix, void (*write)(FILE *, const Personality &))
{
    if (!personality || !*head_editor_path)
        return 0;
    ReplaceFile file(QByteArray(head_editor_path, path_extension_dot(head_editor_path)) + suffix + ".csv");
    if (file.stream())
        write(file.stream(), *personality);
    return file.finish();
}

} // namespace

int pers_palettes_export(const Personality *personality)
{
    return export_csv(personality, "_pal", write_palettes);
}

int pers_ranges_export(const Personality *personality)
{
    return export_csv(personality, "_rge", write_ranges);
}

int pers_macros_export(const Personality *personality)
{
    return export_csv(personality, "_mac", write_macros);
}
