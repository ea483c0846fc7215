/*
 * Moves the show between the steps of the undo journal and lists those steps. The undo and redo
 * functions look for a marker in undo_journal_index and give it to undo_rebuild_to_step, which
 * restores the objects with records between that marker and the present one. enter_undone_state
 * has to run first: it closes the open step, builds the index and the position tables, and sets
 * undo_position. Redo starts nothing itself, so it needs an undone state that is already there.
 */
#include "engine/undo/actions.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "engine/comms/comms.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/command_line.h"
#include "engine/showfile/show_file.h"
#include "engine/undo/journal.h"
#include "engine/undo/replay.h"

namespace
{

// Both variables are valid while steps are undone. A "marker" is the place of a step's 'v' record in the
// journal's index.
UndoPositionTables undo_positions; // positions as of just behind the marker of undo_position
bool show_before_undo_is_kept;

// The tables stand just behind the marker, so the marker is one entry earlier. This holds only
// once enter_undone_state has filled them.
size_t present_marker()
{
    return undo_positions.place() - 1;
}

bool is_marker(size_t entry)
{
    return undo_journal_index[entry].letter() == 'v';
}

// The 0 also serves as false, so int and bool functions can both return this call directly.
int refuse_undo(const char *reason)
{
    cmd_report(reason, 1);
    return 0;
}

struct StepHeader {
    QByteArray description;
    uint32_t address;
};

StepHeader undo_read_step_header(const UndoIndexEntry &entry)
{
    // The fields are read in the order in which undo_write_step_record writes them, so both
    // functions have to change together.
    constexpr int longest_description = 79;
    const auto pass_over_fields = [](int count) {
        for (; count > 0; --count)
            rf_read_text(undo_journal, nullptr, 0);
    };
    char text[longest_description + 1] = "";
    record_file_read_at(undo_journal, entry.offset);
    pass_over_fields(3); // id, flags and kind, which the index has
    const uint32_t number = rf_read_hex32(undo_journal);
    pass_over_fields(2); // time and show
    rf_read_text(undo_journal, text, sizeof text);
    return {text[0] ? QByteArray(text)
                    : undo_default_step_text(entry.upper_half(), entry.step_kind(), number),
            rf_read_hex32(undo_journal)};
}

bool enter_undone_state()
{
    // Index and tables still fit, since undo_journal_prepare clears undo_position when the journal
    // is readied for new records.
    if (undo_position)
        return true;
    // undo_index_refresh accepts only a journal that ends in a 'v' record, so pending edits have
    // to become a step before the index is made.
    undo_finish_open_step();
    if (!undo_index_refresh())
        return refuse_undo("Unable to undo actions - no undo history");
    undo_positions.undo_fill_positions(undo_base_index, undo_journal_index);
    // The last entry is a marker, so the undone state begins at the newest step with nothing
    // undone yet.
    undo_position = undo_step_counter = undo_journal_index.back().id;
    show_before_undo_is_kept = false;
    return true;
}

// Makes the show what it was at a marker, before or behind the present one.
bool undo_rebuild_to_step(size_t marker)
{
    if (!undo_journal_is_whole())
        return refuse_undo("Unable to undo actions - no undo history");
    const std::unique_ptr<FILE, int (*)(FILE *)> base_copy(undo_open_base_copy(), fclose);
    if (!base_copy) {
        undo_base_index.clear(); // the index may have been made of an incomplete copy
        return refuse_undo("Unable to load undo show file");
    }
    // exchange gives the old value, so the show is saved only before the first rebuild of an
    // undone state. A later save would replace it with a show that is already partly undone.
    if (!std::exchange(show_before_undo_is_kept, true))
        show_save_file(undo_file_path(SHOW_BEFORE_UNDO), 0);

    // Both ends have to be taken before move_to, which changes what present_marker gives. Going
    // from marker 9 to 5, or from 5 to 9, covers entries 5 to 8: only objects with records there
    // can differ between the two.
    const size_t first = std::min(marker, present_marker()), last = std::max(marker, present_marker());
    undo_positions.move_to(undo_journal_index, marker + 1);
    undo_restore_objects(std::span(undo_journal_index).subspan(first, last - first), undo_positions,
                         base_copy.get());
    undo_position = undo_step_counter = undo_journal_index[marker].id;
    host_refresh_all();
    return true;
}

void report_step(const char *verb, size_t marker)
{
    // The text belongs to the step that was undone or redone, but the number is where the show
    // stands now: undoing step 8 back to step 7 shows the text of step 8 with "act 7".
    host_info_message("%s %s (act %i)", verb,
                      undo_read_step_header(undo_journal_index[marker]).description.constData(),
                      int(undo_position));
}

void list_step(const UndoIndexEntry &entry)
{
    const StepHeader header = undo_read_step_header(entry);
    QByteArray line = QByteArray::number(entry.id) + ": ";
    if (header.address) {
        char console[sizeof ConsoleInfo::name];
        comms_console_name(header.address, console);
        line += '[' + QByteArray(console) + "] ";
    }
    line += header.description;
    host_list_add(line.constData(), int(entry.id), entry.id == undo_position);
}

} // namespace

