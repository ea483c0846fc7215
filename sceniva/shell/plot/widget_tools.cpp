/*
 * Makes the actions, combo boxes, sliders and filter form of the plot widget, and places them in
 * its tool bar and menu. What the user does goes from a control to the scene or the view, and
 * their change signals bring the new state back. The combo boxes and sliders are updated with
 * their own signals blocked, so the round trip ends there. The actions are kept in members and
 * have to be made before fillToolbar and makeMenu place them. The filter form has a second row
 * only while the filter is by group or attach object, and setFilter rebuilds that row.
 */
#include "sceniva/shell/plot/widget.h"

#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/view.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/design/design_sidebar.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>
#include <cmath>

namespace Plot
{

namespace
{

struct ModeTool {
    SelectMode mode;
    const char *icon, *text, *tip;
};

// makeMenu walks this table, so its order is the order of the menu. The tool bar names its modes
// one by one in fillToolbar, so a new row here appears in the menu but not there.
constexpr ModeTool MODE_TOOLS[] = {
    {SELECT_HEADS, "SelectFixtures", "View\r\n&Heads", "Select whole fixtures"},
    {SELECT_ELEMENTS, "SelectElements", "View\r\n&Elements", "Select fixtures and elements"},
    {SELECT_ITEMS, "DesignMode", "&Design\r\nMode", "Design mode"},
    {SELECT_FOCUS_ONCE, "TempTarget", "Focus on\r\n&Target",
     "Focus selected fixtures onto mouse click position"},
    {SELECT_FOCUS_HOLD, "Target", "Focus\r\n&Hold", "Focus selected fixtures onto target"},
    {SELECT_FOCUS_LINE, "Target", "Focus\r\n&Line", "Focus selected fixtures onto line"},
};

constexpr int ZOOM_STEPS = 10; // of the slider, for a factor of 1

// A control that follows the scene must not hand back what it has rounded, or lost while it was refilled.
void showChoice(QComboBox *combo, uint value)
{
    const QSignalBlocker quiet(combo);
    // findData gives -1 for a value that has no entry, and the combo box then shows nothing as
    // chosen.
    combo->setCurrentIndex(combo->findData(value));
}

void showValue(QSlider *slider, float value)
{
    const QSignalBlocker quiet(slider);
    // int() cuts towards zero, so the nudge goes away from zero: 22.99999 becomes 23.00099 and
    // shows as 23, while 23.7 still shows as 23. The slider also clamps to its range: a zoom
    // factor of 12 gives 120 and shows as 100, and the view keeps its 12 because the signal is
    // blocked.
    slider->setValue(int(value + std::copysign(0.001f, value))); // 2.3 * 10 is a little less than 23
}

void onChoice(QComboBox *combo, Scene *scene, const std::function<void(uint)> &choose)
{
    // The scene is the context object, so the connection ends with the scene as well as with the
    // combo box. If nothing is chosen, the data is invalid and `choose` gets 0.
    QObject::connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), scene,
                     [=] { choose(combo->currentData().toUInt()); });
}

// Answers the id that it shows: the first when `current` isn't among them.
uint refill(QComboBox *combo, const std::vector<uint32_t> &ids, uint current,
            const std::function<QString(uint32_t)> &textOf)
{
    // Clearing the box and adding the first entry both change the current index, and would
    // otherwise send passing choices to the scene.
    const QSignalBlocker quiet(combo);
    combo->clear();
    for (const uint32_t id : ids) {
        combo->addItem(textOf(id), id);
    }
    // With the ids 3, 5 and 8, a `current` of 5 is found at index 1 and returned. A `current` of 7
    // gives -1, which max() raises to 0, so 3 is shown and returned. Without any ids the index
    // stays at -1 and the answer is 0.
    combo->setCurrentIndex(std::max(combo->findData(current), 0));
    return combo->currentData().toUInt();
}

