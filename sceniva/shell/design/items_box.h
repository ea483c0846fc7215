// The tree of stage items with its buttons.
#pragma once

#include "sceniva/shell/design/items_tree_model.h"

#include <QGroupBox>
#include <QPointer>
#include <set>

class QPushButton;
class QTreeView;

class ItemsBox : public QGroupBox
{
    Q_OBJECT

public:
    explicit ItemsBox(QWidget *parent = nullptr);

    void setModel(ItemsTreeModel *model);
    QItemSelection selection() const;

signals:
    // What the user did in the tree.
    void selectItems(const SelectedItems &ids);
    void deselectItems(const SelectedItems &ids);
    void addButtonClicked();
    void removeButtonClicked();
    void attachButtonClicked();

public slots:
    void setSelection(const SelectedItems &ids);

private slots:
    void onTreeSelectedChanged(const QItemSelection &selected, const QItemSelection &deselected);

private:
    void selectRows();
    void restoreAfterReset();

    QPointer<ItemsTreeModel> model;
    QTreeView *const tree;
    QPushButton *const removeButton;
    QPushButton *const attachButton;

    // The tree's view forgets which items are selected and expanded whenever an item comes, goes or is
    // attached elsewhere, so both are kept here.
    SelectedItems selectedIds;
    std::set<uint32_t> expandedIds;
    bool selectingRows = false;
};
