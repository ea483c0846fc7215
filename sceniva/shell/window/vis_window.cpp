/*
 * Runs a top-level window around what VisWindowPrivate shows: its title, place, end and dialogs.
 * The title follows the connection state, and two timers refine it: one looks for network trouble,
 * which outranks the state, the other for a console that is heard but doesn't answer. Moves and
 * resizes pass through a third timer before the main window's place is stored in window_geometry,
 * which the constructor reads back. Closing a window first closes the windows below it, then
 * deletes its views.
 */
#include "sceniva/shell/window/vis_window.h"

#include "engine/comms/comms.h"
#include "engine/dmxnet/adapter.h"
#include "engine/foundation/host/maker.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/setup.h"
#include "sceniva/plot/report/report_dialog.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/engine/show_saving.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/settings_dialog.h"
#include "sceniva/shell/window/vis_window_private.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFontDatabase>
#include <QMessageBox>
#include <QMutexLocker>
#include <QScreen>
#include <QVBoxLayout>
#include <utility>

using namespace Vis;

namespace
{

constexpr QSize FIRST_SIZE(1280, 800);
constexpr double SCREEN_PART = 0.9; // of a smaller screen
constexpr int CONNECT_MS = 5000;
constexpr int NETWORK_MS = 1000;
constexpr int SETTLE_MS = 200; // a window is told its new size before it learns that it was maximised
constexpr int DEFAULT_POINTS = 11;

int fontPoints()
{
    const int points = QFontDatabase::systemFont(QFontDatabase::GeneralFont).pointSize();
    return points > 0 ? points : DEFAULT_POINTS;
}

bool consoleIsHeard()
{
    constexpr double PAUSE_TICKS = 66.6666; // over 2 s; a console announces itself each second
    // The sum is made in double, so it can't wrap. A console last seen at tick 1000 counts as
    // heard up to tick 1066 and no longer at 1067; a null entry counts as not heard.
    const ConsoleInfo *console = comms_console_info(comms_console_to_follow());
    return console && double(console->last_seen) + PAUSE_TICKS > double(engine_tick);
}

QString whatBlocksTheConsole()
{
    const uint32_t address = comms_console_to_follow();
    return comms_is_taken_here(address)
               ? VisWindow::tr("%1 takes one link from a computer, and another Sceniva here has it")
                     .arg(ip_to_qstring(address))
               : VisWindow::tr("Check firewall settings!");
}

// The warning when two consoles have the same address, else empty. The title could name one of them while the
// room shows the stage of the other.
QString sharedAddress()
{
    // show_data_sync_ip goes first; the console to follow counts only while that is 0. With
    // syncing stopped there is no warning.
    const uint32_t address = show_data_sync_ip ? show_data_sync_ip : comms_console_to_follow();
    const ConsoleInfo *console = net_sync_stopped ? nullptr : comms_console_info(address);
    if (!console || !comms_address_is_shared(*console))
        return {};
    return VisWindow::tr("%1 and %2 have the same address: %3")
        .arg(QString::fromUtf8(console->names[0].text), QString::fromUtf8(console->names[1].text),
             ip_to_qstring(address));
}

// The window's stored place, or one on another screen when its own is gone. The title bar must stay within
// reach.
QRect withinReach(QRect window)
{
    constexpr int TITLE_BAR = 32;
    const QScreen *screen = QGuiApplication::screenAt(window.center());
    const QRect all = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    // Both rectangles start at the origin, so this compares sizes alone. A window of 2000x1000 on
    // a free area of 1920x1040 is cut to 1920x1000 and centred.
    if (!screen || !QRect({}, all.size()).contains(QRect({}, window.size()))) {
        window.setSize(window.size().boundedTo(all.size() - QSize(0, TITLE_BAR)));
        window.moveCenter(all.center());
    }
    // The geometry excludes the frame, so the title bar lies above this top. On a screen whose
    // free area begins at 0, a top of 10 moves to 32, while 16 stays.
    if (window.top() < all.top() + TITLE_BAR / 2) {
        window.moveTop(all.top() + TITLE_BAR);
    }
    return window;
}

} // namespace

VisWindow::VisWindow(QWidget *parent) : VisWindow(true, MODE_3D, 0, parent) {}

VisWindow::VisWindow(bool isMainWindow, int mode, QWidget *parent) : VisWindow(isMainWindow, mode, 0, parent)
{
}

VisWindow::VisWindow(int consoleNumber, QWidget *parent) : VisWindow(false, MODE_3D, consoleNumber, parent) {}