QSlider *addSlider(QGridLayout *grid, const QString &label, int least, int most, int ticks)
{
    // Each slider adds two widgets, its label and itself, so a count of 0 gives row 0 and a count
    // of 2 gives row 1. Anything else put into this grid would upset the rows.
    const int row = grid->count() / 2;
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setFixedWidth(180);
    slider->setRange(least, most);
    slider->setTickPosition(row == 0 ? QSlider::TicksAbove : QSlider::TicksBelow);
    slider->setTickInterval(ticks);
    grid->addWidget(new QLabel(label), row, 0, Qt::AlignRight);
    grid->addWidget(slider, row, 1, Qt::AlignLeft);
    return slider;
}

} // namespace

QAction *Widget::makeAction(const char *icon, const char *text, const char *tip)
{
    return makeToolAction(icon, tr(text), tr(tip), this);
}

// ---- Select modes ----------------------------------------------------------------------------------------

void Widget::makeModeActions()
{
    for (const ModeTool &tool : MODE_TOOLS) {
        QAction *action = makeAction(tool.icon, tool.text, tool.tip);
        action->setCheckable(true);
        // `triggered` comes from the user's click but not from setChecked, so showMode can set the
        // check marks without getting back into chooseMode.
        connect(action, &QAction::triggered, this, [this, mode = tool.mode] { chooseMode(mode); });
        modeActions[tool.mode] = action;
        if (isFocusMode(tool.mode)) {
            // The signal reports only later changes, so the present state has to be read once
            // here.
            action->setEnabled(plot->room()->hasConsoleSelection);
            connect(plot->room(), &Vis::Room::hasConsoleSelectionChanged, action, &QAction::setEnabled);
        }
    }
    addObject = makeAction("AddObject", "&Add Object", "");
    connect(addObject, &QAction::triggered, this, &Widget::addObjectClicked);
    deselect = makeAction("deselect", "Deselect\r\nHeads", "deselect");
    // Qt calls slots in the order of their connection: the scene drops its selection before the
    // widget forgets its own. The same holds below, where forgetSelection runs before showMode.
    connect(deselect, &QAction::triggered, plot, &Scene::deselectAll);
    connect(deselect, &QAction::triggered, this, &Widget::forgetSelection);
    connect(plot, &Scene::selectModeChanged, this, &Widget::forgetSelection);
    connect(plot, &Scene::selectModeChanged, this, &Widget::showMode);
}

// A focus mode is left by its own button too, the others only by choosing another.
void Widget::chooseMode(SelectMode mode)
{
    // Clicking the button of the focus mode that is on returns to the mode before it. Clicking
    // another focus button goes straight to that mode.
    const bool leave = isFocusMode(mode) && mode == plot->selectMode();
    plot->setSelectMode(leave ? plot->previousSelectMode() : mode, false);
    // Needed even if the mode stays the same: a click on the checked button has already unchecked
    // it, and showMode checks it again.
    showMode();
}

void Widget::showMode()
{
    for (const auto &[mode, action] : modeActions) {
        action->setChecked(mode == plot->selectMode());
    }
    const bool designing = plot->selectMode() == SELECT_ITEMS;
    addObject->setEnabled(designing);
    // True when the sidebar is hidden in design mode or shown outside it, so the refit is asked
    // for only when its visibility really flips. isHidden() tells whether it was hidden
    // explicitly; isVisible() would also be false while the window itself isn't shown yet.
    if (sidebar->isHidden() == designing) {
        sidebar->setVisible(designing);
        refitSoon();
    }
    const QString text = designing ? "Deselect\nItems" : "Deselect\nHeads";
    // The menu gets the text on one line, the tool button keeps the line break through its icon
    // text.
    deselect->setText(QString(text).replace('\n', ' '));
    deselect->setIconText(text);
}

void Widget::updateIsBrisko(bool isBrisko)
{
    // The button of the elements mode is about to be hidden, so the scene is first moved to a mode
    // whose button stays.
    if (isBrisko && plot->selectMode() == SELECT_ELEMENTS) {
        plot->setSelectMode(SELECT_HEADS, true);
    }
    for (const auto &[mode, action] : modeActions) {
        action->setVisible(!isBrisko || (mode != SELECT_ELEMENTS && !isFocusMode(mode)));
    }
}

