/*
 * Shows the stage items as a tree and keeps it in step with a selection that is held elsewhere.
 * What the user marks goes out as item ids and comes back through setSelection, which touches the
 * tree only if that shows other items. A model reset wipes the view, so the selected and expanded
 * ids are remembered here and put back after it.
 */
#include "sceniva/shell/design/items_box.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTreeView>

ItemsBox::ItemsBox(QWidget *parent)
    : QGroupBox(tr("Items"), parent), tree(new QTreeView), removeButton(new QPushButton(tr("Remove"))),
      attachButton(new QPushButton(tr("Attach")))
{
    tree->setHeaderHidden(true);
    tree->setAnimated(true);
    tree->setUniformRowHeights(true);
    tree->setSelectionBehavior(QAbstractItemView::SelectRows);
    tree->setSelectionMode(QAbstractItemView::ExtendedSelection);
    tree->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Expanding);
    // The item's id is remembered rather than the index, which a model reset makes useless.
    connect(tree, &QTreeView::expanded, this,
            [this](const QModelIndex &index) { expandedIds.insert(uint32_t(index.internalId())); });
    connect(tree, &QTreeView::collapsed, this,
            [this](const QModelIndex &index) { expandedIds.erase(uint32_t(index.internalId())); });

    auto *addButton = new QPushButton(tr("Add"));
    removeButton->setEnabled(false);
    attachButton->setEnabled(false);
    connect(addButton, &QPushButton::clicked, this, &ItemsBox::addButtonClicked);
    connect(removeButton, &QPushButton::clicked, this, &ItemsBox::removeButtonClicked);
    connect(attachButton, &QPushButton::clicked, this, &ItemsBox::attachButtonClicked);

    auto *buttons = new QWidget;
    buttons->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
    auto *row = new QHBoxLayout(buttons);
    row->setContentsMargins(0, 0, 0, 0);
    for (QPushButton *button : {addButton, removeButton, attachButton}) {
        row->addWidget(button);
    }
    row->addStretch();

    auto *column = new QVBoxLayout(this);
    column->addWidget(tree);
    column->addWidget(buttons);
}

void ItemsBox::setModel(ItemsTreeModel *items)
{
    model = items;
    // The view connects itself to modelReset in this call, ahead of the connect below. Slots run
    // in the order of their connection, so restoreAfterReset finds a view that has already reset
    // itself.
    tree->setModel(model);
    if (model) {
        connect(tree->selectionModel(), &QItemSelectionModel::selectionChanged, this,
                &ItemsBox::onTreeSelectedChanged, Qt::UniqueConnection);
        connect(model, &ItemsTreeModel::modelReset, this, &ItemsBox::restoreAfterReset, Qt::UniqueConnection);
    }
}

QItemSelection ItemsBox::selection() const
{
    return model ? tree->selectionModel()->selection() : QItemSelection();
}

void ItemsBox::onTreeSelectedChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    // With item 5 selected, a click on 7 sends selectItems with 7, then deselectItems with 5.
    // Changes that selectRows makes are not the user's and stay in here.
    if (!selectingRows) {
        emit selectItems(ItemsTreeModel::idsOf(selected));
        emit deselectItems(ItemsTreeModel::idsOf(deselected));
    }
}

void ItemsBox::setSelection(const SelectedItems &ids)
{
    if (!model) {
        return;
    }
    selectedIds = ids;
    removeButton->setEnabled(
        std::ranges::any_of(ids, [this](uint32_t id) { return !model->indexAndRow(id).second.isHead; }));
    attachButton->setEnabled(!ids.empty());

    // The user's own selection comes back here. Selecting it anew would break a Shift or drag selection.
    const SelectedItems shown = ItemsTreeModel::idsOf(selection());
    // Compared as sets, since the order may differ: 3, 5 and 5, 3 are the same selection.
    if (std::set(shown.begin(), shown.end()) != std::set(ids.begin(), ids.end())) {
        selectRows();
    }
}

// Neighbours share a range: Qt compares every range with every other.
void ItemsBox::selectRows()
{
    QItemSelection ranges;
    for (const uint32_t id : selectedIds) {
        const QModelIndex index = model->indexAndRow(id).first;
        if (!index.isValid()) {
            continue;
        }
        // Rows 2, 3, 4 and 6 of one parent become the ranges 2 to 4 and 6. Only the last range can
        // grow, so ids in another order give more ranges but select the same rows.
        if (!ranges.isEmpty() && ranges.last().parent() == index.parent() &&
            ranges.last().bottom() + 1 == index.row()) {
            ranges.last() = QItemSelectionRange(ranges.last().topLeft(), index);
        } else {
            ranges.append(QItemSelectionRange(index));
        }
    }
    const QScopedValueRollback selecting(selectingRows, true);
    tree->selectionModel()->clearSelection(); // by itself, which spares comparing old and new ranges
    tree->selectionModel()->select(ranges, QItemSelectionModel::Select | QItemSelectionModel::Rows);
    if (!ranges.isEmpty()) {
        // scrollTo opens the rows above the item, and would stop short while they are still sliding open.
        tree->setAnimated(false);
        tree->scrollTo(ranges.last().bottomRight());
        tree->setAnimated(true);
    }
}

void ItemsBox::restoreAfterReset()
{
    // Expanding a row makes the view emit expanded, which inserts into expandedIds, so the loop
    // walks a set that was taken out of it. Ids of items that are gone give an invalid index and
    // so drop out.
    for (const uint32_t id : std::exchange(expandedIds, {})) {
        tree->expand(model->indexAndRow(id).first);
    }
    selectRows();
}
