#include "media/src/shell/windows/vendrel_window.h"

#include "media/src/manager/media_manager.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/configuration.h"
#include "media/src/shell/key_event_text.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/screens.h"
#include "media/src/base/window_log.h"
#include "media/src/shell/windows/all_desktops.h"
#include "media/src/shell/windows/app_icon.h"
#include "media/src/shell/windows/hd_control_dialog.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenuBar>
#include <QScreen>
#include <QTimer>
#include <QVBoxLayout>
#include <QtDBus/QDBusConnection>

static constexpr int SETTLE_MS = 1000;
static constexpr int MOVE_MS = 500; // sooner than that
static constexpr int MENU_CHECK_MS = 100;

VendrelWindow::VendrelWindow(VideoWindow *output, Configuration *configuration, MediaManager *media,
                             Start start)
    : output(output), configuration(configuration), media(media), menuBar(new QMenuBar(this)),
      place(configuration->windowRect(), {configuration->outputScreen(), configuration->outputScreenArea()},
            Screens::areas()),
      fullScreenOnFirstShow(start == Start::FULL_SCREEN)
{
    log_windows("VendrelWindow widget p=%d, child=%d start=%d brontel=%d", 0, 0, int(start), 0);
    buildMenus(menuBar);
    QWidget *container = createWindowContainer(output, this);
    container->setFocusPolicy(Qt::StrongFocus);
    container->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::MinimumExpanding);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->setMenuBar(menuBar);
    layout->addWidget(container);
    output->installEventFilter(this);
    connect(media, &MediaManager::filesChosen, this, &VendrelWindow::convertChosen);
    setAppIconAndTitle(this);
    setWindowRole("output"); // else KDE takes it for the control window at the next login
    if (keepScreen())
        configuration->setWindowRect(place.rect());
    applyStoredGeometry();
    settling.setSingleShot(true);
    settling.setInterval(SETTLE_MS);
    connect(&settling, &QTimer::timeout, this, &VendrelWindow::returnToPlace);
    arranging.setSingleShot(true);
    arranging.setInterval(SETTLE_MS);
    connect(&arranging, &QTimer::timeout, this, &VendrelWindow::stayBeforeAudience);
    connect(&arranging, &QTimer::timeout, this, &VendrelWindow::arrangeControlWindow);
    menuCheck.setInterval(MENU_CHECK_MS);
    connect(&menuCheck, &QTimer::timeout, this, &VendrelWindow::checkMenuKey);
    if (!qEnvironmentVariableIsEmpty("KDE_FULL_SESSION"))
        QDBusConnection::sessionBus().connect({}, "/KWin", "org.kde.KWin", "showingDesktopChanged", this,
                                              SLOT(desktopShown(bool)));
}