// The other constructors end here; console number 0 stands for a window that is not for training.
// d is a child object of the window, so Qt deletes it with the window.
VisWindow::VisWindow(bool isMainWindow, int mode, int consoleNumber, QWidget *parent)
    : QWidget(parent, Qt::Window), d(new VisWindowPrivate(isMainWindow, mode, consoleNumber, this))
{
    // Qt deletes the window after it closes, so it has to be made with new.
    setAttribute(Qt::WA_DeleteOnClose);
    setContentsMargins(0, 0, 0, 0);
    setStyleSheet(
        QString("* { font-size: %1pt; } QDialogButtonBox { dialogbuttonbox-buttons-have-icons: 0; }")
            .arg(fontPoints()));
    setLayout(d->windowLayout());
    setWindowIcon(QIcon(":/images/sceniva.ico"));

    const auto settings = vis_settings();
    connect(settings.get(), &Settings::connectionStateChanged, this, &VisWindow::updateTitle);
    updateTitle(settings->connectionState(), settings->connectionInfo());

    resize(FIRST_SIZE.boundedTo(screen()->availableSize() * SCREEN_PART));
    resetGeometry();
    geometryTimer.setSingleShot(true);
    geometryTimer.setInterval(SETTLE_MS);
    connect(&geometryTimer, &QTimer::timeout, this, &VisWindow::rememberGeometry);
    connect(&connectTimer, &QTimer::timeout, this, &VisWindow::checkTitle);
    connect(&networkTimer, &QTimer::timeout, this, &VisWindow::checkNetwork);
    networkTimer.start(NETWORK_MS);
}

VisWindow::~VisWindow()
{
    d->deleteViews();
    d->useConsoleInputs(false);
    // destroy() is called here because the turn ends with this body; left to the base destructor,
    // the native window would go after it.
    const GlTurn turn; // the window has a context of its own
    destroy();
}

void VisWindow::setMode(int mode)
{
    d->setMode(mode);
}

// ---- Title -----------------------------------------------------------------------------------------------

void VisWindow::updateTitle(ConnectionState state, const QString &text)
{
    QString title;
    switch (state) {
    case CONNECTION_NONE:
        title = datadir_trouble().isEmpty() ? tr("Searching for consoles") : datadir_trouble();
        break;
    case CONNECTION_WAITING:
        title = tr("Trying to connect to %1").arg(text);
        break;
    case CONNECTION_SYNCING:
        title = (showIsUnsaved ? tr("The show of %1 can't be saved here. Is the disk full?")
                               : tr("Grabbing show from %1"))
                    .arg(text);
        break;
    case CONNECTION_READY:
        title = (showIsUnsaved ? tr("Synced to %1, but its show can't be saved here") : tr("Synced to %1"))
                    .arg(text);
        break;
    case CONNECTION_OFFLINE:
        // Training windows count from 1 and the first console belongs to the window that opened
        // them, so number 1 is shown as Console 2.
        title = d->consoleNumber ? tr("Console %1").arg(d->consoleNumber + 1) : QString("(%1)").arg(text);
        break;
    case CONNECTION_UNKNOWN:
        break;
    }
    setWindowTitle("Sceniva: " + (networkTrouble.isEmpty() ? title : networkTrouble));
    if (state == CONNECTION_WAITING) {
        // checkTitle returns to this title when nothing blocks the console. The timer repeats, so
        // the check runs every 5 s until the state changes.
        connectingTitle = windowTitle();
        consoleWasHeard = consoleIsHeard();
        connectTimer.start(CONNECT_MS);
    } else {
        connectTimer.stop();
    }
}

void VisWindow::checkNetwork()
{
    const std::string portTrouble = net_adapter_trouble();
    const QString trouble = portTrouble.empty() ? sharedAddress() : QString::fromStdString(portTrouble);
    // While a console is awaited, updateTitle restarts the 5 s of connectTimer. Called on each 1 s
    // tick, it would keep checkTitle from ever running, so only a change calls it.
    if (trouble != networkTrouble || showIsUnsaved != vis_show_is_unsaved()) {
        networkTrouble = trouble;
        showIsUnsaved = vis_show_is_unsaved();
        updateTitle(vis_settings()->connectionState(), vis_settings()->connectionInfo());
    }
}

void VisWindow::checkTitle()
{
    // The last check is compared with this one: heard both times means blocked. A console silent
    // at the start and heard after 5 s still gets the connecting title; if it is heard again after
    // 10 s, the title says what blocks it.
    const bool isHeard = consoleIsHeard();
    // A console that is heard only now, or no longer, is starting or switched off: nothing blocks it.
    const bool isBlocked = std::exchange(consoleWasHeard, isHeard) && isHeard;
    if (networkTrouble.isEmpty())
        setWindowTitle(isBlocked ? "Sceniva: " + whatBlocksTheConsole() : connectingTitle);
}

// ---- Size and place --------------------------------------------------------------------------------------

void VisWindow::setFullScreen(bool on)
{
    if (on && !isFullScreen()) {
        showFullScreen();
    } else if (!on && isFullScreen()) {
        // The desktop restores the window's place. If it were set here, before the frame is back, the window
        // would lie too low.
        showNormal();
    }
}

