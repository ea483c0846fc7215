#include "engine/comms/sync/applying.h"

#include <QScopedValueRollback>
#include <set>
#include <string>
#include <utility>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/programmer/programmer.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/cue_reduced_record.h"
#include "engine/showfile/records/curve_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/records/grid_record.h"
#include "engine/showfile/records/group_record.h"
#include "engine/showfile/records/head_record.h"
#include "engine/showfile/records/item_record.h"
#include "engine/showfile/records/macro_records.h"
#include "engine/showfile/records/marker_records.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/records/settings_record.h"
#include "engine/showfile/records/stack_record.h"
#include "engine/showfile/records/user_records.h"
#include "engine/showfile/records/view_records.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/undo.h"
#include "engine/showfile/show_file.h"

bool sync_applying;
bool sync_bulk_in_progress;
bool sync_bulk_was_cut;
bool sync_reconfigure_pending;

namespace
{

int bulk_link = -1;
bool heads_were_removed;
bool groups_came;                       // groups have come, for which the programmer can hold values
std::set<uint32_t> groups_without_grid; // groups that came without a record of their grid so far

// ---- Reading ----

int read_personality_in_place(FILE *file, uint32_t id)
{
    PersonReadOptions options;
    options.keep_id = true;
    options.replace = sync_personality_of(id);
    return pers_read(file, options) != nullptr;
}

int read_synced_record(FILE *file, char letter, uint32_t id, int flags)
{
    // clang-format off
    switch (letter) {
    case 'S': return show_read_cue(file, 0, nullptr, 1) != nullptr;
    case 's': return show_read_cue_reduced(file, 1) != nullptr;
    case 'C': return show_read_cue_stack_checked(file, 1);
    case 'F': return show_read_palette_checked(file, 1);
    case 'f': return show_read_palette_merge(file, 1);
    case 'G':
    case 'g': return show_read_group(file, 1) != nullptr;
    case 'B': return show_read_page(file, 1);
    case 'A': return show_read_text(file);
    case 'X': return show_read_fx(file, nullptr, 1);
    case 'W': return show_read_wave(file, 1, nullptr, 1, 0) != nullptr;
    case 'R': return show_read_grid(file, 0, 1);
    case 'M': return show_read_exec_grid(file, 1);
    case 'N': return show_read_exec_grid_items(file);
    case 'K': return show_read_key_macro(file, 1, 1);
    case 'Z': return show_read_view(file, 1);
    case 'P': return read_personality_in_place(file, id);
    case 'H': return show_read_item(file, 1);
    case 'L': return show_read_head(file, 1, flags & SYNC_UPDATE_ONLY);
    case 'D': return show_read_autom(file, 1, 1);
    case 'U': return show_read_curve(file, 1) != nullptr;
    case 'm': return show_read_metadata(file);
    case 'k': return show_read_marker_set(file, 1) != nullptr;
    case 'j': return show_read_globals(file, 1, 0);
    case 'Y': return show_read_settings(file, 1, 0, 1);
    case 'u': return show_read_users(file, 0);
    case 'y': return show_read_user_settings(file, 1);
    default:  return 0;
    }
    // clang-format on
}

// A local edit makes the group's grid at once. When the group came from another console, the grid is made
// once the patch is whole, unless a record of the grid comes as well.
void follow_group(uint32_t id)
{
    if (!sync_applying)
        group_grid_build(int(id), GROUP_GRID_ADD_HEADS);
    else
        groups_without_grid.insert(id);
}

void make_grids_of_groups()
{
    for (uint32_t id : std::exchange(groups_without_grid, {}))
        group_grid_build(int(id), GROUP_GRID_BUILD);
}

void follow_record(SyncKind kind, uint32_t id, int flags = 0)
{
    if (kind == SYNC_KIND_CUE) {
        pal_add_cue_refs(int(id));
    } else if (kind == SYNC_KIND_PALETTE) {
        // A palette that has just become a soft one isn't in the lists of the cues that use it yet.
        if (const Palette *palette = pal_by_id(int(id)); palette && (palette->flags & PALETTE_SOFT))
            pal_cue_refs_rebuild();
        pal_propagate_change(int(id), 1, sync_applying);
    } else if (kind == SYNC_KIND_GROUP) {
        if (!(flags & SYNC_REPLAY)) // undo steps have a record of the grid, too, so none is made
            follow_group(id);
        groups_came = true;
        vis_group_changed(int(id));
    } else if (kind == SYNC_KIND_GRID && id > USER_GRIDS) {
        groups_without_grid.erase(id - USER_GRIDS);
    } else if (kind == SYNC_KIND_PERSONALITY || kind == SYNC_KIND_HEAD) {
        engine_refresh_flags |= REFRESH_ITEMS;
        sync_reconfigure_pending = true;
    }
}

// True for an edit that is refused, as the object has changed since the state on which it was made.
bool is_stale_edit(const SyncCounter &counter, int flags, uint32_t change_count)
{
    if (flags & (SYNC_TO_SLAVES | SYNC_REPLAY) || !counter || counter.get() == change_count)
        return false;
    counter.set_ahead(true);
    return true;
}

// True for the master's answer to an edit when the object was edited again here meanwhile. Taking the answer
// would set the count back, and the next edit would be refused.
bool is_overtaken_echo(const SyncCounter &counter, int flags, uint32_t change_count)
{
    return (flags & (SYNC_TO_SLAVES | SYNC_REFUSED | SYNC_REPLAY)) == SYNC_TO_SLAVES && counter.is_ahead() &&
           change_count && change_count < counter.get();
}

// ---- Payloads ----

char open_payload(const char *payload, int length, int format)
{
    char token[rf_field_size] = "";
    rf_open_memory_read(payload, size_t(length), rf_format_version, format);
    return rf_begin_read(nullptr, "") && rf_read_token(nullptr, token) ? token[0] : 0;
}

bool is_edit_for_this_master(int flags)
{
    return master_active && flags & SYNC_TO_MASTER;
}

int apply_records(const char *payload, int length, int flags, uint32_t id, uint32_t change_count, int format)
{
    // On the master a follower's edit is an edit like any other, with all that comes of it.
    const QScopedValueRollback applying(sync_applying, !is_edit_for_this_master(flags));
    char token[rf_field_size] = {open_payload(payload, length, format)};
    int applied;
    do
        applied = sync_apply_record(nullptr, flags, token[0], id, change_count);
    while (applied && rf_read_token(nullptr, token));
    return applied;
}

// A personality may come without its last ';', and would swallow the journal's next record.
void write_closed_records(FILE *file, const char *payload, int length)
{
    fwrite(payload, 1, size_t(length), file);
    if (!QByteArray::fromRawData(payload, length).trimmed().endsWith(';'))
        fputs("\n;\n", file);
}

void refuse_edit(const SyncKindInfo *kind, uint32_t id)
{
    if (!kind || comms_current_link < 0)
        return;
    sync_send_state_to(comms_current_link, *kind, id, SYNC_TO_SLAVES | SYNC_REFUSED);
    comms_links[comms_current_link].refused.emplace(kind->kind, id);
    comms_send_hello(comms_current_link, 0); // the peer answers when it has heard of the refusal
}

// True for edits of a peer that hasn't heard yet that its last edit of this object was refused. They build on
// the refused one, and their change counts can fit by chance.
bool builds_on_refused(const SyncKindInfo *kind, uint32_t id, int flags)
{
    return kind && is_edit_for_this_master(flags) && comms_current_link >= 0 &&
           comms_links[comms_current_link].refused.contains({kind->kind, id});
}

// Takes a follower's edit into the master's show. sync_end_edit tells all followers, also the one that made
// the edit: only then does it count there.
void take_edit(const SyncKindInfo *kind, uint32_t id, const char *payload, int length)
{
    if (kind && kind->counter(id)) {
        sync_mark(kind->kind, id);
    } else { // an object that exists once in a show has no change count
        show_mark_changed();
        comms_sync_send_data(id, 0, payload, length, SYNC_TO_SLAVES | SYNC_NOT_TO_ORIGIN, id, "record");
        sync_journal_record([=](FILE *file) { write_closed_records(file, payload, length); });
        undo_close_step_deferred();
    }
    sync_end_edit();
}

int flags_of_message(const CommsMessage &message)
{
    const int flags = message.u16(10) & ~SYNC_REPLAY;
    // A master takes every record as an edit: nobody else may tell it what the show is.
    return master_active ? (flags & SYNC_UPDATE_ONLY) | SYNC_TO_MASTER : flags;
}

} // namespace

