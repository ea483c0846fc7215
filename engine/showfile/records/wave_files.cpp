// Waves in files of their own, and the FX library: all waves and FX of a show.

#include <algorithm>
#include <cstring>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/attributes.h"
#include "engine/show/cues/fx.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/show_file.h"

namespace
{

// Gives each record of a file to `read`, which returns false to stop.
template <typename Read> bool read_file(const char *path, const char *refusal, Read read)
{
    // Clears what an earlier file left behind: errors, version and wave aliases. The version stays
    // 0 until `read` meets a record that sets it.
    rf_clear_errors();
    show_file_version = show_file_minor = 0;
    std::fill(std::begin(wave_id_alias), std::end(wave_id_alias), 0);
    FILE *file = fopen(path, "r");
    if (!file) {
        host_error_message("%s", refusal);
        return false;
    }
    rf_scrambled_in = false;
    rf_begin_read(file, path);
    char kind[rf_field_size];
    // Ends with the file or when `read` returns false. Both give true, since the result only tells
    // whether the file could be opened.
    while (rf_read_token(file, kind) && read(file, kind)) {
    }
    fclose(file);
    return true;
}

void write_comments(FILE *file, const char *kind, const char *format, const char *name)
{
    rf_scrambled_out = false;
    rf_printf(file, "\\ Ardova %s\n\\ ", kind);
    // The format comes from the caller and must take exactly one text.
    rf_printf(file, format, text_unquoted(name));
    rf_printf(file, "\n");
}

} // namespace

Wave *show_read_wave_file(const char *path, int replace)
{
    Wave *last = nullptr;
    read_file(path, "Can't open wve file", [&](FILE *file, const char *kind) {
        // The version has to be set before the wave behind it is read.
        if (kind[0] == 'V')
            show_file_version = rf_read_hex16(file);
        if (kind[0] != 'W')
            return true;
        last = show_read_wave(file, /*keep_ids=*/0, /*stored_id=*/nullptr, replace, /*notify=*/1);
        // The first wave that fails ends the reading, and the result is then null even if earlier
        // ones were read. Otherwise the last wave is returned.
        return last != nullptr;
    });
    return last;
}

// Describes the first wave of a file without entering it in the show: its settings go into the
// caller's `wave`. The summary must have room for 200 bytes. A file without a wave gives 0 and an
// empty summary.
int fx_file_summary(const char *path, char *summary, uint32_t *options, Wave *wave)
{
    constexpr size_t size = 200;
    summary[0] = 0;
    RecordSource source(path);
    while (source && source.next()) {
        if (source.kind()[0] != 'W')
            continue;
        show_read_wave_settings(source.file(), wave);
        *options = wave->icon;
        int length = snprintf(summary, size, "%i heads %i channels %i steps:", wave->head_count,
                              wave->attribute_count, wave->step_count);
        if (wave->flags & WAVE_ANY_ATTRIBUTE)
            snprintf(summary + length, size - size_t(length), " Any attribute");
        // Names up to three attributes, unless the wave takes any. With two attributes the third
        // round adds only a space.
        for (int i = 0; i < 3 && !(wave->flags & WAVE_ANY_ATTRIBUTE); ++i)
            length += snprintf(summary + length, size - size_t(length), " %s",
                               i < wave->attribute_count ? attr_short_name(int(wave->attributes[i])) : "");
        return wave->flags;
    }
    return 0;
}

int show_write_wave_file(const char *path, const Wave *wave)
{
    if (!wave)
        return 0;
    ReplaceFile file(QString::fromUtf8(path));
    if (!file.stream())
        return 0;
    write_comments(file.stream(), "FX file", "FX file for %s", wave->name);
    rf_printf(file.stream(), "V,%04x,\"Ardova 1\";\n", rf_format_version);
    show_write_wave(file.stream(), wave);
    return file.finish();
}

int fx_library_read(const char *path)
{
    // Maps wave ids of the file to those in the show: if wave 5 is stored as 12, new_ids[5] is 12.
    // The FX get this table, so the waves have to stand before them in the file. Ids without a
    // wave stay 0.
    uint16_t new_ids[WAVE_IDS] = {};
    return read_file(path, "Can't open FX library file", [&](FILE *file, const char *kind) {
        if (kind[0] == 'V') {
            show_file_version = rf_read_hex16(file);
            // Passes over the program's name, its version and the number made from the last
            // channel, to reach the show format that fx_library_write puts last.
            for (int i = 0; i < 3; ++i)
                rf_read_text(file, nullptr, 0);
            show_file_minor = rf_read_hex16(file);
        } else if (kind[0] == 'W') {
            uint16_t id = 0;
            const Wave *wave = show_read_wave(file, /*keep_ids=*/0, &id, /*replace=*/1, /*notify=*/1);
            if (wave && id < WAVE_IDS)
                new_ids[id] = wave->id;
        } else if (kind[0] == 'X') {
            show_read_fx(file, new_ids, /*replace=*/0);
        }
        // A wave or FX that could not be read does not stop the rest of the library.
        return true;
    });
}

int fx_library_write(const char *path)
{
    ReplaceFile file(QString::fromUtf8(path));
    if (!file.stream())
        return 0;
    write_comments(file.stream(), "FX library", "File saved as '%s'", path);
    // The cues inside are written in the show's format, so the reader has to know it.
    constexpr uint32_t software_version = 0x01090803;
    // The shift counts blocks of 512 channels from 0: a last channel of 512 gives 0, and 513 gives
    // 1.
    rf_printf(file.stream(), "V,%04x,\"Ardova 1\",%08x,%04x,%x;\n\n", rf_format_version, software_version,
              (patch_last_channel() - 1) >> 9, option_show_format);
    // The waves go first because fx_library_read needs their new ids when it comes to the FX.
    show_write_waves(file.stream());
    for (int id = 1; id <= FX_MAX; ++id) {
        if (!fx_table[id])
            continue;
        fx_take_cue(id, 0);
        show_write_fx(file.stream(), id, 1);
    }
    return file.finish();
}
