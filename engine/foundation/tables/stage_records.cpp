// Stage items, and what belongs to the patch and its channels.
#include "engine/dmxnet/devices/net_port.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/patch/curves.h"
#include "engine/patch/items/items.h"
#include "engine/patch/live_copy.h"
#include "engine/programmer/saved_selection.h"
#include "engine/showfile/safe/undo_record.h"

StageItem *alloc_item()
{
    auto *item = new_record<StageItem>("item");
    if (!item)
        return nullptr;
    item->style = 1;
    item->change_count = 1;
    return item;
}

void free_item(StageItem *item)
{
    if (!item)
        return;
    // The text is a block of its own, owned by the item, and must be freed while the item can
    // still be read.
    free_text(item->text);
    free(item);
}

Curve *alloc_curve(int id)
{
    auto *curve = new_record<Curve>("curve");
    if (curve)
        curve->id = uint16_t(id);
    return curve;
}

void free_curve(Curve *curve)
{
    free(curve);
}

NetPort *alloc_net_ports(uint32_t count)
{
    // Null can mean that none were asked for, that the count is over 65535, or that memory ran
    // out. A caller that must tell these apart has to look at its count.
    return count && count <= UINT16_MAX ? new_array<NetPort>(count, "net port") : nullptr;
}

void free_net_ports(NetPort *ports)
{
    free(ports);
}

LiveCopy *alloc_live_copy(uint32_t entry_count, uint32_t map_count, uint32_t map_size)
{
    // Multiplied in 64 bits: 70000 maps of 70000 bytes are 4900000000, which would wrap in 32 bits
    // and slip past the size limit.
    const uint64_t map_bytes = uint64_t(map_count) * map_size;
    auto *copy = new_record<LiveCopy>("live copy", array_bytes<LiveCopyEntry>(entry_count) +
                                                       array_bytes<uint8_t>(map_bytes));
    if (!copy)
        return nullptr;
    BlockArrays arrays(copy);
    copy->entry_count = entry_count;
    // The entries come first and the maps follow at the next multiple of 8. The maps pointer is
    // null when either the map count or the map size is 0.
    copy->entries = arrays.take<LiveCopyEntry>(entry_count);
    copy->map_count = map_count;
    copy->map_size = map_size;
    copy->maps = arrays.take<uint8_t>(map_bytes);
    return copy;
}

UndoRecord *alloc_undo()
{
    // The length is fixed at the moment of allocation and is not stored here. If channel_count
    // grew later, a loop up to it would run past the entries of an older record.
    const auto slots = uint64_t(channel_count);
    auto *record = new_record<UndoRecord>("undo", array_bytes<UndoEntry>(slots));
    if (record)
        record->entries = BlockArrays(record).take<UndoEntry>(slots);
    return record;
}

void free_undo(UndoRecord *record)
{
    if (!record)
        return;
    // The scene is a member of the record, not a block of its own, so only its contents are freed.
    // This must come before the record goes.
    free_scene_contents(&record->scene);
    free(record);
}

SaveSelect *alloc_save_select()
{
    // A channel number can be used directly as an index, from 0 to channel_count - 1.
    const auto slots = uint64_t(channel_count);
    auto *record = new_record<SaveSelect>("save select", array_bytes<uint32_t>(slots));
    if (record)
        record->heads = BlockArrays(record).take<uint32_t>(slots);
    return record;
}
