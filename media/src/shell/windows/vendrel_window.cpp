/*
 * Frames the native video window, gives it menus and keeps it where place wants it. Moves, resizes
 * and changes of state or screens restart the timer atRest, whose end runs checkState(). That lets
 * place learn from the window as it is, then corrects shape, visibility, flags and workspaces.
 * Steps that the desktop may carry out late or refuse start the timer again, so their outcome is
 * checked in turn. A choice by the user has to reach place before the window changes, or the next
 * check could undo it.
 */
#include "media/src/shell/windows/vendrel_window.h"

#include "media/src/manager/media_manager.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/configuration.h"
#include "media/src/shell/key_event_text.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/screens.h"
#include "media/src/base/window_log.h"
#include "media/src/shell/windows/app_icon.h"
#include "media/src/shell/windows/hd_control_dialog.h"
#include "media/src/shell/windows/picture_drag.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenuBar>
#include <QScreen>
#include <QVBoxLayout>

constexpr int REST_MS =
    1000;                    // desktops tell that a screen is off some time after they have moved the windows
constexpr int CALL_MS = 500; // a window that hasn't moved after this time won't

// menuKey is given menuBar, so menuBar has to stay declared before it in the class: members are
// initialised in that order.
VendrelWindow::VendrelWindow(VideoWindow *output, Configuration *configuration, MediaManager *media,
                             Start start)
    : output(output), configuration(configuration), media(media), menuBar(new QMenuBar(this)),
      place(configuration->windowRect(), {configuration->outputScreen(), configuration->outputScreenArea()},
            Screens::areas()),
      desktops(this), menuKey(menuBar, this), fullScreenOnFirstShow(start == Start::FULL_SCREEN)
{
    log_windows("VendrelWindow widget p=%d, child=%d start=%d brontel=%d", 0, 0, int(start), 0);
    buildMenus(menuBar);
    // The container takes ownership of the output, which is then deleted along with this window.
    QWidget *container = createWindowContainer(output, this);
    container->setFocusPolicy(Qt::StrongFocus);
    container->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::MinimumExpanding);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->setMenuBar(menuBar);
    layout->addWidget(container);
    // Installed before the other filters on purpose: Qt calls the latest filter first, and this
    // one swallows the output's mouse and key events. Installed last, it would keep them from the
    // three below.
    output->installEventFilter(this);
    for (QObject *filter : std::initializer_list<QObject *>{&pointer, &menuKey, new PictureDrag(this)}) {
        installEventFilter(filter);
        output->installEventFilter(filter);
    }
    // While Alt shows the menu bar in full screen, the pointer is needed to use it. When the bar
    // goes, the pointer is hidden again only if the window is still a full screen.
    connect(&menuKey, &MenuKey::shown, this, [this](bool on) { pointer.hide(!on && isFullScreen()); });
    connect(this, &VendrelWindow::controlWindowOpen, [this](bool open) { menuKey.isEnabled = !open; });
    connect(media, &MediaManager::filesChosen, this, &VendrelWindow::convertChosen);
    setAppIconAndTitle(this);
    setWindowRole("output"); // without a role KDE takes the output for the control window at the next login
    // keepScreen() writes as well as asks. If place has settled on another screen than the
    // settings had, the rectangle is stored too, so that the two belong together.
    if (keepScreen())
        configuration->setWindowRect(place.rect());
    applyStoredGeometry();
    atRest.setSingleShot(true);
    connect(&atRest, &QTimer::timeout, this, &VendrelWindow::checkState);
    // A start with 0 replaces a longer wait under way, but still lets the event loop finish the
    // current event before the check.
    connect(&desktops, &Desktops::deskShownChanged, this, [this] { atRest.start(0); });
}

void VendrelWindow::setTitleText(const QString &text)
{
    titleSuffix = text;
    setWindowTitle("Vendrel" + text);
    if (controlWindow)
        controlWindow->setNameText(text);
}

void VendrelWindow::setStatusText(const QString &text, bool error)
{
    if (controlWindow)
        controlWindow->setStatus(text, error);
}

void VendrelWindow::dmxReceived(bool changed)
{
    if (controlWindow)
        controlWindow->setDmxActive(changed);
}