// ---- Views -----------------------------------------------------------------------------------------------

void Widget::makeElevationActions()
{
    // In the order of Elevation.
    elevationActions = {makeAction("ProjTop", "Plan\r\nView", "Show plan elevation"),
                        makeAction("ProjFront", "Front\r\nView", "Show front elevation"),
                        makeAction("ProjSide", "Side\r\nView", "Show side elevation")};
    // The three actions exclude each other only through this function. It compares list positions
    // with the elevation's value, so the list has to keep the order of the enum.
    const auto showElevation = [this] {
        for (int i = 0; i < elevationActions.size(); i++) {
            elevationActions[i]->setChecked(i == plot->elevation());
        }
    };
    for (int i = 0; i < elevationActions.size(); i++) {
        elevationActions[i]->setCheckable(true);
        // The lambda copies `showElevation` and `i`, since both are gone when the user clicks.
        // Calling showElevation after the change restores the check mark if the current elevation
        // was clicked, which unchecks its action.
        connect(elevationActions[i], &QAction::triggered, this, [=, this] {
            plot->setElevation(Elevation(i));
            showElevation();
        });
    }
    connect(plot, &Scene::elevationChanged, this, showElevation);
    showElevation();
}

void Widget::makeViewActions()
{
    resetView = makeAction("ResetView", "&Reset\r\nView", "Return view to defaults");
    connect(resetView, &QAction::triggered, this, [this] {
        plot->setFilter(FILTER_ALL); // first: leaving the attach object brings back an earlier elevation
        plot->setElevation(ELEVATION_PLAN);
        plot->setPlotRotation(0);
        plot->setDisplayMode(DISPLAY_HEAD_NUMBERS);
        shown->setScaleFactor(1);
        shown->readBaseScaleFactor();
    });
    fitWhole = makeAction("WholePlot", "Fit To\r\n&Whole Plot", "Set zoom to 100%");
    connect(fitWhole, &QAction::triggered, this, [this] {
        shown->setScaleFactor(1);
        shown->readBaseScaleFactor();
    });

    fitSelected = makeAction("FitToSelected", "Fit To\r\n&Selected", "Zoom to fit all selected fixtures");
    fitSelected->setEnabled(plot->room()->hasConsoleSelection);
    connect(plot->room(), &Vis::Room::hasConsoleSelectionChanged, fitSelected, &QAction::setEnabled);
    connect(fitSelected, &QAction::triggered, shown, &View::fitToSelected);

    resetRotation = makeAction("ResetRotate", "Reset\r\nRotation", "Reset the rotation back to 0");
    resetRotation->setEnabled(false);
    // The comparison with 0 is exact. The rotation slider sends whole numbers, so moving it back
    // to the middle sends exactly 0.
    connect(plot, &Scene::plotRotationChanged, this, [this](float r) { resetRotation->setEnabled(r != 0); });
    connect(resetRotation, &QAction::triggered, plot, &Scene::resetPlotRotation);
}

// Undo and Redo have no buttons, only keys.
void Widget::makeUndoActions()
{
    const auto add = [this](const char *text, QKeySequence::StandardKey key, auto available, auto act) {
        auto *action = new QAction(text, this);
        // A standard key can stand for several shortcuts on a platform, and setShortcuts takes
        // them all.
        action->setShortcuts(key);
        action->setEnabled(false);
        connect(plot, available, action, &QAction::setEnabled);
        connect(action, &QAction::triggered, plot, act);
        // A shortcut works only for an action that belongs to a widget, and no tool bar or menu
        // holds these two.
        addAction(action);
    };
    add("Undo", QKeySequence::Undo, &Scene::undoAvailableChanged, &Scene::undo);
    add("Redo", QKeySequence::Redo, &Scene::redoAvailableChanged, &Scene::redo);
}

