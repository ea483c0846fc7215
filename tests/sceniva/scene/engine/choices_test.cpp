/*
 * Checks when a user's choices reach the status file, by changing the globals, calling
 * vis_keep_choices and reading them back with status_read_file. A chosen port is expected there
 * without waiting for ticks. Changes of the view and paperwork settings that closely follow a
 * write are gathered and written together 75 ticks later. The writing runs on vis_file_writer, so
 * it has to be waited for before looking at the disk.
 */
#include "sceniva/scene/engine/choices.h"

#include <QFile>
#include <QThreadPool>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/status_files.h"
#include "sceniva/scene/engine/show_copy.h"
#include "sceniva/scene/engine/show_saving.h"
#include "tests/support/data_directory.h"
#include "tests/support/full_disk.h"
#include "tests/support/sceniva/linked_console.h"

// A port is chosen when the stage is dark though it is synced, and the plug is pulled in the evening.
TEST(Choices, AreWrittenWhenTheyAreMade)
{
    const LinkedConsole linked;
    vis_keep_choices("");
    chosen_port = {"wlan0", 0x0500004d};
    vis_keep_choices("");
    vis_finish_console_show();
    char show[PATH_FIELD_SIZE];
    // Cleared so that the name checked below can only come from the file.
    chosen_port = {};
    ASSERT_TRUE(status_read_file(show, nullptr));
    EXPECT_STREQ(chosen_port.name, "wlan0");
    EXPECT_EQ(QString(show), datadir_file_path("show/synced/Test console 10.77.0.2/demo.shw"));
}

// A slider changes in each tick, and the disk is slow.
TEST(Choices, OfTheViewsAndThePaperworkAreWrittenOnceInSeconds)
{
    const DataDirectory data;
    show_set_defaults();
    const auto keep = [&] {
        // With the old file gone, finding one after the wait proves that this very call wrote it.
        QFile::remove(datadir_file_path(status_file_name));
        vis_keep_choices("");
        vis_file_writer().waitForDone();
        return data.has(status_file_name);
    };
    EXPECT_FALSE(keep());
    setup_vis_settings.beam_brightness = 0.25f;
    EXPECT_TRUE(keep());
    setup_vis_settings.beam_brightness = 0.125f;
    setup_vis_settings.report_options = 0x1234;
    EXPECT_FALSE(keep());
    engine_tick += 75;
    EXPECT_TRUE(keep());
    char show[PATH_FIELD_SIZE];
    setup_vis_settings = {};
    ASSERT_TRUE(status_read_file(show, nullptr));
    EXPECT_EQ(setup_vis_settings.beam_brightness, 0.125f);
    EXPECT_EQ(setup_vis_settings.report_options, 0x1234u);
    engine_tick += 75;
    EXPECT_FALSE(keep());
    setup_vis_settings.beam_brightness = 0.5f;
    // The comma keeps the temporary FullDisk alive while keep() runs. The change that couldn't be
    // written must still be pending 75 ticks later.
    EXPECT_FALSE((FullDisk(), keep()));
    engine_tick += 75;
    EXPECT_TRUE(keep()) << "there is room again";
}
