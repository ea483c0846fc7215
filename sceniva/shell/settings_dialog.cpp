/*
 * Lays out the three tabs of the settings dialog and converts between its controls and the flags,
 * fractions and addresses used elsewhere. The set functions move the controls; the update
 * functions read them and send signals. The render boxes are driven by one table, whose row
 * numbers are also the indexes of the box list. On the network tab a choice takes effect at once
 * through the engine's globals, and both a click in the list and setConIpAddr switch consoles
 * through follow().
 */
#include "sceniva/shell/settings_dialog.h"

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/dmxnet/inputs.h"
#include "engine/startup/startup.h"
#include "engine/foundation/host/dark_palette.h"
#include "engine/foundation/host/low_screen.h"
#include "sceniva/scene/link/console_link.h"
#include "sceniva/shell/console_list_model.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QSlider>
#include <QTabWidget>
#include <QTableView>
#include <algorithm>
#include <cmath>

namespace
{

struct RenderBox {
    const char *name, *text, *tip;
    Vis::RenderOption option;
    bool optionWhenChecked; // most options leave something out, and are set while their box isn't checked
};

// Row i belongs to renderBoxes[i], and the beam rows have to come first. The option of a new row
// also has to be in CHANGED_OPTIONS, the mask that is sent along with the options.
const RenderBox RENDER_BOXES[] = {
    {"hideAllBeams", QT_TRANSLATE_NOOP("SettingsDialog", "Draw beams"), "", Vis::HideAllBeams, false},
    {"hideMultiElementBeams", QT_TRANSLATE_NOOP("SettingsDialog", "Draw beams from multi-element fixtures"),
     "", Vis::HideMultiElementBeams, false},
    {"hideStaticColourMixBeams",
     QT_TRANSLATE_NOOP("SettingsDialog", "Draw beams from static colour mixing fixtures"), "",
     Vis::HideStaticColourMixBeams, false},
    {"hideStaticBeams", QT_TRANSLATE_NOOP("SettingsDialog", "Draw beams from static fixtures"), "",
     Vis::HideStaticBeams, false},
    {"hideProjIfNoBeam",
     QT_TRANSLATE_NOOP("SettingsDialog", "Draw projected light even when beam is not drawn"), "",
     Vis::HideProjIfNoBeam, false},

    {"blurEdges", QT_TRANSLATE_NOOP("SettingsDialog", "Smooth edges"),
     QT_TRANSLATE_NOOP("SettingsDialog", "Blur edges to make them appear smoother.  May not be needed on "
                                         "hi-DPI screens such as Apple Retina displays."),
     Vis::NoBlurEdges, false},
    {"renderShadows", QT_TRANSLATE_NOOP("SettingsDialog", "Render shadows"),
     QT_TRANSLATE_NOOP("SettingsDialog", "Draw shadows. This may slow down the visualiser."), Vis::NoShadows,
     false},
    {"smoothShadows", QT_TRANSLATE_NOOP("SettingsDialog", "Render smooth shadows"), "", Vis::NoSmoothShadows,
     false},
    {"fixturesCastShadows", QT_TRANSLATE_NOOP("SettingsDialog", "Fixtures cast shadows"),
     QT_TRANSLATE_NOOP("SettingsDialog", "This may slow down rendering."), Vis::FixturesCastShadows, true},
    {"highQualityBeams", QT_TRANSLATE_NOOP("SettingsDialog", "High quality beams"),
     QT_TRANSLATE_NOOP("SettingsDialog", "Render higher quality beams.  This will slow down rendering."),
     Vis::HighQualityBeams, true},
    {"showSelectedFixtures", QT_TRANSLATE_NOOP("SettingsDialog", "Highlight selected fixtures"),
     QT_TRANSLATE_NOOP("SettingsDialog", "Draw a red glow around currently selected fixtures."),
     Vis::NoSelectionHighlight, false},
    {"drawModels", QT_TRANSLATE_NOOP("SettingsDialog", "Draw user models"), "", Vis::NoUserModels, false},
};
// The first five rows go into the Beams group and the remaining seven into Advanced Rendering. A
// beam row added above has to be counted here, or the last one slips into the other group.
constexpr int BEAM_BOXES = 5;
constexpr int ALL_BOXES = int(std::size(RENDER_BOXES));

// The options that this dialog changes. UseOpenGl3 has no box, and every change clears it.
constexpr uint32_t CHANGED_OPTIONS = 0x6FD1D;

QSlider *addSlider(QGridLayout *grid, int row, const char *name, const QString &text, int minimum)
{
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setObjectName(name);
    slider->setRange(minimum, 100);
    slider->setTickPosition(QSlider::TicksBothSides);
    slider->setTickInterval(10);
    grid->addWidget(new QLabel(text), row, 0);
    grid->addWidget(slider, row, 1);
    return slider;
}

int toPercent(float f)
{
    // Clamps before scaling: 1.7 gives 100, and a negative number or NaN fails the comparison and
    // gives 0. Rounding gives 46 for 0.456, and brings a slider value that went out as a fraction
    // back to the same number, where cutting could land one below.
    return f > 0 ? int(std::lround(std::min(f, 1.0f) * 100)) : 0;
}

} // namespace