int sync_apply_record(FILE *file, int flags, char letter, uint32_t id, uint32_t change_count)
{
    const SyncKindInfo *kind = sync_kind_of_letter(letter);
    const SyncCounter before = kind ? kind->counter(id) : SyncCounter();
    if (is_stale_edit(before, flags, change_count) || is_overtaken_echo(before, flags, change_count) ||
        !read_synced_record(file, letter, id, flags))
        return 0;
    const SyncCounter counter = kind ? kind->counter(id) : SyncCounter();
    if (!counter)
        return 1;
    if (change_count)
        counter.set(change_count);
    counter.set_ahead(false);
    follow_record(kind->kind, id, flags);
    return 1;
}

int sync_apply_payload(uint32_t, uint32_t change_count, const char *payload, int length, int flags,
                       uint32_t id, int format)
{
    const SyncKindInfo *kind = sync_kind_of_letter(open_payload(payload, length, format));
    const bool sound = sync_records_are_sound(payload, length, id, format);
    if (!sound)
        log_printf(LEVEL_DEBUG, "Sync data for %u is damaged and dropped", id);
    const int applied = sound && !builds_on_refused(kind, id, flags) &&
                        apply_records(payload, length, flags, id, change_count, format);
    rf_open_memory_read(nullptr, 0, rf_format_version, format); // lets go of the message, which is freed soon

    if (is_edit_for_this_master(flags))
        applied ? take_edit(kind, id, payload, length) : refuse_edit(kind, id);
    else if (applied)
        show_mark_changed();
    if (comms_current_link < 0) // records of links are settled after the reading
        sync_settle();
    host_refresh_all();
    return applied;
}

