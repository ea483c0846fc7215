/*
 * Lets the user edit the DMX settings of one feed's output engine. setFeed takes over the feed's
 * engine and copies its settings into the boxes; from then on the boxes hold a draft that reaches
 * the engine only through OK or Apply. Both end in storeSettings, which can refuse the pixel
 * layout, and Cancel fills the boxes from the engine again. The simple and advanced groups are
 * kept opposite to each other, so one tick decides which layout is used.
 */
#include "media/src/capture/windows/dmx_setup_dialog.h"

#include "engine/foundation/host/file_dialog.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/universes.h"
#include "media/src/capture/feeds/feed.h"
#include "media/src/capture/output/dmx_output_engine.h"

#include <QComboBox>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>

// The row starts without a parent, so it must be handed to a layout that takes it over;
// QFormLayout::addRow does so here and moves the widgets into the group box.
static QHBoxLayout *row_of(std::initializer_list<QWidget *> widgets)
{
    auto *row = new QHBoxLayout;
    for (QWidget *widget : widgets)
        row->addWidget(widget);
    return row;
}

DMXSetupDialog::DMXSetupDialog(QWidget *parent) : QDialog(parent)
{
    setWindowTitle(tr("Dialog"));
    auto *column = new QVBoxLayout(this);
    column->addWidget(buildOutput());
    buildSimpleSetup();
    column->addWidget(simpleGroup);
    buildAdvancedSetup();
    column->addWidget(advancedGroup);
    auto *buttons = ui.make<QDialogButtonBox>("buttonBox");
    buttons->setStandardButtons(QDialogButtonBox::Ok | QDialogButtonBox::Apply | QDialogButtonBox::Cancel);
    column->addWidget(buttons);

    connect(buttons, &QDialogButtonBox::accepted, this, &DMXSetupDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &DMXSetupDialog::reject);
    connect(buttons->button(QDialogButtonBox::Apply), &QPushButton::clicked, this, &DMXSetupDialog::apply);
    // Connected once both groups exist and have their first states, simple ticked and advanced
    // not, since each handler reaches for the other group.
    connect(simpleGroup, &QGroupBox::toggled, this, &DMXSetupDialog::simpleGroupChecked);
    connect(advancedGroup, &QGroupBox::toggled, this, &DMXSetupDialog::advancedGroupChecked);
}

QGroupBox *DMXSetupDialog::buildOutput()
{
    type = ui.make<QComboBox>("type");
    type->addItems({"Art-Net", "sACN", "Dravik"}); // in the order of OutputType
    universe = ui.make<QSpinBox>("universe");
    // The universe box must exist by now, because typeChanged sets its range. The call is made by
    // hand as the signal is connected only on the next line, after addItems has already selected
    // the first type.
    typeChanged(type->currentIndex());
    connect(type, qOverload<int>(&QComboBox::currentIndexChanged), this, &DMXSetupDialog::typeChanged);

    auto *group = ui.make<QGroupBox>("groupBox", "Output");
    auto *form = new QFormLayout(group);
    form->addRow(ui.make<QLabel>("typeLabel", "Type"), type);
    form->addRow(ui.make<QLabel>("startUniverseLabel", "Start universe"), universe);
    return group;
}

void DMXSetupDialog::buildSimpleSetup()
{
    const auto number = [this](const char *name, int least, int most) {
        auto *box = ui.make<QSpinBox>(name);
        box->setRange(least, most);
        return box;
    };
    simpleGroup = ui.make<QGroupBox>("simpleGroup", "Simple setup");
    simpleGroup->setCheckable(true);
    fixture = ui.make<QLineEdit>("fixture");
    // Keeps the layout no longer than the greatest spacing, so the minimum that the text sets
    // below can't pass the maximum of the spacing box.
    fixture->setMaxLength(ScreenCapture::MAX_SPACING);
    auto *completer = new QCompleter({"RGB", "RGBD", "DRGB", "RGBW", "RGBA", "RGBAW", "RGBS"}, this);
    // The popup offers the whole list whatever has been typed. These are suggestions only: another
    // layout can be typed and is judged by setPixelLayout.
    completer->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    fixture->setCompleter(completer);
    columns = number("width", 0, ScreenCapture::MAX_PIXELS_ACROSS);
    rows = number("height", 0, ScreenCapture::MAX_PIXELS_ACROSS);
    start = number("start", 1, UNIVERSE_SLOTS);
    spacing = number("spacing", 1, ScreenCapture::MAX_SPACING);
    // A pixel needs at least one channel per letter: "RGBW" raises the minimum to 4, and a spacing
    // of 3 then becomes 4. An empty text gives a minimum of 1.
    connect(fixture, &QLineEdit::textChanged, this,
            [this](const QString &letters) { spacing->setMinimum(std::max(letters.size(), 1)); });

    auto *form = new QFormLayout(simpleGroup);
    form->addRow(ui.make<QLabel>("pixelFictureTypeLabel", "Pixel/fixture type"), fixture);
    form->addRow(
        ui.make<QLabel>("gridSizeLabel", "Grid size (pixels)"),
        row_of({ui.make<QLabel>("label_3", "Width"), columns, ui.make<QLabel>("label_2", "Height"), rows}));
    form->addRow(
        ui.make<QLabel>("startAddressLabel", "DMX address"),
        row_of({ui.make<QLabel>("label_4", "Start"), start, ui.make<QLabel>("label", "Spacing"), spacing}));
}

