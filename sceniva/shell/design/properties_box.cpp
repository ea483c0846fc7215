/*
 * Fills a form with the properties of the selected items and turns what is typed there into edits.
 * Each poll reads the values anew, but passes over a field whose modified flag is set: typing or
 * Enter sets that flag, and whatever applies or drops the text must clear it, or the field stops
 * following the item. Position and rotation are applied when a field is finished, while a name is
 * written into the engine's item with every letter. The absolute or relative mode decides the
 * frame both for showing values and for applying them.
 */
#include "sceniva/shell/design/properties_box.h"

#include "engine/foundation/text/text.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "sceniva/scene/engine/edit_permission.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/shell/typed_number.h"

#include <QComboBox>
#include <QEvent>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QStandardItemModel>
#include <QToolTip>
#include <cmath>

namespace
{

// One number, or two with > or ~ between them. Every part may be missing, so an empty field, "-"
// and "5 >" match too; an exponent or a comma doesn't.
constexpr char ENTRY_PATTERN[] = R"(^[+-]?([0-9]*)?(\.[0-9]*)?[ ]*([>~][ ]*[+-]?([0-9]*)?(\.[0-9]*)?)?$)";

QString valueText(float value)
{
    const QString text = QString::number(double(value), 'f', 1);
    // Small negative values such as -0.04 round to "-0.0".
    return text == "-0.0" ? "0.0" : text;
}

QString rangeText(float least, float most)
{
    // The texts are compared, not the numbers: 1.01 and 1.04 show as "1.0", while 0 and 10 show as
    // "0.0 > 10.0", which parseValueRange can read back.
    const QString from = valueText(least), to = valueText(most);
    return from == to ? from : QString("%1 > %2").arg(from, to);
}

// -180° and 180° are the same turn. Spreading from one to the other would turn the items between.
bool areSameTurn(const std::vector<QVector3D> &angles, int axis)
{
    constexpr float shown = 0.05f;
    // The remainder folds whole turns away: 180 and -180 differ by 360, which becomes 0. The limit
    // is half of the one decimal that is shown.
    return std::ranges::all_of(angles, [&angles, axis](const QVector3D &angle) {
        return std::fabs(std::remainder(angle[axis] - angles[0][axis], 360.0f)) < shown;
    });
}

// Polls come at any time, and must not take away what the user is typing, or is about to replace.
void showUnlessTyping(QLineEdit *edit, const QString &text)
{
    if (edit->isModified() || edit->text() == text) {
        return;
    }
    // Text that is marked as a whole is about to be typed over. setText drops the marking, so it
    // is made again below.
    const bool marked = edit->hasSelectedText() && edit->selectedText() == edit->text();
    // The cursor keeps its distance from the end, since digits are gained and lost in front:
    // behind the 9 of "9.5" it has two characters after it, and lands behind the 10 of "10.5".
    const int behindCursor = edit->text().size() - edit->cursorPosition();
    edit->setText(text);
    edit->setCursorPosition(edit->hasFocus() ? std::max(text.size() - behindCursor, 0) : 0);
    if (marked) {
        edit->selectAll();
    }
}

void tellAt(QWidget *field, const QString &text)
{
    // The tip is shown under the field: it goes away when it comes to lie under the pointer.
    QToolTip::showText(field->mapToGlobal(QPoint(0, field->height())), text, field);
}

} // namespace

// ---- The form --------------------------------------------------------------------------------------------

PropertiesBox::PropertiesBox(QWidget *parent) : QGroupBox(tr("Properties"), parent)
{
    constexpr int row_spacing = 3; // leaves room for the tree on a laptop's screen
    auto *form = new QFormLayout(this);
    form->setVerticalSpacing(row_spacing);
    addNameRows(form);
    addHangTypeRow(form);
    addModeRow(form);
    form->addRow(new QLabel(tr("Position")));
    addAxisRows(form, PLACEMENT_POSITION);
    form->addRow(new QLabel(tr("Rotation")));
    addAxisRows(form, PLACEMENT_ROTATION);
    // Has to come last, because it writes to the widgets of all rows.
    poll();
}

void PropertiesBox::addNameRows(QFormLayout *form)
{
    countLabel = new QLabel;
    countLabel->setObjectName("countLabel");
    countLabel->setAlignment(Qt::AlignHCenter);
    form->addRow(countLabel);

    nameEdit = new QLineEdit;
    nameEdit->setObjectName("nameEdit");
    nameEdit->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
    // textEdited comes only from the user's typing. textChanged would also come from each poll
    // that sets the text, and would count as renaming.
    connect(nameEdit, &QLineEdit::textEdited, this, &PropertiesBox::nameEditChanged);
    connect(nameEdit, &QLineEdit::editingFinished, this, &PropertiesBox::finishName);
    form->addRow(tr("Name"), nameEdit);

    attachedLabel = new QLabel;
    attachedLabel->setObjectName("attachedLabel");
    attachedLabel->setFrameShape(QFrame::StyledPanel);
    attachedLabel->setTextFormat(Qt::PlainText);
    attachedLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // many names don't widen the box
    form->addRow(tr("Attached to"), attachedLabel);
}

