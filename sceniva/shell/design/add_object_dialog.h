// Asks for a kind of object and its size, and puts one on the stage.
#pragma once

#include <QDialog>
#include <QVector3D>

class QComboBox;
class QDialogButtonBox;
class QFormLayout;
class QLabel;
class QLineEdit;

class AddObjectDialog : public QDialog
{
    Q_OBJECT

public:
    explicit AddObjectDialog(QWidget *parent = nullptr);

signals:
    void newObjectCreated(uint32_t itemID);

private slots:
    void typeChanged(int index);
    void subtypeChanged(int index);
    void sizesChanged();
    void onAccepted();

private:
    QLineEdit *addSizeRow(QFormLayout *form, const QString &label, const char *name);
    int type() const;
    uint32_t subtype() const;
    QVector3D enteredSize() const; // width, height, length in metres; 0 = not given
    QString placeholder() const;
    void resetSizes();

    const bool inFeet;
    QComboBox *const typeBox;
    QComboBox *const subtypeBox;
    QLabel *const refusal;
    QDialogButtonBox *const buttonBox;
    QLineEdit *lengthEdit = nullptr, *widthEdit = nullptr, *heightEdit = nullptr;
};