VendrelWindow::~VendrelWindow()
{
    restoreCursor();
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

    Qt::WindowFlags flags = windowFlags();
    flags &= ~(border ? borderless : buttons);
    flags |= border ? buttons : borderless;
    flags.setFlag(Qt::WindowStaysOnTopHint, onTop);
    // Given to the widget, they would hide the window, and the output would go black for a while.
    overrideWindowFlags(flags);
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
    if (isTakenFromAudience()) {
        if (qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME")) // which only brings back an active window
            QTimer::singleShot(MOVE_MS, this, &VendrelWindow::activateAlone);
        else
            setWindowState(windowState() & ~Qt::WindowMinimized);
        return;
    }
    const bool full = isFullScreen();
    if (full) {
        hideCursor();
        menuBar->hide();
    } else {
        restoreCursor();
        restoreWindowState();
    }
    configuration->fullScreen(full);
    emit fullScreenChanged(full);
}

// By a click in the task bar, which the operator has on his own screen.
bool VendrelWindow::isTakenFromAudience() const
{
    return isMinimized() && isFullScreen() && isControlApart();
}

// Else it would go when the operator changes to another workspace. When its screen goes off, it doesn't cover
// the one that he works on, but waits beside the control window.
void VendrelWindow::stayBeforeAudience()
{
    const bool stays = isFullScreen() && isControlApart();
    if (stays && controlWindow && controlWindow->windowType() == Qt::Dialog)
        return arranging.start(); // a dialog of the output would come along to all of them
    const QWindow *control = controlWindow && isFullScreen() ? controlWindow->windowHandle() : nullptr;
    if (windowHandle() && std::exchange(onAllDesktops, stays) != stays)
        showOnAllDesktops(windowHandle()->winId(), stays, control ? control->winId() : 0);
}

// While the control window has the keyboard, Qt takes the output for active, too.
void VendrelWindow::activateAlone()
{
    QWindow *control = controlWindow ? controlWindow->windowHandle() : nullptr;
    if (control)
        control->setTransientParent(nullptr);
    activateWindow();
    if (control)
        control->setTransientParent(windowHandle());
}

// KDE's "Peek at Desktop" hides the windows of all screens, but those that stay on top.
void VendrelWindow::desktopShown(bool shown)
{
    const bool onTop = configuration->hasOption(VO_ON_TOP) || (shown && isFullScreen() && isControlApart());
    if (onTop != windowFlags().testFlag(Qt::WindowStaysOnTopHint))
        setBorderAndMenu(!configuration->hasOption(VO_FRAMELESS), onTop);
}

void VendrelWindow::toggleFullscreen()
{
    log_windows("VendrelWindow::toggleFullscreen()");
    if (isFullScreen()) {
        showNormal();
        applyStoredGeometry();
        frameIsDue = true;
        settling.start();
    } else {
        showFullScreen();
    }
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
    configuration->setOption(VO_WINDOWED, on);
    fullScreen(!on);
}

// ---- Where the window is ---------------------------------------------------------------------------------

void VendrelWindow::applyStoredGeometry()
{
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

void VendrelWindow::rememberScreenGeometry()
{
    arranging.start();
    if (isFullScreen() || isMaximized())
        log_windows("VendrelWindow::rememberScreenGeometry() not saving (full=%s, max=%s)",
                    isFullScreen() ? "true" : "false", isMaximized() ? "true" : "false");
    if (frameIsDue && !isFullScreen() && frameSize() != size() && frameSize() == place.rect().size()) {
        // GNOME gives the frame back some time after a full screen, and takes its room from the picture.
        frameIsDue = false;
        settling.start();
        applyStoredGeometry();
    } else if (settling.isActive() || !isOn(place.rect())) {
        settling.start(); // GNOME moves the window before it tells that a screen is off
    } else if (configuration->geometryTracking) {
        place.follow(geometry(), fillsScreen(), Screens::areas());
        storePlace();
    }
}

bool VendrelWindow::fillsScreen() const
{
    const QScreen *screen = Screens::screenForRect(geometry());
    return isFullScreen() || isMaximized() || (screen && size() == screen->size());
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
    if (configuration->geometryTracking && (keepScreen() || place.rect() != configuration->windowRect()))
        configuration->windowGeometryChanged(place.rect());
}

void VendrelWindow::placeByUser(const QRect &rect)
{
    if (isFullScreen() || isMaximized()) { // which the desktop would keep so
        showNormal();
        frameIsDue = true;
    }
    place.choose(rect, Screens::areas());
    storePlace();
    setGeometry(rect);
    settling.start();
}

// GNOME gives the room of a border that goes to the picture.
void VendrelWindow::placeAgain(const QRect &rect)
{
    QTimer::singleShot(MOVE_MS, this, [this, rect] {
        if (!fillsScreen())
            placeByUser(rect);
    });
}

void VendrelWindow::screensChanged()
{
    place.watch(Screens::areas());
    settling.start();
    arranging.start();
}

void VendrelWindow::returnToPlace()
{
    if (frameSize() != size())
        frameIsDue = false;
    const std::optional<QRect> rect = place.settle(geometry(), fillsScreen(), Screens::areas());
    storePlace();
    if (!rect)
        return;
    log_windows("VendrelWindow::returnToPlace() %d,%d %dx%d", rect->x(), rect->y(), rect->width(),
                rect->height());
    settling.start(); // on its way there it passes places that aren't its own
    if (!isFullScreen()) {
        goTo(*rect);
    } else if (const QScreen *screen = Screens::screenForRect(*rect); !isOn(*rect)) {
        // The picture goes on when the full screen moves as it is. Not every desktop lets it.
        windowHandle()->setGeometry(screen->geometry());
        QTimer::singleShot(MOVE_MS, this, [this, rect = *rect] { goTo(rect); });
    }
}

bool VendrelWindow::isOn(const QRect &rect) const // the same screen
{
    return Screens::screenForRect(geometry()) == Screens::screenForRect(rect);
}

void VendrelWindow::goTo(const QRect &rect)
{
    const Qt::WindowStates states = windowState() & (Qt::WindowFullScreen | Qt::WindowMaximized);
    if (states && isOn(rect))
        return;
    setWindowState(windowState() & ~states);
    setGeometry(rect);
    setWindowState(windowState() | states);
}

void VendrelWindow::moveBack()
{
    const QRect rect = place.previous();
    log_windows("VendrelWindow::moveBack() to %d,%d %dx%d", rect.x(), rect.y(), rect.width(), rect.height());
    setGeometry(rect);
}

void VendrelWindow::showEvent(QShowEvent *)
{
    if (std::exchange(firstShow, false)) {
        if (fullScreenOnFirstShow)
            showFullScreen();
        else
            applyStoredGeometry();
    }
    emit visibleChanged(true);
}

void VendrelWindow::hideEvent(QHideEvent *)
{
    if (!isTakenFromAudience()) // else it comes back at once, and films play on
        emit visibleChanged(false);
}

void VendrelWindow::closeEvent(QCloseEvent *event)
{
    emit closing();
    event->accept();
}

// ---- The pointer -----------------------------------------------------------------------------------------

void VendrelWindow::hideCursor()
{
    if (!isFullScreen() || !mouseInside || cursorHidden)
        return;
    log_windows("VendrelWindow::hideCursor()");
    QApplication::setOverrideCursor(Qt::BlankCursor);
    cursorHidden = true;
}

void VendrelWindow::restoreCursor()
{
    if (!cursorHidden)
        return;
    log_windows("VendrelWindow::restoreOverrideCursor()");
    QApplication::restoreOverrideCursor();
    cursorHidden = false;
}

void VendrelWindow::enterEvent(QEvent *)
{
    log_windows("VendrelWindow::enterEvent()");
    mouseInside = true;
    if (menuKey == NO_KEY)
        hideCursor();
}

void VendrelWindow::leaveEvent(QEvent *)
{
    log_windows("VendrelWindow::leaveEvent()");
    mouseInside = false;
    restoreCursor();
}

// A window without a border can only be moved by its picture.
void VendrelWindow::mousePressEvent(QMouseEvent *event)
{
    dragLast = event->globalPos();
    windowDragging = !isFullScreen() && !isMaximized();
}

void VendrelWindow::mouseReleaseEvent(QMouseEvent *)
{
    windowDragging = false;
}

void VendrelWindow::mouseMoveEvent(QMouseEvent *event)
{
    if (windowDragging)
        move(pos() + event->globalPos() - std::exchange(dragLast, event->globalPos()));
}

// ---- Keys ------------------------------------------------------------------------------------------------

void VendrelWindow::keyPressEvent(QKeyEvent *event)
{
    const QKeySequence keys = keyEventText(*event);
    log_windows("VendrelWindow::keyPressEvent() %x %s mod=%x", unsigned(event->key()),
                qPrintable(keys.toString()), unsigned(event->modifiers()));
    if (Player *player = Player::instance())
        player->keyPressed(event);
    if (event->matches(QKeySequence::FullScreen) || keys == QKeySequence("shift+ctrl+F"))
        toggleFullscreen();
    if (menuBar->isHidden()) {
        const bool controlOpen = controlWindow && controlWindow->isVisible();
        if (keys == QKeySequence("ctrl+w")) {
            showWindowSizeDialog();
        } else if (keys == QKeySequence("ctrl+o")) {
            showControlWindow(!controlOpen);
        } else if (!controlOpen && event->key() == Qt::Key_Alt && event->modifiers() & Qt::AltModifier) {
            menuKey = event->key();
            log_windows("Showing menu. showingMenuKey=%x", unsigned(menuKey));
            menuBar->show();
            menuIsUsed = true;
            menuCheck.start();
            restoreCursor();
        }
    }
    QWidget::keyPressEvent(event);
}

void VendrelWindow::keyReleaseEvent(QKeyEvent *event)
{
    log_windows("VendrelWindow::keyReleaseEvent() %x %s mod=%x", unsigned(event->key()),
                qPrintable(keyEventText(*event).toString()), unsigned(event->modifiers()));
    if (event->key() == menuKey)
        hideMenuAgain();
    QWidget::keyReleaseEvent(event);
}

void VendrelWindow::hideMenuAgain()
{
    log_windows("Hiding menu again");
    menuCheck.stop();
    menuKey = NO_KEY;
    menuBar->hide();
    hideCursor();
}

// An open menu gets the key's release, and so does the desktop when it changes windows by that key. Only the
// second look counts: the letter that opens a menu may still wait when the key is up already.
void VendrelWindow::checkMenuKey()
{
    const bool isUsed =
        QApplication::activePopupWidget() || QApplication::queryKeyboardModifiers() & Qt::AltModifier;
    if (!std::exchange(menuIsUsed, isUsed) && !isUsed)
        hideMenuAgain();
}

// The output lies over this window, and gets its keys and its mouse.
bool VendrelWindow::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == controlWindow && event->type() == QEvent::Move)
        arranging.start();
    if (watched != output)
        return QWidget::eventFilter(watched, event);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        mousePressEvent(static_cast<QMouseEvent *>(event));
        return true;
    case QEvent::MouseButtonRelease:
        mouseReleaseEvent(static_cast<QMouseEvent *>(event));
        return true;
    case QEvent::MouseMove:
        mouseMoveEvent(static_cast<QMouseEvent *>(event));
        return true;
    case QEvent::KeyPress:
        keyPressEvent(static_cast<QKeyEvent *>(event));
        return true;
    case QEvent::KeyRelease:
        keyReleaseEvent(static_cast<QKeyEvent *>(event));
        return true;
    case QEvent::Enter:
        log_windows("event filter: Enter");
        enterEvent(event);
        return true;
    case QEvent::Leave:
        log_windows("event filter: Leave");
        leaveEvent(event);
        return true;
    case QEvent::Expose:
        // Shown before the output is there, it would end up below a full screen.
        if (output->isExposed() && std::exchange(firstExposure, false))
            QTimer::singleShot(0, this,
                               [this] { showControlWindow(!configuration->hasOption(VO_OWN_MENU)); });
        return false;
    default:
        return false;
    }
}
