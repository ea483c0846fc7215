/*
 * Reads a show file record by record into the program's tables, then checks the patch and works
 * out what depends on the records. RecordSource steps through the file and Loader hands each
 * record to its reader. show_load_file doesn't empty the present show: the functions that replace
 * it first test the file, then call show_new, then load. A load with errors is still configured,
 * since the records that did arrive are in the tables; only the result tells that it isn't sound.
 * The functions at the end walk the records of a file without loading it as the show.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "engine/dmxnet/devices/net_settings.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/patch/patching.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/own_files.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/record_kinds.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/records/rdm_record.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"

uint16_t wave_id_alias[WAVE_IDS];
char last_loaded_show[160];
char show_load_path[1000];

namespace
{

constexpr int load_timeout = 300; // seconds

void show_progress(const char *text)
{
    host_info_message("%s", text);
}

// Goes through the source once. An error is remembered in `failed` and doesn't end the reading, so
// the records after a bad one still arrive.
class Loader
{
public:
    Loader(RecordSource &source, bool with_setup) : source(source), with_setup(with_setup) {}

    void read()
    {
        while (!stopped && source.next()) {
            log_record();
            empty = false;
            if (!read_record())
                failed = true;
            report_progress();
        }
        if (empty)
            rf_report_error("The file holds no show");
        // A file without any record fails, and so does one with rf_was_cut set, even when each
        // record that came was read well.
        failed |= empty || rf_was_cut;
    }

    bool failed = false;
    bool had_setup = false;

private:
    bool read_record()
    {
        if (source.is_version())
            return read_version();
        // Kinds beginning with "T" hold the setup. When no setup is wanted, such a record is
        // passed over and counts as read.
        if (source.kind()[0] != 'T')
            return show_read_record(source.file(), source.kind());
        if (with_setup) {
            char show_name[160];
            setup_read(source.file(), show_name, 0, 0);
            had_setup = true;
        }
        return true;
    }

    bool read_version();

    static void log_record()
    {
        constexpr uint16_t log_records = 0x400;
        if (engine_debug_flags & log_records)
            host_log_debug("Load %.*s", 25, rf_line_buffer());
    }

    void report_progress()
    {
        // Shows at most one text per engine tick, and only a changed one. The tick of the start
        // counts as used, so a load that ends within it shows nothing. A text held back is
        // compared again at the next record.
        if (engine_tick == shown_tick || !strcmp(shown, load_progress_text))
            return;
        shown_tick = engine_tick;
        snprintf(shown, sizeof shown, "%s", load_progress_text);
        show_progress(shown);
    }

    RecordSource &source;
    bool with_setup;
    bool stopped = false;
    bool empty = true;
    uint64_t shown_tick = engine_tick;
    char shown[sizeof load_progress_text] = "";
};

// Reads the highest universe in use, from 0.
int read_universe(FILE *file)
{
    // The fields are read in the order of the file, so the first two must be read to get to the
    // third. This works only directly after the source has come to a version record.
    rf_read_text(file, nullptr, 0); // the product
    rf_read_hex32(file);            // the product's version
    return rf_read_hex16(file);
}

bool Loader::read_version()
{
    const int universe = read_universe(source.file());
    // The file counts universes from 0: with 8 universes on the console, 7 fits. 8 doesn't, and
    // the message then speaks of 9.
    const bool fits = universe < universe_count;
    if (!fits) {
        char message[100];
        snprintf(message, sizeof message, "Show file has %i universes.  Console set to %i.", universe + 1,
                 universe_count);
        rf_report_error(message);
        // A slave stops reading here. Other consoles read on, but the load counts as failed.
        stopped = is_slave;
    }
    show_file_minor = rf_read_hex16(source.file());
    return fits;
}

// Switches off universes that the file switched on, but that hold no head.
void disable_empty_universes()
{
    for (int universe = 0; universe < std::min(universe_count, MAX_UNIVERSES); ++universe)
        if (!patch_count_universe(universe))
            uni_setup_flags[universe] &= ~UF_ENABLED;
}

void apply_setup()
{
    // The empty universes are switched off before the host and the network are told, so that these
    // see the final flags.
    if (setup_load_mask & SETUP_MERGE_UNIVERSES)
        disable_empty_universes();
    host_universes_changed();
    net_settings_changed();
    net_settings_apply_os();
}

// The defaults describe a file that couldn't be opened. `opened` and `sound` differ for a file
// that was read with errors.
struct ReadShow {
    bool opened = false;
    bool sound = false;
    bool had_setup = false;
};

ReadShow read_show(const char *path, bool with_setup)
{
    RecordSource source(path);
    if (!source)
        return {};
    // Should this show bring the program down, the next start leaves it alone.
    status_write_file("", nullptr);
    autosave_discard_temp();
    host_set_busy_timeout(load_timeout);

    // Nothing that was noted for the ids of an earlier file may carry over to this one.
    std::fill(std::begin(person_id_remap), std::end(person_id_remap), 0);
    std::fill(std::begin(wave_id_alias), std::end(wave_id_alias), 0);
    generic_dimmer_file_id = 0;
    Loader loader(source, with_setup);
    loader.read();
    return {true, !loader.failed, loader.had_setup};
}

// A show that was just loaded counts as saved and backed up at this moment, so both times start
// anew from the present tick.
void note_loaded(const char *path)
{
    engine_refresh_flags |= REFRESH_SHOW;
    snprintf(last_save_text, sizeof last_save_text, "Show loaded");
    snprintf(last_backup_text, sizeof last_backup_text, "Show loaded");
    last_save_tick = engine_tick;
    last_backup_tick = engine_tick;
    last_save_was_auto = 0;
    snprintf(last_loaded_show, sizeof last_loaded_show, "%s", path);
    own_files_use(QString::fromUtf8(path));
    icons_forget_pictures();
}

} // namespace

// Gives 1 only when the file was read without errors and the patch is in order. The setup is read
// when the caller asks for it or when setup_load_mask isn't 0.
int show_load_file(const char *path, int read_setup)
{
    const ReadShow show = read_show(path, read_setup || setup_load_mask);
    if (!show.opened) {
        host_error_message("Can't open show file");
        return 0;
    }

    show_progress("Checking show");
    // checkPatch stands first so that it also runs for a show that was read with errors.
    const int result = checkPatch() && show.sound;
    if (result) {
        // Takes the place of the empty entry that read_show wrote. After a failed load that entry
        // stays, and the next start doesn't take up this show.
        status_write_file(path, nullptr);
        host_set_busy_timeout(load_timeout);
    } else {
        rf_show_first_error();
    }

    show_progress("Configuring show");
    // A setup that was read is put into effect only when setup_is_foreign isn't set.
    if (show.had_setup && !setup_is_foreign)
        apply_setup();
    show_configure_after_load();
    free_ids_resync();
    icon_user_ids_rebuild();
    user_select_default();
    note_loaded(path);
    // Comes last, when the steps above have finished working on the records.
    undo_restart_journal();
    return result;
}

// ---- Loading in place of the present show ----------------------------------------------------------------

// A file that is no show must not replace the present show.
static bool can_replace_show(const char *path)
{
    if (show_file_has_version(path))
        return true;
    host_error_message("Can't open show file");
    return false;
}

int show_load_named(uint32_t setup_mask)
{
    char path[sizeof show_load_path]; // show_new may clear what the caller took the name from
    snprintf(path, sizeof path, "%s", show_load_path);
    // A path as long as the field is refused too, since the terminating zero needs a place.
    if (strlen(path) >= sizeof show_file_name) { // the show could not be saved under this path again
        host_error_message("The path of the show file is too long");
        return 0;
    }
    if (!can_replace_show(path))
        return 0;
    host_set_busy_timeout(load_timeout);
    // show_load_file gets 0 for read_setup below, so this mask decides whether the setup is read.
    // From here on the present show is given up; each refusal has to come before.
    setup_load_mask = setup_mask;
    show_new(0);
    const int result = show_load_file(path, 0);
    // The check of the length above makes sure that the terminating zero is among the copied
    // bytes.
    if (result)
        memcpy(show_file_name, path, sizeof show_file_name);
    host_set_busy_timeout(0);
    return result;
}

static int reload(const char *name, const char *report)
{
    QString shw = QString::fromUtf8(name);
    fs_replace_extension(shw, "shw");
    // An own copy of the name: show_new may clear the global text that `name` points to, and
    // note_loaded writes to last_loaded_show. For "tour.sbk" the file "tour.shw" is loaded.
    const QByteArray path = shw.toUtf8();
    if (!can_replace_show(path))
        return 0;
    show_new(0);
    const int result = show_load_file(path, 0);
    if (result)
        snprintf(show_file_name, sizeof show_file_name, "%s", path.constData());
    // The host is told after a failed load as well, because the show from before is gone by then.
    host_show_settings_changed(1);
    if (result)
        host_info_message("%s", report);
    return result;
}

int show_reload()
{
    return reload(show_file_name, "Reloaded show file from .shw");
}

int show_reload_last()
{
    return last_loaded_show[0] ? reload(last_loaded_show, "Reloaded last loaded show file") : show_reload();
}

// ---- Looking into files ----------------------------------------------------------------------------------

int show_read_file_version(const char *path)
{
    // Gives the highest universe, counted from 0, and not a version number. 0 may also mean that
    // the file has no version record or can't be opened.
    RecordSource source(path);
    while (source && source.next())
        if (source.is_version())
            return read_universe(source.file());
    return 0;
}

int show_file_has_version(const char *path)
{
    // The search ends after 100 records, so a large file of another kind is refused without being
    // read to its end.
    constexpr int searched_records = 100;
    RecordSource source(path);
    for (int i = 0; i < searched_records && source && source.next(); ++i)
        if (source.is_version() && show_file_version)
            return 1;
    return 0;
}

int show_read_rdm_file(const char *path)
{
    RecordSource source(path);
    if (!source) {
        host_error_message("Can't open show file");
        return 0;
    }
    int found = 0;
    while (source.next())
        if (source.kind()[0] == 'r')
            found = show_read_rdm_devices(source.file(), 0, 1) != 0;
    return found;
}
