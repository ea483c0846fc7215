// Attaches the selected items to one object or detaches them, and spreads the heads among them along it.
#pragma once

#include "sceniva/shell/design/items_tree_model.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QListWidget;

class AttachDialog : public QDialog
{
    Q_OBJECT

public:
    AttachDialog(const QItemSelection &selection, const ItemsTreeModel *model, QWidget *parent = nullptr);

    void attachItems();

signals:
    void itemsChanged(const SelectedItems &ids);

private slots:
    void pollAttachObject();

private:
    void makeForm(const QString &names);
    void listTargets(const ItemsTreeModel &model);
    const ItemRow *chosenTarget() const;

    const SelectedItems itemIds;
    std::vector<ItemRow> targets; // the rows of the list
    QListWidget *const targetList;
    QCheckBox *const fitHeadsCheckBox;
    QComboBox *const hangTypeCombo;
};
