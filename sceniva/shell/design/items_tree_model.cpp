/*
 * Copies the engine's linked list of stage items into a tree that Qt views can show. Each poll
 * builds the tree afresh, mends parent links that lead nowhere, and compares the result with what
 * is held: if the same ids sit in the same places, rows are refreshed where they are, otherwise
 * the whole model is reset. The maps for parents, children and row numbers must always change
 * together, because lookups go from one to the other. Id 0 stands for the top level and is also
 * the internal id of an invalid index, so the root needs no special case.
 */
#include "sceniva/shell/design/items_tree_model.h"

#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "sceniva/scene/room/name_text.h"

#include <algorithm>

namespace
{

// An item of any other kind still gets a row, with an empty name, so that what hangs on it can be
// reached.
ItemRow rowOfItem(const StageItem &item)
{
    ItemRow row;
    row.id = item.id;
    if (item.kind == ITEM_HEAD) {
        // The record of the whole head: those of its cells have other numbers.
        const HeadRecord *head = head_patched_record(item.head_index);
        // Set even when there is no record. The row then shows the item's own number with no name,
        // as in "12: ".
        row.isHead = true;
        row.name = QString("%1: %2")
                       .arg(head ? head->head_number : item.head_number)
                       .arg(head ? vis_name_text(head->name) : QString());
        row.hangType = head ? int32_t(head->layout_long) : 0;
    } else if (item.kind == ITEM_OBJECT) {
        row.name = vis_name_text(item.name);
        row.isTruss = item_has_hang_corners(&item);
        row.isHangTarget = item_is_hung_along(&item);
    }
    return row;
}

// Parents come from files and consoles: one may be gone, or they may form a ring. No row would lead to such
// items, so the item where the way up ends goes to the top level.
void liftUnreachable(std::map<uint32_t, uint32_t> &parentOf)
{
    std::unordered_map<uint32_t, uint32_t> reachedFrom;
    for (auto start = parentOf.begin(); start != parentOf.end(); ++start) {
        // Each walk goes up from one item and notes which start reached each item first. Meeting
        // an item of the same walk means a ring: with 1 on 2, 2 on 3 and 3 on 1, the walk from 1
        // finds 1 again at 3, so 3 goes to the top level. Meeting one of an earlier walk ends the
        // loop, as the way up from there is already settled.
        for (auto step = start; step->second && reachedFrom.emplace(step->first, start->first).second;) {
            const auto above = parentOf.find(step->second);
            const auto seen = reachedFrom.find(step->second);
            if (above == parentOf.end() || (seen != reachedFrom.end() && seen->second == start->first)) {
                step->second = 0;
            } else {
                step = above;
            }
        }
    }
}

} // namespace

ItemsTreeModel::ItemsTreeModel(QObject *parent) : QAbstractItemModel(parent)
{
    pollItems();
}

// ---- Following the engine --------------------------------------------------------------------------------

void ItemsTreeModel::pollItems()
{
    Parents parents;
    std::vector<const StageItem *> listed;
    for (const StageItem *item = stage_items; item; item = item->next) {
        // Id 0 is taken by the top level. Of items with the same id only the first in the list
        // gets a row, since all lookups go by id.
        if (item->id && parents.emplace(item->id, uint32_t(item->parent_id)).second) {
            listed.push_back(item);
        }
    }
    liftUnreachable(parents);
    Children fresh;
    for (const StageItem *item : listed) {
        fresh[parents[item->id]].push_back(rowOfItem(*item));
    }

    // The order of the rows counts too. Attaching, adding, removing or reordering an item
    // therefore leads to a reset, a new name doesn't.
    const auto sameIds = [](const auto &a, const auto &b) {
        return a.first == b.first && std::ranges::equal(a.second, b.second, {}, &ItemRow::id, &ItemRow::id);
    };
    if (std::ranges::equal(children, fresh, sameIds)) {
        updateRows(fresh);
        return;
    }
    beginResetModel();
    parentOf = std::move(parents);
    children = std::move(fresh);
    rowNumbers.clear();
    for (const auto &[parentId, rows] : children) {
        for (size_t i = 0; i < rows.size(); i++) {
            rowNumbers[rows[i].id] = int(i);
        }
    }
    endResetModel();
}

// Whole rows are taken: in another show the same id may be another kind of item.
void ItemsTreeModel::updateRows(const Children &fresh)
{
    for (auto &[parentId, rows] : children) {
        // Can't fail: pollItems has just found the same parents and ids in both maps.
        const std::vector<ItemRow> &now = fresh.at(parentId);
        for (size_t i = 0; i < rows.size(); i++) {
            // Only a new name or hang type is announced to the views; the flags are taken over
            // silently.
            const bool changed = rows[i].name != now[i].name || rows[i].hangType != now[i].hangType;
            rows[i] = now[i];
            if (changed) {
                emit dataChanged(indexOf(rows[i].id), indexOf(rows[i].id));
            }
        }
    }
}

