/*
 * Builds the window where the user ticks what goes into the paperwork, then writes it as a PDF or
 * saves a single table as CSV. optionButtons pairs a control with its report option, so reading,
 * applying and resetting the choices are loops over that list, with the two group boxes handled
 * beside it. setReportOptions keeps the given options as the saved ones and shows them; Reset
 * brings them back. pdf hands the current ticks to a ReportDocument and, when that succeeds, ends
 * in accept, which stores them. The CSV slots pass a table model to saveCSV, which leaves the
 * dialog open.
 */
#include "sceniva/plot/report/report_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/file_dialog.h"
#include "engine/foundation/host/low_screen.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "sceniva/plot/report/fixture_position_table_model.h"
#include "sceniva/plot/report/fixture_table_model.h"
#include "sceniva/plot/report/position_table_model.h"
#include "sceniva/plot/report/report_document.h"
#include "sceniva/plot/report/report_paths.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

template <typename Widget> static Widget *namedControl(const char *name, const QString &text)
{
    auto *widget = new Widget(text);
    // The object name is a fixed key for findChild and style sheets, while the text changes with
    // the language.
    widget->setObjectName(name);
    return widget;
}

ReportDialog::ReportDialog(std::shared_ptr<Vis::Room> room, QWidget *parent)
    : QDialog(parent), room(std::move(room))
{
    setWindowTitle(tr("Reports"));
    // Both boxes must be built before the options are set below, because applyOptions goes through
    // plotBox, patchBox and fixtureDMXButton, which have no value until then.
    buildPlotBox();
    buildPatchBox();
    buttonBox = new QDialogButtonBox(QDialogButtonBox::Cancel | QDialogButtonBox::Reset);
    // An ActionRole button emits neither accepted nor rejected, so the click alone doesn't close
    // the dialog. pdf does that itself after a success.
    connect(buttonBox->addButton(tr("Create PDF..."), QDialogButtonBox::ActionRole), &QPushButton::clicked,
            this, &ReportDialog::pdf);
    connect(buttonBox, &QDialogButtonBox::clicked, this, &ReportDialog::buttonClicked);
    connect(buttonBox, &QDialogButtonBox::accepted, this, &ReportDialog::accept);
    connect(buttonBox, &QDialogButtonBox::rejected, this, &ReportDialog::reject);

    auto *choices = new QWidget;
    auto *column = new QVBoxLayout(choices);
    column->setContentsMargins({});
    for (QGroupBox *box : {plotBox, patchBox}) {
        column->addWidget(box);
        // An unticked group box disables its children but leaves their ticks as they were. In
        // patchBox that takes the CSV buttons out of use too.
        box->setCheckable(true);
    }
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(scroll_where_low(choices));
    layout->addWidget(buttonBox);
    fit_to_screen(this, {399, 530});

    // With settings present the dialog follows them: a change made elsewhere while it is open
    // replaces both the ticks and what Reset returns to. Otherwise the options come from
    // setup_vis_settings, where accept also puts them.
    if (vis_settings_exists()) {
        setReportOptions(vis_settings()->reportOptions());
        connect(vis_settings().get(), &Vis::Settings::reportOptionsChanged, this,
                &ReportDialog::setReportOptions);
    } else {
        setReportOptions(Vis::ReportOptions(setup_vis_settings.report_options));
    }
}

QAbstractButton *ReportDialog::optionBox(const char *name, const QString &text, Vis::ReportOption option)
{
    // emplace_back returns the new pair, whose first is the check box. Being in this list is what
    // makes an option take part in currentOptions and applyOptions.
    return optionButtons.emplace_back(namedControl<QCheckBox>(name, text), option).first;
}

QAbstractButton *ReportDialog::exportButton(const char *name, const QString &text,
                                            void (ReportDialog::*slot)())
{
    auto *button = namedControl<QPushButton>(name, text);
    connect(button, &QPushButton::clicked, this, slot);
    return button;
}

void ReportDialog::buildPlotBox()
{
    plotBox = namedControl<QGroupBox>("plotBox", tr("Plots"));
    auto *layout = new QVBoxLayout(plotBox);
    layout->addWidget(optionBox("headPlotBox", tr("Draw plot showing head numbers"), Vis::HeadPlots));
    layout->addWidget(optionBox("DMXPlotBox", tr("Draw plot showing DMX numbers"), Vis::DmxPlots));
    layout->addWidget(optionBox("frontPlotBox", tr("Draw plot showing front view"), Vis::FrontPlots));
    layout->addWidget(optionBox("riggingBox", tr("Draw rigging plots"), Vis::RiggingPlots));
    layout->addWidget(optionBox("individualPlotsBox", tr("Draw individual plots of each lighting position"),
                                Vis::PositionPlots));
}

