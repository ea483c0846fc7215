#pragma once
// File > Paperwork: chooses what the PDF holds, and saves the tables as CSV.

#include <memory>
#include <vector>

#include <QDialog>

#include "sceniva/scene/engine/view_options.h"

class QAbstractButton;
class QDialogButtonBox;
class QGroupBox;
class QRadioButton;
class ReportTableModel;

namespace Vis
{
class Room;
}

class ReportDialog : public QDialog
{
    Q_OBJECT

public:
    ReportDialog(std::shared_ptr<Vis::Room> room, QWidget *parent);

    Vis::ReportOptions currentOptions() const;
    void applyOptions(Vis::ReportOptions options);

public slots:
    void print() {} // paper is printed from the PDF
    void pdf();
    void fixtureCSV();
    void dimmerCSV();
    void positionCSV();
    void fixturePositionCSV();
    void buttonClicked(QAbstractButton *button);
    void setReportOptions(Vis::ReportOptions options); // Reset returns to these
    void accept() override;                            // stores the options

private:
    void buildPlotBox();
    void buildPatchBox();
    QWidget *buildSortChoice();
    QAbstractButton *optionBox(const char *name, const QString &text, Vis::ReportOption option);
    QAbstractButton *exportButton(const char *name, const QString &text, void (ReportDialog::*slot)());
    void saveCSV(const ReportTableModel &model);
    void warn(const QString &text);

    const std::shared_ptr<Vis::Room> room;
    Vis::ReportOptions savedOptions;
    QGroupBox *plotBox, *patchBox;
    QRadioButton *fixtureHeadButton, *fixtureDMXButton;
    QDialogButtonBox *buttonBox;
    std::vector<std::pair<QAbstractButton *, Vis::ReportOption>> optionButtons;
};

// Opens a dialog that doesn't block its parent, and that deletes itself.
ReportDialog *openReportDialogModeless(QWidget *parent);
