/*
 * Starts the program either as a player or, on request, as a screen capture. main makes the
 * settings that have to precede the application object, then run creates that object, claims the
 * data directory, opens the log and starts the media thread. play or capture_screen holds the
 * event loop until the end. The way out is the reverse: window or player first, then the threads
 * through the scope guards of run, and last the log and a power request in main. A time limit runs
 * alongside, in case this hangs.
 */
#include "engine/comms/comms.h"
#include "engine/foundation/host/dark_palette.h"
#include "engine/foundation/host/desktop_session.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/host/lost_display.h"
#include "engine/foundation/host/quit_signals.h"
#include "engine/foundation/host/shader_cache.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/archives/support.h"
#include "engine/startup/single_start.h"
#include "media/src/base/dravik/dravik.h"
#include "media/src/base/dravik/libusb_transport.h"
#include "media/src/capture/capture_mode.h"
#include "media/src/capture/windows/window.h"
#include "media/src/msex/media_worker.h"
#include "media/src/shell/player/player.h"
#include "media/src/shell/power_request.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QLoggingCategory>
#include <QMessageBox>
#include <QScopeGuard>
#include <QThread>
#include <QVersionNumber>
#include <chrono>
#include <clocale>
#include <cstdlib>
#include <memory>
#include <thread>

static constexpr std::chrono::seconds LONGEST_SHUTDOWN{10};

// Ends the program when the Qt library that it found is too old.
static void check_qt_version(int argc, char **argv)
{
    const QString required = "5.11.2";
    if (QVersionNumber::fromString(qVersion()) >= QVersionNumber::fromString(required))
        return;
    // A message box needs an application object. This one exists just on the failing path, which
    // ends in qFatal, so it can't clash with the one in run.
    const QApplication app(argc, argv);
    const QString text = QApplication::tr("Executable '%1' requires Qt %2, found Qt %3.")
                             .arg(QApplication::applicationName(), required, qVersion());
    QMessageBox::critical(nullptr, QApplication::tr("Incompatible Qt Library Error"), text,
                          QMessageBox::Abort);
    qFatal("%s", text.toLatin1().constData());
}

static bool wants_screen_capture(const QApplication &app)
{
    const QCommandLineOption capture(
        {"s", "screengrab"}, QCoreApplication::translate("main", "Broadcast areas of the screen using CITP"));
    QCommandLineParser parser;
    parser.setApplicationDescription("Tolvane Media Server");
    parser.addHelpOption();
    parser.addVersionOption();
    parser.addOption(capture);
    // Ends the process itself after --help, --version or an unknown option, so run calls this
    // before it claims or starts anything.
    parser.process(app);
    return parser.isSet(capture);
}

// Ends the process if it takes too long to end by itself: Qt waits for ever for a sound server that hangs.
static void limit_shutdown(int status)
{
    // Detached, so that a normal end of the process doesn't wait for it. _Exit skips destructors
    // and exit handlers, which might hang too; the log and the power request are therefore seen to
    // here first.
    std::thread([status] {
        std::this_thread::sleep_for(LONGEST_SHUTDOWN);
        log_printf(LEVEL_ERROR, "A thread doesn't end: leaving without it");
        Logger::stop();
        carryOutPowerRequest();
        std::_Exit(status);
    }).detach();
}

static int play()
{
    // The player is deleted when this function returns, before the guards in run stop the media
    // thread whose worker it connects to.
    const std::unique_ptr<Player> player(Player::instance(true));
    if (!player || !player->isInitialised()) {
        log_printf(LEVEL_ERROR, "Player initialisation failure");
        return EXIT_FAILURE;
    }
    player->showWindow();
    leave_at_once_without_display([] {
        // Comes first, so that the limit also covers the call below.
        limit_shutdown(EXIT_FAILURE);
        if (Player *playing = Player::instance())
            playing->endPixmaps();
    });
    const int status = QApplication::exec();
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "app.exec() returned %d", status);
    limit_shutdown(status);
    return status;
}

static int capture_screen()
{
    if (!initCaptureMode())
        return EXIT_FAILURE;
    if (is_wayland_session())
        log_printf(LEVEL_ERROR, "Screen capture needs X11: Wayland gives no pictures of its screens");
    // Declared before the window, so it runs after the window has been destroyed.
    const auto save_feeds = qScopeGuard(exitCaptureMode);
    ScreenCapture::Window window;
    window.show();
    leave_at_once_without_display([] {
        limit_shutdown(EXIT_FAILURE);
        exitCaptureMode();
        stopDravikThread(true);
    });
    const int status = QApplication::exec();
    limit_shutdown(status);
    return status;
}

static void quit_program()
{
    if (Player *player = Player::instance())
        player->quit();
    else
        QApplication::quit();
}

static int run(int argc, char **argv)
{
    const QApplication app(argc, argv);
    QPalette palette = darkPalette();
    palette.setColor(QPalette::Window, QColor(0x3c, 0x3c, 0x3c)); // empty check boxes have to stand out
    keep_palette(palette);
    // Has to follow the creation of the application, which sets the locale from the environment on
    // Unix.
    setlocale(LC_ALL, "C"); // record files hold numbers with a point
    const bool captures = wants_screen_capture(app);
    quit_on_signals(quit_program);
    datadir_init();
    // Claimed before the log is opened, so a start that is refused here leaves the log file alone.
    if (!claim_data_directory(captures ? "Grellan" : "Vendrel"))
        return EXIT_FAILURE;
    Logger::start(QFileInfo(datadir_file_path("log/vendrel")));
    datadir_log_if_lost();
    logs_remove_old();
    QObject::connect(&app, &QCoreApplication::aboutToQuit, kftp_stop);
    msex_reset_state();
    media_thread_start(new MediaWorker); // the player connects to this worker
    const auto stop_media = qScopeGuard([] { media_thread_stop(true); });
    setDravikTransport(std::make_shared<LibusbTransport>());
    // Guards run in reverse order: this thread is stopped before the media thread.
    const auto stop_dravik = qScopeGuard([] { stopDravikThread(true); });
    return captures ? capture_screen() : play();
}

int main(int argc, char **argv)
{
    prefer_x11();
    avoid_gtk_dialogs();
    avoid_full_shader_cache();
    // Qt's fallback closes all windows as soon as the desktop asks whether the user may log out.
    QApplication::setFallbackSessionManagementEnabled(false);
    // Set before the version check, which puts the name into its message.
    QApplication::setApplicationName("Vendrel");
    check_qt_version(argc, argv);
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    // Qt takes this attribute into account just when it is set before the application object is
    // created.
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication::setStyle("Fusion"); // the only style that takes all colours of a palette
    QApplication::setApplicationVersion(Configuration::versionText());
    QThread::currentThread()->setObjectName("vendrel_gui");
    QLoggingCategory::setFilterRules("citp=false\ncitp.verbose=false\n");

    // Remains the result if run throws.
    int status = EXIT_FAILURE;
    try {
        status = run(argc, argv);
    } catch (...) {
        log_printf(LEVEL_ERROR, "Exception while creating QGuiApplication and/or Player");
    }
    // By now the objects in run are gone, after an exception too, so what they log while they end
    // still gets through.
    Logger::stop();
    carryOutPowerRequest();
    return status;
}
