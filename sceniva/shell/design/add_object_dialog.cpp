/*
 * Lets the user choose a type, a subtype and three sizes, and adds that object when the dialog is
 * accepted. A new type refills the subtypes, and either choice writes the usual sizes into the
 * fields. Every change of a size ends in sizesChanged, which renews the hints and allows OK only
 * for a valid size. Fields hold the user's unit, but everything passed to the engine is in metres.
 */
#include "sceniva/shell/design/add_object_dialog.h"

#include "engine/display/units.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/settings/options.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/shell/typed_number.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleValidator>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

// The unit is read once, so that labels, parsing and the stated limit agree for as long as the
// dialog is open, even if the show's setting changes.
AddObjectDialog::AddObjectDialog(QWidget *parent)
    : QDialog(parent), inFeet(show_units == UNITS_IMPERIAL), typeBox(new QComboBox),
      subtypeBox(new QComboBox), refusal(new QLabel),
      buttonBox(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel))
{
    setObjectName("AddObjectDialog");
    setWindowTitle(tr("Insert Scene Object"));
    typeBox->setObjectName("typeBox");
    subtypeBox->setObjectName("subtypeBox");
    buttonBox->setObjectName("buttonBox");
    for (const ItemCatalogueEntry &entry : item_categories) {
        if (entry.value != ITEM_CATEGORY_NONE && entry.value != ITEM_MODEL) { // a model needs a file
            typeBox->addItem(entry.name, entry.value);
        }
    }

    auto *form = new QFormLayout;
    form->addRow(tr("Item Type"), typeBox);
    form->addRow(tr("Subtype"), subtypeBox);
    lengthEdit = addSizeRow(form, tr("Length"), "lengthLineEdit");
    widthEdit = addSizeRow(form, tr("Width"), "widthLineEdit");
    heightEdit = addSizeRow(form, tr("Height"), "heightLineEdit");
    auto *column = new QVBoxLayout(this);
    column->addLayout(form);
    column->addWidget(refusal, 1, Qt::AlignCenter);
    column->addWidget(buttonBox);

    // QComboBox emits activated only when the user chooses, not when code fills the box. That is
    // why typeChanged is called by hand below, once the size fields exist.
    connect(typeBox, qOverload<int>(&QComboBox::activated), this, &AddObjectDialog::typeChanged);
    connect(subtypeBox, qOverload<int>(&QComboBox::activated), this, &AddObjectDialog::subtypeChanged);
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(this, &QDialog::accepted, this, &AddObjectDialog::onAccepted);
    typeChanged(0);
    resize(sizeHint().expandedTo({281, 267}));
}

QLineEdit *AddObjectDialog::addSizeRow(QFormLayout *form, const QString &label, const char *name)
{
    constexpr int longest_placeholder = 32; // characters
    auto *edit = new QLineEdit;
    edit->setObjectName(name);
    edit->setMinimumWidth(longest_placeholder * fontMetrics().averageCharWidth());
    // Numbers are written with a point, as the defaults are, whatever the desktop's language is.
    QLocale plain = QLocale::c();
    plain.setNumberOptions(QLocale::RejectGroupSeparator);
    auto *validator = new TypedNumber<QDoubleValidator>(edit);
    validator->setLocale(plain);
    edit->setValidator(validator);
    connect(edit, &QLineEdit::textEdited, this, &AddObjectDialog::sizesChanged);

    auto *field = new QHBoxLayout;
    field->addWidget(edit);
    field->addWidget(new QLabel(inFeet ? tr("ft") : tr("m")));
    form->addRow(label, field);
    return edit;
}

int AddObjectDialog::type() const
{
    return typeBox->currentData().toInt();
}

uint32_t AddObjectDialog::subtype() const
{
    return subtypeBox->currentData().toUInt();
}

// An empty field says "Default", and the room would draw a side of 0 a millimetre long.
QVector3D AddObjectDialog::enteredSize() const
{
    // In feet, an entry of 10 becomes 10 * 0.3048 = 3.048 metres. The usual size is in metres
    // already and isn't converted.
    const auto metres = [this](const QLineEdit *edit, float otherwise) {
        return edit->text().isEmpty() ? otherwise
                                      : float(edit->text().toDouble() * (inFeet ? METRES_PER_FOOT : 1));
    };
    // The vector runs width, height, length, which isn't the order of the rows in the form.
    const ItemSize usual = item_type_default_size(type(), subtype());
    return {metres(widthEdit, usual.width), metres(heightEdit, usual.height),
            metres(lengthEdit, usual.length)};
}

void AddObjectDialog::typeChanged(int)
{
    subtypeBox->clear();
    for (const ItemCatalogueEntry &entry : item_members(type())) {
        subtypeBox->addItem(entry.name, entry.value);
    }
    // A type without members leaves the box empty and disabled, and subtype() then gives 0. The
    // box must be filled before resetSizes, which looks up the usual size by type and subtype.
    subtypeBox->setEnabled(subtypeBox->count() > 0);
    resetSizes();
}

void AddObjectDialog::subtypeChanged(int)
{
    resetSizes();
}

void AddObjectDialog::resetSizes()
{
    const auto show = [this](QLineEdit *edit, double metres) {
        // A usual size of 0 means there is none, so the field stays empty and its placeholder
        // shows.
        edit->setText(metres == 0 ? QString() : QString::number(metres / (inFeet ? METRES_PER_FOOT : 1)));
    };
    const ItemSize usual = item_type_default_size(type(), subtype());
    show(widthEdit, usual.width);
    show(heightEdit, usual.height);
    show(lengthEdit, usual.length);
    // setText doesn't emit textEdited, so the check has to be started here.
    sizesChanged();
}

// Models keep their proportions: one size is enough for them, and two are one too many or too few.
QString AddObjectDialog::placeholder() const
{
    const bool isModel = type() == ITEM_FURNITURE || type() == ITEM_PEOPLE || type() == ITEM_MODEL;
    const auto given = [](const QLineEdit *edit) { return !edit->text().isEmpty(); };
    // The sum counts the filled fields; types that aren't models go in as 0 and get "Default". A
    // chair with only its height entered counts 1, and its two empty fields say "Proportional to
    // height". With all three filled no placeholder is visible, so that case needs no text of its
    // own.
    switch (isModel ? given(lengthEdit) + given(heightEdit) + given(widthEdit) : 0) {
    case 1:
        return given(lengthEdit)   ? tr("Proportional to length")
               : given(heightEdit) ? tr("Proportional to height")
                                   : tr("Proportional to width");
    case 2:
        return tr("Invalid (enter number here!)");
    default:
        return tr("Default");
    }
}

void AddObjectDialog::sizesChanged()
{
    // The hint depends on all three fields, so an edit in one renews the others as well.
    for (QLineEdit *edit : {lengthEdit, heightEdit, widthEdit}) {
        edit->setPlaceholderText(placeholder());
    }
    const bool valid = vis_object_size_valid(enteredSize());
    const QString complaint =
        inFeet ? tr("Sizes go from 0 to %1 ft.").arg(int(OBJECT_SIZE_MAX / METRES_PER_FOOT))
               : tr("Sizes go from 0 to %1 m.").arg(OBJECT_SIZE_MAX);
    refusal->setText(valid ? QString() : complaint);
    buttonBox->button(QDialogButtonBox::Ok)->setEnabled(valid);
}

void AddObjectDialog::onAccepted()
{
    // An id of 0 means that nothing was added, and then nobody is told of a new object.
    if (const uint32_t id = vis_add_object(type(), subtype(), enteredSize())) {
        emit newObjectCreated(id);
    }
}
