#include "engine/foundation/host/desktop_session.h"
#include "engine/foundation/host/lost_display.h"
#include "engine/foundation/host/quit_signals.h"
#include "engine/foundation/host/shader_cache.h"
#include "engine/showfile/archives/support.h"
#include "engine/show/settings/data_dir.h"
#include "engine/startup/single_start.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "engine/foundation/host/dark_palette.h"
#include "sceniva/scene/engine/log.h"
#include "sceniva/shell/window/vis_window.h"

#include <QApplication>
#include <QLoggingCategory>
#include <QPointer>
#include <clocale>
#include <cstdlib>

int main(int argc, char **argv)
{
    prefer_x11();
    avoid_gtk_dialogs();
    avoid_full_shader_cache();
    // Else Qt closes all windows as soon as the desktop asks whether the user may log out.
    QApplication::setFallbackSessionManagementEnabled(false);
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication app(argc, argv);
    QApplication::setApplicationName("Sceniva");
    QApplication::setApplicationVersion("1.9.8.3");
    QApplication::setStyle("Fusion"); // the only style that uses all colours of a palette
    keep_palette(darkPalette());
    QLoggingCategory::setFilterRules("citp.verbose=false");
    setlocale(LC_ALL, "C"); // record files hold numbers with a point

    quit_on_signals(QApplication::quit);
    datadir_init();
    if (!claim_data_directory("Sceniva"))
        return EXIT_FAILURE;
    logger_start();
    datadir_log_if_lost();
    logs_remove_old();
    vis_start_engine();

    const auto settings = vis_settings(); // the settings' timer makes the engine tick
    const auto room = vis_room(0);        // the main room follows the show even while no view shows it
    const QPointer<VisWindow> window = new VisWindow;
    window->show();
    QObject::connect(&app, &QApplication::aboutToQuit, [window] {
        if (window) { // the window is still open when a signal ends the program
            window->close();
        }
        delete window; // views need the engine's threads
        vis_shutdown();
    });
    leave_at_once_without_display();
    return app.exec();
}