// ---- Border and menu -------------------------------------------------------------------------------------

void VendrelWindow::restoreWindowState()
{
    setBorderAndMenu(!configuration->hasOption(VO_FRAMELESS), configuration->hasOption(VO_ON_TOP));
}

void VendrelWindow::setBorderAndMenu(bool border, bool onTop)
{
    constexpr Qt::WindowFlags buttons = Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                                        Qt::WindowMinMaxButtonsHint | Qt::WindowCloseButtonHint;
    constexpr Qt::WindowFlags borderless = Qt::FramelessWindowHint | Qt::CustomizeWindowHint;
    log_windows("%s border & menu", border ? "Showing" : "Hiding");
    menuBar->setVisible(border && !isFullScreen() && configuration->hasOption(VO_OWN_MENU));

    // The two sets exclude each other, so one is cleared before the other is set. Flags outside
    // both, such as the window type, are kept.
    Qt::WindowFlags flags = windowFlags();
    flags &= ~(border ? borderless : buttons);
    flags |= border ? buttons : borderless;
    flags.setFlag(Qt::WindowStaysOnTopHint, onTop);
    // The flags go to the native window. Given to the widget, they would hide it, and the output would go
    // black for a while.
    overrideWindowFlags(flags);
    // Before the native window exists there is no handle. It is then created with the widget's
    // flags, which were set above.
    if (windowHandle())
        windowHandle()->setFlags(flags);
    log_windows("VendrelWindow::showBorderAndMenu() end");
}

// ---- Full screen and window ------------------------------------------------------------------------------

void VendrelWindow::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::WindowStateChange)
        stateChange();
    QWidget::changeEvent(event);
}

static const char *name_of(Qt::WindowStates state)
{
    // Only single flags have a name. Maximised and full screen together are 2 | 4 = 6 and give
    // "unknown", which is why stateChange() logs the number too.
    switch (int(state)) {
    case Qt::WindowNoState:
        return "No state";
    case Qt::WindowMinimized:
        return "Minimized";
    case Qt::WindowMaximized:
        return "Maximized";
    case Qt::WindowFullScreen:
        return "Full screen";
    case Qt::WindowActive:
        return "Active";
    default:
        return "unknown";
    }
}

void VendrelWindow::stateChange()
{
    log_windows("VendrelWindow::stateChange() state %s %x isMaximised=%s", name_of(windowState()),
                unsigned(windowState()), isMaximized() ? "true" : "false");
    // States are flags that can be combined: a minimised window that keeps its full-screen flag
    // counts as full here, and its menu bar stays hidden.
    const bool full = isFullScreen();
    pointer.hide(full);
    if (full)
        menuBar->hide();
    else
        restoreWindowState();
    configuration->fullScreen(full);
    emit fullScreenChanged(full);
    atRest.start(isMinimized() ? 0 : REST_MS); // no delay when minimised: the audience may see nothing now
}

void VendrelWindow::toggleFullscreen()
{
    log_windows("VendrelWindow::toggleFullscreen()");
    // Told first, since the change of state below leads to a check against place.
    place.choose(isFullScreen() ? OutputState::WINDOW : OutputState::FULL_SCREEN);
    if (isFullScreen()) {
        showNormal();
        applyStoredGeometry();
    } else {
        showFullScreen();
    }
    // isFullScreen() now gives the new state, the opposite of what it gave at the top.
    configuration->setOption(VO_FULL_SCREEN, isFullScreen());
}

void VendrelWindow::fullScreen(bool on)
{
    log_windows("VendrelWindow::fullScreen() %s", on ? "true" : "false");
    if (on != isFullScreen())
        toggleFullscreen();
}

void VendrelWindow::setWindowedMode(bool on)
{
    // Stored even when the window already has the wanted shape and fullScreen() does nothing.
    configuration->setOption(VO_WINDOWED, on);
    fullScreen(!on);
}

// ---- Where the window is ---------------------------------------------------------------------------------

void VendrelWindow::applyStoredGeometry()
{
    // Without a valid rectangle the window keeps the geometry that it has.
    if (place.rect().isValid())
        setGeometry(Screens::fitWindowRect(place.rect()));
}