void VisWindow::resetGeometry()
{
    const auto &[x, y, width, height, flags] = window_geometry;
    if (d->isMainWindow && width && height && window_geometry != WINDOW_NEVER_PLACED) {
        setGeometry(withinReach({x, y, width, height}));
    }
}

void VisWindow::rememberGeometry()
{
    // These states have a geometry of their own. Storing it would lose the normal place that the
    // main window comes back to.
    if (!d->isMainWindow || !isVisible() || isFullScreen() || isMaximized() || isMinimized()) {
        return;
    }
    const QRect now = geometry();
    window_geometry.x = int16_t(now.x());
    window_geometry.y = int16_t(now.y());
    window_geometry.width = uint16_t(now.width());
    window_geometry.height = uint16_t(now.height());
}

void VisWindow::moveEvent(QMoveEvent *event)
{
    // Each event starts the 200 ms anew, so a drag is stored once it ends or pauses, not at every
    // step.
    geometryTimer.start();
    QWidget::moveEvent(event);
}

void VisWindow::resizeEvent(QResizeEvent *event)
{
    geometryTimer.start();
    QWidget::resizeEvent(event);
}

void VisWindow::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::WindowStateChange) {
        d->fullScreenAction->setChecked(isFullScreen());
    }
    QWidget::changeEvent(event);
}

// ---- The end ---------------------------------------------------------------------------------------------

void VisWindow::closeOnce()
{
    // closing is set at the start of closeEvent, so a window that both its parent and its
    // grandparent reach is closed once.
    if (!closing) {
        close();
    }
}

// The other windows go with the main window. No view may outlive the engine, which stops next.
void VisWindow::closeEvent(QCloseEvent *event)
{
    // A running timer means a move that isn't stored yet. It has to be stored now, while the
    // window is still visible, as rememberGeometry skips hidden ones.
    if (geometryTimer.isActive()) {
        rememberGeometry();
    }
    closing = true;
    // The search also finds windows opened from other windows. Qt deletes closed windows later,
    // from the event loop, so the pointers in this list stay valid through the loop.
    for (VisWindow *other : findChildren<VisWindow *>()) {
        other->closeOnce();
    }
    d->deleteViews();
    QWidget::closeEvent(event);
    event->accept();
}

// ---- Dialogs ---------------------------------------------------------------------------------------------

void VisWindow::openReportDialog()
{
    ReportDialog(vis_room(0), this).exec();
}

void VisWindow::setSettings()
{
    const auto settings = vis_settings();
    SettingsDialog dialog(this);
    // The values go in before the signals are connected, so filling the dialog doesn't write back
    // to the settings. After that, a change the dialog reports goes straight to the settings while
    // it is still open.
    dialog.setRenderOptions(settings->renderOptions());
    dialog.setBeamBrightness(settings->beamBrightness());
    dialog.setRoomBrightness(settings->roomBrightness());
    dialog.setCameraEnabled(settings->isDMXCameraEnabled());
    dialog.setConnectionState(settings->connectionState(), settings->connectionInfo());
    dialog.setPlotOptions(settings->plotOptions());
    connect(&dialog, &SettingsDialog::renderOptionsChanged, settings.get(), &Settings::setRenderOptions);
    connect(&dialog, &SettingsDialog::beamBrightnessChanged, settings.get(), &Settings::setBeamBrightness);
    connect(&dialog, &SettingsDialog::roomBrightnessChanged, settings.get(), &Settings::setRoomBrightness);
    connect(&dialog, &SettingsDialog::plotOptionsChanged, settings.get(), &Settings::setPlotOptions);
    connect(settings.get(), &Settings::DMXCameraEnabledChanged, &dialog, &SettingsDialog::setCameraEnabled);
    connect(settings.get(), &Settings::connectionStateChanged, &dialog, &SettingsDialog::setConnectionState);
    dialog.exec();
}

QString VisWindow::roomReport() const
{
    const auto room = vis_room(0);
    // The lock covers the whole return expression, so the size and the number of objects belong to
    // one state of the room.
    QMutexLocker lock(&room->mutex);
    return QString("Visualiser Room:\n  Size: %1x%2x%3\n  Objects: %4\n")
        .arg(room->dimensions.x())
        .arg(room->dimensions.y())
        .arg(room->dimensions.z())
        .arg(room->items.size());
}

void VisWindow::about()
{
    const QString address = MAKER_WEB_ADDRESS;
    QMessageBox box(QMessageBox::Information, tr("About Sceniva"),
                    "<b>Sceniva </b>\n v" + QCoreApplication::applicationVersion(), QMessageBox::Ok, this);
    box.setTextFormat(Qt::RichText);
    box.setInformativeText(
        QString("%1, <a href=\"https://%2\">%2</a>").arg(QLatin1String(MAKER_NAME), address));
    const Widget *first = d->view(0);
    box.setDetailedText(roomReport() + '\n' + (first ? first->view()->openGlReport() : QString()));
    box.exec();
}
