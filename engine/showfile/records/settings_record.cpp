#include "engine/showfile/records/settings_record.h"

#include <QString>
#include <cstring>

#include "engine/foundation/files/replace_file.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/records/macro_records.h"
#include "engine/showfile/records/settings_fields.h"
#include "engine/showfile/records/view_records.h"
#include "engine/showfile/show_file.h"

int show_read_settings(FILE *file, int keep, int value, int no_images)
{
    constexpr int before_versions = 61;
    constexpr int has_version = 9;
    const int version = show_file_version < has_version ? before_versions : rf_read_hex16(file);
    const uint32_t groups = SETTINGS_ALWAYS | (keep ? 0 : SETTINGS_PANEL) | (value ? SETTINGS_VALUES : 0) |
                            (no_images ? 0 : SETTINGS_IMAGES);
    SettingsReader fields(file, groups, version, keep);
    settings_fields(fields);
    return 1;
}

int show_write_settings(FILE *file)
{
    rf_scrambled_out = false;
    SettingsWriter fields(file);
    fields.put("Y,");
    fields.hex(uint16_t(settings_version));
    settings_fields(fields);
    fields.end_record();
    return 1;
}

// ---- Settings files --------------------------------------------------------------------------------------

static void read_settings_record(FILE *file, const char *kind)
{
    switch (kind[0]) {
    case 'Y':
        show_read_settings(file, /*keep=*/0, /*value=*/0, /*no_images=*/0);
        break;
    case 'Z':
        show_read_view(file, /*replace=*/1);
        break;
    case 'K':
        show_read_key_macro(file, /*replace=*/0, /*all=*/0);
        break;
    }
}

int show_read_settings_file(const char *path)
{
    RecordSource source(path);
    if (!source) {
        host_error_message("Can't open settings file");
        return 0;
    }
    // These options stay: how this console follows others is no matter of a settings file.
    uint16_t *const own[] = {&option_playback_sync_type, &option_takeover_fade_type,
                             &option_takeover_detect_time, &option_takeover_fade_time};
    uint16_t kept[std::size(own)];
    for (size_t i = 0; i < std::size(own); ++i)
        kept[i] = *own[i];

    while (source.next())
        read_settings_record(source.file(), source.kind());

    for (size_t i = 0; i < std::size(own); ++i)
        *own[i] = kept[i];
    return 1;
}

int show_write_settings_file(const char *path)
{
    if (file_writes_off)
        return 0;
    ReplaceFile settings(QString::fromUtf8(path));
    FILE *file = settings.stream();
    if (!file)
        return 0;
    rf_scrambled_out = false;
    rf_write_text(file, "\\ Ardova settings file. Written by the console.\n"
                        "\\\n"
                        "\\ https://ardova.example\n"
                        "\\\n"
                        "\\\n"
                        "\\\n");
    rf_printf(file, "V,%04x,\"Ardova 1\";\n", rf_format_version);
    show_write_settings(file);
    show_write_views(file);
    show_write_key_macros(file, 0);
    return settings.finish();
}
