// The show that comes with the programs.

#include <QFile>
#include <cmath>
#include <gtest/gtest.h>

#include "engine/foundation/files/paths.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/placement.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "tests/support/patch.h"
#include "tests/support/sample_show.h"
#include "tests/support/source_tree.h"

// A new data directory at Sceniva's first start.
class DemoShowTest : public testing::Test
{
protected:
    // Builds the data directory of a first start from the two files in the source tree, then sets
    // the defaults and reads the status file. The files have to be written first, because
    // status_read_file finds the show's path through them; its result and that path stay in status
    // and show for the tests.
    DemoShowTest()
    {
        for (const QString name : {"show/demo.shw", "show/scstatus.dat"}) {
            QFile file(source_path("data/user/") + name);
            EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(name);
            data.write(name, file.readAll());
        }
        status_file_name = "show/scstatus.dat";
        console_files_folder = "/nowhere";
        show_set_defaults();
        status = status_read_file(show, nullptr);
        setup_load_mask = 0;
    }

    // The data directory belongs to patch, and data only refers to it. Members are built in the
    // order of their declaration, so patch has to stay first.
    EmptyPatch patch{400};
    const DataDirectory &data = patch.data;
    char show[PATH_FIELD_SIZE];
    int status;
};

TEST_F(DemoShowTest, OpensAtTheFirstStart)
{
    ASSERT_EQ(status, 1);
    ASSERT_EQ(QString(show), data.path("show/demo.shw"));
    ASSERT_EQ(show_load_file(show, 0), 1);
    EXPECT_GE(head_start_count, 40);
    EXPECT_LT(setup_vis_settings.room_brightness, 0.5f) << "or the menu's Light makes the room dark";
    ASSERT_TRUE(pb_stack(0));
    EXPECT_GE(pb_stack(0)->step_count, 5);
    // Channels are counted in universes of 512: a last channel of 1000 gives 1000 / 512 + 1 = 2,
    // so universes 0 and 1 are looked at.
    for (int universe = 0; universe < patch_last_channel() / 512 + 1; ++universe) {
        EXPECT_TRUE(patch_count_universe(universe));
        // The mask takes in the bits of all outputs, so this fails if sACN is off and also if
        // another output is on beside it.
        EXPECT_EQ(uni_setup_flags[universe] & UF_ALL_OUTPUTS, UF_SACN_OUT);
        EXPECT_EQ(univ_out_address(universe), universe);
    }
}

// From the show's settings on: the set-up before them is that of the console.
static std::string show_itself(const QByteArray &file)
{
    const std::string content = show_content(file);
    // The line break in the search keeps "Y," inside a line from matching. Without such a record
    // find gives npos and substr throws, so two files that lack it can't pass as equal.
    return content.substr(content.find("\nY,"));
}

TEST_F(DemoShowTest, IsSavedAsItWas)
{
    const std::string before = show_itself(data.read("show/demo.shw"));
    ASSERT_EQ(show_load_file(show, 0), 1);
    // The copy has a name of its own, so what is compared really comes from the save.
    ASSERT_EQ(show_save_file(data.path("show/copy.shw").toUtf8(), 0), 1);
    EXPECT_EQ(show_itself(data.read("show/copy.shw")), before);
}

TEST_F(DemoShowTest, HeadsFollowTheirTrusses)
{
    ASSERT_EQ(show_load_file(show, 0), 1);
    int hanging = 0;
    for (const char *name : {"Front truss", "Mid truss", "Back truss"}) {
        StageItem *truss = item_find_by_name(name);
        ASSERT_TRUE(truss) << name;
        // Heights are noted before the truss moves, since the items themselves change with it.
        std::vector<std::pair<const StageItem *, float>> heights;
        for (const StageItem *item = stage_items; item; item = item->next)
            if (item->parent_id == int32_t(truss->id)) {
                EXPECT_LT(std::fabs(item->y - truss->y), 0.5f) << item_label(item->id);
                heights.emplace_back(item, item->y);
            }
        // Moves the truss down by 2 with the items that hang on it: one at 5.5 has to be at 3.5
        // afterwards.
        item_move_group(truss, 1, 0, -2, 0);
        for (const auto &[item, height] : heights)
            EXPECT_FLOAT_EQ(item->y, height - 2) << item_label(item->id);
        hanging += int(heights.size());
    }
    // Without this count the test would also pass if nothing hung on the trusses, as the loops
    // over the items would then be empty.
    EXPECT_GE(hanging, 40);
}