void DMXSetupDialog::buildAdvancedSetup()
{
    constexpr int offeredGrids = 5;
    advancedGroup = ui.make<QGroupBox>("advancedGroup", "Advanced setup");
    advancedGroup->setCheckable(true);
    advancedGroup->setChecked(false);
    file = ui.make<QLineEdit>("file");
    auto *browse = ui.make<QPushButton>("browse", "Browse...");
    // Push buttons in a QDialog are auto-default, so Enter in a text box could otherwise open the
    // file dialog.
    browse->setAutoDefault(false);
    connect(browse, &QPushButton::clicked, this, &DMXSetupDialog::browseClicked);
    grid = ui.make<QComboBox>("grid");
    for (int number = 1; number <= offeredGrids; ++number)
        grid->addItem(tr("Grid %1").arg(number));

    auto *form = new QFormLayout(advancedGroup);
    form->addRow(ui.make<QLabel>("label_5", "Ardova show file"), row_of({file, browse}));
    form->addRow(ui.make<QLabel>("gridNumberLabel", "Grid number"), grid);
}

void DMXSetupDialog::setFeed(ScreenCapture::Feed &feed)
{
    // The shared pointer keeps this engine alive until another feed is set, even if the feed lets
    // go of it.
    engine = feed.dmxEngine();
    showSettings();
}

// Shows the engine's settings. The type and the layout come first, as they set the ranges of the universe and
// the spacing.
void DMXSetupDialog::showSettings()
{
    const ScreenCapture::DmxSettings settings = engine->settings();
    type->setCurrentIndex(settings.outputType);
    fixture->setText(engine->pixelLayout());
    universe->setValue(settings.startUniverse);
    columns->setValue(settings.width);
    rows->setValue(settings.height);
    start->setValue(settings.startAddress);
    spacing->setValue(settings.spacing);
    advancedGroup->setChecked(settings.advanced);
    file->setText(engine->showFile());
    // Grid numbers start at 1 and combo indexes at 0. With five grids, number 3 selects index 2,
    // while 9 is clamped to 5 and selects index 4.
    grid->setCurrentIndex(std::clamp(engine->gridNumber(), 1, grid->count()) - 1);
}

bool DMXSetupDialog::storeSettings()
{
    // Held over all three setters, so that whoever takes the same lock sees either the old
    // settings or the new ones, not a mixture. The layout goes first because it alone can be
    // refused, and then nothing else is stored.
    const std::lock_guard together(*engine);
    if (!engine->setPixelLayout(fixture->text()))
        return false;
    // The values are matched to the fields of DmxSettings by position, so a change in the order of
    // the fields must be repeated here.
    engine->setSettings({ScreenCapture::OutputType(type->currentIndex()), universe->value(),
                         advancedGroup->isChecked(), columns->value(), rows->value(), start->value(),
                         spacing->value()});
    engine->setShowFile(file->text(), grid->currentIndex() + 1);
    return true;
}

bool DMXSetupDialog::apply()
{
    // Without an engine there is nothing to store, which counts as success, so OK can still close
    // the dialog.
    if (!engine || storeSettings())
        return true;
    QMessageBox::warning(this, tr("Grellan"), tr("Fixture type cannot be empty or contain invalid letters."));
    return false;
}

void DMXSetupDialog::accept()
{
    // After a refused layout the dialog stays open with the user's entries, ready to be corrected.
    if (apply())
        QDialog::accept();
}

void DMXSetupDialog::reject()
{
    // QDialog also comes here for Escape and for closing the window. Settings stored earlier with
    // Apply remain, since only the boxes are reset.
    QDialog::reject();
    if (engine)
        showSettings(); // shows the engine's settings again, in place of those that the user has cancelled
}

void DMXSetupDialog::simpleGroupChecked(bool t)
{
    // The two handlers call each other, but toggled is emitted only on a real change. Ticking the
    // advanced group unticks the simple one, whose handler then ticks the advanced group again,
    // and there it ends.
    advancedGroup->setChecked(!t);
}

void DMXSetupDialog::advancedGroupChecked(bool t)
{
    simpleGroup->setChecked(!t);
}

void DMXSetupDialog::browseClicked()
{
    // Made once and then reused, as a child of this dialog. The chosen path only goes into the
    // text box; the engine gets it with OK or Apply.
    if (!fileDialog) {
        fileDialog = new QFileDialog(this, {}, datadir_show_file({}), tr("Ardova show files (*.shw *.sbk)"));
        fileDialog->setFileMode(QFileDialog::ExistingFile);
    }
    if (exec_with_disks(*fileDialog) == Accepted)
        file->setText(fileDialog->selectedFiles().value(0));
}

void DMXSetupDialog::typeChanged(int i)
{
    const ScreenCapture::UniverseRange range = ScreenCapture::startUniverses(ScreenCapture::OutputType(i));
    // QSpinBox moves a value outside the new range to its nearest end, so choosing another type
    // can change the universe shown.
    universe->setRange(range.first, range.last);
}