void VendrelWindow::moveEvent(QMoveEvent *)
{
    log_windows("VendrelWindow::moveEvent() frame: %d,%d geometry: %d,%d", x(), y(), geometry().x(),
                geometry().y());
    rememberScreenGeometry();
}

void VendrelWindow::resizeEvent(QResizeEvent *)
{
    log_windows("VendrelWindow::resizeEvent() frame: %dx%d geometry: %dx%d", frameSize().width(),
                frameSize().height(), width(), height());
    rememberScreenGeometry();
}

// Stores nothing itself. It restarts the wait, so that a drag with a hundred move events ends in
// one check, which then learns and stores the place. A window that fills its screen waits too, as
// the desktop may have put it on the wrong one.
void VendrelWindow::rememberScreenGeometry()
{
    if (isFullScreen() || isMaximized())
        log_windows("VendrelWindow::rememberScreenGeometry() not saving (full=%s, max=%s)",
                    isFullScreen() ? "true" : "false", isMaximized() ? "true" : "false");
    atRest.start(REST_MS);
}

void VendrelWindow::screensChanged()
{
    // place learns of the new screens at once, but the window is corrected only after the wait,
    // when the desktop has finished its own moves.
    place.screensChanged(Screens::areas());
    atRest.start(REST_MS);
}

void VendrelWindow::placeByUser(const QRect &rect)
{
    if (isFullScreen() || isMaximized()) // the desktop doesn't move a window that fills its screen
        showNormal();
    place.choose(OutputState::WINDOW);
    place.choose(rect, Screens::areas());
    // Stored right away, without waiting for the window to come to rest. The move event from
    // setGeometry() then leads to a check that finds place and window in agreement.
    storePlace();
    setGeometry(rect);
}

bool VendrelWindow::keepScreen()
{
    const ScreenArea screen = place.screen();
    if (screen == ScreenArea{configuration->outputScreen(), configuration->outputScreenArea()})
        return false;
    configuration->setOutputScreen(screen.name, screen.area);
    return true;
}

void VendrelWindow::storePlace()
{
    // keepScreen() has to stand first: it stores the screen as a side effect, and behind a true
    // comparison of the rectangles it would be skipped. A new screen is reported even when the
    // rectangle is the same. Without tracking, neither is stored.
    if (configuration->geometryTracking && (keepScreen() || place.rect() != configuration->windowRect()))
        configuration->windowGeometryChanged(place.rect());
}

// ---- The output as it is, and as it is wanted ------------------------------------------------------------

OutputState VendrelWindow::state() const
{
    OutputState is;
    is.rect = geometry();
    // Full screen is asked first, because a window can have the maximised flag at the same time.
    is.shape = isFullScreen()  ? OutputState::FULL_SCREEN
               : isMaximized() ? OutputState::MAXIMISED
                               : OutputState::WINDOW;
    is.isOnTop = windowFlags().testFlag(Qt::WindowStaysOnTopHint);
    is.hasBorder = !windowFlags().testFlag(Qt::FramelessWindowHint);
    is.isControlApart = controlWindow && controlWindow->windowType() == Qt::Window;
    // Without a native window the desktop can't be asked, and these fields keep the defaults of
    // OutputState.
    if (const QWindow *window = windowHandle()) {
        const Desktops::Window shown = Desktops::look(window->winId());
        // Qt and the desktop may disagree for a while. The window counts as shown only if neither
        // calls it minimised.
        is.isShown = !isMinimized() && !shown.isMinimised;
        is.isOnAllWorkspaces = shown.isOnAllWorkspaces;
        is.frame = window->frameMargins();
    }
    return is;
}

OutputState VendrelWindow::wantedOf(const OutputState &is) const
{
    // The operator's screen is the one with the control window, or the primary screen as long as
    // there is none. If no screen is found, place gets an empty rectangle.
    const QScreen *operators =
        controlWindow ? Screens::screenForRect(controlWindow->geometry()) : QGuiApplication::primaryScreen();
    return place.wanted(is, {Screens::areas(), operators ? operators->geometry() : QRect(),
                             configuration->hasOption(VO_ON_TOP), desktops.isDeskShown()});
}

