// Sceniva's engine against the test console.

#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QPixmap>
#include <gtest/gtest.h>
#include <random>
#include <unistd.h>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/comms/sync/applying.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/comms/vislink/link_socket.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/settings/universes.h"
#include "engine/personality/icons/icons.h"
#include "sceniva/scene/fetch_file.h"
#include "sceniva/scene/icon_image.h"
#include "sceniva/scene/link/console_link.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/remote_items.h"
#include "tests/support/patch.h"
#include "tests/support/show_dump.h"
#include "tests/support/source_tree.h"
#include "tests/support/test_console.h"

namespace
{

// Runs this engine against a TestConsole that has the demo show and is steered by text commands.
// The members are made before the constructor's body, so the default settings come last. Tests
// edit on one side or both and then ask inStep() whether the two shows match.
class FollowConsole : public testing::Test
{
protected:
    FollowConsole() { show_set_defaults(); }

    // By the first line that differs: the whole texts are too long to be read.
    testing::AssertionResult inStep(const std::string &what = "all")
    {
        // settle() comes before the dumps, since edits still on their way would look like
        // differences.
        if (!console.settle())
            return testing::AssertionFailure() << "the link is gone";
        const std::string there = console.run("dump " + what), here = show_dump(what);
        if (here == there)
            return testing::AssertionSuccess();
        // mismatch() stops at the end of the shorter text, so where one text only continues the
        // other, differs is the shorter one's length.
        const size_t differs = size_t(std::ranges::mismatch(here, there).in1 - here.begin());
        // Starts 150 characters before the difference, but not below 0, where size_t would wrap. A
        // difference at 1000 shows 850 to 1149, one at 100 shows 0 to 299.
        const size_t from = differs < 150 ? 0 : differs - 150;
        return testing::AssertionFailure() << "here:\n"
                                           << here.substr(from, 300) << "\nthere:\n"
                                           << there.substr(from, 300);
    }

    EmptyPatch patch{400};
    TwoHosts hosts;
    TestConsole console{hosts, "show/demo.shw"};
};

} // namespace

// The commands run before there is a link and none of them saves, so the console's show file alone
// would lack them.
TEST_F(FollowConsole, WhatWasNotSavedIsThereWhenTheShowIsSynced)
{
    for (const char *command :
         {"patch \"Generic_LED Bar_8 cells 26ch\" 20-1 900 3", "patch \"Generic_LED Par_RGB 3ch\" 21-1 910 2",
          "truss Late 8", "hang Late 900 901", "move 101 1 0 2", "delete 102", "unpatch 103",
          "readdress 104 22-7", "select 901 101", "group 900", "ungroup 1", "locate", "palette 900",
          "record 900"})
        console.run(command);
    // Dumped before follow(), so the first comparison needs no settle(): the items must be
    // complete when follow() returns.
    const std::string there = console.run("dump items");
    ASSERT_TRUE(console.follow());
    EXPECT_EQ(show_dump("items"), there); // at once
    EXPECT_TRUE(head_index_of(902) && !head_index_of(103) && !item_find_for_head_number(102));
    EXPECT_TRUE(inStep());
    EXPECT_TRUE(inStep("grids"));
    EXPECT_TRUE(inStep("cues"));
}

// The lock is set before there is a link, so it has to come with the sync. After quit() it must go
// by itself.
TEST_F(FollowConsole, AConsoleThatWasLockedSinceItSavedIsLockedHereWhileItIsLinked)
{
    console.run("lock 1");
    ASSERT_TRUE(console.follow());
    EXPECT_EQ(console_lock_state, 1);
    console.quit(); // nobody can unlock it now
    EXPECT_TRUE(TestConsole::runUntil([] { return !console_lock_state; }));
}

TEST_F(FollowConsole, PicturesOfGobosThatAreMissingHereComeFromTheConsole)
{
    constexpr uint32_t gobo = 0x0C00FFFF; // none that the programs bring
    const QString file = "show/icons/icon0c00ffff.ac2";
    // Each poll asks the console again and then looks for the icon, so has_come() drives the
    // transfer as well as testing for it.
    const auto has_come = [] {
        vis_fetch_from_followed_console();
        return !vis_icon_image(int(gobo)).isNull();
    };
    const QString there = QString::fromStdString(console.run("path " + file.toStdString())).trimmed();
    QDir().mkpath(QFileInfo(there).path());
    IconCacheEntry picture;
    picture.id = gobo;
    picture.image = QPixmap(16, 16);
    ASSERT_TRUE(icon_save_file(&picture, QFileInfo(there).path()));

    vis_want_icon(gobo); // while the last session's show is shown
    ASSERT_FALSE(has_come());
    ASSERT_TRUE(console.follow());
    // Cleared after the sync, so that REFRESH_ITEMS can't be left over from the show's arrival.
    engine_refresh_flags = 0;
    EXPECT_TRUE(console.runUntil([&] { return has_come() && engine_refresh_flags & REFRESH_ITEMS; }));
}