void PropertiesBox::addHangTypeRow(QFormLayout *form)
{
    hangTypeCombo = new QComboBox;
    hangTypeCombo->setObjectName("hangTypeCombo");
    hangTypeCombo->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
    // The entries stand in the order of item_hang_positions, because alterHangType uses the index
    // of an entry to look up its value there.
    for (const ItemCatalogueEntry &entry : item_hang_positions) {
        hangTypeCombo->addItem(tr(entry.name), entry.value);
    }
    hangTypeCombo->addItem(tr("multiple hang types"), 0u);
    auto *entries = static_cast<QStandardItemModel *>(hangTypeCombo->model());
    // Without flags the user can't choose this entry. Only showHangType sets it.
    entries->item(hangTypeCombo->count() - 1)->setFlags(Qt::NoItemFlags);
    hangTypeCombo->installEventFilter(this);
    // activated comes only from the user's choice, so a poll that sets the current entry doesn't
    // rehang anything.
    connect(hangTypeCombo, qOverload<int>(&QComboBox::activated), this, &PropertiesBox::alterHangType);
    form->addRow(tr("Hang Type"), hangTypeCombo);
}

// The wheel scrolls the sidebar, and must not rehang heads on its way.
bool PropertiesBox::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Wheel) {
        return QGroupBox::eventFilter(watched, event);
    }
    // Ignoring the event lets Qt pass it on to the parent widget, and returning true keeps it from
    // the combo box.
    event->ignore();
    return true;
}

void PropertiesBox::addModeRow(QFormLayout *form)
{
    auto *box = new QWidget;
    // In the dark style a pressed button looks much like the other.
    box->setStyleSheet("QPushButton:checked:enabled {background-color: palette(highlight);}");
    auto *row = new QHBoxLayout(box);
    row->setContentsMargins(0, 0, 0, 0);
    const auto addButton = [this, row](const QString &text, bool meansRelative) {
        auto *button = new QPushButton(text);
        button->setCheckable(true);
        button->setChecked(relative == meansRelative);
        connect(button, &QPushButton::clicked, this, [=, this] { setRelativeTransforms(meansRelative); });
        // A click on the button that is already down would release it. The signal comes even when
        // the mode stays the same, and presses it again.
        connect(this, &PropertiesBox::relativeTransformsChanged, button,
                [=](bool now) { button->setChecked(now == meansRelative); });
        row->addWidget(button);
        return button;
    };
    absoluteButton = addButton(tr("Absolute"), false);
    relativeButton = addButton(tr("Relative"), true);
    // Queued, because showParents can change the mode in the middle of a poll. That poll runs to
    // its end first, and another one follows.
    connect(this, &PropertiesBox::relativeTransformsChanged, this, &PropertiesBox::poll,
            Qt::QueuedConnection);
    form->addRow(box);
}

void PropertiesBox::addAxisRows(QFormLayout *form, PlacementPart part)
{
    const bool position = part == PLACEMENT_POSITION;
    for (int axis = 0; axis < AXES; axis++) {
        const QString letter = QChar('X' + axis);
        auto *edit = new QLineEdit;
        edit->setObjectName((position ? "position" : "rotation") + letter);
        edit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        edit->setValidator(
            new TypedNumber<QRegularExpressionValidator>(QRegularExpression(ENTRY_PATTERN), edit));
        // The shown text is rounded. Enter applies it as it stands; leaving the field only when it was
        // edited.
        connect(edit, &QLineEdit::returnPressed, edit, [edit] { edit->setModified(true); });
        // On Enter, returnPressed comes before editingFinished, so the flag is already set here.
        // applyEdit clears it, so leaving the field afterwards doesn't apply the same text twice.
        connect(edit, &QLineEdit::editingFinished, this, [=, this] {
            if (edit->isModified()) {
                position ? posEditChanged(axis) : rotEditChanged(axis);
            }
        });

        const AxisRow row = {new QLabel(letter), edit, new QLabel(position ? "m" : "°")};
        // Keeps the edit fields equally wide, also when showAxisLabels swaps "m" for "°".
        row.unit->setMinimumWidth(fontMetrics().horizontalAdvance('m'));
        auto *field = new QHBoxLayout;
        field->addWidget(edit);
        field->addWidget(row.unit);
        form->addRow(row.label, field);
        axisRows[part][size_t(axis)] = row;
    }
}