void VendrelWindow::learnPlace()
{
    place.learn(state(), Screens::areas());
    storePlace();
}

void VendrelWindow::checkState()
{
    // A minimised window is still visible to Qt and so gets past this line. One that was hidden or
    // never shown doesn't.
    if (!isVisible())
        return;
    learnPlace();
    // Read after learnPlace(), which may have changed what place wants. The copy isn't renewed
    // below, so the later steps judge the window as it was before goTo().
    const OutputState is = state(), wanted = wantedOf(is);
    if (!is.isAt(wanted))
        goTo(wanted);
    if (is.isShown != wanted.isShown)
        bringBack();
    // The present border is passed on, so that only the on-top flag changes.
    if (is.isOnTop != wanted.isOnTop)
        setBorderAndMenu(is.hasBorder, wanted.isOnTop);
    // Workspaces have to wait until the window is in place. After a goTo() this is false, and the
    // check that its timer brings does the rest.
    if (is.isAt(wanted))
        arrangeWorkspaces(is, wanted);
}

void VendrelWindow::bringBack()
{
    setWindowState(windowState() & ~Qt::WindowMinimized); // Qt may have missed that the window is shown again
    Desktops::bringBack(windowHandle()->winId());
    atRest.start(REST_MS);
}

void VendrelWindow::goTo(const OutputState &wanted)
{
    const QRect &rect = wanted.rect;
    log_windows("VendrelWindow::returnToPlace() %d,%d %dx%d", rect.x(), rect.y(), rect.width(),
                rect.height());
    // A full screen that stays one gets the shorter wait, as only its position has to change.
    if (isFullScreen() && wanted.shape == OutputState::FULL_SCREEN && !place.wasCalled()) {
        // Moving a full screen as it is keeps the picture going. Where the desktop refuses that, the next
        // call makes it a normal window first.
        windowHandle()->setGeometry(rect);
        return atRest.start(CALL_MS);
    }
    // Started here as well as by the events, so that a check follows even if the desktop does
    // nothing and no event comes.
    atRest.start(REST_MS);
    // Indexed by wanted.shape, so the order has to be that of the shapes in OutputState.
    constexpr Qt::WindowStates shapes[] = {Qt::WindowNoState, Qt::WindowMaximized, Qt::WindowFullScreen};
    setWindowState(windowState() & ~(Qt::WindowMaximized | Qt::WindowFullScreen));
    // The rectangle is set between the two changes of state, while the window is a normal one. It
    // is the geometry to return to, and tells the desktop which screen to fill.
    setGeometry(place.rect());
    setWindowState(windowState() | shapes[wanted.shape]);
}

void VendrelWindow::arrangeWorkspaces(const OutputState &is, const OutputState &wanted)
{
    // A full screen whose own screen is off waits on the control window's workspace, so that it doesn't cover
    // the workspace in use.
    const QWindow *control = controlWindow && isFullScreen() ? controlWindow->windowHandle() : nullptr;
    const auto show = [&](bool onAll) {
        Desktops::showOnAllWorkspaces(windowHandle()->winId(), onAll, control ? control->winId() : 0);
    };
    // Taken off all workspaces before the control window is touched. Putting it on them comes
    // last, and in a later round if the control window has to change first: one check separates
    // the two, the next calls show(true).
    if (is.isOnAllWorkspaces && !wanted.isOnAllWorkspaces)
        show(false);
    if (controlWindow && is.isControlApart != wanted.isControlApart) {
        arrangeControlWindow(wanted.isControlApart);
        // The output is put on all workspaces only after this delay: a control window that is still a dialog
        // of the output would go there with it.
        atRest.start(REST_MS);
    } else if (wanted.isOnAllWorkspaces && !is.isOnAllWorkspaces) {
        show(true);
    }
}

void VendrelWindow::moveBack()
{
    const QRect rect = place.previous();
    log_windows("VendrelWindow::moveBack() to %d,%d %dx%d", rect.x(), rect.y(), rect.width(), rect.height());
    // place isn't told. The move event starts the wait, and the new position is learned like a
    // move by the user.
    setGeometry(rect);
}