SettingsDialog::SettingsDialog(QWidget *parent) : QDialog(parent)
{
    setObjectName("settingsDialog");
    setWindowTitle(tr("Sceniva Settings"));
    setPalette(darkPalette());

    auto *tabs = new QTabWidget;
    tabs->setObjectName("tabWidget");
    tabs->addTab(scroll_where_low(makeRenderingTab()), tr("3D Settings"));
    tabs->addTab(scroll_where_low(makePlotTab()), tr("Plot Settings"));
    tabs->addTab(scroll_where_low(makeNetworkTab()), tr("Network"));
    // The button box needs its parent from the start: only the dialog's style keeps icons off the buttons.
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(tabs);
    layout->addWidget(buttons);
    // Only the network tab is filled here. The render, brightness and plot controls keep their
    // initial state until the set functions are called.
    fillInterfaces();
    updateConsoleList();
    fit_to_screen(this, {431, 700});
}

// ---- The 3D views ----------------------------------------------------------------------------------------

void SettingsDialog::addRenderOptions(QGroupBox *box, int first, int count)
{
    auto *layout = new QVBoxLayout(box);
    // Boxes are appended, so their indexes match the table only because makeRenderingTab asks for
    // rows 0 to 4 first and for 5 to 11 after them.
    for (int i = first; i < first + count; ++i) {
        const RenderBox &option = RENDER_BOXES[i];
        auto *check = new QCheckBox(tr(option.text));
        check->setObjectName(option.name);
        if (*option.tip)
            check->setToolTip(tr(option.tip));
        // `clicked` isn't sent by setChecked. With `toggled`, setRenderOptions would send out a
        // half-updated set of options while it is still going through the boxes.
        connect(check, &QCheckBox::clicked, this, &SettingsDialog::updateRenderOptions);
        layout->addWidget(check);
        renderBoxes.push_back(check);
    }
}

QWidget *SettingsDialog::makeBrightnessFrame()
{
    auto *frame = new QWidget;
    auto *grid = new QGridLayout(frame);
    grid->setContentsMargins({});
    grid->setSpacing(6);
    // The minimum of 1 keeps what this slider sends at 0.01 or more, while the room slider can go
    // down to 0.
    beamSlider = addSlider(grid, 0, "beamBrightnessSlider", tr("Beam brightness"), 1);
    roomSlider = addSlider(grid, 1, "roomBrightnessSlider", tr("Room brightness"), 0);
    roomSlider->setWhatsThis(tr("This illuminates the room."));
    // Unlike the boxes' `clicked`, `valueChanged` is also sent when the program moves the slider.
    // setBeamBrightness and setRoomBrightness therefore lead to a signal as well, if the whole
    // percentage changes.
    connect(beamSlider, &QSlider::valueChanged, this, &SettingsDialog::updateBeamBrightness);
    connect(roomSlider, &QSlider::valueChanged, this, &SettingsDialog::updateRoomBrightness);
    return frame;
}

