/*
 * Builds the menu bar and keeps its mode entries in step with the window. Entries for shows and
 * dialogs call the window, those for sync, modes and toolbars the private half. Each mode entry is
 * kept in modeActions under its mode, where updateModeActions and updateIsBrisko find it later to
 * check, grey out or hide it. Some entries are made only in certain windows, so code that looks
 * one up must allow for its absence.
 */
#include "sceniva/shell/window/vis_window_private.h"

#include "engine/foundation/host/maker.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/shell/window/vis_window.h"

#include <QActionGroup>
#include <QDesktopServices>
#include <QMenuBar>
#include <QPushButton>
#include <QSplitter>
#include <QUrl>

namespace Vis
{

namespace
{

struct ModeEntry {
    int mode;
    const char *text, *tip;
};

// The menu keeps this order. MODE_QUAD_TRAINING has no entry; VisWindow::loadShowQuad leads to it,
// together with a show loaded for four consoles.
constexpr ModeEntry MODES[] = {
    {MODE_3D, "3D View", "Show 3D visualisation"},
    {MODE_PLOT, "Plot View", "Show 2D Plot"},
    {MODE_LIVE, "Live View", "Show visualisation of live data"},
    {MODE_LIVE_PREVIEW, "Live/Preview View", "Show preview and live visualisation separately"},
    {MODE_3D_PLOT, "3D/Plot View", "Show 3D visualisation and 2D Plot"},
    {MODE_SPLIT_CONSOLES, "Split MC View", "View 2 consoles in Multi Console session."},
    {MODE_TRI_CONSOLES, "Tri MC View", "View 2 consoles and overall output from Multi Console session"},
    {MODE_QUAD_CONSOLES, "Quad MC View", "View 4 consoles in Multi Console session."},
};

// The receiver is also the context of the connection, which ends with it even where the slot is a
// lambda. Empty keys leave the entry without a shortcut.
template <class Receiver, class Slot>
QAction *addEntry(QMenu *menu, const QString &text, const QString &tip, const QKeySequence &keys,
                  Receiver *receiver, Slot slot)
{
    QAction *action = menu->addAction(text);
    action->setToolTip(tip);
    action->setShortcut(keys);
    QObject::connect(action, &QAction::triggered, receiver, slot);
    return action;
}

} // namespace

void VisWindowPrivate::buildMenus()
{
    buildFileMenu();
    buildWindowMenu();
    addWebButton();
}

// ---- File ------------------------------------------------------------------------------------------------

void VisWindowPrivate::buildFileMenu()
{
    QMenu *menu = menuBar->addMenu(tr("&File"));
    menu->setToolTipsVisible(true);
    const auto add = [=, this](const QString &text, const QString &tip, const QKeySequence &keys, auto slot) {
        return addEntry(menu, text, tip, keys, window, slot);
    };
    add(tr("&Load Show"), tr("Load a Ardova show file"), QKeySequence::Open, &VisWindow::loadShow);
    add(tr("Load Show Quad Training"), tr("Load a Ardova show file and show in Quad View"), {},
        &VisWindow::loadShowQuad);
    add(tr("Load Show Multi Console"), tr("Load a Ardova show file and show in Multi Console View"), {},
        [this] { window->loadShowMC(true); });
    startSyncAction = addEntry(menu, tr("Start network sync"), tr("Start synchronisation with console"), {},
                               this, &VisWindowPrivate::startSync);
    stopSyncAction = addEntry(menu, tr("Stop network sync"),
                              tr("Disconnect from console, but continue to read Art-Net data"), {}, this,
                              &VisWindowPrivate::stopSync);

    add(tr("&Paperwork"), tr("Create paperwork for this show"), QKeySequence::Print,
        &VisWindow::openReportDialog);
    menu->addSeparator();

    // By these roles Qt moves settings, about and quit to the application menu on macOS; elsewhere
    // they stay here.
    add(tr("&Settings"), tr("Change Sceniva settings"), QKeySequence::Preferences, &VisWindow::setSettings)
        ->setMenuRole(QAction::PreferencesRole);
    add(tr("&About"), tr("About Sceniva"), {}, &VisWindow::about)->setMenuRole(QAction::AboutRole);
    menu->addSeparator();
    add(tr("E&xit"), tr("Quit Sceniva"), QKeySequence::Quit, &VisWindow::closeOnce)
        ->setMenuRole(QAction::QuitRole);
}

// ---- Window ----------------------------------------------------------------------------------------------

void VisWindowPrivate::buildWindowMenu()
{
    windowMenu = menuBar->addMenu(tr("&Window"));
    windowMenu->setToolTipsVisible(true);
    fullScreenAction = windowMenu->addAction(tr("Full Screen"));
    fullScreenAction->setToolTip(tr("Use full screen"));
    fullScreenAction->setShortcut(QKeySequence::FullScreen);
    fullScreenAction->setCheckable(true);
    // toggled also fires when code checks the action, so setting fullScreenAction from elsewhere
    // switches the window too.
    connect(fullScreenAction, &QAction::toggled, window, &VisWindow::setFullScreen);
    // In other windows trainingAction stays null and must be tested before use.
    if (isMainWindow) {
        addEntry(windowMenu, tr("Open New Window"), tr("Open a new window"), {}, this,
                 &VisWindowPrivate::openNewWindow);
        trainingAction = addEntry(windowMenu, tr("Open Training Window"),
                                  tr("Open a new window using different Art-Net universes"), {}, this,
                                  &VisWindowPrivate::openNewTrainingWindow);
    }
    // The sync actions exist by now, but modeActions is still empty and verticalSplitAction null,
    // so nothing called here may count on those.
    updateConnectionState(settings->connectionState());
    windowMenu->addSeparator();
    addModes(windowMenu);
    windowMenu->addSeparator();

    verticalSplitAction = windowMenu->addAction(tr("Vertical Split"));
    verticalSplitAction->setToolTip(tr("Divide split views vertically instead of horizontally"));
    verticalSplitAction->setCheckable(true);
    connect(verticalSplitAction, &QAction::toggled, this, &VisWindowPrivate::setVerticalSplit);
    addEntry(windowMenu, tr("Show Tool Bars"), tr("Show all the tool bars"), {}, this, [this] {
        emit showToolbars(); // also those that were hidden one by one
        settings->setRenderOption(HideToolbars, false);
    });
    addEntry(windowMenu, tr("Hide Tool Bars"), tr("Hide all the tool bars"), {}, this,
             [this] { settings->setRenderOption(HideToolbars, true); });
}

void VisWindowPrivate::addModes(QMenu *menu)
{
    auto *group = new QActionGroup(this);
    for (const ModeEntry &entry : MODES) {
        // Left out rather than hidden, so the main window's modeActions has no such key. Look it
        // up with find: operator[] would insert a null action.
        if (entry.mode == MODE_LIVE && isMainWindow) {
            continue;
        }
        QAction *action = menu->addAction(tr(entry.text));
        action->setToolTip(tr(entry.tip));
        action->setCheckable(true);
        action->setActionGroup(group);
        // triggered doesn't fire on setChecked. toggled would, and updateModeActions would then
        // call setMode again.
        connect(action, &QAction::triggered, this, [this, mode = entry.mode] { setMode(mode); });
        modeActions[entry.mode] = action;
    }
}

// Has to run again after each change of mode or connection. In MODE_TRI_CONSOLES the split, tri
// and quad entries show, and of the others only the 3D view can be chosen. In MODE_3D those three
// are hidden and the others can be chosen, live/preview only while connected. In
// MODE_QUAD_TRAINING no entry matches, so none is checked.
void VisWindowPrivate::updateModeActions()
{
    const bool linked = shows_linked_consoles(mode);
    for (const auto &[shown, action] : modeActions) {
        if (shows_linked_consoles(shown)) {
            action->setVisible(linked);
        } else {
            // The 3D view is the way back from linked consoles.
            action->setEnabled((!linked || shown == MODE_3D) &&
                               (shown != MODE_LIVE_PREVIEW || settings->isConnected()));
        }
        action->setChecked(shown == mode);
    }
}

// Changes only the visibility, while updateModeActions sets just the enabled and checked state of
// these two, so neither undoes the other, whatever the order.
void VisWindowPrivate::updateIsBrisko(bool otherFamily)
{
    for (const int live : {MODE_LIVE, MODE_LIVE_PREVIEW}) {
        if (const auto found = modeActions.find(live); found != modeActions.end()) {
            found->second->setVisible(!otherFamily);
        }
    }
}

void VisWindowPrivate::setVerticalSplit(bool on)
{
    // Without a splitter the choice isn't lost: the action keeps its state and the next
    // buildSplitter reads it.
    if (splitter) {
        splitter->setOrientation(on ? Qt::Horizontal : Qt::Vertical);
    }
}

// ---- The maker's page ------------------------------------------------------------------------------------

void VisWindowPrivate::addWebButton()
{
    auto *button = new QPushButton(MAKER_WEB_ADDRESS);
    button->setFlat(true);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QPushButton::clicked, this, &VisWindowPrivate::openWeb);
    // The menu bar becomes the button's parent and deletes it.
    menuBar->setCornerWidget(button, Qt::TopRightCorner);
}

void VisWindowPrivate::openWeb()
{
    QDesktopServices::openUrl(QUrl(QString("https://") + MAKER_WEB_ADDRESS));
}

} // namespace Vis
