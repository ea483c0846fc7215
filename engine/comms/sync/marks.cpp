// The objects that an edit has touched. When the edit is whole, other consoles and the undo journal hear of
// them.

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/sending.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/groups.h"

uint32_t patch_change_count = 1;

namespace
{

// An object's place in sync_kinds, then its id. Sorted by these keys, objects stand as in a show file: each
// behind what it refers to.
using ObjectKey = uint64_t;

struct Touched {
    ObjectKey key;
    uint32_t count; // the change count before the edit, as other consoles know it

    const SyncKindInfo &kind() const { return sync_kinds()[key >> 32]; }
    uint32_t id() const { return uint32_t(key); }
    SyncCounter counter() const { return kind().counter(id()); }
    bool is(SyncKind wanted) const { return kind().kind == wanted; }
};

std::unordered_map<ObjectKey, uint32_t> marks;

// A visualiser shows what its console has. It makes no edits but those of stage items, which go out at once.
bool only_watches()
{
    return show_data_sync_ip && !is_slave && !master_active;
}

// A personality that was just loaded for edited heads is new to the other consoles, and has to get there
// before the heads.
void mark_new_personality(const Personality *personality)
{
    if (personality && personality->sync_state != int32_t(SYNC_STATE_AHEAD))
        sync_mark(SYNC_KIND_PERSONALITY, personality->id);
}

void mark_personalities_of_heads()
{
    std::vector<const Personality *> used;
    for (const auto &[key, count] : marks) {
        const Touched touched = {key, count};
        const HeadRecord *record = touched.is(SYNC_KIND_HEAD) ? head_patched_record(touched.id()) : nullptr;
        if (record && std::ranges::find(used, record->personality) == used.end())
            used.push_back(record->personality);
    }
    for (const Personality *personality : used) {
        mark_new_personality(personality->element_person);
        mark_new_personality(personality);
    }
}

std::vector<Touched> take_marks()
{
    mark_personalities_of_heads();
    std::vector<Touched> all;
    for (const auto &[key, count] : std::exchange(marks, {}))
        all.push_back({key, count});
    std::ranges::sort(all, {}, &Touched::key);
    // Slaves tell nothing of heads: only the master changes the patch.
    if (is_slave)
        std::erase_if(all, [](const Touched &touched) { return touched.is(SYNC_KIND_HEAD); });
    return all;
}

bool is_in_journal(const Touched &touched)
{
    if (!touched.is(SYNC_KIND_ITEM))
        return true;
    StageItem *item = item_find(touched.id());
    return !item || !(item_top_parent(item)->flags & ITEM_FLAG_MARK);
}

void tell_change(const Touched &touched, const SyncCounter &counter)
{
    const SyncKindInfo &kind = touched.kind();
    const uint32_t id = touched.id();
    const uint32_t edited = std::max({touched.count, counter.get(), sync_count_when_gone(kind, id)});
    counter.set(edited + 1);
    counter.set_ahead(true);
    const auto write = [&](FILE *file) {
        if (file && touched.is(SYNC_KIND_HEAD))
            undo_note_lamp(id);
        kind.write(file, id);
    };
    sync_send_record(write, id, is_slave ? edited : edited + 1, sync_own_direction(), kind.name);
    // An object may have nothing to write, like a grid without cells. The undo journal then gets a removal.
    if (is_in_journal(touched) && !sync_journal_record(write))
        sync_journal_removal(kind.kind, id, edited);
}

void tell_removal(const Touched &touched)
{
    const SyncKind kind = touched.kind().kind;
    sync_note_gone(touched.kind(), touched.id(), touched.count);
    comms_sync_send_remove_msg(sync_own_direction(), kind, touched.id(), std::max(touched.count, 1u), 0);
    sync_journal_removal(kind, touched.id(), touched.count);
}

void tell(const std::vector<Touched> &all)
{
    const auto removals = [&](auto first, auto last, bool heads) {
        for (; first != last; ++first)
            if (first->is(SYNC_KIND_HEAD) == heads && !first->counter())
                tell_removal(*first);
    };
    // Heads go first, to make room. Any other object goes last, when nothing refers to it any more.
    removals(all.begin(), all.end(), true);
    for (const Touched &touched : all)
        if (const SyncCounter counter = touched.counter())
            tell_change(touched, counter);
    removals(all.rbegin(), all.rend(), false);
}

} // namespace

void sync_mark(SyncKind kind, uint32_t id)
{
    if (sync_applying)
        return;
    const SyncKindInfo *info = sync_kind_info(kind);
    if (const auto [mark, is_new] = marks.try_emplace(ObjectKey(info - sync_kinds().data()) << 32 | id);
        is_new)
        mark->second = info->counter(id).get();
    show_mark_changed();
    if (!sync_keeps_journal())
        return;
    if (undo_position) // a new edit drops the steps that were undone
        undo_journal_prepare();
    undo_close_step_deferred();
}

void sync_end_edit()
{
    if (sync_applying)
        return;
    patch_rebuild_if_changed(); // changes that follow from those of heads are part of the edit
    if (only_watches()) {
        marks.clear();
        return;
    }
    group_make_pending_person_groups();
    if (marks.empty())
        return;
    const std::vector<Touched> all = take_marks();
    const bool has_heads =
        std::ranges::any_of(all, [](const Touched &touched) { return touched.is(SYNC_KIND_HEAD); });
    const bool in_bulk = has_heads && master_active && sync_has_followers();
    if (in_bulk)
        comms_send_bulk(-1, COMMS_BULK_BEGIN);
    tell(all);
    if (in_bulk)
        comms_send_bulk(-1, COMMS_BULK_END);
}

void sync_mark_head_changed(int index)
{
    sync_mark(SYNC_KIND_HEAD, uint32_t(index));
}

void sync_patch_edited()
{
    ++patch_change_count;
}

void sync_patch_changed()
{
    ++patch_change_count;
    CommsDraft(COMMS_CHANGE_COUNTS)
        .u16(10, SYNC_TO_SLAVES | SYNC_PATCH_CHANGED)
        .u32(20, patch_change_count)
        .send_where(comms_link_follows);
}
