// A message box that is shown without blocking: the answer comes as a signal.
#pragma once

#include <QMessageBox>

class RKMessageBox : public QMessageBox
{
    Q_OBJECT

public:
    enum ButtonBit { CANCEL = 1, NO = 2, YES = 4, OK = 8 };
    using Buttons = int; // a set of ButtonBit

    explicit RKMessageBox(QWidget *parent = nullptr) : RKMessageBox(CANCEL | OK, parent) {}
    RKMessageBox(Buttons buttons, QWidget *parent);

signals:
    void dismissed(bool okyes); // by any button; not when the window is closed
    void okYesPressed();
    void noPressed();

public slots:
    void buttonPressed(QAbstractButton *button);
    void setNoText(QString no);
    void setOkText(QString ok);
    void setText(QString main) { QMessageBox::setText(main); }
    void setInformativeText(QString text) { QMessageBox::setInformativeText(text); }
    void setButtons(Buttons buttons);

private:
    void rebuildButtons();

    QString noText = "No";
    QString okText = "Ok";
    Buttons buttonSet = 0;
};
