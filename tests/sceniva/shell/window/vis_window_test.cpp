/*
 * Runs whole VisWindows against the engine's global state and checks their modes, menus, views,
 * placement and titles. The fixture gives each test a data directory of its own and the settings.
 * The tests then write engine globals such as uni_setup_flags, window_geometry, console_info and
 * comms_links directly, and look at what the window makes of them. What comes by way of the event
 * loop, such as a drawn frame or a title that changes by itself, is awaited with until().
 */
#include <QComboBox>
#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/ports.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/engine/worker_threads.h"
#include "sceniva/shell/window/vis_window.h"
#include "sceniva/shell/window/vis_window_private.h"
#include "tests/support/data_directory.h"
#include "tests/support/two_hosts.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QLabel>
#include <QMenuBar>
#include <QThread>
#include <functional>
#include <sys/socket.h>
#include <unistd.h>

using namespace Vis;

// Windows that aren't shown: their views have no frame to draw.
class VisWindowTest : public testing::Test
{
protected:
    VisWindowTest()
    {
        engine_set_universes(4);
        prog_memory_init();
    }

    // The private half is a child object of the window, which lets the tests reach it without an
    // accessor.
    static VisWindowPrivate &inner(VisWindow &window) { return *window.findChild<VisWindowPrivate *>(); }

    static int mode(VisWindow &window) { return inner(window).windowMode(); }

    // Hidden menus stay in the menu bar's list and are left out here. The mnemonic's ampersand is
    // removed, so the names compare as they are read.
    static QStringList menus(VisWindow &window)
    {
        QStringList names;
        for (const QAction *menu : window.findChild<QMenuBar *>()->actions())
            if (menu->isVisible())
                names << menu->text().remove('&');
        return names;
    }

    // Processes events until the condition holds or a minute has passed. The condition is asked
    // once more at the end, so it must bear being asked repeatedly.
    static bool until(const std::function<bool()> &done)
    {
        QElapsedTimer passed;
        for (passed.start(); !done() && passed.elapsed() < 60000; QThread::msleep(5))
            QCoreApplication::processEvents();
        return done();
    }

    // Must stay above the settings: members are made in this order, so the temporary folder is in
    // place when vis_settings() runs. Both exist before the constructor's body starts.
    DataDirectory directory;
    const std::shared_ptr<Settings> settings = vis_settings();
};

TEST_F(VisWindowTest, ShowsWhatItsModeAndTheConsoleAllow)
{
    VisWindow window;
    EXPECT_EQ(menus(window), QStringList({"File", "3D View", "Source", "Window"}));
    // A mode that is refused leaves the window in the one it had.
    window.setMode(MODE_LIVE_PREVIEW); // no console is linked
    EXPECT_EQ(mode(window), MODE_3D);
    window.setMode(MODE_LIVE); // only for further windows
    EXPECT_EQ(mode(window), MODE_3D);
    window.setMode(MODE_3D_PLOT); // the plot's menus come with a click into it
    EXPECT_EQ(menus(window), QStringList({"File", "3D View", "Source", "Window"}));

    window.setMode(MODE_TRI_CONSOLES);
    // A view's number is its place, not a count: this mode fills place 4 and leaves 2 empty.
    EXPECT_TRUE(inner(window).view(4));
    EXPECT_FALSE(inner(window).view(2));
    EXPECT_EQ(menus(window), QStringList({"File", "3D View", "Window"}));
    EXPECT_TRUE(settings->renderOptions() & HideToolbars);
    const QList<QAction *> actions = window.findChildren<QAction *>(); // some go with the mode
    // Two actions bear this text, the title of the menu and the entry that chooses the mode. Only
    // the entry is checkable.
    const auto back = std::find_if(actions.begin(), actions.end(), [](const QAction *action) {
        return action->text() == "3D View" && action->isCheckable();
    });
    ASSERT_NE(back, actions.end());
    (*back)->trigger();
    EXPECT_EQ(mode(window), MODE_3D);
    window.setMode(MODE_TRI_CONSOLES);
    inner(window).updateConnectionState(CONNECTION_WAITING); // consoles are sought again
    EXPECT_EQ(mode(window), MODE_3D);

    // The mode that the first window refused is accepted here, in a window that has a parent.
    VisWindow live(false, MODE_LIVE, &window);
    EXPECT_EQ(mode(live), MODE_LIVE);
    EXPECT_TRUE(inner(live).view(4));
}