int sync_apply_remove(int flags, int kind, uint32_t id, uint32_t change_count)
{
    const SyncKindInfo *info = sync_kind_info(kind);
    const SyncCounter counter = info && info->remove ? info->counter(id) : SyncCounter();
    if (!counter)
        return 0;
    const bool is_edit = is_edit_for_this_master(flags);
    int removed = 0;
    if (!builds_on_refused(info, id, flags) && !is_stale_edit(counter, flags, change_count)) {
        log_printf(LEVEL_DEBUG, "Sync Remove %i %i", kind, int(id));
        const QScopedValueRollback applying(sync_applying, !is_edit);
        sync_mark(info->kind, id);
        sync_note_gone(*info, id, counter.get());
        removed = info->remove(id);
        show_mark_changed();
    }
    if (removed && kind == SYNC_KIND_HEAD) {
        heads_were_removed = true;
        follow_record(SYNC_KIND_HEAD, id);
    }
    if (is_edit)
        removed ? sync_end_edit() : refuse_edit(info, id);
    return removed;
}

// ---- Messages --------------------------------------------------------------------------------------------

int sync_apply_data_message(int link, const CommsMessage &message)
{
    if (!message.holds(COMMS_SYNC_OVERHEAD))
        return 0;
    comms_links[link].heard = engine_tick;
    const char *payload = reinterpret_cast<const char *>(message.bytes) + COMMS_SYNC_RECORDS_AT;
    const uint32_t id = message.u32(24) ? message.u32(24) : message.u16(20);
    return sync_apply_payload(message.u32(12), message.u32(16), payload, message.length - COMMS_SYNC_OVERHEAD,
                              flags_of_message(message), id, message.u16(22));
}

int sync_apply_remove_message(int, const CommsMessage &message)
{
    const uint32_t id = message.u32(24) ? message.u32(24) : message.u16(14);
    return sync_apply_remove(flags_of_message(message), message.u16(12), id, message.u32(20));
}

// ---- Bulks -----------------------------------------------------------------------------------------------

int comms_on_bulk(int link, const CommsMessage &message)
{
    if (message.u16(10) & COMMS_BULK_END) {
        sync_bulk_in_progress = false;
    } else if (message.u16(10) & COMMS_BULK_BEGIN) {
        sync_bulk_in_progress = true;
        bulk_link = link;
    }
    return 1;
}

void sync_link_closed(int link)
{
    if (link != bulk_link)
        return;
    bulk_link = -1;
    sync_bulk_was_cut |= sync_bulk_in_progress;
    sync_bulk_in_progress = false;
    sync_settle();
}

void sync_settle()
{
    const QScopedValueRollback applying(sync_applying, true);
    const bool removed = std::exchange(heads_were_removed, false);
    if (!sync_bulk_in_progress && std::exchange(sync_reconfigure_pending, false)) {
        show_configure_after_load();
        engine_refresh_flags |= REFRESH_ITEMS;
    } else if (removed) { // removed heads have to leave the lists of heads
        // Links of dimmers stay as they are: new ones could go to other heads with the same number.
        const QScopedValueRollback links_stay(morph_in_progress, true);
        rebuildDmxMap();
    }
    if (!sync_bulk_in_progress) {
        make_grids_of_groups();
        if (std::exchange(groups_came, false))
            prog_groups_follow_patch();
        lamps_came_back();
    }
}
