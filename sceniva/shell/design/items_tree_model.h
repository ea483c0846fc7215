// All stage items, each under the item that it is attached to. It shows the engine's list as it was at the
// last pollItems. An index has its item's id as its internal id.
#pragma once

#include "sceniva/shell/design/selected_items.h"

#include <QAbstractItemModel>
#include <QItemSelection>
#include <map>
#include <unordered_map>

struct ItemRow {
    uint32_t id = 0;
    QString name;
    bool isHead = false;
    bool isTruss = false;      // has the corners that hang types choose from
    bool isHangTarget = false; // what hangs on it is best placed along it
    int32_t hangType = 0;      // of a head: a value of item_hang_positions
};

class ItemsTreeModel : public QAbstractItemModel
{
    Q_OBJECT

public:
    explicit ItemsTreeModel(QObject *parent = nullptr);

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

    static SelectedItems idsOf(const QItemSelection &selection);

    // Null when there is none. Valid until the next poll.
    const ItemRow *findRow(uint32_t id) const;
    const ItemRow *findParentRow(uint32_t id) const;

    // What isn't in the model counts as a head, which nobody may remove.
    std::pair<QString, bool> nameAndHeadFlag(const QModelIndex &index) const;
    std::pair<QModelIndex, ItemRow> indexAndRow(uint32_t id) const;
    std::vector<ItemRow> attachTargets() const; // "Unattached", then the objects by name
    SelectedItems withDescendants(uint32_t id) const;

public slots:
    void pollItems();

private:
    using Parents = std::map<uint32_t, uint32_t>;
    using Children = std::map<uint32_t, std::vector<ItemRow>>; // under 0: the top level

    const std::vector<ItemRow> &rowsUnder(uint32_t id) const;
    QModelIndex indexOf(uint32_t id) const;
    void updateRows(const Children &fresh);

    Parents parentOf;
    Children children;
    std::unordered_map<uint32_t, int> rowNumbers;
};
