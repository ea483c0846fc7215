/*
 * Checks the local copy of a show that belongs to a connected console. vis_keep_console_show is
 * called again and again to follow the edits and write them after a while, and
 * vis_finish_console_show writes what is left at the end and returns the path. The tests edit
 * through the console, break the link or fill the disk, then load the copy as the next start would
 * and compare dumps. Writing in the background may end after the call that led to it, so those
 * results are polled for.
 */
#include "sceniva/scene/engine/show_copy.h"

#include <QCoreApplication>
#include <QFile>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/items/items.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_reset.h"
#include "sceniva/scene/engine/show_saving.h"
#include "tests/support/full_disk.h"
#include "tests/support/sceniva/linked_console.h"
#include "tests/support/show_dump.h"

// The console's stage is edited after its show was fetched, and the next start has no console.
class ConsoleShowCopy : public testing::Test, protected LinkedConsole
{
protected:
    // The first call sees the show as it was fetched and the second one the edits. The refresh
    // flags are cleared last, so that later calls don't take these edits for new ones.
    ConsoleShowCopy()
    {
        vis_keep_console_show();
        console.run("move 401 1 0 2");
        console.run("delete 402");
        edited = console.run("dump items");
        EXPECT_TRUE(console.settle());
        vis_keep_console_show();
        engine_refresh_flags = 0;
    }

    // Empties the show before loading, so that the dump shows what is in the file and not what was
    // still in memory.
    std::string nextStart()
    {
        show_new(0);
        EXPECT_TRUE(show_load_file(copy.toUtf8(), 0));
        return show_dump("items");
    }

    const QString copy = datadir_file_path("show/synced/Test console 10.77.0.2/demo.shw");
    std::string edited;
};

TEST_F(ConsoleShowCopy, HasTheStageAsItWasWhenTheConsoleWent)
{
    console.quit();
    ASSERT_TRUE(TestConsole::runUntil([] { return !show_data_sync_ip; }));
    vis_keep_console_show();
    item_find_for_head_number(401)->x += 5; // an edit without a console isn't saved
    // Set by hand, as no console edit has raised it, so that the next call has a reason to look at
    // the stage.
    engine_refresh_flags |= REFRESH_MOVED;
    vis_keep_console_show();
    snprintf(show_file_name, sizeof show_file_name, "show/demo.shw"); // the console had it saved there, too
    EXPECT_EQ(QString(vis_finish_console_show()), copy);
    EXPECT_EQ(nextStart(), edited);
}

TEST_F(ConsoleShowCopy, HasTheLastEditsWhenBothEndTogether)
{
    console.quit();
    ASSERT_TRUE(TestConsole::runUntil([] { return !show_data_sync_ip; }));
    // No call of vis_keep_console_show came after the console went, so the finish alone has to
    // write the edits.
    EXPECT_EQ(QString(vis_finish_console_show()), copy);
    EXPECT_EQ(nextStart(), edited);
}

TEST_F(ConsoleShowCopy, IsWrittenAtTheEndAndSoonAfterAnEdit)
{
    vis_finish_console_show();
    QFile file(copy);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray atTheEnd = file.readAll();
    console.run("move 403 1 0 2");
    edited = console.run("dump items");
    ASSERT_TRUE(console.settle());
    vis_keep_console_show();
    engine_refresh_flags = 0;
    // Moves the clock past the delay before a write instead of waiting for it. The flags are
    // already cleared, so the edit must have been remembered from the call above.
    engine_tick += 1000;
    for (int tick = 0; tick < 50; ++tick)
        vis_keep_console_show();
    EXPECT_TRUE(TestConsole::runUntil([&] { // and then the power is cut
        QFile now(copy);
        return now.open(QIODevice::ReadOnly) && now.readAll() != atTheEnd;
    }));
    EXPECT_EQ(nextStart(), edited);
}

TEST_F(ConsoleShowCopy, IsWrittenOnceTheDiskHasRoomAgain)
{
    const auto laterItIs = [](bool unsaved) {
        engine_tick += 1000;
        for (int tick = 0; tick < 50; ++tick)
            vis_keep_console_show();
        return TestConsole::runUntil([unsaved] {
            // Delivers the posted events, since no event loop runs here that would do it.
            QCoreApplication::sendPostedEvents();
            return vis_show_is_unsaved() == unsaved;
        });
    };
    {
        // The disk is full until the end of this block. The edits have to stay marked as unsaved
        // and be written by a later attempt.
        const FullDisk full;
        ASSERT_TRUE(laterItIs(true));
    }
    EXPECT_TRUE(laterItIs(false));
}

TEST_F(ConsoleShowCopy, IsNotWrittenWithHalfAnEdit)
{
    vis_finish_console_show();
    const std::string heads = show_dump("heads");
    console.run("cut patch Generic_Par64 30-1 3001 40");
    ASSERT_TRUE(TestConsole::runUntil([] { return comms_followed_link() < 0; }));
    // Proves that part of the edit did arrive in memory. Otherwise the copy would be right for the
    // wrong reason.
    ASSERT_NE(show_dump("heads"), heads);
    vis_keep_console_show();
    vis_finish_console_show();
    EXPECT_EQ(nextStart(), edited);
    EXPECT_EQ(show_dump("heads"), heads);
}