// Two consoles and the user have a show, a model and a gobo of the same names.
TEST_F(FollowConsole, EachShowKeepsItsOwnFilesAndTheUserHis)
{
    // Names are the same everywhere, so only width and text tell whose file is used: 8 and "mine"
    // for the user, 16 and "the house's" for the first console, 32 and "a guest's" for the second.
    constexpr uint32_t gobo = 0x0C000001; // of the moving spots
    const DataDirectory &data = patch.data;
    const auto write_files = [](const QString &show_folder, int size, const char *model) {
        IconCacheEntry picture;
        picture.id = gobo;
        picture.image = QPixmap(size, size);
        EXPECT_TRUE(icon_save_file(&picture, show_folder + "/icons"));
        EXPECT_TRUE(replace_file(show_folder + "/models/stage.vmo", model));
    };
    const QString model = data.path("show/models/stage.vmo");
    // The user's own path is asked for each time; file_in_use() turns it into the copy that counts
    // for the present show.
    const auto model_in_use = [&] { return data.read(datadir_relative_path(file_in_use(model))); };
    // Puts the files into the console's own folder, then waits for the sync. The model is fetched
    // by an explicit call, while the icon is polled until it has the new width, as an earlier
    // picture may be there until then.
    const auto bring = [&](TestConsole &from, int size, const char *content) {
        write_files(QString::fromStdString(from.run("path show")).trimmed(), size, content);
        EXPECT_TRUE(TestConsole::runUntil([] {
            vis_fetch_from_followed_console();
            return comms_state_flags & COMMS_STATE_SYNCED;
        }));
        EXPECT_TRUE(vis_fetch_file(model));
        EXPECT_EQ(model_in_use(), content);
        EXPECT_TRUE(TestConsole::runUntil([&] { return vis_icon_image(int(gobo)).width() == size; }));
    };
    write_files(data.path("show"), 8, "mine");
    EXPECT_EQ(vis_icon_image(int(gobo)).width(), 8);
    console.call();
    comms_target_ip = 0;
    bring(console, 16, "the house's");
    console.run("save all");
    ASSERT_TRUE(console.settle());
    console.quit();
    data.write("show/synced/Test console 10.77.0.2/demo.console/models/piano.vmo", "only the house's");

    comms_drop_all();
    std::fill(std::begin(console_info), std::end(console_info), ConsoleInfo{});
    TestConsole guest(hosts, "show/demo.shw", {"--address", "10.77.0.3"});
    bring(guest, 32, "a guest's");
    // The guest was not given this model, so finding it shows that files kept from the first
    // console are used while the guest is followed.
    const auto has_piano = [&data] {
        const QString piano = file_in_use(data.path("show/models/piano.vmo"));
        return data.read(datadir_relative_path(piano)) == "only the house's";
    };
    EXPECT_TRUE(TestConsole::runUntil(has_piano)); // it has the same rig
    const QString show = QString::fromStdString(guest.run("path show/demo.shw")).trimmed();
    // The same content under another name: the piano must still be found, so the file name can't
    // be what ties the shows together.
    ASSERT_TRUE(QFile::copy(show, QFileInfo(show).path() + "/demo2.shw"));
    guest.run("load show/demo2.shw");
    EXPECT_TRUE(TestConsole::runUntil(
        [&] { return QString(last_loaded_show).endsWith("/demo2.shw") && has_piano(); }));
    guest.quit();

    EXPECT_EQ(data.read("show/models/stage.vmo"), "mine");
    // Without a console:
    for (const char *show : {"show/synced/Test console 10.77.0.2/demo.shw", "show/demo.shw"}) {
        show_new(0);
        ASSERT_TRUE(show_load_file(data.path(show).toUtf8(), 0)) << show;
        EXPECT_EQ(model_in_use(), "the house's") << show;
        EXPECT_EQ(vis_icon_image(int(gobo)).width(), 16) << show;
    }
    show_new(0);
    ASSERT_TRUE(show_load_file(source_path("data/user/show/demo.shw").toUtf8(), 0));
    EXPECT_EQ(model_in_use(), "mine");
    EXPECT_EQ(vis_icon_image(int(gobo)).width(), 8);
}

