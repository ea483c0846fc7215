#include "engine/undo/positions.h"

#include <cstring>
#include <utility>

#include "engine/comms/sync/kinds.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/curves.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/views.h"

namespace
{

struct PositionTable {
    const char *letters;
    int sync_kind;
    uint32_t highest_id;
};

constexpr uint32_t HIGHEST_PERSONALITY = 202;

constexpr PositionTable position_tables[] = {
    {"Z", SYNC_KIND_VIEW, VIEW_MAX},
    {"K", SYNC_KIND_KEY_MACRO, KEY_MACRO_MAX},
    {"U", SYNC_KIND_CURVE, USER_CURVES},
    {"P", SYNC_KIND_PERSONALITY, HIGHEST_PERSONALITY},
    {"L", SYNC_KIND_HEAD, HEAD_NUMBER_MAX},
    {"H", SYNC_KIND_ITEM, ITEM_MAX_ID},
    {"Ff", SYNC_KIND_PALETTE, PALETTE_REF | PALETTE_BEAM | PALETTE_INDEX_MASK},
    {"Gg", SYNC_KIND_GROUP, GROUP_MAX},
    {"W", SYNC_KIND_WAVE, WAVE_MAX},
    {"Ss", SYNC_KIND_CUE, CUE_MAX},
    {"X", SYNC_KIND_FX, FX_MAX},
    {"C", SYNC_KIND_STACK, STACK_MAX},
    {"A", SYNC_KIND_TEXT, TEXT_MAX},
    {"B", SYNC_KIND_PAGE, PAGE_MAX},
    {"R", SYNC_KIND_GRID, GRID_MAX},
    {"M", SYNC_KIND_EXEC_GRID, EXEC_GRID_MAX},
    {"N", 0, UINT32_MAX},
    {"D", SYNC_KIND_AUTOMATION, AUTOMATION_MAX},
    {"u", 0, USER_SLOTS - 1},
    {"k", SYNC_KIND_MARKER_SET, MARKER_SET_MAX},
};

constexpr uint32_t CELL_GRID_MASK = 0xFFFF;

size_t slot_of(const UndoObject &object)
{
    if (object.letter() == 'N')
        return (object.id >> 16) * (EXEC_GRID_MAX + 1) + (object.id & CELL_GRID_MASK);
    return object.id;
}

bool belongs_to(const UndoIndexEntry &entry, const PositionTable &table)
{
    return entry.letter() == 'x' ? table.sync_kind && table.sync_kind == entry.upper_half()
                                 : strchr(table.letters, entry.letter()) != nullptr;
}

} // namespace

char UndoObject::letter() const
{
    return position_tables[table].letters[0];
}

int UndoObject::sync_kind() const
{
    return position_tables[table].sync_kind;
}

std::optional<UndoObject> undo_object_of(const UndoIndexEntry &entry)
{
    const auto *table = std::ranges::find_if(
        position_tables, [&](const PositionTable &row) { return belongs_to(entry, row); });
    if (table == std::end(position_tables) || entry.id > table->highest_id ||
        (entry.letter() == 'N' && (entry.id & CELL_GRID_MASK) > EXEC_GRID_MAX))
        return std::nullopt;
    // Records name a palette with or without this bit.
    const uint32_t id = table->sync_kind == SYNC_KIND_PALETTE ? entry.id | PALETTE_REF : entry.id;
    return UndoObject{int(table - position_tables), id};
}

uint32_t UndoPositionTables::exchange(const UndoIndexEntry &entry, uint32_t position)
{
    const auto object = undo_object_of(entry);
    if (!object)
        return 0;
    std::vector<uint32_t> &table = tables[size_t(object->table)];
    const size_t slot = slot_of(*object);
    if (slot >= table.size())
        table.resize(slot + 1);
    return std::exchange(table[slot], position);
}

void UndoPositionTables::undo_fill_positions(const UndoIndex &base, const UndoIndex &journal)
{
    tables.resize(std::size(position_tables));
    for (std::vector<uint32_t> &table : tables)
        table.clear();
    replaced.clear();
    for (const UndoIndexEntry &entry : base)
        exchange(entry, entry.offset);
    move_to(journal, journal.size());
}

void UndoPositionTables::move_to(const UndoIndex &journal, size_t entry)
{
    while (place() < entry) {
        const UndoIndexEntry &next = journal[place()];
        replaced.push_back(exchange(next, next.letter() == 'x' ? 0 : next.offset | UNDO_IN_JOURNAL));
    }
    for (; place() > entry; replaced.pop_back())
        exchange(journal[place() - 1], replaced.back());
}

uint32_t UndoPositionTables::undo_lookup_position(const UndoObject &object) const
{
    const std::vector<uint32_t> &table = tables[size_t(object.table)];
    const size_t slot = slot_of(object);
    const uint32_t position = slot < table.size() ? table[slot] : 0;
    if (object.letter() != 'N')
        return position;
    // The record of an execute grid empties the grid, so only cells that were recorded after it count.
    const uint32_t grid = undo_lookup_position(*undo_object_of({'M', object.id & CELL_GRID_MASK, 0}));
    return grid && position > grid ? position : 0;
}
