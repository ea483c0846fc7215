/*
 * Starts, writes and checks the undo journal and its base copy. undo_write_backups puts the old
 * journal aside, writes the show as the base copy and opens an empty journal that begins with a
 * 'v' record. From then on undo_journal_prepare readies the journal for new records, dropping
 * undone steps first, and a step is closed at once or by undo_service when its deadline has
 * passed. undo_journal_is_whole compares the file with the length last seen, and
 * undo_index_refresh reads both files only while they are whole.
 */
#include "engine/undo/journal.h"

#include <QFile>
#include <algorithm>
#include <ctime>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "engine/comms/exchange/handlers.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/files/plain_files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/cues/cues.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/undo/positions.h"
#include "engine/undo/ring.h"

FILE *undo_journal;
// The number of the step closed last, or of the step that undo has gone to.
uint32_t undo_step_counter = 1;
uint32_t undo_max_step;
// The number of the step where the undone show stands, 0 = not in the undone state.
uint32_t undo_position;
uint64_t undo_close_deadline;
// These three and last_action_text describe this console's own step when it is closed.
uint16_t undo_step_flags;
uint32_t undo_step_kind;
uint32_t undo_step_number;
UndoIndex undo_journal_index;
UndoIndex undo_base_index;

namespace
{

constexpr const char *JOURNAL_NAME = "undo.sbk";
constexpr const char *BASE_COPY_NAME = "undoshow.shw";

// Set by the first undo_write_backups. Until then undo_restart_journal does nothing.
bool journal_wanted;
// Stays set until open_empty_journal makes a new journal, so one lost write ends undo for the
// present one.
bool journal_damaged;
bool step_is_open;                 // records have followed the last 'v'
std::optional<int> journal_format; // ShowFormat of its last records, as their 'V' record tells
// The journal's length as written. A file that was cut between two records reads well, and undo would delete
// the objects that it lacks.
off_t journal_length;
off_t base_copy_length;

// Where a lamp's first record begins, and the lamp's number.
std::vector<std::pair<uint32_t, uint32_t>> journal_lamps;
std::vector<uint32_t> base_lamps; // the lamps in the base copy, by first channel

off_t length_of(FILE *file)
{
    // The -1 is below any length of a whole journal, so undo_journal_is_whole takes a failed fstat
    // as a loss.
    struct stat status;
    return fstat(fileno(file), &status) ? -1 : status.st_size;
}

void close_journal()
{
    if (undo_journal)
        fclose(undo_journal);
    undo_journal = nullptr;
    undo_close_deadline = 0;
    undo_journal_index.clear();
    // undo_index_refresh reads the base copy only while this index is empty, so a new base copy
    // needs it cleared.
    undo_base_index.clear();
}

// ---- Steps ----

void count_step()
{
    // Settings from another console bring their own step counter, but step numbers in the journal must rise.
    undo_max_step = undo_step_counter = std::max(undo_step_counter, undo_journal ? undo_max_step : 0) + 1;
}

int write_step(int flags, uint32_t kind, uint32_t number, const char *text, uint32_t address)
{
    constexpr int history_window = 30;
    if (!(option_undo_mode & UNDO_MODE_ACTIONS) || !undo_journal)
        return 0;
    // This check has to come before the write as well, or the new record could hide a cut: a
    // journal of 1000 bytes cut to 900 would have 1020 again after a record of 120.
    undo_journal_is_whole();
    // Reading for undo moves the position, and a journal opened with "w+" writes where the
    // position stands.
    fseek(undo_journal, 0, SEEK_END);
    undo_write_step_record(undo_journal, flags, kind, number, text, net_session_mode ? address : 0);
    undo_journal_is_whole();
    step_is_open = false;
    // The last value has the kind in the top 8 bits and the number in the lower 24: kind 2 and
    // number 5 give 0x02000005.
    host_window_command(history_window, flags, int(undo_step_counter), int(kind << 24 | (number & 0xFFFFFF)));
    return 1;
}

void close_own_step()
{
    count_step();
    // A slave opens no journal, see undo_write_backups, so its step goes to the master.
    if (is_slave)
        comms_send_undo_step_to_master(undo_step_flags, undo_step_kind, undo_step_number, last_action_text);
    else
        write_step(undo_step_flags, undo_step_kind, undo_step_number, last_action_text, option_ip);
    undo_close_deadline = 0;
}

// Removes the undone steps from the journal. The index is valid, since any write ends the undone state.
void cut_undone_steps()
{
    const auto step = std::ranges::find_if(undo_journal_index, [](const UndoIndexEntry &entry) {
        return entry.letter() == 'v' && entry.id == undo_position;
    });
    // A distance of 1 means that the marker is the last entry, and 0 that it wasn't found.
    // Otherwise step[1] exists and is the first undone record. The check also flushes the stream
    // before the file is cut.
    if (!undo_journal_is_whole() || undo_journal_index.end() - step < 2)
        return;
    // Has to be lowered along with the file, or the next check would take the cut for damage.
    journal_length = step[1].offset;
    // The last 'V' record may be among those cut off, so the next records get a new one in front.
    journal_format.reset();
    // New records will take these places again, and undo_lamp_of_record needs its notes in rising
    // order.
    std::erase_if(journal_lamps, [](const auto &note) { return note.first >= journal_length; });
    const bool cut = !ftruncate(fileno(undo_journal), journal_length);
    fclose(undo_journal);
    // "a+" keeps what is left, where "w+" would empty the file. If the cut or the opening fails,
    // the journal stays null and takes no more records until a new one is started.
    undo_journal = cut ? fopen(undo_file_path(JOURNAL_NAME), "a+e") : nullptr;
}

// ---- Starting ----

void keep_old_journal()
{
    constexpr time_t day = 86400;
    static constexpr const char *names[] = {"undothur.sbk", "undofri.sbk",  "undosat.sbk", "undosun.sbk",
                                            "undomon.sbk",  "undotues.sbk", "undowed.sbk"};
    const time_t now = time(nullptr);
    // Day 0 of Unix time was a Thursday, so the names begin there. Day 8 gives 8 % 7 = 1, a
    // Friday. The days change at midnight UTC.
    const QByteArray weekday_file = undo_file_path(names[now / day % 7]);
    // A file older than three days is from an earlier week and is dropped. A younger one is added
    // to, so several journals of one day stay together.
    if (const time_t written = file_mtime(weekday_file); written && now - written > 3 * day)
        file_remove(weekday_file);
    file_append(weekday_file, undo_file_path(JOURNAL_NAME));
}

bool write_base_copy()
{
    const QByteArray path = undo_file_path(BASE_COPY_NAME);
    ReplaceFile file(QFile::decodeName(path));
    if (!file.stream())
        return false;
    show_write_all(file.stream(), path);
    // Only the first channel of a patched head gets its lamp here; all other channels stay 0.
    base_lamps.assign(size_t(channel_count), 0);
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0)
            base_lamps[record->index] = lamp_at(record->index);
    // ftell also counts bytes that are still in the buffer, so this is the full length before
    // finish has run.
    base_copy_length = ftell(file.stream());
    return file.finish();
}