TEST_F(FollowConsole, AHeadThatIsHungAnewHasItsHangTypeHereAndAfterUndo)
{
    ASSERT_TRUE(console.follow());
    console.run("journal");
    // A reference into head_table and not a copy, so the checks below read what each sync has left
    // in the entry.
    const HeadRecord &hung = head_table[head_index_of(714)];
    const uint32_t type = hung.layout_long;
    // With a type of 0 from the start, the checks below would prove nothing.
    ASSERT_TRUE(type);
    console.run("truss New 8");
    // The truss and the hanging are steps of their own, so the single undo takes back the hanging
    // and leaves the truss.
    console.run("step");
    console.run("hang New 714");
    console.run("step");
    EXPECT_TRUE(inStep());
    EXPECT_EQ(hung.layout_long, 0u);
    console.run("undo");
    EXPECT_TRUE(inStep());
    EXPECT_EQ(hung.layout_long, type);
}

// While linked, moves and clicks are sent and take effect when the console's answer comes. So the
// checks before inStep() want the old values and those after it the new ones.
TEST_F(FollowConsole, MovesAndClicksCountWhenTheyComeBack)
{
    ASSERT_TRUE(console.follow());
    const StageItem *item = item_find_for_head_number(101);
    const float x = item->x, yaw = item->yaw;
    const int first = head_index_of(101), second = head_index_of(102);
    EXPECT_TRUE(item_send_move(item, 0, 0, 1.5f, 0, 0));
    EXPECT_TRUE(item_drag_to_console(item->id, {0, 1, 0}, 0, 0, 30));
    sel_only_head_from_remote(second);
    sel_head_from_remote(first, 1);
    EXPECT_EQ(item->x, x);
    EXPECT_EQ(selected_heads, nullptr);

    EXPECT_TRUE(inStep());
    EXPECT_NEAR(item->x, x + 1.5f, 0.01);
    EXPECT_NE(item->yaw, yaw);
    // The order counts: second was clicked alone and first was added to it.
    EXPECT_EQ(comms_selected_heads(), (std::vector{uint32_t(second), uint32_t(first)}));
    sel_deselect_all();
    EXPECT_TRUE(inStep());
    EXPECT_EQ(console.run("dump selection"), "");
}