QComboBox *Widget::makeDisplayModeCombo()
{
    auto *combo = new QComboBox(toolbar);
    for (const DisplayMode mode : {DISPLAY_HEAD_NUMBERS, DISPLAY_NUMBERS_AND_ORDER, DISPLAY_ORDER,
                                   DISPLAY_GELS, DISPLAY_ADDRESSES, DISPLAY_INTENSITY}) {
        // The mode is the entry's data, and showChoice and onChoice go by that data. The entries
        // can therefore be reordered without changing what they choose.
        combo->addItem(Scene::displayModeText(mode), uint(mode));
    }
    onChoice(combo, plot, [this](uint mode) { plot->setDisplayMode(DisplayMode(mode)); });
    connect(plot, &Scene::displayModeChanged, combo, [combo](DisplayMode mode) { showChoice(combo, mode); });
    return combo;
}

QWidget *Widget::makeSliders()
{
    auto *box = new QWidget(toolbar);
    auto *grid = new QGridLayout(box);
    grid->setContentsMargins(0, 0, 0, 0);

    // The range of 5 to 100 stands for factors from 0.5 to 10, with a tick at each 0.5.
    QSlider *zoom = addSlider(grid, tr("Zoom:"), ZOOM_STEPS / 2, 10 * ZOOM_STEPS, 5);
    showValue(zoom, shown->scaleFactor() * ZOOM_STEPS);
    connect(zoom, &QSlider::valueChanged, shown,
            [this](int value) { shown->setScaleFactor(float(value) / ZOOM_STEPS); });
    // A factor of 2.37 from fitting the view shows as 23. It stays 2.37 in the view until the user
    // moves the slider.
    connect(shown, &View::scaleFactorChanged, zoom, [zoom](float f) { showValue(zoom, f * ZOOM_STEPS); });

    QSlider *rotate = addSlider(grid, tr("Rotate:"), -90, 90, 10);
    connect(rotate, &QSlider::valueChanged, plot, &Scene::setPlotRotation);
    connect(plot, &Scene::plotRotationChanged, rotate, [rotate](float r) { showValue(rotate, r); });
    return box;
}

// ---- Filters ---------------------------------------------------------------------------------------------

QWidget *Widget::makeFilterForm()
{
    auto *box = new QWidget(toolbar);
    box->setFixedWidth(200);
    filterForm = new QFormLayout(box);
    filterForm->setFormAlignment(Qt::AlignCenter);
    filterForm->setContentsMargins(0, 0, 0, 0);

    filterCombo = new QComboBox(box);
    for (const Filter filter :
         {FILTER_ALL, FILTER_FLOWN, FILTER_FLOOR, FILTER_SELECTED, FILTER_GROUP, FILTER_ATTACH_OBJECT}) {
        filterCombo->addItem(Scene::filterText(filter), uint(filter));
    }
    filterForm->addRow(tr(" Filter:"), filterCombo);
    onChoice(filterCombo, plot, [this](uint filter) { plot->setFilter(Filter(filter)); });
    // The user's choice takes this way too: onChoice sets the scene's filter, and its signal
    // brings setFilter to change the form.
    connect(plot, &Scene::filterChanged, this, &Widget::setFilter);
    connect(plot->room(), &Vis::Room::groupChanged, this, &Widget::populateGroupCombo);
    connect(plot->room(), &Vis::Room::roomHasBeenCreated, this, &Widget::populateGroupCombo);
    connect(plot->room(), &Vis::Room::roomHasBeenCreated, this, &Widget::populateAttachObjects);
    return box;
}

void Widget::setFilter(Filter filter)
{
    showChoice(filterCombo, filter);
    // Comes before loading, since the new row is added at the end: going from group to attach
    // object would otherwise leave both rows.
    clearDataWidget();
    if (filter == FILTER_GROUP) {
        loadGroupCombo();
    } else if (filter == FILTER_ATTACH_OBJECT) {
        loadAttachObjectCombo();
    }
}