QWidget *SettingsDialog::makeRenderingTab()
{
    auto *beams = new QGroupBox(tr("Beams"));
    addRenderOptions(beams, 0, BEAM_BOXES);
    // Uses the layout that addRenderOptions has given the group, so it has to come after that
    // call. The sliders end up below the boxes.
    beams->layout()->addWidget(makeBrightnessFrame());
    advancedBox = new QGroupBox(tr("Advanced Rendering"));
    advancedBox->setObjectName("openGl3OptionsBox");
    addRenderOptions(advancedBox, BEAM_BOXES, ALL_BOXES - BEAM_BOXES);

    auto *tab = new QWidget;
    auto *layout = new QVBoxLayout(tab);
    layout->addWidget(beams);
    layout->addWidget(advancedBox);
    layout->addStretch();
    return tab;
}

void SettingsDialog::setRenderOptions(Vis::RenderOptions opts)
{
    // A box is checked when its flag equals `optionWhenChecked`. If HideAllBeams is set, true is
    // compared with false and "Draw beams" is unchecked; if HighQualityBeams is set, true meets
    // true and its box is checked.
    for (int i = 0; i < ALL_BOXES; ++i)
        renderBoxes[size_t(i)]->setChecked(opts.testFlag(RENDER_BOXES[i].option) ==
                                           RENDER_BOXES[i].optionWhenChecked);
    advancedBox->setEnabled(true);
    checkRendererOptions();
}

// Enables the options that depend on the renderer. There is only one, and it offers them all.
void SettingsDialog::checkRendererOptions()
{
    // Starts after the beam boxes and passes over the box for user models, so those keep the
    // enabled state they have.
    for (int i = BEAM_BOXES; i < ALL_BOXES; ++i)
        if (RENDER_BOXES[i].option != Vis::NoUserModels)
            renderBoxes[size_t(i)]->setEnabled(true);
}

void SettingsDialog::updateRenderOptions()
{
    // Built anew from all the boxes, not just the one clicked, by the reverse of the comparison in
    // setRenderOptions: with "Draw beams" unchecked, false equals false and HideAllBeams is set.
    Vis::RenderOptions options;
    for (int i = 0; i < ALL_BOXES; ++i)
        options.setFlag(RENDER_BOXES[i].option,
                        renderBoxes[size_t(i)]->isChecked() == RENDER_BOXES[i].optionWhenChecked);
    // The mask tells which flags the dialog speaks for. A flag that is in the mask but not in
    // `options` is meant as off, while one outside the mask isn't this dialog's to change.
    emit renderOptionsChanged(options, Vis::RenderOptions(CHANGED_OPTIONS));
}

void SettingsDialog::setBeamBrightness(float f)
{
    beamSlider->setValue(toPercent(f));
}

void SettingsDialog::updateBeamBrightness(int f)
{
    // The reverse of toPercent: 45 goes out as 0.45. If the receiver hands that back to
    // setBeamBrightness, the slider is already at 45 and sends nothing more, so the exchange ends.
    emit beamBrightnessChanged(float(f) / 100, true);
}

void SettingsDialog::setRoomBrightness(float f)
{
    roomSlider->setValue(toPercent(f));
}

void SettingsDialog::updateRoomBrightness(int i)
{
    emit roomBrightnessChanged(float(i) / 100, true);
}

void SettingsDialog::setCameraEnabled(bool b)
{
    // Repeating the same state must not send the brightness again.
    if (b == cameraEnabled)
        return;
    cameraEnabled = b;
    beamSlider->setEnabled(!b);
    roomSlider->setEnabled(!b);
    // When the camera gives up control, both slider values are sent again to replace the
    // brightness that it had set. The update functions are called directly, because enabling a
    // slider doesn't send `valueChanged`.
    if (!b) {
        updateBeamBrightness(beamSlider->value());
        updateRoomBrightness(roomSlider->value());
    }
}