QWidget *ReportDialog::buildSortChoice()
{
    fixtureHeadButton = namedControl<QRadioButton>("fixtureHeadButton", tr("Sort by Head No"));
    fixtureDMXButton = namedControl<QRadioButton>("fixtureDMXButton", tr("Sort by DMX address"));
    // One flag covers both radio buttons: DMX order is the absence of SortByHeadNo, so
    // fixtureDMXButton isn't in the list and applyOptions sets it by hand. The common parent makes
    // the two exclude each other.
    optionButtons.emplace_back(fixtureHeadButton, Vis::SortByHeadNo);
    auto *choice = new QWidget;
    auto *layout = new QVBoxLayout(choice);
    layout->setContentsMargins(layout->contentsMargins().left(), 0, layout->contentsMargins().right(), 0);
    layout->addWidget(fixtureHeadButton);
    layout->addWidget(fixtureDMXButton);
    return choice;
}

void ReportDialog::buildPatchBox()
{
    patchBox = namedControl<QGroupBox>("patchBox", tr("Patch Sheets"));
    auto *grid = new QGridLayout(patchBox);
    grid->setContentsMargins(9, 9, 9, 9);
    const QString exportText = tr("Export CSV...");
    grid->addWidget(optionBox("fixturePatchBox", tr("Fixtures"), Vis::FixtureSheet), 0, 0);
    grid->addWidget(exportButton("fixtureCSVButton", exportText, &ReportDialog::fixtureCSV), 0, 1);
    grid->addWidget(buildSortChoice(), 1, 0);
    grid->addWidget(optionBox("dimmerPatchBox", tr("Dimmers"), Vis::DimmerSheet), 2, 0);
    grid->addWidget(exportButton("dimmerCSVButton", exportText, &ReportDialog::dimmerCSV), 2, 1);
    grid->addWidget(optionBox("positionBox", tr("Rigging"), Vis::RiggingSheet), 3, 0);
    grid->addWidget(exportButton("positionCSVButton", exportText, &ReportDialog::positionCSV), 3, 1);
    grid->addWidget(exportButton("fixturePositionCSVButton", tr("Fixture Positions CSV..."),
                                 &ReportDialog::fixturePositionCSV),
                    4, 1);
    // Row 1 holds the two radio buttons, hence its double share of the height.
    for (int row = 0; row < 4; ++row)
        grid->setRowStretch(row, row == 1 ? 2 : 1);
    grid->setColumnStretch(0, 1);
    grid->setColumnStretch(1, 1);
}

// ---- Options ----

Vis::ReportOptions ReportDialog::currentOptions() const
{
    // Ticks inside an unticked group are kept. With Plots off and the head plot ticked, the result
    // still has HeadPlots, but writeReport looks at Plots first and draws none.
    Vis::ReportOptions options;
    options.setFlag(Vis::Plots, plotBox->isChecked()).setFlag(Vis::PatchSheets, patchBox->isChecked());
    for (const auto &[button, option] : optionButtons)
        options.setFlag(option, button->isChecked());
    return options;
}

void ReportDialog::applyOptions(Vis::ReportOptions options)
{
    plotBox->setChecked(options & Vis::Plots);
    patchBox->setChecked(options & Vis::PatchSheets);
    // A checked radio button ignores setChecked(false) while it is in an exclusive group; it gives
    // way only when its partner is checked. Going from head order to DMX order therefore needs
    // this line, as the loop could not clear fixtureHeadButton by itself. The other way round this
    // line does nothing, and the loop checks fixtureHeadButton.
    fixtureDMXButton->setChecked(!(options & Vis::SortByHeadNo));
    for (const auto &[button, option] : optionButtons)
        button->setChecked(options & option);
}

void ReportDialog::setReportOptions(Vis::ReportOptions options)
{
    savedOptions = options;
    applyOptions(options);
}

