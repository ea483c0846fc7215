/*
 * Turns a set of bits into the buttons of a message box, and a click into signals. Setting the
 * set, or changing a caption, builds the whole row anew. A click is judged by the button's role,
 * so its caption doesn't matter to buttonPressed.
 */
#include "engine/services/online/rk_message_box.h"

#include <QAbstractButton>
#include <QCoreApplication>
#include <utility>

RKMessageBox::RKMessageBox(Buttons buttons, QWidget *parent) : QMessageBox(parent)
{
    setWindowTitle(QCoreApplication::applicationName());
    connect(this, &QMessageBox::buttonClicked, this, &RKMessageBox::buttonPressed);
    setButtons(buttons);
}

void RKMessageBox::setButtons(Buttons buttons)
{
    buttonSet = buttons;
    rebuildButtons();
}

void RKMessageBox::setNoText(QString no)
{
    if (std::exchange(noText, no) != no)
        rebuildButtons();
}

void RKMessageBox::setOkText(QString ok)
{
    if (std::exchange(okText, ok) != ok)
        rebuildButtons();
}

void RKMessageBox::rebuildButtons()
{
    // buttons() gives a list of its own, so the loop may remove from the box. removeButton only
    // detaches a button; deleting it later lets a slot that answers its click change the row.
    for (QAbstractButton *button : buttons()) {
        removeButton(button);
        button->deleteLater();
    }
    if (buttonSet & CANCEL)
        addButton(QMessageBox::Cancel);
    if (buttonSet & NO)
        addButton(noText, NoRole);
    if (buttonSet & YES)
        addButton(QMessageBox::Yes);
    if (buttonSet & OK)
        addButton(okText, AcceptRole);
}

void RKMessageBox::buttonPressed(QAbstractButton *button)
{
    const ButtonRole role = buttonRole(button);
    if (role == AcceptRole || role == YesRole) {
        emit okYesPressed();
        emit dismissed(true);
        accept();
        return;
    }
    // Cancel has neither role, so it gives only dismissed(false).
    if (role == NoRole)
        emit noPressed();
    emit dismissed(false);
    reject();
}
