#include "engine/showfile/status_files.h"

#include <QFile>
#include <algorithm>
#include <cstring>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"

const char *status_file_name = "show/status.dat";
const char *console_files_folder = "/etc/init.d";
ChosenPort chosen_port;

static constexpr const char *last_status_file = "show/laststatus.dat";

// ---- Which show to load, and the set-up ------------------------------------------------------------------

static void write_head(FILE *file, const char *kind)
{
    rf_scrambled_out = false;
    rf_printf(file, "\\ Ardova %s file\n\nV,%04x,\"Ardova 1\";\n\n", kind, rf_format_version);
}

// The name for the next start. A path that is too long for its field would be cut, and then name no file.
static const char *name_to_remember(const char *show_name)
{
    constexpr size_t longest = PATH_FIELD_SIZE - 1, longest_character = 4;
    const size_t length = strlen(show_name);
    const bool cut = length > longest || (length > longest - longest_character &&
                                          !QFile::exists(datadir_file_path(QString::fromUtf8(show_name))));
    if (!cut)
        return show_name;
    log_printf(LEVEL_WARNING, "The next start can't open the show, whose path is too long: %s", show_name);
    return "";
}

static void write_status(FILE *file, const char *show_name)
{
    write_head(file, "status");
    // A show in the data directory is stored by its relative path, as the directory may be moved or copied.
    const QByteArray name = datadir_relative_path(QString::fromUtf8(name_to_remember(show_name))).toUtf8();
    setup_write(file, name);
    comms_write_home(file);
    chosen_port_write(file);
}

int status_write_file(const char *show_name, const char *target)
{
    constexpr int timeout = 300; // seconds
    if (file_writes_off)
        return 0;
    calibration_write();
    ReplaceFile status(target && *target ? QString::fromUtf8(target) : datadir_file_path(status_file_name));
    if (!status.stream())
        return 0;
    write_status(status.stream(), show_name);
    if (!status.finish())
        return 0;
    host_set_busy_timeout(timeout);
    return 1;
}

QByteArray status_text(const char *show_name)
{
    return written_text([show_name](FILE *file) { write_status(file, show_name); });
}

void chosen_port_write(FILE *file)
{
    if (chosen_port.name[0])
        rf_printf(file, "%s,\"%s\",%08x;\n", CHOSEN_PORT_RECORD, rf_quote_text(chosen_port.name),
                  chosen_port.ip);
}

void chosen_port_read(FILE *file)
{
    rf_read_text(file, chosen_port.name, sizeof chosen_port.name);
    chosen_port.ip = rf_read_hex32(file);
}

int status_read_setup(const char *path, char *show_name)
{
    RecordSource source(path);
    if (!source)
        return 0;
    bool has_version = false;
    bool has_setup = false;
    setup_had_secrets = false;
    comms_forget_home();
    chosen_port = {};
    while (source.next()) {
        has_version |= source.is_version();
        comms_read_home(source.kind(), source.file());
        if (source.is(CHOSEN_PORT_RECORD))
            chosen_port_read(source.file());
        if (source.kind()[0] != 'T')
            continue;
        setup_load_mask = SETUP_ALL;
        setup_read(source.file(), show_name, 1, 0);
        has_setup = true;
    }
    return has_version && has_setup && !rf_was_cut;
}

// The name in a status file that came with the installation is relative to the data directory.
static int read_own_setup(const QString &file, char *show_name)
{
    if (!status_read_setup(file.toUtf8(), show_name))
        return 0;
    if (!*show_name)
        return 1;
    const QByteArray path = datadir_file_path_bytes(show_name);
    if (path.size() < PATH_FIELD_SIZE) {
        datadir_make_absolute(show_name);
    } else {
        log_printf(LEVEL_WARNING, "Can't open the last show, whose path is too long: %s", path.constData());
        show_name[0] = 0;
    }
    return 1;
}

int status_read_file(char *show_name, const char *profile_path)
{
    show_name[0] = 0;
    if (profile_path && *profile_path) {
        if (read_own_setup(QString::fromUtf8(profile_path), show_name))
            return 1;
        host_log_debug("Could not read profile status file");
        return 0;
    }

    const QString file = datadir_file_path(status_file_name);
    const QString last = datadir_file_path(last_status_file);
    if (read_own_setup(file, show_name)) {
        host_log_debug("Status show file %s", show_name);
        if (setup_had_secrets)
            status_write_file(show_name, last.toUtf8()); // written without the secrets, not copied
        else
            fs_copy_file(file, last);
        return 1;
    }
    host_log_debug("Unable to read status file");
    show_name[0] = 0;
    if (read_own_setup(last, show_name)) {
        host_log_debug("Loaded status last file");
        if (setup_had_secrets)
            status_write_file(show_name, last.toUtf8());
        return 1;
    }
    show_name[0] = 0;
    host_log_debug("Unable to read status last file");
    coreparams_read();
    calibration_read();
    return 0;
}

static int read_light(const char *name)
{
    RecordSource source(datadir_file_path_bytes(name));
    if (!source)
        return 0;
    while (source.next())
        if (source.kind()[0] == 'T')
            setup_read_status_light(source.file());
    return 1;
}

int status_read_light()
{
    if (read_light(status_file_name) || read_light(last_status_file))
        return 1;
    host_log_debug("Can't open status file");
    coreparams_read();
    calibration_read();
    return 0;
}

// ---- The console's hardware ------------------------------------------------------------------------------

static QByteArray console_file(const char *name)
{
    return QByteArray(console_files_folder) + '/' + name;
}

// Opens a file of the console. Its folder belongs to the system, so nothing else is made there.
static FILE *create_console_file(const char *name)
{
    return file_writes_off ? nullptr : fopen(console_file(name), "wb");
}

static int close_written(FILE *file)
{
    const bool written = !ferror(file);
    return fclose(file) == 0 && written;
}

int calibration_write()
{
    FILE *file = create_console_file("calibrate.dat");
    if (!file)
        return 0;
    write_head(file, "calibration");
    rf_printf(file, "t1,%04x,%04x,%04x,%04x,\n", calibration_words[0], calibration_words[1],
              calibration_words[2], calibration_words[3]);
    rf_printf(file, "%04x,;", calibration_level);
    return close_written(file);
}

int calibration_read()
{
    RecordSource source(console_file("calibrate.dat"));
    if (!source) {
        host_log_debug("Can't open cal file");
        return 0;
    }
    while (source.next()) {
        if (!source.is("t1"))
            continue;
        for (uint16_t &word : calibration_words)
            word = rf_read_hex16(source.file());
        calibration_level = rf_read_hex16(source.file());
        if (!calibration_level)
            calibration_level = CALIBRATION_LEVEL;
    }
    return 1;
}

int coreparams_write()
{
    FILE *file = create_console_file("coreparams.dat");
    if (!file)
        return 0;
    write_head(file, "core parameters");
    rf_printf(file, "t2,%04x,\n%04x,%04x,\n\"%s\",\n;", universe_count, 31, option_country,
              rf_quote_text(console_serial));
    return close_written(file);
}

int coreparams_read()
{
    constexpr int fewest_universes = 8;
    RecordSource source(console_file("coreparams.dat"));
    if (!source) {
        host_log_debug("Can't open core params file");
        return 0;
    }
    while (source.next()) {
        if (!source.is("t2"))
            continue;
        setup_universe_count = std::max<uint16_t>(rf_read_hex16(source.file()), fewest_universes);
        setup_console_type = rf_read_hex16(source.file());
        option_country = rf_read_hex16(source.file());
        rf_read_text(source.file(), console_serial, sizeof console_serial);
    }
    return 1;
}