void ReportDialog::buttonClicked(QAbstractButton *button)
{
    // The slot hears each click in the button box, Cancel and Create PDF included, so Reset is
    // told by its role. It changes the ticks but stores nothing.
    if (buttonBox->buttonRole(button) == QDialogButtonBox::ResetRole)
        applyOptions(savedOptions);
}

void ReportDialog::accept()
{
    // The options go back to the same place the constructor took them from. Cancel runs reject
    // instead, and changed ticks are then dropped.
    if (vis_settings_exists())
        vis_settings()->setReportOptions(currentOptions());
    else
        setup_vis_settings.report_options = uint32_t(currentOptions());
    QDialog::accept();
}

// ---- Files ----

void ReportDialog::warn(const QString &text)
{
    QMessageBox::warning(this, tr("Tolvane Sceniva"), text);
}

// QFileDialog::getSaveFileName, but a name without an ending gets that of `proposal`.
static QString askForFile(QWidget *parent, const QString &caption, const QString &proposal,
                          const QString &filter)
{
    QFileDialog dialog(parent, caption, {}, filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    // KDE's dialog adds the ending itself, unless its user doesn't want that. Qt would add it after the
    // question about replacing a file.
    if (QCoreApplication::testAttribute(Qt::AA_DontUseNativeDialogs))
        dialog.setDefaultSuffix(QFileInfo(proposal).suffix());
    dialog.selectFile(proposal);
    // Cancelling gives an empty string, and so does an empty selection, since value(0) doesn't
    // fail on an empty list. Callers check the path before they write.
    return exec_with_disks(dialog) ? dialog.selectedFiles().value(0) : QString();
}

void ReportDialog::pdf()
{
    // This document only serves to derive the proposed name: the folder and the last ending go, so
    // "tour.2.show" becomes "tour.2.pdf".
    const QString name = ReportDocument(show_file_name).baseName() + ".pdf";
    const QString path =
        askForFile(this, "Create PDF of paperwork", defaultSavePath(name), tr("PDF Files (*.pdf)"));
    if (!isValidSaveTarget(path))
        return;
    ReportDocument document(show_file_name); // the console may have opened another one meanwhile
    // The ticks are read now, after the file dialog, not from savedOptions. On a failure the
    // dialog stays open with its choices, and error() picks the message.
    if (document.writePdf(path, room, currentOptions()))
        accept();
    else if (document.error() == ReportDocument::CANNOT_BEGIN)
        warn(tr("Could not create PDF file"));
    else if (document.error() == ReportDocument::CANNOT_FINISH)
        warn(tr("Could not finish creating PDF, is the disc full?"));
    else
        warn(tr("Could not create PDF"));
}

void ReportDialog::saveCSV(const ReportTableModel &model)
{
    // The table's name in the proposal keeps the sheets of one show apart.
    const QString name =
        fs_strip_extension(QFileInfo(show_file_name).fileName()) + '-' + model.tableName() + ".csv";
    const QString path = askForFile(this, "Create CSV File", defaultSavePath(name), tr("CSV Files (*.csv)"));
    if (isValidSaveTarget(path) && !model.writeCSV(path))
        warn(tr("Could not create CSV file"));
}

void ReportDialog::fixtureCSV()
{
    // The order follows the radio button as it stands, stored or not. True means by head number,
    // the same sense as SortByHeadNo in paintSheets.
    saveCSV(*FixtureTableModel::fixtureSheet(!fixtureDMXButton->isChecked()));
}

void ReportDialog::dimmerCSV()
{
    saveCSV(*FixtureTableModel::dimmerSheet());
}

void ReportDialog::positionCSV()
{
    // The temporary model lives until saveCSV returns, so it outlasts the file dialog.
    saveCSV(PositionTableModel());
}

void ReportDialog::fixturePositionCSV()
{
    saveCSV(FixturePositionTableModel());
}

ReportDialog *openReportDialogModeless(QWidget *parent)
{
    // This has to be asked before vis_room(0) is called, as it decides whether the rooms still
    // need a poll.
    const bool wasBuilt = vis_room_exists(0);
    const std::shared_ptr<Vis::Room> room = vis_room(0);
    if (!wasBuilt)
        vis_poll_rooms();
    auto *dialog = new ReportDialog(room, parent);
    // The dialog is deleted once it closes, by Cancel as well as after a PDF, so callers mustn't
    // keep the returned pointer beyond that. Its shared pointer holds the room until then.
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->show();
    return dialog;
}
