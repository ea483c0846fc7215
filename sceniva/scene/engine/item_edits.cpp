#include "sceniva/scene/engine/item_edits.h"

#include <QRandomGenerator>
#include <QScopedValueRollback>

#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/placement.h"
#include "engine/showfile/records/head_record.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/edit_permission.h"
#include "sceniva/scene/engine/remote_items.h"

uint32_t vis_edit_count;

void vis_move_item(uint32_t id, const QVector3D &delta, bool with_children, bool second_flag, int frame)
{
    if (vis_may_move())
        item_move_relative(item_find(id), frame, with_children, second_flag, delta.x(), delta.y(), delta.z());
}

void vis_rotate_item(uint32_t id, const QVector3D &delta, bool with_children, int frame, bool second_flag)
{
    if (!vis_may_move())
        return;
    ++vis_edit_count;
    item_rotate_relative(item_find(id), frame, with_children, second_flag, delta.x(), delta.y(), delta.z());
}

// ---- Objects ----

bool vis_object_size_valid(const QVector3D &size)
{
    const auto valid = [](float side) { return side >= 0 && side <= OBJECT_SIZE_MAX; };
    return valid(size.x()) && valid(size.y()) && valid(size.z());
}

// Chooses a random id for the next item: the console and other visualisers may add items before they hear of
// this one, and must not take the same id.
void vis_choose_item_id()
{
    constexpr uint32_t choice = 1 << 14;
    item_choose_next_id(1 + QRandomGenerator::global()->bounded(choice));
}

static StageItem *add_untold(int category, uint32_t code)
{
    const QScopedValueRollback untold(sync_applying, true);
    vis_choose_item_id();
    return item_find(item_add_object(category, code, nullptr));
}

uint32_t vis_add_object(int category, uint32_t code, const QVector3D &size)
{
    StageItem *item = vis_object_size_valid(size) && vis_may_edit() ? add_untold(category, code) : nullptr;
    if (!item)
        return 0;
    ++vis_edit_count;
    item->code = code;
    item->width = size.x();
    item->height = size.y();
    item->length = size.z();
    sync_item_changed(item);
    return item->id;
}

void vis_delete_item(uint32_t id)
{
    StageItem *item = item_find(id);
    if (!item || !vis_may_edit())
        return;
    ++vis_edit_count;
    // Items on the deleted one are taken off, or they would hang on the next item that gets its id.
    for (StageItem *child = stage_items; child; child = child->next) {
        if (child != item && child->parent_id == int32_t(id)) {
            item_set_parent(child, 0);
            sync_item_changed(child);
        }
    }
    sync_item_removed(item);
    sync_kind_info(SYNC_KIND_ITEM)->remove(id);
}

// ---- Hanging heads ----

// The console raises the record's change count, too, so that the next edit fits even before its answer has
// come.
static void send_head_record(const HeadRecord &head)
{
    const SyncCounter counter = sync_kind_info(SYNC_KIND_HEAD)->counter(head.index);
    if (vis_console_synced() &&
        sync_send_record([&head](FILE *file) { show_write_head(file, &head); }, head.index, counter.get(),
                         SYNC_TO_MASTER | SYNC_UPDATE_ONLY, "head")) {
        counter.set(counter.get() + 1);
        counter.set_ahead(true);
    }
}

// Hanging sends the head's item, but the hang type is kept in its patch record.
static void hang_head(uint32_t id, const auto &hang)
{
    StageItem *item = item_find(id);
    if (!item || item->kind != ITEM_HEAD || !vis_may_edit())
        return;
    ++vis_edit_count;
    const HeadRecord *head = item_head_first_record(item);
    const uint32_t before = head ? head->layout_long : 0;
    hang(item);
    if (head && head->layout_long != before)
        send_head_record(*head);
}

void vis_fit_heads(std::span<const uint32_t> ids, uint32_t object_id, uint32_t hang_type)
{
    const int count = int(ids.size());
    for (int slot = 0; slot < count; ++slot)
        hang_head(ids[size_t(slot)],
                  [=](StageItem *item) { item_hang_on(item, object_id, slot, count, hang_type); });
}

void vis_set_hang_type(uint32_t id, uint32_t hang_type)
{
    hang_head(id, [=](StageItem *item) { item_transform_chain(item, hang_type, nullptr); });
}
