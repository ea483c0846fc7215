// A list of the 255 numbers that libraries and elements can have. It shows which numbers are in use.
#pragma once

#include <QList>
#include <QString>

class QAbstractButton;
class QListWidget;

class MediaSlotList
{
public:
    void init(QListWidget *list, QAbstractButton *showAll, QAbstractButton *showUsed);

    void resetNames();                             // "001" to "255", none in use
    void setName(int number, const QString &name); // the number then counts as used
    void markUsed(int row, bool used);
    void refilter(); // hides the numbers that the buttons don't ask for
    void selectConsecutive(int count);

    int currentNumber() const;
    QString currentText() const;
    bool isCurrentUsed() const;
    QList<int> selectedNumbers() const; // in ascending order

private:
    bool isShown(int row) const;

    QListWidget *list = nullptr;
    QAbstractButton *showAll = nullptr;
    QAbstractButton *showUsed = nullptr; // unused numbers are shown when neither button is checked
};