TEST_F(FollowConsole, QuickEditsInARowAllArrive)
{
    ASSERT_TRUE(console.follow());
    StageItem *truss = item_find(item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Mine"));
    for (int step = 1; step <= 40; ++step) {
        // Unlike item_send_move(), this changes the item here at once, so answers to earlier edits
        // may arrive when it is already further on.
        truss->x += 1;
        sync_item_changed(truss);
        // runUntil() ends at the call that finds ticks at 0: the first call for step 3, the second
        // for step 4, the third for step 5.
        int ticks = step % 3; // answers to earlier edits come in between
        TestConsole::runUntil([&ticks] { return !ticks--; });
    }
    EXPECT_TRUE(inStep());
    EXPECT_EQ(console.run("where Mine").substr(0, 6), "40.00 ");
}

TEST_F(FollowConsole, AnEditOfAnOlderStateIsTakenBack)
{
    ASSERT_TRUE(console.follow());
    const float y = item_find_for_head_number(101)->y;
    console.run("move 101 0 2 0");
    console.run("move 102 0 2 0");
    item_find_for_head_number(101)->y = 50;
    sync_item_changed(item_find_for_head_number(101));
    // The removal is told first, since it needs the item that item_delete() then takes away.
    sync_item_removed(item_find_for_head_number(102));
    item_delete(item_find_for_head_number(102));
    EXPECT_TRUE(inStep());
    // The console's move of 2 wins over the 50 set here. Items are looked up again, as the old
    // pointer to that of 102 went with the deletion.
    EXPECT_NEAR(item_find_for_head_number(101)->y, y + 2, 0.01);
    EXPECT_NE(item_find_for_head_number(102), nullptr);
}

TEST_F(FollowConsole, ALinkCutInABulkIsMadeAgain)
{
    ASSERT_TRUE(console.follow());
    console.run("delete 105");
    console.run("cut patch \"Generic_Moving Spot_31ch\" 30-1 900 60");
    ASSERT_TRUE(TestConsole::runUntil([] { return !show_data_sync_ip; }));
    // Universe 30 starts at (30 - 1) * 512 + 1 = 14849. Sixty heads from 900 end at 959, so a head
    // there but no 959 shows that the bulk broke off part way.
    EXPECT_TRUE(head_patched_record(29 * 512 + 1) && !head_index_of(959)); // it was in the middle
    // Neither a bulk nor a reconfiguration may be left open, and the half-filled show must not
    // count as synced.
    EXPECT_FALSE(sync_bulk_in_progress || sync_reconfigure_pending || comms_state_flags & COMMS_STATE_SYNCED);
    ASSERT_TRUE(console.follow());
    EXPECT_TRUE(head_index_of(959));
    EXPECT_TRUE(inStep());
}

TEST_F(FollowConsole, ARestartedConsoleBringsItsOtherShow)
{
    ASSERT_TRUE(console.follow());
    EXPECT_TRUE(engine_refresh_flags & REFRESH_SHOW);
    for (const char *show : {"show/demo.shw", "show/screen.shw"}) {
        engine_refresh_flags = 0;
        console.quit();
        TestConsole other(hosts, show);
        // The link is there before the console has told of its show.
        uint8_t *const unheard = std::exchange(dmx_input_buffer, nullptr);
        // Without the buffer the link comes up during these ticks, but the sync can't go on, so
        // COMMS_STATE_RESYNC must still be waiting.
        int ticks = 300;
        TestConsole::runUntil([&ticks] { return !ticks--; });
        EXPECT_TRUE(comms_has_non_master_link() && comms_state_flags & COMMS_STATE_RESYNC);
        dmx_input_buffer = unheard;
        ASSERT_TRUE(other.follow());
        EXPECT_TRUE(other.settle());
        EXPECT_TRUE(show_dump() == other.run("dump"));
        EXPECT_TRUE(engine_refresh_flags & REFRESH_ITEMS);
        // The demo show was here already, so its return refreshes the items but not the show;
        // screen.shw sets both flags.
        EXPECT_EQ(bool(engine_refresh_flags & REFRESH_SHOW), std::string(show) == "show/screen.shw");
    }
}

// The backup has a copy of the show, which was changed since.
TEST_F(FollowConsole, AStandInWithTheSameShowBecomesTheHome)
{
    const uint32_t home = TestConsole::ip(), stand_in = address("10.77.0.3");
    console.call();
    comms_target_ip = 0;
    const auto follows = [](uint32_t ip) {
        return TestConsole::runUntil(
            [ip] { return show_data_sync_ip == ip && comms_state_flags & COMMS_STATE_SYNCED; });
    };
    ASSERT_TRUE(follows(home));
    EXPECT_EQ(comms_home_ip, home);
    console.quit();
    // With a mask of all ones, two different addresses are never in the same network.
    const uint32_t same_network = net_console_mask, other_network = ~0u;
    struct Case {
        const char *show, *ip;
        uint32_t mask, home;
    };
    for (const auto &[show, ip, mask, home_after] :
         {Case{"show/screen.shw", "10.77.0.3", same_network, home},
          Case{"show/demo.shw", "10.77.0.3", other_network, home},
          Case{"show/demo.shw", "10.77.0.3", same_network, stand_in},
          Case{"show/demo.shw", "10.77.0.4", other_network, stand_in}}) { // which was met, too
        comms_drop_all();
        artnet_poll_input(dmx_input_buffer); // what the last one has still told
        std::fill(std::begin(console_info), std::end(console_info), ConsoleInfo{});
        net_console_mask = mask;
        TestConsole other(hosts, show, {"--address", ip});
        // Changed and saved after loading, so the copies differ in content and must still count as
        // the same show.
        other.run("patch \"Generic_LED Par_RGB 3ch\" 21-1 910 2");
        other.run("save");
        ASSERT_TRUE(follows(address(ip)));
        EXPECT_EQ(comms_home_ip, home_after);
        // The home may never come back.
        EXPECT_TRUE(patch.data.has("show/synced/Test console 10.77.0.2/demo.shw"));
    }
}

// A start finds the show of the console that was followed last, and that one has the same show of course.
TEST_F(FollowConsole, AStandInIsStillOneAfterTheNextStart)
{
    ASSERT_TRUE(show_load_file(source_path("data/user/show/demo.shw").toUtf8(), 0));
    // The home is another address than the one the show came from. Following that source again
    // must not make it the home.
    comms_home_ip = address("10.77.0.9");
    comms_show_ip = TestConsole::ip(); // as the status file has it
    console.call();
    comms_target_ip = 0;
    ASSERT_TRUE(TestConsole::runUntil([] { return comms_state_flags & COMMS_STATE_SYNCED; }));
    EXPECT_EQ(comms_home_ip, address("10.77.0.9"));
}

// Its backup has the same show.
TEST_F(FollowConsole, AHomeThatIsHeardButDoesNotAnswerStaysTheHome)
{
    ASSERT_TRUE(show_load_file(source_path("data/user/show/demo.shw").toUtf8(), 0));
    // The home is entered as a console that was heard, though nothing answers at its address. The
    // console that does answer has the same show and still must not take its place.
    comms_home_ip = comms_show_ip = console_info[0].ip = address("10.77.0.9");
    console_info[0].last_seen = 1;
    console.call();
    comms_target_ip = 0;
    ASSERT_TRUE(TestConsole::runUntil([] { return comms_state_flags & COMMS_STATE_SYNCED; }));
    EXPECT_EQ(comms_home_ip, address("10.77.0.9"));
}

TEST_F(FollowConsole, AnotherShowOnTheConsoleIsTakenAndGetsNoEditsOfTheOldOne)
{
    ASSERT_TRUE(console.follow());
    // The last entry loads the demo show over itself, so a show whose name hasn't changed must be
    // taken anew, too.
    const std::string shows[] = {"load show/screen.shw", "testshow \"Generic_LED Par_RGB 3ch\"", "load",
                                 "load show/demo.shw", "load show/demo.shw"};
    for (const std::string cut : {"", "cut "}) {
        for (const std::string &command : shows) {
            SCOPED_TRACE(cut + command);
            console.run(cut + command);
            // What the console has right after its load. It must have the same text at the end, so
            // none of the late edits below may get through.
            const std::string there = console.run("dump");
            // The news hasn't come yet.
            item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Late");
            // sync_item_removed() tells of the removal but leaves the item in the list, so next
            // can still be read.
            for (StageItem *item = stage_items; item; item = item->next) {
                item_send_move(item, 0, 0, 0, 7, 0);
                sync_item_changed(item);
                sync_item_removed(item);
            }
            sel_toggle_head_from_remote(1);
            // settle() tells whether the link still stands: true after a plain load, false after a
            // cut one. Either way the old show no longer counts as synced.
            EXPECT_EQ(console.settle(), cut.empty());
            EXPECT_FALSE(comms_state_flags & COMMS_STATE_SYNCED);
            console.run("drop"); // while the show is fetched
            ASSERT_TRUE(console.follow());
            EXPECT_TRUE(inStep());
            EXPECT_EQ(console.run("dump"), there);
            EXPECT_TRUE(console.run("dump grids") == show_dump("grids"));
        }
    }
}

TEST_F(FollowConsole, AnotherShowThatIsOpenedDuringTheCopyIsTaken)
{
    const QString copy = patch.data.path("show/synced/Test console 10.77.0.2/demo.shw");
    // It has come, but only the next tick would load it.
    console.call();
    // A tick would load the copy, so the condition itself waits between ticks for up to 100 ms and
    // looks each millisecond. runUntil() then ends before another tick.
    ASSERT_TRUE(TestConsole::runUntil([&copy] {
        for (const QDeadlineTimer patience(100); !patience.hasExpired() && !QFile::exists(copy);)
            usleep(1000);
        return QFile::exists(copy);
    }));
    console.run("load show/screen.shw");
    ASSERT_TRUE(console.follow());
    EXPECT_TRUE(QString(show_file_name).endsWith("screen.shw"));
    EXPECT_TRUE(inStep());
}

TEST_F(FollowConsole, FiveHundredEditsFromBothEndsLeaveTheSameShow)
{
    ASSERT_TRUE(console.follow());
    // A fixed seed repeats the same numbers. The standard fixes those of mt19937 but not those of
    // its distributions, so ranges are made by remainder.
    std::mt19937 random(7);
    const auto pick = [&random](int low, int high) { return low + int(random() % uint32_t(high - low + 1)); };
    const auto word = [&pick](int low, int high) { return ' ' + std::to_string(pick(low, high)); };
    const char *const types[] = {"Generic_Par64", "\"Generic_LED Par_RGB 3ch\"", "Generic_Scanner_11ch",
                                 "\"Generic_Pixel Batten_10 cells 42ch\"", "\"Generic_Moving Spot_31ch\""};
    int done = 0;
    while (done < 500) {
        const std::string head = word(101, 124), address = word(4000, 5000);
        const std::string commands[] = {std::string("patch ") + types[pick(0, 4)] + address + head,
                                        "unpatch" + head,
                                        "readdress" + head + address,
                                        "move" + head + word(-2, 2) + " 1 0",
                                        "turn" + head + word(1, 90),
                                        "select" + head + word(101, 124),
                                        "group" + word(1, 9),
                                        "ungroup" + word(1, 9),
                                        "locate",
                                        "palette" + word(1, 9),
                                        "unpalette" + word(1, 9),
                                        "truss T" + std::to_string(pick(1, 9)),
                                        "delete T" + std::to_string(pick(1, 9))};
        // With 13 commands, pick() gives 0 to 18 and choice runs from -13 to 5. Below 0 it counts
        // from the list's end, so -13 is "patch" and -1 is "delete"; 0 to 5 are edits made here.
        const int choice = pick(0, int(std::size(commands)) + 5) - int(std::size(commands));
        StageItem *item = item_find_for_head_number(uint32_t(pick(101, 124)));
        if (choice < 0) {
            done += console.tryRun(commands[std::ssize(commands) + choice]);
        } else if (choice == 0) {
            done += item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, nullptr) != 0;
        } else if (choice == 1 && (item = item_find_by_type(ITEM_TRUSS, -1))) {
            // Where there is no truss, the condition has set item to null, so the last branch is
            // skipped as well and the round counts nothing.
            done += sync_item_removed(item);
            item_delete(item);
        } else if (item) {
            done += choice == 2 ? item_set_transform(item, float(pick(-9, 9)), 5, 0, 0, float(pick(0, 90)), 0)
                    : choice == 3 ? sel_toggle_head_from_remote(int(item->head_index))
                                  : item_send_move(item, 1, 0, 0, 0, 0.5f);
        }
        int ticks = pick(0, 3) / 2; // edits cross on the way
        TestConsole::runUntil([&ticks] { return !ticks--; });
    }
    EXPECT_TRUE(inStep());
}

