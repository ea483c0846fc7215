/*
 * Offers the objects that the selected items can hang on, and on OK gives the items their new
 * parent and spreads the heads among them along it. The target rows are copied from the tree model
 * when the dialog opens, and items are held by id. The engine keeps running behind the dialog, so
 * attachItems looks each item up again before it changes anything. Afterwards itemsChanged names
 * the selection, for the owner to pass on.
 */
#include "sceniva/shell/design/attach_dialog.h"

#include "engine/show/items/catalogue.h"
#include "sceniva/scene/engine/edit_permission.h"
#include "sceniva/scene/engine/item_edits.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QScrollArea>
#include <unordered_set>

// Any other object, such as a deck, has no line to hang lamps along: they stay where they are.
static bool takesHeadsAlong(const ItemRow *target)
{
    const StageItem *object = target ? item_find(target->id) : nullptr;
    return object && item_carries_children(object);
}

AttachDialog::AttachDialog(const QItemSelection &selection, const ItemsTreeModel *model, QWidget *parent)
    : QDialog(parent), itemIds(ItemsTreeModel::idsOf(selection)), targetList(new QListWidget),
      fitHeadsCheckBox(new QCheckBox(tr("Fit Heads to Object"))), hangTypeCombo(new QComboBox)
{
    setObjectName("AttachDialog");
    setWindowTitle(tr("Attach Items"));
    QStringList names;
    for (const QModelIndex &index : selection.indexes()) {
        names += model->nameAndHeadFlag(index).first;
    }
    // Indexes without a name add empty strings, which would show as stray commas in the joined
    // text.
    names.removeAll(QString());
    makeForm(names.join(", "));
    listTargets(*model);
    for (const uint32_t id : itemIds) {
        if (const ItemRow *row = model->findRow(id); row && row->isHead) {
            // The first head in the selection decides the hang type that is offered. findData
            // gives -1 for a value the list lacks, and max turns that into the first entry.
            hangTypeCombo->setCurrentIndex(std::max(hangTypeCombo->findData(uint(row->hangType)), 0));
            break;
        }
    }
    // Connected only after listTargets has made its own selection, so the state of the controls is
    // set once by the call below.
    connect(targetList, &QListWidget::itemSelectionChanged, this, &AttachDialog::pollAttachObject);
    pollAttachObject();
}

void AttachDialog::makeForm(const QString &names)
{
    auto *selectedItemBox = new QLabel;
    selectedItemBox->setObjectName("selectedItemBox");
    // Names are typed by users, and a label would otherwise take one such as "<b>" for markup.
    selectedItemBox->setTextFormat(Qt::PlainText);
    selectedItemBox->setText(names);
    selectedItemBox->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    selectedItemBox->setWordWrap(true);
    selectedItemBox->setMargin(3);
    auto *panel = new QScrollArea; // hundreds of names must not push the buttons off the screen
    panel->setWidget(selectedItemBox);
    panel->setWidgetResizable(true);
    panel->setFocusPolicy(Qt::NoFocus);

    targetList->setObjectName("attachObjectListBox");
    fitHeadsCheckBox->setObjectName("fitHeadsCheckBox");
    fitHeadsCheckBox->setChecked(true);
    hangTypeCombo->setObjectName("hangTypeCombo");
    for (const ItemCatalogueEntry &entry : item_hang_positions) {
        hangTypeCombo->addItem(tr(entry.name), entry.value);
    }
    auto *fitRow = new QHBoxLayout;
    fitRow->setContentsMargins(6, 0, 0, 0);
    fitRow->addWidget(fitHeadsCheckBox);
    fitRow->addWidget(hangTypeCombo);

    auto *buttonBox = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // Slots run in the order they were connected, so the dialog has already been accepted when
    // this one runs. It still exists, because exec deletes it only after its event loop has ended.
    connect(buttonBox, &QDialogButtonBox::accepted, this, &AttachDialog::attachItems);

    auto *column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("Items to attach:")));
    column->addWidget(panel, 1);
    column->addWidget(new QLabel(tr("Pick an object to attach these items to.")));
    column->addWidget(targetList, 2);
    column->addLayout(fitRow);
    column->addWidget(buttonBox);
    resize(minimumSizeHint().expandedTo({423, 389}));
}

// Nothing can hang on itself, nor on what hangs on it.
void AttachDialog::listTargets(const ItemsTreeModel &model)
{
    std::unordered_set<uint32_t> below;
    for (const uint32_t id : itemIds) {
        const SelectedItems family = model.withDescendants(id);
        below.insert(family.begin(), family.end());
    }
    targets = model.attachTargets();
    std::erase_if(targets, [&below](const ItemRow &row) { return below.contains(row.id); });

    // Only the first item's parent is preselected, even when the others hang elsewhere.
    const ItemRow *present = itemIds.empty() ? nullptr : model.findParentRow(itemIds[0]);
    // Each target gets one list row in the same order, and chosenTarget uses the row number as an
    // index into targets. Sorting or filtering either one alone would attach the items to the
    // wrong object.
    for (const ItemRow &row : targets) {
        targetList->addItem(row.name);
        if (present && row.id == present->id) {
            targetList->setCurrentRow(targetList->count() - 1, QItemSelectionModel::ClearAndSelect);
        }
    }
}

const ItemRow *AttachDialog::chosenTarget() const
{
    const QList<QListWidgetItem *> chosen = targetList->selectedItems();
    // The pointer leads into targets and holds only while that vector stays unchanged.
    return chosen.isEmpty() ? nullptr : &targets[size_t(targetList->row(chosen[0]))];
}

void AttachDialog::pollAttachObject()
{
    const ItemRow *target = chosenTarget();
    fitHeadsCheckBox->setEnabled(takesHeadsAlong(target));
    // The hang position counts for a truss only, while heads can be fitted to any object that
    // carries its children.
    hangTypeCombo->setEnabled(target && target->isTruss);
}

void AttachDialog::attachItems()
{
    const ItemRow *target = chosenTarget();
    // A target id of 0 passes without a lookup and goes to item_set_parent as it is; any other
    // target must still exist.
    if (!target || (target->id && !item_find(target->id)) ||
        !vis_may_edit()) { // the console may have removed it meanwhile
        return;
    }
    // Counted once for the whole attachment, and only after the checks have passed.
    ++vis_edit_count;
    SelectedItems heads;
    for (const uint32_t id : itemIds) {
        // Items that have gone meanwhile are skipped, so heads collects only those that still
        // exist. All of them get their parent before vis_fit_heads spreads them along it.
        if (StageItem *item = item_find(id)) {
            item_set_parent(item, target->id);
            if (item->kind == ITEM_HEAD) {
                heads.push_back(id);
            }
        }
    }
    if (fitHeadsCheckBox->isChecked() && takesHeadsAlong(target)) {
        // The combo box was filled from item_hang_positions in order, so its index is valid there.
        // For other targets it is disabled but keeps its last choice, which must not count, so the
        // first position is taken.
        const size_t choice = target->isTruss ? size_t(hangTypeCombo->currentIndex()) : 0;
        vis_fit_heads(heads, target->id, item_hang_positions[choice].value);
    }
    emit itemsChanged(itemIds);
}
