/*
 * Keeps a list widget of 255 rows, in which row r stands for number r + 1, and filters it by
 * whether a number is in use. Each item carries its number and a used flag in its data roles. The
 * naming methods change the flag, and refilter turns the flags and the two buttons' states into
 * hidden rows. init must come first, because the other methods use its pointers and rows without a
 * check.
 */
#include "media/src/shell/media_slot_list.h"

#include "media/src/library/media_names.h"

#include <QAbstractButton>
#include <QApplication>
#include <QListWidget>
#include <QPalette>

namespace
{

constexpr int NUMBER_ROLE = Qt::UserRole;
constexpr int USED_ROLE = Qt::UserRole + 1;
constexpr int SLOT_COUNT = 255;

} // namespace

void MediaSlotList::init(QListWidget *widget, QAbstractButton *all, QAbstractButton *used)
{
    list = widget;
    showAll = all;
    showUsed = used;
    for (int row = 0; row < SLOT_COUNT; ++row) {
        auto *item = new QListWidgetItem;
        item->setData(NUMBER_ROLE, row + 1);
        list->addItem(item);
    }
    resetNames();
    // refilter reads the used flags and the current item, so resetNames and this line must both
    // come before it.
    list->setCurrentRow(0);
    refilter();
}

void MediaSlotList::resetNames()
{
    for (int row = 0; row < SLOT_COUNT; ++row) {
        list->item(row)->setText(threeDigitNumber(uint32_t(row + 1)));
        markUsed(row, false);
    }
}

void MediaSlotList::setName(int number, const QString &name)
{
    if (number < 1 || number > SLOT_COUNT)
        return;
    list->item(number - 1)->setText(name);
    markUsed(number - 1, true);
}

void MediaSlotList::markUsed(int row, bool used)
{
    static const QColor usedColour = QApplication::palette().color(QPalette::Active, QPalette::WindowText);
    static const QColor unusedColour =
        QApplication::palette().color(QPalette::Disabled, QPalette::WindowText);
    QListWidgetItem *item = list->item(row);
    item->setData(USED_ROLE, used);
    item->setForeground(used ? usedColour : unusedColour);
    // A row that becomes used appears at once, whatever the buttons say. One that becomes unused
    // stays as it is until the next refilter.
    if (used)
        item->setHidden(false);
}

bool MediaSlotList::isShown(int row) const
{
    // Without showAll, the flag must equal the state of showUsed: checked gives the used rows,
    // unchecked the unused ones.
    return showAll->isChecked() || list->item(row)->data(USED_ROLE).toBool() == showUsed->isChecked();
}

void MediaSlotList::refilter()
{
    int firstShown = -1;
    for (int row = 0; row < SLOT_COUNT; ++row) {
        const bool shown = isShown(row);
        list->item(row)->setHidden(!shown);
        if (shown && firstShown < 0)
            firstShown = row;
    }
    // When the filter has hidden the current row, the first shown row takes over, or row 0 if none
    // is shown. That way there is still a current item for the methods that read it.
    if (list->currentItem()->isHidden())
        list->setCurrentRow(qMax(firstShown, 0));
    list->scrollToItem(list->currentItem());
}

void MediaSlotList::selectConsecutive(int count)
{
    list->clearSelection();
    for (int row = list->currentRow(); row < SLOT_COUNT && count > 0; ++row) {
        QListWidgetItem *item = list->item(row);
        // Hidden rows are passed over without being counted, so the selection can have gaps in its
        // numbers. It ends early at the last row.
        if (item->isHidden())
            continue;
        item->setSelected(true);
        list->scrollToItem(item);
        --count;
    }
}

int MediaSlotList::currentNumber() const
{
    return list->currentItem()->data(NUMBER_ROLE).toInt();
}

QString MediaSlotList::currentText() const
{
    return list->currentItem()->text();
}

bool MediaSlotList::isCurrentUsed() const
{
    return list->currentItem()->data(USED_ROLE).toBool();
}

QList<int> MediaSlotList::selectedNumbers() const
{
    QList<int> numbers;
    for (int row = 0; row < SLOT_COUNT; ++row)
        if (list->item(row)->isSelected())
            numbers += row + 1;
    return numbers;
}