bool open_empty_journal()
{
    undo_journal = fopen(undo_file_path(JOURNAL_NAME), "w+e");
    if (!undo_journal)
        return false;
    journal_damaged = false;
    journal_lamps.clear();
    journal_format.reset();
    journal_length = 0;
    undo_max_step = undo_step_counter;
    // This first marker stands for the base copy itself. It is the oldest state that undo can
    // reach, and undo_index_refresh refuses a journal without it.
    undo_write_step_record(undo_journal, undo_step_flags, undo_step_kind, undo_step_number, last_action_text,
                           option_ip);
    step_is_open = false;
    return undo_journal_is_whole();
}

} // namespace

QByteArray undo_file_path(const char *name)
{
    return datadir_file_path_bytes(QByteArray("backuparchive/") + name);
}

void undo_write_backups()
{
    journal_wanted = true;
    undo_reset();
    close_journal();
    sync_end_edit(); // earlier edits are in the base copy and make no step
    if (!(option_undo_mode & UNDO_MODE_ACTIONS) || is_slave)
        return;
    keep_old_journal();
    // The old journal is emptied only after the base copy has been written. Both have to start
    // from the same show.
    if (write_base_copy() && open_empty_journal())
        return;
    close_journal();
    host_log_file_error("The undo files can't be written: actions can't be undone");
    host_error_message("Unable to write undo show file");
}

void undo_restart_journal()
{
    if (journal_wanted)
        undo_write_backups();
}

// ---- Writing ----

int undo_journal_prepare()
{
    const bool was_undone = undo_position;
    // cut_undone_steps looks for undo_position, so it has to run before that is cleared.
    if (was_undone && undo_journal)
        cut_undone_steps();
    undo_position = 0;
    if (!undo_journal)
        return 0;
    // The counter is behind after an undo. With counter 7 and highest number 9, this writes a
    // marker 10, so that the numbers go on rising.
    if (undo_step_counter < undo_max_step)
        close_own_step();
    undo_journal_is_whole();
    fseek(undo_journal, 0, SEEK_END);
    // An empty journal_format differs from every value, so a new or a cut journal gets its 'V'
    // record too.
    if (journal_format != option_show_format) {
        journal_format = option_show_format;
        show_write_version(undo_journal);
    }
    step_is_open = true;
    return was_undone;
}