TEST_F(FollowConsole, LevelsComeOverTheLinkForVisualisers)
{
    ASSERT_TRUE(console.follow());
    std::vector<uint8_t> second(static_cast<size_t>(channel_count));
    dmx_second_buffer = second.data();
    const int channel = head_index_of(101);
    console.run("session");
    console.run("level " + std::to_string(channel) + " 77");
    // The comma makes each poll receive first and then look, so the level is found by the call
    // that brings it. Channels count from 1, the buffer from 0.
    EXPECT_TRUE(TestConsole::runUntil(
        [&] { return vislink_receive(dmx_input_buffer), second[size_t(channel - 1)] == 77; }));

    // The views stay with them when the link is made again.
    console.run("view 0 0 2");
    ASSERT_TRUE(TestConsole::runUntil([&] { return vis_dmx_buffer() == second.data(); }));
    console.run("drop");
    ASSERT_TRUE(TestConsole::runUntil([] { return !show_data_sync_ip; }) && console.follow());
    EXPECT_TRUE(vis_dmx_buffer() == second.data() && vis_preview_dmx_buffer() == dmx_input_buffer);
}

TEST_F(FollowConsole, UndoAndRedoOnTheConsoleArriveHere)
{
    ASSERT_TRUE(console.follow());
    console.run("journal");
    for (const char *command : {"patch \"Generic_LED Par_RGB 3ch\" 21-1 910 2", "step", "move 101 1 0 2",
                                "step", "unpatch 103", "step"})
        console.run(command);
    ASSERT_TRUE(inStep());
    // The first undo brings 103 back, the second takes back the move, the third removes 910 and
    // 911. The redo makes those two again, while 103 stays.
    for (const char *command : {"undo", "undo", "undo", "redo"}) {
        console.run(command);
        EXPECT_TRUE(inStep()) << command;
        EXPECT_TRUE(head_index_of(103));
    }
    EXPECT_TRUE(head_index_of(911));
}