TEST_F(VisWindowTest, KeepsItsCameraWhenTheModeChanges)
{
    VisWindow window;
    window.resize(200, 200);
    window.show();
    // Asks for view 0 anew at each call, because a mode change may have put another view in its
    // place.
    const auto drawn = [&window] {
        bool ready = false;
        QObject::connect(inner(window).view(0)->view(), &Vis::View::finishedInitialising,
                         [&ready] { ready = true; });
        return until([&ready] { return ready; });
    };
    ASSERT_TRUE(drawn());
    inner(window).view(0)->view()->setProjection(PROJECTION_FREE);
    inner(window).view(0)->view()->setAzimuth(33);
    // In the second round the DMX camera is on while the mode changes, and the projection and
    // azimuth set by hand must still come back.
    for (const bool steeredByDmx : {false, true}) {
        if (steeredByDmx)
            settings->DMXCameraOn(PROJECTION_DMX_PERSPECTIVE);
        window.setMode(MODE_SPLIT_CONSOLES);
        window.setMode(MODE_3D);
        ASSERT_TRUE(drawn());
        EXPECT_EQ(inner(window).view(0)->view()->projection(), PROJECTION_FREE);
        EXPECT_NEAR(inner(window).view(0)->view()->camera().azimuth, 33, 0.01);
    }
}

TEST_F(VisWindowTest, TakesAllViewsAlongWhenItCloses)
{
    // On the heap, so that the views can be checked between closing the window and destroying it.
    auto *window = new VisWindow;
    window->show();
    inner(*window).openNewWindow();
    inner(*window).openNewTrainingWindow();
    // Further windows are children of the one that opened them, which is why closing that one can
    // reach them.
    EXPECT_EQ(window->findChildren<VisWindow *>().size(), 2);
    window->close();
    EXPECT_FALSE(vis_views_open());
    delete window;
}

TEST_F(VisWindowTest, ListensToTheUniversesOfEachTrainingWindow)
{
    VisWindow window;
    // Each new training window takes the next console, so universe 1 is heard after the first
    // window, 2 after the second and 3 after the third. Before that its input flag must be off.
    for (const int console : {1, 2, 3}) { // of one universe each
        EXPECT_FALSE(universe_flags[console] & UF_ARTNET_IN) << console;
        inner(window).openNewTrainingWindow();
        EXPECT_TRUE(universe_flags[console] & UF_ARTNET_IN) << console;
    }
}

TEST_F(VisWindowTest, TheShowsInputsComeBackWithTheLastTrainingView)
{
    // The show sends universe 0 by sACN, so a view of the show has to listen to sACN there: the
    // output flag of the setup turns up as an input flag in universe_flags.
    uni_setup_flags[0] = UF_ENABLED | UF_SACN_OUT;
    const auto hearsTheShow = [] { return bool(universe_flags[0] & UF_SACN_IN); };
    VisWindow window;
    vis_setup_input_universes(4, 1); // as Load Show Quad Training does
    window.setMode(MODE_QUAD_TRAINING);
    EXPECT_FALSE(hearsTheShow());
    window.setMode(MODE_3D);
    EXPECT_TRUE(hearsTheShow());

    inner(window).openNewTrainingWindow();
    inner(window).openNewTrainingWindow();
    // It doesn't matter which of the two is found first. One training window is enough to keep the
    // show's inputs away, and only the end of the second brings them back.
    delete window.findChild<VisWindow *>();
    EXPECT_FALSE(hearsTheShow());
    delete window.findChild<VisWindow *>();
    EXPECT_TRUE(hearsTheShow());
}

TEST_F(VisWindowTest, HalfOfItsFirstWidthHoldsTheSourceBox)
{
    Widget pane(0, settings, true, true, nullptr);
    // The pane has to be shown for isVisible() to mean anything, so its view is hidden to have no
    // frame to draw.
    pane.view()->hide();
    pane.show();
    const auto *toolbar = pane.findChild<QToolBar *>();
    // Wide, narrow and wide again, so that the text under the icons is seen to go and to return.
    for (const int width : {1280, 636, 1280}) {
        pane.resize(width, 200);
        // The layout needs some events before it settles. For 636 the toolbar must end up between
        // 627 and 636 wide.
        EXPECT_TRUE(until([&] { return toolbar->width() > width - 10 && toolbar->width() <= width; }));
        QCoreApplication::processEvents();
        EXPECT_TRUE(pane.findChild<QComboBox *>()->isVisible()) << width;
        EXPECT_EQ(toolbar->toolButtonStyle() == Qt::ToolButtonTextUnderIcon, width == 1280);
    }
}

TEST_F(VisWindowTest, StandsWhereItStood)
{
    const QRect place(100, 80, 700, 500);
    {
        // The geometry is a global that outlives a window, so it is set back first. Without a
        // stored place the window chooses its own width.
        window_geometry = WINDOW_NEVER_PLACED;
        VisWindow window;
        EXPECT_GT(window.width(), 800);
        window.show();
        window.setGeometry(place);
        // The place has to be noted before the window is maximized, because the maximized size
        // must not replace it: the next window stands at 100, 80 with 700 by 500 again.
        EXPECT_TRUE(until([] { return window_geometry.width == 700 && window_geometry.x == 100; }));
        window.showMaximized();
        window.close();
    }
    EXPECT_EQ(VisWindow().geometry(), place);
    window_geometry = {9000, 9000, 700, 500, 0}; // on a screen that is gone
    EXPECT_TRUE(QRect(0, 0, 4000, 4000).contains(VisWindow().geometry()));
}