// ---- The plot --------------------------------------------------------------------------------------------

QWidget *SettingsDialog::makePlotTab()
{
    reorderSelection = new QCheckBox(tr("Reorder selection when dragging"));
    reorderSelection->setObjectName("reorderSelectionCheckBox");
    showDimensionsGrid = new QCheckBox(tr("Show Dimensions Grid"));
    showDimensionsGrid->setObjectName("showDimensionsGrid");

    auto *box = new QGroupBox;
    auto *options = new QVBoxLayout(box);
    for (QCheckBox *check : {reorderSelection, showDimensionsGrid}) {
        connect(check, &QCheckBox::clicked, this, &SettingsDialog::updatePlotOptions);
        options->addWidget(check);
    }
    auto *tab = new QWidget;
    auto *layout = new QVBoxLayout(tab);
    layout->addWidget(box);
    layout->addStretch();
    return tab;
}

void SettingsDialog::setPlotOptions(Plot::Options options)
{
    // The box says the opposite of its flag: KeepSelectionOrder set means that the box is
    // unchecked. updatePlotOptions inverts it in the same way.
    reorderSelection->setChecked(!(options & Plot::KeepSelectionOrder));
    showDimensionsGrid->setChecked(options & Plot::ShowDimensionsGrid);
}

void SettingsDialog::updatePlotOptions()
{
    // Starts empty, and no mask goes with the signal as it does for the render options. It carries
    // a complete value, in which flags other than these two are off.
    Plot::Options options;
    options.setFlag(Plot::KeepSelectionOrder, !reorderSelection->isChecked());
    options.setFlag(Plot::ShowDimensionsGrid, showDimensionsGrid->isChecked());
    emit plotOptionsChanged(options);
}

// ---- The network -----------------------------------------------------------------------------------------

QWidget *SettingsDialog::makeConsoleHeading()
{
    auto *refresh = new QPushButton(tr("Refresh"));
    refresh->setObjectName("refreshButton");
    // Push buttons in a dialog are auto-default unless told otherwise, and Enter could then press
    // Refresh instead of Ok.
    refresh->setAutoDefault(false);
    connect(refresh, &QPushButton::clicked, this, &SettingsDialog::refreshNetworkTab);

    auto *frame = new QWidget;
    auto *layout = new QHBoxLayout(frame);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(new QLabel(tr("Select a Ardova console to connect")));
    layout->addStretch();
    layout->addWidget(refresh);
    return frame;
}

QTableView *SettingsDialog::makeConsoleView()
{
    auto *view = new QTableView;
    view->setObjectName("consoleView");
    view->setWhatsThis(tr("This is a list of consoles on the network.  Click on one to connect to it."));
    view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    view->setDropIndicatorShown(false);
    view->setAlternatingRowColors(true);
    view->setSelectionMode(QAbstractItemView::SingleSelection);
    view->setSelectionBehavior(QAbstractItemView::SelectRows);
    view->setShowGrid(false);
    view->setCornerButtonEnabled(false);
    view->setWordWrap(false);
    view->setTextElideMode(Qt::ElideMiddle); // a show file's end tells more than its folder
    constexpr int characters = 68;           // of a name, an address and a show file
    // The width follows the font: with digits 8 pixels wide the list is at least 544 pixels wide.
    view->setMinimumWidth(characters * view->fontMetrics().horizontalAdvance('0'));
    view->horizontalHeader()->hide();
    view->horizontalHeader()->setMinimumSectionSize(20);
    view->horizontalHeader()->setDefaultSectionSize(20);
    // The last column takes the width that is left after fitConsoleView has fitted the columns to
    // their contents.
    view->horizontalHeader()->setStretchLastSection(true);
    view->verticalHeader()->hide();
    return view;
}

