#include "engine/foundation/host/variants.h"
#include "engine/show/edits/autosave.h"

#include <QFile>
#include <QFileInfo>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <memory>

#include "engine/dmxnet/devices/os_queries.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/unfinished_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/time/time_texts.h"
#include "engine/show/cues/cues.h"
#include "engine/show/edits/links.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/safe/backups.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"

namespace
{

constexpr double ticks_between_checks = 1999.998;
constexpr int busy_seconds = 300;
constexpr int cues_at_once = 100;
// An autosave begins soon after an edit: users who edit all the time pause for a second or two after most
// edits, and writing the steps of a large show takes almost as long.
constexpr uint64_t ticks_of_rest = 5;
constexpr uint64_t ticks_in_steps = 2000;
// The system writes the complete file to the disk during this time, so that the final wait is short.
constexpr uint64_t ticks_of_writing_out = 33;

// Which part of the show comes next.
enum Stage { IDLE, PATCH, PALETTES, GROUPS, CUES, STACKS, DONE };

struct Autosave {
    Stage stage;
    int next_cue;
    int write_status;
    bool outdated;      // the show has changed since this autosave began
    uint64_t completed; // when the last part was written
    std::unique_ptr<UnfinishedFile> temporary;
    char target[PATH_FIELD_SIZE];
};
Autosave autosave;

bool running;
bool requested;
uint64_t last_resort; // the tick when the show is written in one go; 0: no change has ended an attempt
bool show_changed;
uint64_t last_change;
uint64_t next_check;

bool may_write()
{
    return !file_writes_off && !net_tx_inhibit && !show_transfer_lock;
}

int give_up()
{
    constexpr const char *message = "Unable to autosave - save to USB immediately";
    autosave_discard_temp();
    show_changed = true; // the next check tries again
    host_error_message("%s", message);
    log_printf(LEVEL_ERROR, "%s", message);
    return 0;
}

// Starts again after the show has changed: the parts written before don't fit those written after it.
int begin_anew()
{
    autosave = {};
    requested = true;
    if (!last_resort)
        last_resort = engine_tick + ticks_in_steps;
    return 0;
}

void write_next_cues(FILE *file)
{
    autosave.next_cue = show_write_cues_from(file, autosave.next_cue, cues_at_once);
    if (autosave.next_cue > CUE_MAX)
        autosave.stage = STACKS;
}

void write_stage(FILE *file)
{
    rf_scrambled_out = false;
    switch (autosave.stage) {
    case PATCH:
        show_write_stage(file, SAVE_PATCH, autosave.target);
        autosave.stage = PALETTES;
        break;
    case PALETTES:
        show_write_stage(file, SAVE_PALETTES, autosave.target);
        autosave.stage = GROUPS;
        break;
    case GROUPS:
        show_write_stage(file, SAVE_GROUPS, autosave.target);
        autosave.stage = CUES;
        break;
    case CUES:
        write_next_cues(file);
        break;
    default:
        show_write_stage(file, SAVE_STACKS, autosave.target);
        autosave.stage = DONE;
    }
}

// Parts aren't sent to the disk until the last one is written. Each edit ends an attempt, and removing a file
// that is being written to the disk takes as long as the disk.
bool close_part(FILE *file)
{
    const bool written = !ferror(file) && fflush(file) == 0;
    if (autosave.stage == DONE) {
        autosave.completed = engine_tick;
        sync_file_range(fileno(file), 0, 0, SYNC_FILE_RANGE_WRITE);
    }
    return fclose(file) == 0 && written;
}

// Puts the complete file in its place. No other tick of an autosave waits for the disk.
int finish()
{
    FILE *file = autosave.temporary->open();
    host_set_busy_timeout(busy_seconds);
    const bool written = file && file_close_synced(file);
    host_set_busy_timeout(0);
    if (!written)
        return give_up();
    const QByteArray last_show = QFile::encodeName(datadir_file_path("show/lastshow.shw"));
    if (!show_replace_file(autosave.temporary->path(), autosave.target, last_show.constData()))
        return give_up();
    last_save_tick = engine_tick;
    last_save_was_auto = 1;
    current_time_text(last_autosave_text);
    if (autosave.write_status)
        status_write_file(autosave.target, nullptr);
    autosave = {};
    last_resort = 0;
    comms_send_console_info();
    return 1;
}

void request()
{
    show_changed = false;
    requested = true;
    autosave_requested();
}

void check()
{
    next_check = uint64_t(double(engine_tick) + ticks_between_checks);
    constexpr uint64_t little_space = 512000;
    uint64_t free = 0, total = 0;
    if (sys_disk_space(&free, &total) && free < little_space) {
        host_info_message("Disk space low warning! Please clear out some space.");
        host_log_debug("Disk space warning. %d", int(free));
    }
    constexpr int always = 2;
    if (option_auto_backup == always || (option_auto_backup && show_changed))
        request();
    constexpr int status_window = 4;
    host_refresh_window(status_window);
}

} // namespace

void show_mark_changed(int now)
{
    show_changed = true;
    last_change = engine_tick;
    autosave.outdated = true;
    if (now)
        request();
}

void autosave_tick()
{
    if (engine_tick > next_check)
        check();
    autosave_step();
}

void autosave_step()
{
    if (!may_write())
        return;
    if (running) {
        running = autosave.stage != IDLE && autosave_write_stage();
        return;
    }
    // A show that changes all the time is written in one go, between two changes.
    const bool in_one_go = last_resort && engine_tick >= last_resort;
    const bool waits = last_resort && !in_one_go && engine_tick < last_change + ticks_of_rest;
    if (!requested || waits)
        return;
    requested = show_changed = false;
    char target[PATH_FIELD_SIZE];
    snprintf(target, sizeof target, "%s", show_file_name);
    path_set_extension(target, "sbk", true);
    running = autosave_begin(target, 1);
    while (running && in_one_go && autosave.stage != DONE)
        running = autosave.stage != IDLE && autosave_write_stage();
}

void autosave_continue()
{
    if (autosave.stage != IDLE)
        autosave_write_stage();
}

int autosave_begin(const char *target, int write_status)
{
    if (autosave.stage != IDLE)
        return 0;
    autosave = {};
    autosave.next_cue = 1;
    autosave.write_status = write_status;
    snprintf(autosave.target, sizeof autosave.target, "%s", target);
    autosave.temporary = std::make_unique<UnfinishedFile>(QFileInfo(QFile::decodeName(target)).path());
    FILE *file = autosave.temporary->open();
    if (!file)
        return give_up();
    host_set_busy_timeout(busy_seconds);
    cmd_push(); // selecting a user clears the command line
    show_write_stage(file, SAVE_SETTINGS, autosave.target);
    cmd_pop();
    const bool written = close_part(file);
    host_set_busy_timeout(0);
    if (!written)
        return give_up();
    autosave.stage = PATCH;
    return 1;
}

int autosave_write_stage()
{
    if (autosave.stage == IDLE) {
        autosave_discard_temp();
        return 0;
    }
    if (autosave.stage == DONE) // changes after the last part are left to the next autosave
        return engine_tick < autosave.completed + ticks_of_writing_out || finish();
    if (autosave.outdated)
        return begin_anew();
    // If somebody has removed the file meanwhile, it isn't begun again in its middle.
    FILE *file = autosave.temporary->open();
    if (!file)
        return give_up();
    host_set_busy_timeout(busy_seconds);
    write_stage(file);
    const bool written = close_part(file);
    host_set_busy_timeout(0);
    return written || give_up();
}

int autosave_discard_temp()
{
    autosave = {};
    requested = false;
    last_resort = 0;
    return 1;
}
