/*
 * Splits a tree selection into objects and heads, lists the objects by name and asks before
 * deleting them. The constructor gathers names and ids in one pass; OK closes the dialog and then
 * deletes by those ids, while Cancel deletes nothing.
 */
#include "sceniva/shell/design/remove_objects_dialog.h"

#include "sceniva/scene/engine/item_edits.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>

RemoveObjectsDialog::RemoveObjectsDialog(const QItemSelection &selection, const ItemsTreeModel *model,
                                         QWidget *parent)
    : QDialog(parent)
{
    setObjectName("RemoveObjectsDialog");
    setWindowTitle(tr("Remove Items"));
    auto *itemsList = new QListWidget;
    itemsList->setObjectName("itemsList");
    itemsList->setSelectionMode(QAbstractItemView::NoSelection); // all of them go
    // Ids are kept rather than indexes, since a QModelIndex holds good only until its model
    // changes. Heads get neither a row nor an id.
    for (const QModelIndex &index : selection.indexes()) {
        if (const auto [name, isHead] = model->nameAndHeadFlag(index); !isHead) {
            itemsList->addItem(name);
            itemIds.push_back(uint32_t(index.internalId()));
        }
    }

    auto *buttonBox = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // Slots run in the order of their connection, so the dialog has closed before the items go.
    connect(buttonBox, &QDialogButtonBox::accepted, this, &RemoveObjectsDialog::onAccepted);

    auto *column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("Are you sure you wish to delete the following items?")));
    column->addWidget(itemsList);
    column->addWidget(new QLabel(tr("Heads must be deleted from the Patch window.")));
    column->addWidget(buttonBox);
    resize(sizeHint().expandedTo({427, 332}));
}

void RemoveObjectsDialog::onAccepted()
{
    for (const uint32_t id : itemIds) {
        vis_delete_item(id);
    }
}