// ---- For views -------------------------------------------------------------------------------------------

const std::vector<ItemRow> &ItemsTreeModel::rowsUnder(uint32_t id) const
{
    static const std::vector<ItemRow> none;
    const auto found = children.find(id);
    return found == children.end() ? none : found->second;
}

QModelIndex ItemsTreeModel::indexOf(uint32_t id) const
{
    const auto found = rowNumbers.find(id);
    // Id 0 never has a row number, so the parent of a top-level item comes out as the invalid
    // index that Qt expects.
    return found == rowNumbers.end() ? QModelIndex() : createIndex(found->second, 0, quintptr(id));
}

QModelIndex ItemsTreeModel::index(int row, int column, const QModelIndex &parent) const
{
    const std::vector<ItemRow> &rows = rowsUnder(uint32_t(parent.internalId()));
    // A negative row turns into a huge size_t, so this one comparison rejects it as well.
    const bool exists = size_t(row) < rows.size() && column == 0;
    return exists ? createIndex(row, column, quintptr(rows[size_t(row)].id)) : QModelIndex();
}

QModelIndex ItemsTreeModel::parent(const QModelIndex &index) const
{
    const auto found = parentOf.find(uint32_t(index.internalId()));
    return found == parentOf.end() ? QModelIndex() : indexOf(found->second);
}

int ItemsTreeModel::rowCount(const QModelIndex &parent) const
{
    return int(rowsUnder(uint32_t(parent.internalId())).size());
}

QVariant ItemsTreeModel::data(const QModelIndex &index, int role) const
{
    const ItemRow *row = role == Qt::DisplayRole ? findRow(uint32_t(index.internalId())) : nullptr;
    return row ? row->name : QVariant();
}

// ---- Lookups ---------------------------------------------------------------------------------------------

SelectedItems ItemsTreeModel::idsOf(const QItemSelection &selection)
{
    SelectedItems ids;
    for (const QModelIndex &index : selection.indexes()) {
        ids.push_back(uint32_t(index.internalId()));
    }
    return ids;
}

const ItemRow *ItemsTreeModel::findRow(uint32_t id) const
{
    const auto found = parentOf.find(id);
    return found == parentOf.end() ? nullptr : &rowsUnder(found->second)[size_t(rowNumbers.at(id))];
}

const ItemRow *ItemsTreeModel::findParentRow(uint32_t id) const
{
    const auto found = parentOf.find(id);
    return found == parentOf.end() ? nullptr : findRow(found->second);
}

std::pair<QString, bool> ItemsTreeModel::nameAndHeadFlag(const QModelIndex &index) const
{
    const ItemRow *row = findRow(uint32_t(index.internalId()));
    return row ? std::pair(row->name, row->isHead) : std::pair(QString(), true);
}

std::pair<QModelIndex, ItemRow> ItemsTreeModel::indexAndRow(uint32_t id) const
{
    const ItemRow *row = findRow(id);
    // The row is a copy, so unlike the pointer from findRow it can be kept beyond the next poll.
    return {indexOf(id), row ? *row : ItemRow()};
}

std::vector<ItemRow> ItemsTreeModel::attachTargets() const
{
    std::vector<ItemRow> targets = {{0, tr("Unattached")}};
    for (const auto &[parentId, rows] : children) {
        std::ranges::copy_if(rows, std::back_inserter(targets),
                             [](const ItemRow &row) { return !row.isHead; });
    }
    // The sort starts behind "Unattached", which has to stay first.
    std::stable_sort(targets.begin() + 1, targets.end(),
                     [](const ItemRow &a, const ItemRow &b) { return a.name < b.name; });
    return targets;
}

// Gives the item with all that hangs on it. The loop ends, since pollItems has opened all rings of items that
// hang on each other.
SelectedItems ItemsTreeModel::withDescendants(uint32_t id) const
{
    SelectedItems ids = {id};
    // The list grows while it is walked, so it is indexed: push_back may move the elements. With 2
    // and 3 on 1, and 4 on 2, it goes from 1 to 1, 2, 3 and then to 1, 2, 3, 4.
    for (size_t i = 0; i < ids.size(); i++) {
        for (const ItemRow &row : rowsUnder(ids[i])) {
            ids.push_back(row.id);
        }
    }
    return ids;
}
