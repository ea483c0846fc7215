#include "engine/undo/replay.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <iterator>
#include <map>
#include <set>

#include "engine/comms/messages.h"
#include "engine/comms/sync/applying.h"
#include "engine/comms/sync/check.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/records/record_file.h"
#include "engine/patch/links.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/undo/journal.h"

namespace
{

std::set<UndoObject> objects_named(std::span<const UndoIndexEntry> entries)
{
    std::set<UndoObject> objects;
    for (UndoIndexEntry entry : entries) {
        if (entry.letter() == 'N') // cells come back with their grid
            entry = {'M', uint16_t(entry.id), 0};
        const auto object = undo_object_of(entry);
        // The engine may have fewer channels than when the step was made.
        if (object && (object->letter() != 'L' || chan_valid(object->id)))
            objects.insert(*object);
    }
    return objects;
}

// Raises the change count of a restored object. Otherwise a console that wasn't linked meanwhile would take
// the object for the one that it has. Kinds that aren't compared keep the count of their record.
void count_on(const SyncKindInfo *kind, uint32_t id, uint32_t before)
{
    if (const SyncCounter counter = kind && sync_is_compared(kind->kind) ? kind->counter(id) : SyncCounter())
        counter.set(std::max({before, counter.get(), sync_count_when_gone(*kind, id)}) + 1);
}

void tell_followers(const UndoObject &object)
{
    const SyncKindInfo *kind = sync_kind_info(object.sync_kind());
    if (object.letter() == 'u')
        sync_send_users();
    if (!master_active || !kind)
        return;
    if (const SyncCounter counter = kind->counter(object.id))
        sync_send_record([&](FILE *file) { kind->write(file, object.id); }, object.id, counter.get(),
                         SYNC_TO_SLAVES, kind->name);
    else
        comms_sync_send_remove_msg(SYNC_TO_SLAVES, kind->kind, object.id, 0, 0);
}

// A page can't be removed, and a show file leaves out those that are empty.
void empty_page(int number)
{
    for (int playback = 0; playback < PLAYBACK_COUNT; ++playback)
        pb_unassign_checked(number, playback, 0);
    page_table[number].name[0] = 0;
}

// The formats of the journal's records: the user may have changed the show's format meanwhile.
class RecordFormats
{
public:
    explicit RecordFormats(const UndoIndex &file)
    {
        for (const UndoIndexEntry &entry : file)
            if (entry.letter() == 'V')
                changes[entry.offset] = int(entry.id >> 16);
    }

    int at(uint32_t offset) const
    {
        const auto next = changes.upper_bound(offset);
        return next == changes.begin() ? option_show_format : std::prev(next)->second;
    }

private:
    std::map<uint32_t, int> changes; // by the offset where a format begins
};

class Replay
{
public:
    Replay(const UndoPositionTables &positions, FILE *base_copy)
        : positions(positions), base_copy(base_copy), base_formats(undo_base_index),
          journal_formats(undo_journal_index)
    {
    }

    void undo_restore_object(const UndoObject &object)
    {
        const uint32_t position = positions.undo_lookup_position(object);
        const SyncKindInfo *kind = sync_kind_info(object.sync_kind());
        const uint32_t count = kind ? kind->counter(object.id).get() : 0;
        if (!position && object.letter() == 'B')
            empty_page(int(object.id));
        else if (!position)
            sync_apply_remove(SYNC_TO_SLAVES, object.sync_kind(), object.id, 0);
        else if (object.letter() == 'u')
            restore_groups_of_users(position);
        else
            undo_apply_journal_record(object.id, position);
        if (object.letter() == 'M')
            restore_cells(object.id);
        if (object.letter() == 'L' && position && head_table[object.id].head_offset == 0)
            lamp_is(object.id, undo_lamp_of_record(position, object.id));
        count_on(kind, object.id, count);
        tell_followers(object);
    }

private:
    FILE *file_of(uint32_t position) const { return position & UNDO_IN_JOURNAL ? undo_journal : base_copy; }

    char begin_record(uint32_t position) const
    {
        const uint32_t offset = position & ~UNDO_IN_JOURNAL;
        const RecordFormats &formats = position & UNDO_IN_JOURNAL ? journal_formats : base_formats;
        rf_set_version(rf_format_version, formats.at(offset));
        return record_file_read_at(file_of(position), offset);
    }

    void undo_apply_journal_record(uint32_t id, uint32_t position) const
    {
        sync_apply_record(file_of(position), SYNC_REPLAY, begin_record(position), id, 0);
    }

    // Names and passwords of users are no part of the steps.
    void restore_groups_of_users(uint32_t position) const
    {
        User users[USER_SLOTS];
        std::ranges::copy(user_table, users);
        undo_apply_journal_record(0, position);
        for (int i = 0; i < USER_SLOTS; ++i)
            users[i].group = user_table[i].group;
        std::ranges::copy(users, user_table);
    }

    void restore_cells(uint32_t id) const
    {
        const ExecGrid *grid = exec_grid_table[id];
        for (uint32_t cell = 0; grid && cell < uint32_t(grid->columns) * grid->rows; ++cell)
            if (const uint32_t position =
                    positions.undo_lookup_position(*undo_object_of({'N', cell << 16 | id, 0})))
                undo_apply_journal_record(cell << 16 | id, position);
    }

    const UndoPositionTables &positions;
    FILE *base_copy;
    const RecordFormats base_formats, journal_formats;
};

} // namespace

void undo_restore_objects(std::span<const UndoIndexEntry> entries, const UndoPositionTables &positions,
                          FILE *base_copy)
{
    const QScopedValueRollback applying(sync_applying, true);
    const std::set<UndoObject> objects = objects_named(entries);
    Replay replay(positions, base_copy);
    const auto restore = [&](auto &&order, auto wanted) {
        for (const UndoObject &object : order)
            if (wanted(object.letter() == 'L', positions.undo_lookup_position(object) != 0))
                replay.undo_restore_object(object);
    };

    // Lamps keep the values of a group or palette that undo removes. This comes first, while the lamps are
    // still where the group or palette has them.
    for (const UndoObject &object : objects)
        if (const SyncKind kind = SyncKind(object.sync_kind());
            (kind == SYNC_KIND_GROUP || kind == SYNC_KIND_PALETTE) && !positions.undo_lookup_position(object))
            name_going(kind, int(object.id));
    for (const UndoObject &object : objects)
        if (object.letter() == 'L')
            lamp_noted(int(object.id));
    lamps_step_aside();
    if (master_active)
        comms_send_bulk(-1, COMMS_BULK_BEGIN);
    // Heads go first, to make room. Any other object goes last, when nothing refers to it any more.
    restore(objects, [](bool head, bool exists) { return head && !exists; });
    restore(objects, [](bool, bool exists) { return exists; });
    restore(std::vector(objects.rbegin(), objects.rend()),
            [](bool head, bool exists) { return !head && !exists; });
    if (master_active)
        comms_send_bulk(-1, COMMS_BULK_END);

    sync_reconfigure_pending = true;
    sync_settle();
    patch_refresh_links(); // a restored head may stand on an address where another head is repeated
    show_mark_changed();
}