TEST_F(VisWindowTest, ADesktopFromRightToLeftLeavesItsWidthAlone)
{
    QApplication::setLayoutDirection(Qt::RightToLeft);
    VisWindow window(false, MODE_PLOT, nullptr);
    window.show();
    QCoreApplication::processEvents();
    // A window can't be made narrower than its minimum, so a hint as large as the width would mean
    // that the layout holds it open.
    EXPECT_LT(window.minimumSizeHint().width(), window.width());
}

TEST_F(VisWindowTest, TellsInItsTitleWhereTheShowComesFrom)
{
    VisWindow window;
    // Consoles are counted from 0 but named from 1, so 2 appears as Console 3.
    VisWindow training(2, &window);
    snprintf(show_file_name, sizeof show_file_name, "/shows/tour.shw");
    net_sync_stopped = 1;
    settings->checkConnectionState();
    EXPECT_EQ(window.windowTitle(), "Sceniva: (/shows/tour.shw)");
    EXPECT_EQ(training.windowTitle(), "Sceniva: Console 3");

    // Only a console that is on can be kept off by a firewall.
    comms_home_ip = 0x0100000a;
    window.updateTitle(CONNECTION_WAITING, "10.0.0.1");
    for (const bool isOn : {false, true, true, false}) {
        static bool wasOn;
        console_info[0] = {};
        console_info[0].last_seen = isOn;
        // The address has its first byte lowest: 0x0100000a is 10.0.0.1.
        console_info[0].ip = comms_home_ip;
        window.checkTitle();
        // The warning needs a console that was on at the check before as well. For off, on, on,
        // off only the third check warns; at the second, exchange() still returns false. The last
        // value leaves wasOn false again.
        EXPECT_EQ(window.windowTitle(), std::exchange(wasOn, isOn) && isOn
                                            ? "Sceniva: Check firewall settings!"
                                            : "Sceniva: Trying to connect to 10.0.0.1");
    }
}

// Another user's, who is logged in, too: a console closes the second link from an address.
TEST_F(VisWindowTest, SaysWhenAnotherScenivaOfThisComputerHasTheLink)
{
    const TwoHosts hosts;
    const int console = hosts.listenerThere("10.77.0.2", COMMS_TCP_PORT);
    const auto link = [] {
        const int fd = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        EXPECT_GE(comms_start_call(fd, address("10.77.0.2"), COMMS_TCP_PORT), 0);
        // The call doesn't wait for the connection, so its completion is polled here with a
        // timeout of 0.
        EXPECT_TRUE(until([fd] { return !sock_connect_wait(fd, 0); }));
        return fd;
    };
    comms_home_ip = console_info[0].ip = address("10.77.0.2");
    console_info[0].last_seen = 1;
    VisWindow window;
    window.updateTitle(CONNECTION_WAITING, "10.77.0.2");
    // A link that is this program's own must not count as another's, so the title still speaks of
    // the firewall after this one.
    comms_links[0].socket = link(); // its own call
    window.checkTitle();
    EXPECT_EQ(window.windowTitle(), "Sceniva: Check firewall settings!");
    const int others = link();
    window.checkTitle();
    EXPECT_EQ(window.windowTitle(),
              "Sceniva: 10.77.0.2 takes one link from a computer, and another Sceniva here has it");
    // The global link is set to 0 as its descriptor is taken out, so that it doesn't keep the
    // number of a closed socket.
    for (const int fd : {others, console, std::exchange(comms_links[0].socket, 0)})
        close(fd);
}

TEST_F(VisWindowTest, SaysWhenTwoConsolesHaveOneAddress)
{
    VisWindow window;
    uint8_t record[272] = {10, 0, 0, 1, 1};
    const auto hear = [&record](const std::string &names) { // a letter each, three times a second
        for (const char name : names) {
            record[20] = uint8_t(name);
            comms_update_console_info(record);
            engine_tick += 11;
        }
        return comms_address_is_shared(*comms_console_info(get_le32(record)));
    };
    // One change from A to B is a renaming. Two consoles are assumed only when a name returns
    // after another was heard, as A does in the next line.
    EXPECT_FALSE(hear("AAAAAABBB")); // it was renamed
    EXPECT_TRUE(hear("ABAB"));
    EXPECT_TRUE(hear("BBBBAAAAB")); // some got lost
    EXPECT_TRUE(hear("ACBACB"));    // of three, two are named
    // Nothing calls checkTitle() here: the window has to notice by itself while the events run.
    EXPECT_TRUE(until([&] {
        return window.windowTitle() == "Sceniva: A and B have the same address: 10.0.0.1";
    })) << qPrintable(window.windowTitle());
    // Forty records of one name take 440 ticks, after which the other names no longer count.
    EXPECT_FALSE(hear(std::string(40, 'B')));
}
