/*
 * Holds what a window shows and keeps it in step with the settings. Much of it turns on mode:
 * setMode changes it and brings console labels, console inputs, layout and menu entries along.
 * Changes of the connection or the preview end in setMode too, so that a window leaves a mode that
 * no longer fits. The menus of a pane sit in the window's menu bar while that pane is active.
 * Further windows are made as children of this one.
 */
#include "sceniva/shell/window/vis_window_private.h"

#include "engine/comms/comms.h"
#include "engine/foundation/text/text.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/scene/link/console_link.h"
#include "sceniva/shell/window/vis_window.h"

#include <QMenuBar>
#include <QTimerEvent>
#include <QVBoxLayout>

namespace Vis
{

namespace
{

constexpr int CONSOLE_LABELS_MS = 600;
constexpr int TRAINING_CONSOLES = 3;

} // namespace

// possibleMode() reads settings and isMainWindow, so the class must declare these two before mode:
// members are set up in the order of their declaration.
VisWindowPrivate::VisWindowPrivate(bool main, int firstMode, int console, VisWindow *parent)
    : QObject(parent), isMainWindow(main), consoleNumber(console), window(parent), settings(vis_settings()),
      mode(possibleMode(firstMode)), layout(new QVBoxLayout), menuBar(new QMenuBar(parent)),
      toolbarsHidden(settings->renderOptions() & HideToolbars)
{
    connect(settings.get(), &Settings::splitPreviewRequested, this, &VisWindowPrivate::setTempSplitPreview);
    connect(settings.get(), &Settings::isBriskoChanged, this, &VisWindowPrivate::updateIsBrisko);
    connect(settings.get(), &Settings::connectionStateChanged, this,
            &VisWindowPrivate::updateConnectionState);
    connect(settings.get(), &Settings::renderOptionsChanged, this, &VisWindowPrivate::updateRenderOptions);
    connect(settings.get(), &Settings::livePreviewEnabledChanged, this,
            &VisWindowPrivate::livePreviewEnabledHasChanged);
    for (WidgetParamStore &store : viewParams) {
        connect(vis_room(0).get(), &Room::newShowFile, &store, &WidgetParamStore::forgetCamera);
    }

    layout->setContentsMargins(1, 1, 1, 1);
    layout->setSpacing(0);
    buildMenus();
    updateIsBrisko(settings->isBrisko());
    layout->setMenuBar(menuBar);
    // The same steps as in setMode(), which would skip them here as the mode is already set.
    followConsoles(shows_linked_consoles(mode));
    useConsoleInputs(consoleNumber || shows_several_consoles(mode));
    updateModeActions();
    rebuildLayout();
}

// ---- Modes -----------------------------------------------------------------------------------------------

// Without a console there is nothing to preview.
int VisWindowPrivate::possibleMode(int requested) const
{
    // Also keeps MODE_LIVE out of the main window, which gets MODE_3D instead. Callers have to
    // look at mode afterwards to learn what they got.
    switch (requested) {
    case MODE_LIVE_PREVIEW:
        return settings->isConnected() ? MODE_LIVE_PREVIEW : MODE_3D;
    case MODE_LIVE:
        return isMainWindow ? MODE_3D : MODE_LIVE;
    default:
        return requested;
    }
}

// Windows that show several consoles need inputs for all of them. When the last such window ends that, only
// the show's own universes are heard again.
void VisWindowPrivate::useConsoleInputs(bool used)
{
    // Shared by all windows; exchange() makes each window count once, however often it calls. With
    // two users, the first to stop brings 2 to 1 and changes nothing, the second reaches 0 and
    // resets the inputs.
    static int users = 0;
    if (used == std::exchange(usesConsoleInputs, used)) {
        return;
    }
    users += used ? 1 : -1;
    if (users == 0) {
        vislink_set_console_universes(0, 0);
        vis_setup_input_universes(vis_show_universes(), 0);
    }
}

void VisWindowPrivate::setMode(int requested)
{
    // The possible mode is compared, not the requested one: MODE_LIVE for a main window already in
    // 3D rebuilds nothing.
    const int next = possibleMode(requested);
    if (next != mode) {
        mode = next;
        followConsoles(shows_linked_consoles(mode));
        useConsoleInputs(consoleNumber || shows_several_consoles(mode));
        if (shows_several_consoles(mode)) {
            settings->setRenderOption(HideToolbars, true);
        }
        rebuildLayout();
    }
    if (mode != MODE_LIVE_PREVIEW) {
        tempSplitPreview = false;
    }
    updateModeActions();
}

void VisWindowPrivate::setTempSplitPreview(bool on)
{
    if (on && mode == MODE_3D && !vis_preview_room_active()) {
        setMode(MODE_LIVE_PREVIEW);
        // Without a console setMode() falls back to 3D, and the flag must stay false. It marks a
        // preview opened from here, so that switching off leaves alone one that was chosen
        // otherwise.
        tempSplitPreview = mode == MODE_LIVE_PREVIEW;
    } else if (!on && mode == MODE_LIVE_PREVIEW && tempSplitPreview) {
        setMode(MODE_3D);
    }
}

void VisWindowPrivate::livePreviewEnabledHasChanged(bool enabled)
{
    if (!enabled && mode == MODE_LIVE_PREVIEW) {
        setMode(MODE_3D);
    }
    updateModeActions();
}

void VisWindowPrivate::updateRenderOptions(RenderOptions options)
{
    const bool hidden = options & HideToolbars;
    if (hidden == toolbarsHidden) {
        return;
    }
    toolbarsHidden = hidden;
    if (hidden) {
        emit hideToolbars();
    } else {
        emit showToolbars();
    }
}

// ---- The active pane -------------------------------------------------------------------------------------

void VisWindowPrivate::setActiveWidget(WindowChild *w)
{
    if (w == activeWidget) {
        return;
    }
    if (activeWidget) {
        activeWidget->setActive(false);
    }
    activeWidget = w;
    // A menu may have gone with its pane; the guarded pointer is null then.
    for (const QPointer<QMenu> &menu : widgetMenus) {
        if (menu) {
            menuBar->removeAction(menu->menuAction());
        }
    }
    widgetMenus.clear();
    if (!w) {
        return;
    }
    w->setActive(true);
    // A copy, so that exactly the menus put in here are taken out later. Each goes in front of the
    // window menu, which keeps their order: A, B, window menu.
    widgetMenus = w->menus;
    for (const QPointer<QMenu> &menu : widgetMenus) {
        if (menu) {
            menuBar->insertMenu(windowMenu->menuAction(), menu);
        }
    }
}

// ---- Consoles --------------------------------------------------------------------------------------------

void VisWindowPrivate::followConsoles(bool on)
{
    if (on && !consoleLabelTimer) {
        consoleLabelTimer = startTimer(CONSOLE_LABELS_MS, Qt::CoarseTimer);
    } else if (!on && consoleLabelTimer) {
        killTimer(consoleLabelTimer);
        consoleLabelTimer = 0;
    }
}

void VisWindowPrivate::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != consoleLabelTimer) {
        return;
    }
    for (int slot = 0; slot < CONSOLE_SLOTS; slot++) {
        if (const uint32_t address = vislink_console_address(slot); views[size_t(slot)]) {
            views[size_t(slot)]->setOutputName(address ? tr("Console IP %1").arg(ip_to_qstring(address))
                                                       : tr("Console %1").arg(slot + 1));
        }
    }
}

