#include "sceniva/scene/engine/choices.h"

#include "engine/foundation/files/paths.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/status_files.h"
#include "sceniva/scene/engine/show_copy.h"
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
    chosen_port = {};
    ASSERT_TRUE(status_read_file(show, nullptr));
    EXPECT_STREQ(chosen_port.name, "wlan0");
    EXPECT_EQ(QString(show), datadir_file_path("show/synced/Test console 10.77.0.2/demo.shw"));
}
