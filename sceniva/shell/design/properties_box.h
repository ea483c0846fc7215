// Shows and edits the name, the hang type, the position and the rotation of the selected items. Moves and
// turns go to the console; the poll after its answer shows them.
#pragma once

#include "engine/show/items/items.h"
#include "sceniva/shell/design/items_tree_model.h"
#include "sceniva/shell/design/placement_edits.h"

#include <QGroupBox>
#include <QPointer>
#include <array>
#include <optional>
#include <set>

class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;

class PropertiesBox : public QGroupBox
{
    Q_OBJECT

public:
    explicit PropertiesBox(QWidget *parent = nullptr);

    void setModel(ItemsTreeModel *model);

signals:
    void itemsChanged(const SelectedItems &ids);
    void relativeTransformsChanged(bool relative);

public slots:
    void setSelection(const SelectedItems &ids);
    void poll();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private slots:
    void alterHangType(int hangTypeIndex);
    void posEditChanged(int index);
    void rotEditChanged(int index);
    void nameEditChanged();
    void setRelativeTransforms(bool relative);

private:
    static constexpr int AXES = 3;

    struct AxisRow {
        QLabel *label;
        QLineEdit *edit;
        QLabel *unit;
    };

    void addNameRows(QFormLayout *form);
    void addHangTypeRow(QFormLayout *form);
    void addModeRow(QFormLayout *form);
    void addAxisRows(QFormLayout *form, PlacementPart part);

    std::set<uint32_t> parentIds() const;
    void showNames();
    void showHangType();
    void showParents();
    void showAxisLabels();
    void showValues(PlacementPart part);

    void applyEdit(PlacementPart part, int axis);
    void finishName();

    SelectedItems selection;
    std::optional<StageItem> itemBeforeTyping; // of a name
    QPointer<ItemsTreeModel> model;
    bool relative = false; // to the item that the selection hangs on

    QLabel *countLabel = nullptr, *attachedLabel = nullptr;
    QLineEdit *nameEdit = nullptr;
    QComboBox *hangTypeCombo = nullptr;
    QPushButton *absoluteButton = nullptr, *relativeButton = nullptr;
    std::array<std::array<AxisRow, AXES>, PLACEMENT_PARTS> axisRows = {};
};