void VendrelWindow::showEvent(QShowEvent *)
{
    // Later shows, as after minimising, keep the shape that the window has. The flag is cleared
    // before showFullScreen(), so a show event caused by that call doesn't come in here again.
    if (std::exchange(firstShow, false)) {
        place.choose(fullScreenOnFirstShow ? OutputState::FULL_SCREEN : OutputState::WINDOW);
        if (fullScreenOnFirstShow)
            showFullScreen();
        else
            applyStoredGeometry();
    }
    emit visibleChanged(true);
}

void VendrelWindow::hideEvent(QHideEvent *)
{
    // An output that is minimised and comes back at once doesn't count as hidden: its films play on.
    if (!isMinimized() || !wantedOf(state()).isShown)
        emit visibleChanged(false);
}

void VendrelWindow::closeEvent(QCloseEvent *event)
{
    // A running timer means that the last move hasn't been learned yet, and no check will follow
    // any more. With its centre off the chosen screen, the window may have been moved by the
    // desktop, and that place isn't kept.
    if (atRest.isActive() && place.screen().area.contains(geometry().center()))
        learnPlace(); // the user has just moved the window
    emit closing();
    event->accept();
}

// ---- Keys ------------------------------------------------------------------------------------------------

void VendrelWindow::keyPressEvent(QKeyEvent *event)
{
    const QKeySequence keys = keyEventText(*event);
    log_windows("VendrelWindow::keyPressEvent() %x %s mod=%x", unsigned(event->key()),
                qPrintable(keys.toString()), unsigned(event->modifiers()));
    // The player gets the key first, including those that are shortcuts below.
    if (Player *player = Player::instance())
        player->keyPressed(event);
    if (event->matches(QKeySequence::FullScreen) || keys == QKeySequence("shift+ctrl+F"))
        toggleFullscreen();
    // Asked after a possible toggle, so it is the new state of the menu bar that counts. While the
    // bar is shown, these two keys do nothing here.
    if (menuBar->isHidden()) {
        const bool controlOpen = controlWindow && controlWindow->isVisible();
        if (keys == QKeySequence("ctrl+w")) {
            showWindowSizeDialog();
        } else if (keys == QKeySequence("ctrl+o")) {
            showControlWindow(!controlOpen);
        }
    }
    QWidget::keyPressEvent(event);
}

void VendrelWindow::keyReleaseEvent(QKeyEvent *event)
{
    log_windows("VendrelWindow::keyReleaseEvent() %x %s mod=%x", unsigned(event->key()),
                qPrintable(keyEventText(*event).toString()), unsigned(event->modifiers()));
    QWidget::keyReleaseEvent(event);
}

// The output lies over this window, so the output's keys are handled here. Event filters that were installed
// later have seen them before.
bool VendrelWindow::eventFilter(QObject *watched, QEvent *event)
{
    // The control window's screen goes into wantedOf(), so moving it can change where the output
    // should be.
    if (watched == controlWindow && event->type() == QEvent::Move)
        atRest.start(REST_MS);
    if (watched != output)
        return QWidget::eventFilter(watched, event);
    // Returning true ends the event here. The output doesn't handle it as well, and a key isn't
    // acted on twice.
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
    case QEvent::Enter:
    case QEvent::Leave:
        return true;
    case QEvent::KeyPress:
        keyPressEvent(static_cast<QKeyEvent *>(event));
        return true;
    case QEvent::KeyRelease:
        keyReleaseEvent(static_cast<QKeyEvent *>(event));
        return true;
    // Expose events also come when a window is covered or hidden. isExposed() is asked first, so
    // that such an event doesn't use up firstExposure. The timer with 0 lets the output handle
    // this event before the control window opens.
    case QEvent::Expose:
        // The control window waits for the output: shown earlier, it would end up below a full screen.
        if (output->isExposed() && std::exchange(firstExposure, false))
            QTimer::singleShot(0, this,
                               [this] { showControlWindow(!configuration->hasOption(VO_OWN_MENU)); });
        return false;
    default:
        return false;
    }
}
