/*
 * Runs the engine from start to shutdown in a temporary data directory and checks what survives:
 * the last show, its name in the status file, the live DMX input and the worker threads. The
 * fixture makes the directory current before a test calls vis_start_engine, since the status file
 * is named by a relative path. Ticks come either from direct calls of vis_tick or from the timer
 * in Qt's event loop. Loading goes through show_load_path and reports by its result whether the
 * old show was kept. The last two tests need no engine and cover only how the worker threads end.
 */
#include "sceniva/scene/engine/lifecycle.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QSemaphore>
#include <QThread>
#include <gtest/gtest.h>

#include "engine/colour/gamut_worker.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/engine/worker_threads.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"
#include "tests/support/data_directory.h"
#include "tests/support/source_tree.h"

// An installation, and a data directory whose last show was the demo.
class LifecycleTest : public testing::Test
{
protected:
    LifecycleTest()
    {
        datadir_copy_tree(data.path(), source_path("data/user"), false, false);
        QDir(data.path()).mkpath("user/firmware");
        QDir::setCurrent(data.path());
        show_set_defaults();
        status_file_name = "show/scstatus.dat";
        status_write_file(show.toUtf8(), nullptr);
    }
    ~LifecycleTest() override
    {
        // Several tests have already called this themselves, so a second shutdown has to do no
        // harm.
        vis_shutdown();                    // no thread may outlive the directory
        QCoreApplication::processEvents(); // their last answers
    }

    DataDirectory data;
    const QString show = data.path("show/demo.shw");
};

// Builds an Art-Net DMX packet. The header holds zero bytes, so its length of 14 is given
// explicitly instead of being taken from the string. The port address follows with its low byte
// first, but the number of levels with its high byte first: ten levels give 0, 10.
static QByteArray art_dmx(int port_address, const QByteArray &levels)
{
    QByteArray packet("Art-Net\0\0\x50\0\x0e\0\0", 14);
    packet += char(port_address);
    packet += char(port_address >> 8);
    packet += char(levels.size() >> 8);
    packet += char(levels.size());
    return packet + levels;
}

TEST_F(LifecycleTest, RunsTheLastShowOnLiveDmx)
{
    const TwoHosts hosts;
    ASSERT_EQ(vis_start_engine(), 1);
    EXPECT_EQ(channel_count, 204801);
    EXPECT_EQ(QString(show_file_name), show);
    EXPECT_TRUE(item_find_by_name("Front truss"));

    const int console = hosts.socketThere("10.77.0.2", 6454);
    // This is the QByteArray constructor for a size and a fill byte, so the packet has ten levels
    // of 77, not the two levels 10 and 77.
    const QByteArray packet = art_dmx(2, {10, char(77)});
    hosts.send(console, "10.77.0.1", 6454, packet.constData(), int(packet.size()));
    const uint64_t before = engine_tick;
    // The tenth and last level sent to universe 2, at index 2 * 512 + 9 = 1033. Being a reference,
    // it shows the loop what each tick has put into the buffer.
    const uint8_t &level = vis_dmx_buffer()[2 * 512 + 9];
    uint64_t ticks = 0;
    // The packet takes an unknown time to arrive, so ticks are run until its level shows, for a
    // minute at most. Counting them proves that one vis_tick moves engine_tick by exactly one.
    for (const QDeadlineTimer deadline(60000); level != 77 && !deadline.hasExpired(); ++ticks) {
        QThread::msleep(10);
        vis_tick();
    }
    EXPECT_EQ(engine_tick, before + ticks);
    EXPECT_EQ(level, 77);

    // Gives the shutdown a running worker thread to stop.
    vis_prepare_thread();
    vis_shutdown();
    char name[160];
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_EQ(QString(name), show);
}

TEST_F(LifecycleTest, AShowWhoseStickIsOutIsNotForgotten)
{
    // The start can't find the show that the status file names. The shutdown writes the status
    // file nonetheless and must keep that name instead of an empty one.
    QFile::rename(show, show + ".away");
    vis_start_engine();
    vis_shutdown();
    char name[160];
    status_read_file(name, nullptr);
    EXPECT_EQ(QString(name), show);
}

TEST_F(LifecycleTest, WhatAFullDiskKeptFromTheFirstStartOpensAtTheNext)
{
    // The status file is left only under user/show and the demo is removed from the data
    // directory, so the name read at the end can't come from what the constructor wrote.
    QDir(data.path()).mkpath("user/show");
    QFile::copy(source_path("data/user/show/scstatus.dat"), data.path("user/show/scstatus.dat"));
    QFile::remove(data.path("show/scstatus.dat"));
    QFile::remove(show);
    vis_start_engine();
    vis_shutdown(); // there is room again
    char name[160];
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_EQ(QString(name), show);
}

TEST_F(LifecycleTest, DamagedStatusFilesOpenNoShow)
{
    // A good status file lies under user/show and an empty one in the usual place. The empty one
    // is still a file that exists, so the good one must not be used in its stead.
    data.write("user/show/scstatus.dat", data.read("show/scstatus.dat"));
    data.write("show/scstatus.dat", "");
    vis_start_engine();
    EXPECT_FALSE(item_find_by_name("Front truss"));
}

TEST_F(LifecycleTest, TheTimerTicksUntilTheEnd)
{
    vis_start_engine();
    // Ends the engine while the application is still there, as soon as the event loop is left.
    QObject::connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, vis_shutdown);
    const auto settings = vis_settings();
    const auto room = vis_room(0);
    int updates = 0;
    QObject::connect(room.get(), &Vis::Room::roomHasBeenUpdated, [&updates] {
        // Compared with ==, so quit is called once even if more updates come before the loop ends.
        // Nothing here calls vis_tick: without the timer there would be no updates and exec would
        // not return.
        if (++updates == 5)
            QCoreApplication::quit();
    });
    EXPECT_EQ(QCoreApplication::exec(), 0);
    EXPECT_GE(room->items.size(), 50u);
}