// ---- What is selected ------------------------------------------------------------------------------------

void PropertiesBox::setModel(ItemsTreeModel *items)
{
    model = items;
    poll();
}

void PropertiesBox::setSelection(const SelectedItems &ids)
{
    if (ids == selection) {
        return;
    }
    // Text that was typed but not entered was meant for the old selection, and must not reach the new one.
    finishName();
    // Only after finishName, which does nothing once the name field's flag is cleared.
    for (QLineEdit *edit : findChildren<QLineEdit *>()) {
        edit->setModified(false);
    }
    selection = ids;
    const std::set<uint32_t> parents = parentIds();
    // Items that all hang on one hang target start out relative to it; with two parents or none
    // the mode is absolute. A parent id comes from a row of the model, so both the model and the
    // row exist here.
    const bool wanted = parents.size() == 1 && model->findRow(*parents.begin())->isHangTarget;
    // A change of mode brings its own poll through the signal.
    if (wanted == relative) {
        poll();
    } else {
        setRelativeTransforms(wanted);
    }
}

void PropertiesBox::setRelativeTransforms(bool now)
{
    relative = now;
    emit relativeTransformsChanged(now);
}

std::set<uint32_t> PropertiesBox::parentIds() const
{
    std::set<uint32_t> ids;
    for (const uint32_t id : selection) {
        // The model may still list an item that the engine has dropped since the last pollItems,
        // so the engine is asked too. Items without a parent add nothing: one on a truss and one
        // on its own give a single parent.
        if (const ItemRow *parent = model && item_find(id) ? model->findParentRow(id) : nullptr) {
            ids.insert(parent->id);
        }
    }
    return ids;
}

// ---- Showing it ------------------------------------------------------------------------------------------

void PropertiesBox::poll()
{
    const int count = int(selection.size());
    countLabel->setText(count ? tr("%1 item(s)", nullptr, count).arg(count) : tr("No selection"));
    showNames();
    showHangType();
    // Goes before the labels and values. It leaves relative mode when there isn't exactly one
    // parent, and showAxisLabels relies on having a parent in that mode.
    showParents();
    showAxisLabels();
    showValues(PLACEMENT_POSITION);
    showValues(PLACEMENT_ROTATION);
}

void PropertiesBox::showNames()
{
    QStringList names;
    bool anyHead = false;
    for (const uint32_t id : selection) {
        if (const ItemRow *row = model && item_find(id) ? model->findRow(id) : nullptr) {
            anyHead |= row->isHead;
            if (!row->name.isEmpty()) {
                names += row->name;
            }
        }
    }
    // Heads can't be renamed here, so one among the items disables the field. Several objects
    // leave it enabled but read-only, showing all their names.
    nameEdit->setEnabled(!anyHead);
    const bool readOnly = selection.size() != 1;
    if (readOnly != nameEdit->isReadOnly()) {
        nameEdit->setReadOnly(readOnly);
        // The style sheet is set anew, because Qt only then looks at the property again.
        nameEdit->setStyleSheet(R"(QLineEdit[readOnly="true"] {color: #808080;})");
    }
    showUnlessTyping(nameEdit, names.join(", "));
}

void PropertiesBox::showHangType()
{
    std::set<int32_t> types;
    for (const uint32_t id : selection) {
        const ItemRow *parent = model && item_find(id) ? model->findParentRow(id) : nullptr;
        if (const ItemRow *row = parent && parent->isTruss ? model->findRow(id) : nullptr;
            row && row->isHead) {
            types.insert(row->hangType);
        }
    }
    hangTypeCombo->setEnabled(!types.empty());
    // Several types show the last entry and none shows the first. A type that isn't in the list
    // gives -1, which leaves the box blank.
    hangTypeCombo->setCurrentIndex(types.size() > 1 ? hangTypeCombo->count() - 1
                                   : types.empty()  ? 0
                                                    : hangTypeCombo->findData(uint(*types.begin())));
}

void PropertiesBox::showParents()
{
    QStringList names;
    for (const uint32_t id : parentIds()) {
        names += model->findRow(id)->name;
    }
    attachedLabel->setText(names.isEmpty() ? tr("Not attached") : names.join(", "));
    absoluteButton->setEnabled(!selection.empty());
    relativeButton->setEnabled(names.size() == 1);
    if (relative && names.size() != 1) {
        setRelativeTransforms(false);
    }
}

