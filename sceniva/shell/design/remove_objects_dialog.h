// Lists the objects among the selected items, and removes them when the user agrees.
#pragma once

#include "sceniva/shell/design/items_tree_model.h"

#include <QDialog>

class RemoveObjectsDialog : public QDialog
{
    Q_OBJECT

public:
    RemoveObjectsDialog(const QItemSelection &selection, const ItemsTreeModel *model,
                        QWidget *parent = nullptr);

private slots:
    void onAccepted();

private:
    SelectedItems itemIds;
};
