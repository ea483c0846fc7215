// What Design Mode shows beside the plot: the tree of items, their properties, and the way to the dialogs.
//
// Its owner keeps the selection. A choice in the tree goes out as selectItems and deselectItems, and shows in
// the boxes when it comes back through setSelection.
#pragma once

#include "sceniva/shell/design/selected_items.h"

#include <QWidget>
#include <memory>

class ItemsBox;
class ItemsTreeModel;
class PropertiesBox;
class QDialog;

namespace Vis
{
class Room;
}

class DesignSidebar : public QWidget
{
    Q_OBJECT

public:
    explicit DesignSidebar(QWidget *parent = nullptr);

signals:
    void selectItems(const SelectedItems &ids);
    void deselectItems(const SelectedItems &ids);
    void selectSingleItem(uint32_t id); // an item that was just added

public slots:
    void setSelection(const SelectedItems &ids);
    void poll();
    void showAddObjectDialog();
    void showRemoveObjectDialog();
    void showAttachDialog();
    void updateItems(const SelectedItems &ids); // tells the console that these items were edited here
    void calibrateHeads();

private:
    void runForThisShow(QDialog *dialog);

    const std::shared_ptr<Vis::Room> room;
    ItemsTreeModel *const model;
    ItemsBox *const itemsBox;
    PropertiesBox *const propertiesBox;
};