void undo_note_lamp(uint32_t channel)
{
    // Notes are added at the journal's end, so their places rise, as the search in
    // undo_lamp_of_record needs.
    if (const HeadRecord *record = head_patched_record(channel); record && record->head_offset == 0)
        journal_lamps.emplace_back(uint32_t(ftell(undo_journal)), lamp_at(channel));
}

uint32_t undo_lamp_of_record(uint32_t position, uint32_t channel)
{
    if (!(position & UNDO_IN_JOURNAL))
        return base_lamps[channel];
    // A position is the end of the record before, so the lamp is in the first note at or behind it.
    const auto note = std::ranges::lower_bound(journal_lamps, position & ~UNDO_IN_JOURNAL, {},
                                               &std::pair<uint32_t, uint32_t>::first);
    return note == journal_lamps.end() ? 0 : note->second;
}

void undo_write_value_record(FILE *file, int kind, uint32_t id, uint32_t change_count)
{
    fprintf(file, "\nx,%04x,%08x,%08x;\n", unsigned(kind), id, change_count);
}

void undo_write_step_record(FILE *file, int flags, uint32_t kind, uint32_t number, const char *text,
                            uint32_t address)
{
    fprintf(file, "\nv,%08x,%04x,%08x,%08x,%08x,\"%s\",\"%s\",%08x;\n", undo_step_counter, unsigned(flags),
            kind, number & 0xFFFF, uint32_t(time(nullptr)), rf_quote_text(show_file_name),
            rf_quote_text(text), address);
}

int undo_close_step()
{
    if (sync_applying) // the edit comes from another console or from undo
        return 1;
    // Edits that were only marked may be written here and end the undone state, so undo_position
    // can be judged only afterwards.
    sync_end_edit();
    if (undo_position) // nothing has changed since the undo, and its redo stays possible
        undo_close_deadline = 0;
    else
        close_own_step();
    return 1;
}

int undo_close_step_with(int flags, uint32_t kind, uint32_t number, const char *text, uint32_t address)
{
    sync_end_edit(); // the slave may have asked for it here
    if (!master_active || undo_position)
        return 0;
    count_step();
    undo_close_deadline = 0; // the deadline was set by the slave's records
    // A slave counts the step but writes nothing, and gets 0.
    return !is_slave && write_step(flags, kind, number, text, address);
}

void undo_close_step_deferred()
{
    constexpr uint64_t ticks_in_a_second = 33;
    // Each call moves the deadline on, so a quick run of edits becomes one step. Set at tick 1000
    // it is 1033, and undo_service closes the step from tick 1034.
    undo_close_deadline = engine_tick + ticks_in_a_second;
}

void undo_service()
{
    sync_end_edit();
    if (undo_close_deadline && undo_close_deadline < engine_tick)
        undo_close_step();
}

void undo_finish_open_step()
{
    sync_end_edit();
    // Looked at only after sync_end_edit, which may have written the step's first records just
    // now.
    if (step_is_open)
        undo_close_step();
    undo_close_deadline = 0;
}

// ---- Reading ----

bool undo_journal_is_whole()
{
    constexpr off_t longest = INT32_MAX; // the highest offset that a position can hold
    if (!undo_journal || journal_damaged)
        return false;
    // fstat sees only what has reached the file, so the buffer has to be flushed first.
    const bool written = !fflush(undo_journal) && !ferror(undo_journal);
    const off_t length = length_of(undo_journal);
    journal_damaged = !written || length < journal_length || length > longest;
    journal_length = length;
    if (journal_damaged)
        host_log_file_error("The undo journal is incomplete: actions can't be undone");
    return !journal_damaged;
}

FILE *undo_open_base_copy()
{
    FILE *file = fopen(undo_file_path(BASE_COPY_NAME), "re");
    if (!file || length_of(file) == base_copy_length)
        return file;
    fclose(file);
    return nullptr;
}

bool undo_index_refresh()
{
    // The base copy stays the same as long as its journal, so it is read once. The journal is read
    // anew each time.
    if (undo_base_index.empty()) {
        record_file_index_path(undo_file_path(BASE_COPY_NAME), undo_base_index);
        if (rf_was_cut)
            undo_base_index.clear();
    }
    // The order counts: rf_was_cut tells about the file read last, and first and last entry can be
    // looked at only after the journal was read.
    return undo_journal_is_whole() && record_file_index(undo_journal, undo_journal_index) && !rf_was_cut &&
           undo_journal_index.front().letter() == 'v' && undo_journal_index.back().letter() == 'v' &&
           !undo_base_index.empty();
}