// On a curved truss a place is an angle, a height and a radius.
void PropertiesBox::showAxisLabels()
{
    const StageItem *parent = relative ? item_find(*parentIds().begin()) : nullptr;
    const bool polar = parent && item_is_curved(parent);
    // Y is a height in metres either way, so its label and unit stay. The radius under Z is in
    // metres too.
    const auto &[x, y, z] = axisRows[PLACEMENT_POSITION];
    x.label->setText(polar ? "φ" : "X");
    x.unit->setText(polar ? "°" : "m");
    z.label->setText(polar ? "ρ" : "Z");
}

void PropertiesBox::showValues(PlacementPart part)
{
    std::vector<QVector3D> values;
    for (const uint32_t id : selection) {
        if (const StageItem *item = item_find(id)) {
            // In relative mode an item without a parent gives NaN and is left out, as it would
            // spoil the least and the most.
            if (const QVector3D value = placementOf(*item, part, relative); !std::isnan(value.x())) {
                values.push_back(value);
            }
        }
    }
    for (int axis = 0; axis < AXES; axis++) {
        QString text;
        if (!values.empty()) {
            // Each axis is taken by itself: items at X 1, 4 and 2.5 show "1.0 > 4.0", whatever
            // their Y and Z.
            const auto [least, most] =
                std::ranges::minmax(values, {}, [axis](const QVector3D &value) { return value[axis]; });
            const bool alike = part == PLACEMENT_ROTATION && areSameTurn(values, axis);
            text = rangeText(least[axis], alike ? least[axis] : most[axis]);
        }
        QLineEdit *edit = axisRows[part][size_t(axis)].edit;
        showUnlessTyping(edit, text);
        edit->setEnabled(!values.empty());
    }
}

// ---- Edits -----------------------------------------------------------------------------------------------

void PropertiesBox::nameEditChanged()
{
    if (selection.size() != 1) {
        return;
    }
    if (const QString refusal = vis_edit_refusal(); !refusal.isEmpty()) {
        // Cleared first, or showNames would take the refused text for typing and leave it there.
        nameEdit->setModified(false);
        showNames();
        tellAt(nameEdit, refusal);
        return;
    }
    StageItem *item = item_find(selection[0]);
    ++vis_edit_count;
    if (item && item->kind == ITEM_OBJECT) {
        // Copied at the first letter only, and before the name is overwritten below, so that
        // finishName can still compare the item with what it was before the typing.
        if (!itemBeforeTyping) {
            itemBeforeTyping = *item;
        }
        vis_may_edit(); // tells when the name won't be saved
        qstr_to_cbuf(nameEdit->text(), item->name, sizeof item->name);
    }
    emit itemsChanged(selection);
}

// The room takes names only when it is built, which is too much work for every letter.
void PropertiesBox::finishName()
{
    if (nameEdit->isModified()) {
        nameEdit->setModified(false);
        // Found again by its id, since the item may have gone while the user was typing. Then
        // there is nothing to refresh, and the copy is just dropped.
        if (const StageItem *item = itemBeforeTyping ? item_find(itemBeforeTyping->id) : nullptr) {
            item_refresh_room(*itemBeforeTyping, *item);
        }
        itemBeforeTyping.reset();
        showNames();
    }
}

void PropertiesBox::alterHangType(int hangTypeIndex)
{
    // As size_t, -1 is too large as well, and so is the entry for multiple hang types. The box
    // already shows the user's choice by now, so showHangType sets it back.
    if (size_t(hangTypeIndex) >= item_hang_positions.size() || !vis_may_edit()) {
        showHangType();
        return;
    }
    for (const uint32_t id : selection) {
        if (const ItemRow *parent = model->findParentRow(id); parent && parent->isTruss) {
            vis_set_hang_type(id, item_hang_positions[size_t(hangTypeIndex)].value);
        }
    }
}

void PropertiesBox::posEditChanged(int index)
{
    applyEdit(PLACEMENT_POSITION, index);
}

void PropertiesBox::rotEditChanged(int index)
{
    applyEdit(PLACEMENT_ROTATION, index);
}

// Moves the selected items to the typed values. When the edit is refused, the field shows the true value
// again.
void PropertiesBox::applyEdit(PlacementPart part, int axis)
{
    QLineEdit *edit = axisRows[part][size_t(axis)].edit;
    // Cleared before anything else: the poll after a refusal could not put the true value back
    // into a modified field.
    edit->setModified(false);
    const std::optional<ValueRange> range = parseValueRange(edit->text());
    // Without a range the refusal is never empty, so the range is only read below when there is
    // one.
    const QString refusal = range ? vis_move_refusal() : tr("That number is too large.");
    if (refusal.isEmpty()) {
        // With three items that can be placed, "0 > 10" gives them 0, 5 and 10 in the order of the
        // selection, and "3" gives each of them 3.
        spreadPlacement(selection, part, axis, *range, relative);
    } else {
        poll();
        tellAt(edit, refusal);
    }
}