TEST_F(FollowConsole, PatchCommandsAndImportsArrive)
{
    ASSERT_TRUE(console.follow());
    const std::string list = source_path("tests/fuzz/corpus/patch_csv/hookup").toStdString();
    // The order counts: the first command makes four heads, 900 to 903, which later ones move,
    // clone, renumber and use. Checking after each shows which command went wrong.
    for (const std::string &command : std::vector<std::string>{
             "keypatch \"Generic_LED Par_RGB 3ch\" 4@20-1/10*900", "keymove 900>903 20-2", "clone 901 21-1",
             "morph 101 \"Generic_Moving LED Wash_RGBW 14ch\"", "renumber 902 950", "copyhead 105 903",
             "unpatch 106", "import " + list}) {
        console.run(command);
        EXPECT_TRUE(inStep()) << command;
        EXPECT_TRUE(inStep("grids")) << command;
    }
}

TEST_F(FollowConsole, AnEveningAtTheKeypadWithUndoArrivesHere)
{
    const char *const types[] = {"\"Generic_LED Par_RGB 3ch\"",
                                 "\"Generic_LED Bar_8 cells 26ch\"",
                                 "\"Generic_Pixel Batten_10 cells 42ch\"",
                                 "\"Generic_Pixel String_20 cells 60ch\"",
                                 "\"Generic_Moving Wash_CMY 17ch\"",
                                 "Generic_Dimmer"};
    std::mt19937 random(4);
    const auto word = [&random](int low, int high) {
        return ' ' + std::to_string(low + int(random() % uint32_t(high - low + 1)));
    };
    int number = 901;
    for (const char *type : types) {
        // number / 3 % 10 counts up with each type: 901 gives 300 and so universe 20, 904 gives
        // 21, and 916 gives 25. Six types of three heads make 901 to 918, the range that is drawn
        // from below.
        console.run(std::string("keypatch ") + type + " 3@2" + std::to_string(number / 3 % 10) + "-1*" +
                    std::to_string(number));
        number += 3;
    }
    console.run("truss Rig 12");
    console.run("journal");
    ASSERT_TRUE(console.follow());
    int done = 0;
    for (int step = 1; step <= 80; ++step) {
        const std::string head = word(901, 918), other = word(901, 918),
                          type = types[random() % std::size(types)];
        // morph and undo stand twice to be drawn twice as often. substr(1) cuts the blank that
        // word() puts in front, where the syntax joins numbers directly.
        const std::string commands[] = {"morph" + head + ' ' + type,
                                        "morph" + head + ' ' + type,
                                        "copyhead" + head + other,
                                        "clone" + head + word(13000, 16000),
                                        "renumber" + head + word(901, 918),
                                        "keymove" + head + word(20, 24) + '-' +
                                            std::to_string(random() % 512 + 1),
                                        "unpatch" + head,
                                        "keypatch " + type + " 1@21-1*" + head.substr(1),
                                        "key" + head + '>' + other.substr(1) + '@' + word(10, 99).substr(1),
                                        "select" + head + other,
                                        "hang Rig" + head + other,
                                        "hang \"Front truss\"" + head,
                                        "undo",
                                        "undo",
                                        "redo",
                                        "drop"};
        const std::string &command = commands[random() % std::size(commands)];
        const bool ran = console.tryRun(command);
        done += ran;
        // The blank after key keeps keypatch and keymove out. Keyed levels are recorded and then
        // cleared, so that the cues change as well.
        if (command.starts_with("key ")) {
            console.run("record" + word(1, 6));
            console.run("clear");
        } else if (command.starts_with("select")) {
            console.run("group" + word(1, 4));
        } else if (command == "drop") {
            ASSERT_TRUE(TestConsole::runUntil([] { return !show_data_sync_ip; }) && console.follow());
        }
        // Compared at each tenth step, when step % 10 is 0; otherwise || skips inStep() and edits
        // pile up unsettled. ASSERT stops at the first difference, before later steps could blur
        // it.
        for (const char *what : {"all", "cues", "grids"})
            ASSERT_TRUE(step % 10 || inStep(what)) << what << " after step " << step << ", " << command;
    }
    // Were nearly all commands refused, the shows would agree without much having happened.
    EXPECT_GT(done, 30);
}