TEST_F(LifecycleTest, ListensWhereTheConsoleSends)
{
    vis_start_engine();
    const uint32_t art_net = UF_ENABLED | UF_ARTNET_IN, sacn = UF_ENABLED | UF_SACN_IN;
    uni_setup_flags[0] = UF_ARTNET_OUT | UF_SACN_OUT;
    uni_setup_flags[1] = UF_SACN_OUT;
    uni_setup_flags[2] = 0;
    univ_set_out_address(1, 0x123);
    // What the console sends decides what is listened to. Universe 0 goes out both ways and is
    // taken from Art-Net alone, universe 1 from sACN at its own address 0x123, and universe 2
    // isn't sent, so it gets no flags. The low byte of the flags is left out of the first two
    // comparisons.
    vis_setup_input_universes(3, 0);
    EXPECT_EQ(universe_flags[0] & ~0xffu, art_net);
    EXPECT_EQ(universe_flags[1] & ~0xffu, sacn);
    EXPECT_EQ(universe_in_address(1), 0x123);
    EXPECT_EQ(universe_flags[2], 0u);

    // The count is far more than the engine has, and universe 399 must still be set up. Its
    // address starts again after 256: 399 % 256 = 143.
    vis_setup_input_universes(9999, 1);
    EXPECT_EQ(universe_flags[399] & ~0xffu, art_net);
    EXPECT_EQ(universe_in_address(399), 399 % 256);
}

TEST_F(LifecycleTest, AShowThatWasSavedWhileItsConsoleWasLockedOpensUnlocked)
{
    vis_start_engine();
    // The lock is saved with the show while it is on, and loading that file has to clear it, or
    // the user would face a locked stage.
    console_lock_state = 1;
    snprintf(show_load_path, sizeof show_load_path, "%s", qPrintable(data.path("show/night.shw")));
    ASSERT_TRUE(show_save_file(show_load_path, 0));
    EXPECT_EQ(vis_load_show_single(), SHOW_LOADED);
    EXPECT_EQ(console_lock_state, 0);
}

TEST_F(LifecycleTest, SaysHowAShowOpened)
{
    vis_start_engine();
    const auto load = [this](const QString &name) {
        snprintf(show_load_path, sizeof show_load_path, "%s", qPrintable(data.path(name)));
        return vis_load_show_single();
    };
    data.write("show/letter.shw", "Dear Sir or Madam");
    // Neither a text file nor a name without a file may replace the open show, so its name and its
    // items have to be the old ones after both attempts.
    EXPECT_EQ(load("show/letter.shw"), SHOW_KEPT);
    EXPECT_EQ(load("show/gone.shw"), SHOW_KEPT);
    EXPECT_EQ(QString(show_file_name), show);
    EXPECT_TRUE(item_find_by_name("Front truss"));

    const QByteArray whole = data.read("show/demo.shw");
    // Inside a record: cut between two, it would look like a smaller show.
    data.write("show/half.shw", whole.left(whole.indexOf(";\n", whole.size() / 2) - 5));
    // A damaged show does replace the open one, and its name with it, unlike a file that is no
    // show at all.
    EXPECT_EQ(load("show/half.shw"), SHOW_LOADED_IN_PART);
    EXPECT_EQ(QString(show_file_name), data.path("show/half.shw"));
    EXPECT_EQ(load("show/demo.shw"), SHOW_LOADED);
    EXPECT_EQ(QString(show_file_name), show);
}

// Views are counted: closing one of two leaves the prepare thread running, and closing the second
// stops it. A surplus close must not take the count below zero, and the thread can be started
// again with no view open. The import thread doesn't depend on the views and runs until
// vis_worker_threads_stop.
TEST(WorkerThreads, StopWithTheLastView)
{
    vis_view_opened();
    vis_view_opened();
    QThread *thread = vis_prepare_thread();
    QThread *importer = vis_import_thread();
    vis_view_closed();
    EXPECT_TRUE(thread->isRunning());
    vis_view_closed();
    EXPECT_FALSE(thread->isRunning());
    vis_view_closed(); // one too many
    EXPECT_FALSE(vis_views_open());
    EXPECT_TRUE(vis_prepare_thread()->isRunning());
    EXPECT_TRUE(importer->isRunning());
    vis_worker_threads_stop();
    EXPECT_FALSE(importer->isRunning()); // Qt would abort the program at its end
}

TEST(WorkerThreads, AreWaitedForWhenTheyAreLate)
{
    const LogCapture log;
    vis_view_opened();
    QThread *thread = vis_render_thread();
    struct : QObject {
    } worker; // the thread sanitizer doesn't see the events of a plain one
    worker.moveToThread(thread);
    QSemaphore working;
    QMetaObject::invokeMethod(&worker, [&] {
        working.release();
        // Keeps the render thread busy until the closing has logged its timeout, and for 50 ms
        // more, so a close that gave up at the timeout would find the thread unfinished.
        while (log.lines().filter("Render thread timed out").isEmpty())
            QThread::msleep(50);
        QThread::msleep(50);
    });
    // Without this the thread could be told to stop before it has begun the work, and there would
    // be nothing to wait for.
    working.acquire();
    vis_view_closed();
    EXPECT_TRUE(thread->isFinished());
    thread->wait();
}
