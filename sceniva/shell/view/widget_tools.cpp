/*
 * Creates the pane's actions and arranges them in the toolbar and the menus, and makes the labels.
 * The toolbar and the 3D View menu share action objects, and exclusive groups keep one select
 * mode, projection and source checked. Several tables are indexed by enum values, so their order
 * is part of the logic. Initial states come partly from here and partly from the constructor,
 * which applies the settings once everything exists.
 */
#include "sceniva/shell/view/widget.h"

#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

#include <QActionGroup>
#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

namespace Vis
{

namespace
{

// Has to follow the enum values from 0: Widget::setSource uses a source as the index into the
// actions that are made in this order.
constexpr Source SOURCES[] = {SOURCE_OUTPUT, SOURCE_BLIND_PROGRAMMER, SOURCE_PLAYBACK, SOURCE_NEXT_GO,
                              SOURCE_PROGRAMMER_ONLY};

// The size is fixed to that of the text given here, so callers pass the widest one and replace it
// later; shorter texts then don't shift the bar.
QLabel *makeLabel(const QString &widestText, Qt::Alignment alignment, QWidget *parent)
{
    auto *label = new QLabel(widestText, parent);
    label->setTextFormat(Qt::PlainText);
    label->setAlignment(alignment);
    label->setFixedSize(label->sizeHint());
    return label;
}

void highlight(QLabel *label)
{
    label->setAutoFillBackground(true);
    label->setBackgroundRole(QPalette::Highlight);
    label->setForegroundRole(QPalette::HighlightedText);
}

} // namespace

// ---- Tools -----------------------------------------------------------------------------------------------

QAction *Widget::makeAction(const Tool &tool, QActionGroup *group)
{
    QAction *action = makeToolAction(tool.icon, tr(tool.text), tr(tool.tip), this);
    // A group makes the action one of a set to choose from; without one it is a plain button that
    // can't be checked.
    action->setCheckable(group);
    action->setActionGroup(group);
    return action;
}

void Widget::makeSelectTools()
{
    static constexpr Tool tools[] = {
        // in the order of SelectMode
        {"MoveCamera", "&Move\r\nCamera", "Use the mouse to move the camera around the scene"},
        {"SelectFixtures", "Select\r\n&Fixtures", "Select whole fixtures and their elements"},
        {"SelectElements", "Select\r\n&Elements", "Select individual elements of fixtures"},
    };
    for (const SelectMode mode : {SelectMode::Navigate, SelectMode::Fixtures, SelectMode::Elements}) {
        QAction *action = makeAction(tools[int(mode)], selectModes);
        action->setChecked(mode == shown->selectMode());
        connect(action, &QAction::triggered, shown, [this, mode] { shown->setSelectMode(mode); });
        connect(shown, &View::selectModeChanged, action, [action, mode](SelectMode now) {
            // Only the newly chosen action acts; the group unchecks the former one. setChecked
            // doesn't emit triggered, so the view isn't set again.
            if (now == mode) {
                action->setChecked(true);
            }
        });
        if (mode == SelectMode::Elements) {
            // The signal covers later changes, this line the state at the start.
            action->setVisible(!settings->isBrisko());
            connect(settings.get(), &Settings::isBriskoChanged, action,
                    [action](bool isBrisko) { action->setVisible(!isBrisko); });
        }
    }
}

void Widget::makeCameraTools()
{
    static constexpr Tool tools[] = {
        // in the order of ProjectionType
        {"ProjPers", "&Per\r\nView", "Switch to Perspective view"},
        {"ProjTop", "&Top\r\nView", "Switch to top view"},
        {"ProjFront", "&Front\r\nView", "Switch to front view"},
        {"ProjSide", "&Side\r\nView", "Switch to side view"},
        {"ProjFree", "&Free\r\nView", "Switch to free view"},
    };
    fitToRoom = makeAction({"WholePlot", "&Fit to\r\nwhole room", "View the whole room."});
    connect(fitToRoom, &QAction::triggered, shown, &View::resetCameraViews);
    // The index is the projection: i = 1 makes the top view and calls
    // setProjection(ProjectionType(1)). Widget::setProjection uses the same index to find the
    // action, so no other action may join this group before them.
    for (uint32_t i = 0; i < std::size(tools); i++) {
        connect(makeAction(tools[i], projections), &QAction::triggered, shown,
                [this, i] { shown->setProjection(ProjectionType(i)); });
    }
    deselectHeads = makeAction({"deselect", "Deselect\r\nHeads", "deselect"});
    connect(deselectHeads, &QAction::triggered, room.get(), &Room::deselectAll);
    resetVisualiser = makeAction({"ResetView", "&Reset Visualiser", "Reset view, brightness and source."});
    connect(resetVisualiser, &QAction::triggered, this, &Widget::resetView);
    // Its text and tool tip come from setViewIntensity, which the constructor calls near its end.
    intensity = new QAction(this);
    connect(intensity, &QAction::triggered, this, &Widget::swapViewIntensity);
    auto *createGrid = new QAction(tr("Create Grid"), this);
    createGrid->setToolTip(tr("Create a pixmap grid from where beams hit the stage."));
    connect(createGrid, &QAction::triggered, this, &Widget::gridFromPlaneDialog);
}

void Widget::fillToolbar()
{
    toolbar->addActions(selectModes->actions());
    toolbar->addSeparator();
    toolbar->addAction(fitToRoom);
    toolbar->addActions(projections->actions());
    toolbar->addSeparator();
    toolbar->addAction(deselectHeads);
    toolbar->addSeparator();

    // In a toolbar a widget is shown and hidden by the action that addWidget returns, not by the
    // widget itself.
    QAction *source = toolbar->addWidget(fixedOutput ? makeOutputLabel() : makeSourceBox());
    QAction *separator = toolbar->addSeparator();
    const auto showSource = [=, this](bool show) {
        // The output name of a fixed pane stays; only its separator follows the setting.
        source->setVisible(show || fixedOutput);
        separator->setVisible(show);
    };
    connect(settings.get(), &Settings::showSourceMenuChanged, separator, showSource);
    showSource(settings->showSourceMenu());

    // Empty but for the stretch; showToolbar puts the labels in above and below it.
    auto *labels = new QFrame(toolbar);
    toolbarLabels = new QVBoxLayout(labels);
    toolbarLabels->addStretch();
    toolbar->addWidget(labels);
    toolbar->addSeparator();
    toolbar->addAction(addHideToolbarAction());
}

QWidget *Widget::makeSourceBox()
{
    // Stays null in a pane with a fixed output, so other methods test it or fixedOutput first.
    sourceBox = new QComboBox(toolbar);
    for (const Source source : SOURCES) {
        sourceBox->addItem(View::sourceName(source), int(source));
    }
    // activated comes from the user's choice alone, not from setCurrentIndex in setSource, so no
    // loop arises.
    connect(sourceBox, qOverload<int>(&QComboBox::activated), settings.get(),
            [this](int row) { settings->setSource(Source(sourceBox->itemData(row).toInt())); });
    return sourceBox;
}

QLabel *Widget::makeOutputLabel()
{
    auto *label = new QLabel(tr("Output"), toolbar);
    label->setTextFormat(Qt::PlainText);
    highlight(label);
    connect(this, &Widget::outputNameChanged, label, &QLabel::setText);
    return label;
}

// ---- Menus -----------------------------------------------------------------------------------------------

void Widget::makeMenus()
{
    viewMenu = new QMenu(tr("3D &View"), this);
    viewMenu->addAction(fitToRoom);
    viewMenu->addActions(projections->actions());
    viewMenu->addAction(deselectHeads);
    viewMenu->addSeparator();
    viewMenu->addAction(intensity);
    viewMenu->addAction(resetVisualiser);
    if (!fixedOutput) {
        makeSourceMenu();
    }
}

void Widget::makeSourceMenu()
{
    static constexpr struct {
        const char *text, *tip;
    } entries[] = {
        {"&Output", "Visualise console output"},     {"&Blind Prog", "Preview blind programmer"},
        {"&Playback", "Preview playback contents"},  {"&Next GO", "Preview next GO"},
        {"Prog &Only", "Visualise programmer only"},
    };
    sourceMenu = new QMenu(tr("&Source"), this);
    for (const Source source : SOURCES) {
        // The texts are looked up by the value of the source, so entries must have its order too.
        QAction *action = sourceMenu->addAction(tr(entries[source].text));
        action->setToolTip(tr(entries[source].tip));
        action->setCheckable(true);
        action->setActionGroup(sources);
        connect(action, &QAction::triggered, settings.get(), [this, source] { settings->setSource(source); });
    }
}

// ---- Labels ----------------------------------------------------------------------------------------------

void Widget::makeLabels()
{
    // Without a parent, which showToolbar takes as the sign that the labels haven't been placed
    // yet.
    fpsLabel = makeLabel(tr(" FPS: 100 "), Qt::AlignCenter, nullptr);
    fpsLabel->clear();
    connect(shown, &View::fpsChanged, fpsLabel,
            [this](int fps) { fpsLabel->setText(tr("FPS: %1").arg(fps)); });
    // The same sample text gives it the size of fpsLabel; setProjection puts in the real one.
    projectionLabel = makeLabel(tr(" FPS: 100 "), Qt::AlignCenter, this);

    nameLabel = makeLabel(View::sourceName(SOURCE_BLIND_PROGRAMMER), Qt::AlignLeft, this);
    if (fixedOutput) {
        nameLabel->setText(tr("Output"));
        // An output's name can be of any length, so the fixed width is opened upwards.
        nameLabel->setMaximumWidth(QWIDGETSIZE_MAX);
        highlight(nameLabel);
        connect(this, &Widget::outputNameChanged, nameLabel, &QLabel::setText);
    } else {
        // sourceNameChanged comes only with a change, so the first text is set here.
        nameLabel->setText(View::sourceName(settings->source()));
        connect(shown, &View::sourceNameChanged, nameLabel, &QLabel::setText);
    }
    nameLabel->setVisible(settings->showSourceMenu());
    connect(settings.get(), &Settings::showSourceMenuChanged, nameLabel, &QLabel::setVisible);
}

void Widget::makeStatusBar()
{
    statusBar = new QFrame(this);
    statusBar->setFrameShape(QFrame::Box);
    statusBar->setForegroundRole(QPalette::Light);
    statusLabels = new QHBoxLayout(statusBar);
    statusLabels->setContentsMargins(1, 1, 1, 1);
    statusLabels->setSpacing(1);
    statusLabels->addWidget(nameLabel);
    statusLabels->addStretch();
    layout()->addWidget(statusBar);
    statusBar->hide();
}

} // namespace Vis