QWidget *SettingsDialog::makeNetworkTab()
{
    interfaces = new QComboBox;
    interfaces->setObjectName("ipAddrCombo");
    interfaces->setWhatsThis(tr("This is the network interface that Sceniva is using"));
    // `activated` is sent even if the user chooses the same interface again, whose adapter may have been
    // unplugged.
    connect(interfaces, QOverload<int>::of(&QComboBox::activated), this, &SettingsDialog::updateInterface);
    consoleView = makeConsoleView();
    consoles = new ConsoleListModel(this);
    consoleView->setModel(consoles);
    connect(consoleView, &QTableView::clicked, this, &SettingsDialog::listClicked);
    // The view doesn't adapt its columns and rows to new contents by itself. This is connected
    // after setModel, so the view has handled the reset before it is measured.
    connect(consoles, &ConsoleListModel::modelReset, this, &SettingsDialog::fitConsoleView);

    auto *tab = new QWidget;
    auto *layout = new QVBoxLayout(tab);
    layout->addWidget(new QLabel(tr("Sceniva network port")));
    layout->addWidget(interfaces);
    layout->addWidget(makeConsoleHeading());
    layout->addWidget(consoleView);
    return tab;
}

void SettingsDialog::fillInterfaces()
{
    fillInterfaceCombo(interfaces);
}

void SettingsDialog::updateInterface(int)
{
    // If no interface could be selected, the inputs and the list stay as they are. Otherwise both
    // are renewed after the selection, so that they work with the new interface.
    if (!selectInterfaceFromCombo(interfaces))
        return;
    dmx_open_inputs();
    refreshConsoleList();
}

void SettingsDialog::fitConsoleView()
{
    consoleView->resizeColumnsToContents();
    consoleView->resizeRowsToContents();
}

void SettingsDialog::updateConsoleList()
{
    consoles->updateConsoleList();
    // Called here as well as on a model reset, so the sizes are right even if the model changes
    // its rows without one.
    fitConsoleView();
}

void SettingsDialog::refreshConsoleList()
{
    consoles->refreshConsoleList();
    fitConsoleView();
}

void SettingsDialog::refreshNetworkTab()
{
    refreshConsoleList();
    fillInterfaces();
}

void SettingsDialog::follow(uint ip)
{
    vislink_set_console_universes(0, 0); // one console from here on
    // Set before the connections are dropped and reopened, so the new address is in place by the
    // time comms starts again.
    comms_target_ip = ip;
    net_sync_stopped = 0;
    comms_drop_all();
    comms_reopen(); // an opened show closes comms
    // From here on no console counts as followed, until this is set again. Meanwhile listClicked
    // and setConIpAddr find no match for the same address and go through follow() once more.
    show_data_sync_ip = 0;
}

void SettingsDialog::listClicked(const QModelIndex &index)
{
    if (!(index.flags() & Qt::ItemIsEnabled))
        return; // tables report clicks on disabled rows, too
    const uint ip = consoles->ipAt(index.row());
    // An address of 0 stands for no console, and neither branch acts on it. Reconnecting is kept
    // for a console that isn't followed yet, since follow() drops all connections.
    if (ip && ip != show_data_sync_ip)
        follow(ip);
    else if (ip)
        // This console is followed already. Now it is also the user's choice, and others only stand in for
        // it.
        comms_target_ip = ip;
}

void SettingsDialog::setConIpAddr(uint ip)
{
    // Unlike a click on the followed console, this leaves comms_target_ip as it is.
    if (ip == show_data_sync_ip)
        return;
    // An address of 0 only clears the target. Nothing is dropped here, so existing connections
    // aren't cut by this call.
    if (ip)
        follow(ip);
    else
        comms_target_ip = 0;
}

void SettingsDialog::setConnectionState(Vis::ConnectionState cs, const QString &)
{
    consoles->setConnectionState(cs);
}