void VisWindowPrivate::updateConnectionState(int state)
{
    const bool offline = state == CONNECTION_OFFLINE;
    if (!offline && shows_several_consoles(mode)) {
        setMode(MODE_3D);
    }
    startSyncAction->setEnabled(offline);
    stopSyncAction->setEnabled(!offline);
    if (trainingAction) {
        trainingAction->setEnabled(offline);
    }
}

void VisWindowPrivate::startSync()
{
    if (shows_several_consoles(mode)) {
        setMode(MODE_3D);
    }
    // Needed besides setMode(), as useConsoleInputs() resets the link only when no window uses the
    // inputs any more, and a training window may still do so.
    vislink_set_console_universes(0, 0);
    net_sync_stopped = 0;
    comms_reopen();
}

void VisWindowPrivate::stopSync()
{
    vis_stop_following();
}

// ---- Further windows -------------------------------------------------------------------------------------

// Opens a window that shows another view than this one does. If this window shows two views, it keeps only
// one.
void VisWindowPrivate::openNewWindow()
{
    // The new window gets the plot unless the mode says otherwise: from MODE_LIVE_PREVIEW this
    // window keeps 3D and the new one shows MODE_LIVE.
    int next = MODE_PLOT;
    switch (mode) {
    case MODE_3D_PLOT:
        setMode(MODE_3D);
        break;
    case MODE_PLOT:
    case MODE_LIVE:
        next = MODE_3D;
        break;
    case MODE_LIVE_PREVIEW:
        setMode(MODE_3D);
        next = MODE_LIVE;
        break;
    case MODE_TRI_CONSOLES:
        setMode(MODE_SPLIT_CONSOLES);
        next = MODE_LIVE;
        break;
    case MODE_SPLIT_CONSOLES:
    case MODE_QUAD_CONSOLES:
        next = MODE_LIVE;
        break;
    case MODE_QUAD_TRAINING:
        next = MODE_QUAD_TRAINING;
        break;
    default:
        break;
    }
    (new VisWindow(false, next, window))->show();
}

void VisWindowPrivate::openNewTrainingWindow()
{
    // nextTrainingConsole wraps, so the count keeps the highest number used: after 1, 2, 3 and 1
    // again it is still 3.
    trainingConsoleCount = std::max(trainingConsoleCount, nextTrainingConsole);
    const unsigned universes = vis_show_universes();
    // A DMX universe has 512 channels, so 4 universes give 2048. For the second training window
    // the inputs then cover 4 * (1 + 2) = 12 universes.
    settings->setQuadNumChans(universes * 512);
    // This window shows the first console, beside those of the training windows.
    vis_setup_input_universes(universes * unsigned(1 + trainingConsoleCount), 1);

    auto *training = new VisWindow(nextTrainingConsole, window);
    training->move(64, 64);
    training->show();
    // 1 leads to 2, 2 to 3, and 3 back to 1.
    nextTrainingConsole = nextTrainingConsole % TRAINING_CONSOLES + 1;
}

} // namespace Vis