int undo_action()
{
    if (!undo_journal || !enter_undone_state())
        return 0;
    size_t end = present_marker();
    // A marker right behind another closes a step that changed nothing. With markers at 0, 4 and 5
    // and the show at 5, end goes back to 4 and start becomes 0.
    while (end > 0 && is_marker(end - 1))
        --end;
    if (!end)
        return refuse_undo("No actions to undo");
    size_t start = end - 1;
    // This search ends at entry 0 at the latest, since undo_index_refresh has checked that the
    // index begins with a marker.
    while (!is_marker(start))
        --start;
    if (!undo_rebuild_to_step(start))
        return 0;
    report_step("Undone", end);
    return 1;
}

int undo_redo_action()
{
    if (!undo_journal || !undo_position)
        return 0;
    size_t end = present_marker() + 1;
    // Stops at the next marker with a record before it. With markers at 0, 4 and 5 and the show at
    // 0, that is 4. Without one, end reaches the size of the index and nothing is redone.
    while (end < undo_journal_index.size() && !(is_marker(end) && !is_marker(end - 1)))
        ++end;
    if (end == undo_journal_index.size() || !undo_rebuild_to_step(end))
        return 0;
    report_step("Redone", end);
    return 1;
}

int undo_to_step(uint32_t step)
{
    if (!undo_journal)
        return 0;
    if (!step)
        return refuse_undo("Invalid Undo step");
    if (!enter_undone_state())
        return 0;
    if (step == undo_position)
        return refuse_undo("Already at this UNDO step");

    size_t marker = 0; // the last marker up to the wanted step, else the first of all
    // Step numbers rise but may have gaps: with steps 5, 6 and 8, a wish for 7 leads to 6.
    for (size_t i = 0; i < undo_journal_index.size(); ++i)
        if (is_marker(i) && undo_journal_index[i].id <= step)
            marker = i;
    // Has to be kept here, because the rebuild changes undo_position.
    const bool back = step < undo_position;
    if (!undo_rebuild_to_step(marker))
        return 0;
    cmd_messagef2(0, back ? "Undone to step %i" : "Redone to step %i", int(undo_position));
    return 1;
}

int undo_show_history()
{
    constexpr int history_list = 109;
    // The list needs a fresh index, so showing it enters the undone state too. The show itself
    // stays as it is.
    if (!undo_journal || !enter_undone_state())
        return 0;
    host_list_clear();
    host_list_show(1);
    for (const UndoIndexEntry &entry : undo_journal_index)
        if (entry.letter() == 'v')
            list_step(entry);
    host_list_title(history_list, "Undo history - select a step");
    host_undo_list_shown();
    return 1;
}

QByteArray undo_default_step_text(int flags, int kind, uint32_t number)
{
    static constexpr std::pair<int, const char *> verbs[] = {
        {UNDO_STEP_RECORD, "Rec "}, {UNDO_STEP_INCLUDE, "Inc "}, {UNDO_STEP_REMOVE, "Rem "},
        {UNDO_STEP_COPY, "Copy "},  {UNDO_STEP_MOVE, "Move "},   {UNDO_STEP_SET, "Set "},
    };
    // The first row whose flag is set wins. Flags 0x1 with kind 0 and number 2 give "Rec PB3",
    // since numbers count from 0 and the text from 1.
    const auto *verb = std::ranges::find_if(verbs, [flags](const auto &row) { return flags & row.first; });
    QByteArray text = verb == std::end(verbs) ? "" : verb->second;
    if (flags & UNDO_STEP_NAMES_OBJECT)
        text += (kind ? host_undo_step_name(kind) + QByteArray(" ") : QByteArray("PB")) +
                QByteArray::number(number + 1);
    return text;
}