void Widget::clearDataWidget()
{
    // Row 0 is the filter itself and stays. removeRow deletes the label and the combo box of the
    // row, and their connections go with them.
    while (filterForm->rowCount() > 1) {
        filterForm->removeRow(1);
    }
}

QComboBox *Widget::addDataRow(const QString &label, const std::function<void(uint)> &choose)
{
    auto *combo = new QComboBox;
    combo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // names may be long
    // The form's widget becomes the parent of the combo box here and so owns it.
    filterForm->addRow(label, combo);
    onChoice(combo, plot, choose);
    return combo;
}

void Widget::loadGroupCombo()
{
    groupCombo = addDataRow(tr("Group:"), [this](uint id) { plot->setGroup(id); });
    // The combo box is the context object, so this connection ends when clearDataWidget deletes
    // it.
    connect(plot, &Scene::groupChanged, groupCombo, [this](uint id) { showChoice(groupCombo, id); });
    populateGroupCombo();
}

void Widget::populateGroupCombo()
{
    const auto text = [this](uint32_t id) { return QString(" %1: %2").arg(id).arg(plot->room()->group(id)); };
    // The room's signals come whatever the filter is. Without a combo box nothing is refilled and
    // the scene keeps its group.
    if (groupCombo) {
        // The refill is silent, so the scene has to be told what is shown now. If its group is
        // gone it gets the first one, or 0 if there are no groups.
        plot->setGroup(refill(groupCombo, plot->room()->groupIds(), plot->group(), text));
    }
}

void Widget::loadAttachObjectCombo()
{
    attachObjectCombo = addDataRow(tr("Attach Object:"), [this](uint id) { plot->setAttachObject(id); });
    connect(plot, &Scene::attachObjectChanged, attachObjectCombo,
            [this](uint id) { showChoice(attachObjectCombo, id); });
    populateAttachObjects();
}

void Widget::populateAttachObjects()
{
    const auto name = [this](uint32_t id) { return plot->findItem(id)->name; };
    if (attachObjectCombo) {
        // Works as for the groups: an attach object that is no longer among the ids gives way to
        // the first one that is.
        plot->setAttachObject(refill(attachObjectCombo, plot->room()->rigIds(), plot->attachObject(), name));
    }
}

// ---- Tool bar and menu -----------------------------------------------------------------------------------

void Widget::fillToolbar()
{
    // Indexing modeActions adds an empty entry for a mode that has none, so makeModeActions must
    // have run before this.
    toolbar->addActions(
        {modeActions[SELECT_HEADS], modeActions[SELECT_ELEMENTS], modeActions[SELECT_ITEMS], addObject});
    toolbar->addSeparator();
    toolbar->addWidget(makeDisplayModeCombo());
    toolbar->addSeparator();
    toolbar->addAction(resetView);
    toolbar->addActions(elevationActions);
    toolbar->addWidget(makeFilterForm());
    toolbar->addSeparator();
    toolbar->addWidget(makeSliders());
    toolbar->addActions({deselect, fitWhole, fitSelected, resetRotation});
    toolbar->addSeparator();
    toolbar->addActions(
        {modeActions[SELECT_FOCUS_ONCE], modeActions[SELECT_FOCUS_HOLD], modeActions[SELECT_FOCUS_LINE]});
    toolbar->addSeparator();
    toolbar->addAction(addHideToolbarAction());
}

void Widget::makeMenu()
{
    auto *menu = new QMenu(tr("&Plot"), this);
    // These are the same action objects as in the tool bar, so check marks, enabled states and
    // changed texts show in both places without further work.
    for (const ModeTool &tool : MODE_TOOLS) {
        menu->addAction(modeActions[tool.mode]);
    }
    menu->addSeparator();
    menu->addActions(elevationActions);
    menu->addSeparator();
    menu->addActions({resetView, deselect, fitWhole, fitSelected});
    menus.push_back(menu);
}

} // namespace Plot
