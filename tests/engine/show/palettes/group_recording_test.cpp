// Recording, copying, moving and deleting groups, and the groups that the console makes.
#include <gmock/gmock.h>

#include "engine/colour/gels.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/settings.h"
#include "tests/support/messages.h"
#include "tests/support/rig.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// Dimmers at channels 1 to 8.
class GroupRecording : public testing::Test, public Rig
{
protected:
    GroupRecording() { patch("Dimmer", 8); }

    // The odd heads of group 1 as group 2; group 4 of the groups 2 and 3; a master and a cue of group 1.
    void build_show()
    {
        record_group(1, {1, 2, 3, 4}, "All Front");
        record_group(3, {8}, "Special");
        sel_select_group(1);
        // Step 2 from part 1 picks heads 1 and 3 of group 1. Recording while the sub-selection
        // stands ties group 2 to group 1, so that its heads can be worked out again later.
        sub_selection.step = 2;
        sub_selection.part = 1;
        sel_subselect_step();
        ASSERT_TRUE(group_record(2));
        sel_select_group(2);
        // Group 3 joins the selection of group 2, so group 4 starts as 1, 3 and 8. The flag set
        // below makes it follow both groups.
        sel_group_heads(3, 1);
        ASSERT_TRUE(group_record(4));
        group_table[4]->flags |= GROUP_OF_GROUPS;
        sel_clear_all();

        cue_table[1] = alloc_scene(1, 0, 0);
        // Group 4 is set last, so its 255 wins over the 128 of group 1 where a head is in both.
        gcue_set_simple(cue_table[1], 1, ATTRIB_INTENSITY, 0x8000, 0, nullptr);
        gcue_set_simple(cue_table[1], 4, ATTRIB_INTENSITY, 0xFF00, 0, nullptr);
        constexpr uint32_t group_master = 0x1000000;
        master = stack_table[1] = alloc_stack(1);
        master->options |= group_master;
        master->group = 1;
        // The cue is built from the option and the group of the stack, so both have to be set
        // before.
        ASSERT_TRUE(stack_build_group_cue(master));
    }

    static Heads heads_in_grid(int group)
    {
        Heads heads;
        for (const GridCell &cell : grid_cells(grid_table[USER_GRIDS + group]))
            if (cell.flags & CELL_USED)
                heads.push_back(grid_cell_first_head(&cell));
        return heads;
    }

    Heads mastered() const
    {
        // The heads come from the cue of the first step. A master without steps plays nothing and
        // gives an empty list. Before build_show() there is no master to ask.
        Heads heads;
        for (const auto &entry :
             master->step_count ? played(cue_table[master->steps[0].cue]) : decltype(played(nullptr))())
            heads.push_back(entry[0]);
        return heads;
    }

    // A name that no group has gives number 0, and the tests expect no members for it.
    static Heads named(const char *name) { return members(group_id_named(name)); }

    CueStack *master = nullptr;
};

} // namespace

TEST_F(GroupRecording, EverythingFollowsASourceThatIsRecordedAnew)
{
    build_show();
    EXPECT_STREQ(group_table[2]->name, "Front Odd");
    EXPECT_THAT(members(4), ElementsAre(1, 3, 8));

    // Recorded without a name, the group keeps its old one. The odd places of 7 6 5 4 2 hold 7, 5
    // and 2, which go to group 2 and on to group 4, where head 8 follows.
    record_group(1, {7, 6, 5, 4, 2});
    EXPECT_STREQ(group_table[1]->name, "All Front");
    EXPECT_THAT(members(2), ElementsAre(7, 5, 2));
    EXPECT_THAT(members(4), ElementsAre(7, 5, 2, 8));
    EXPECT_THAT(heads_in_grid(1), ElementsAre(7, 6, 5, 4, 2));
    EXPECT_THAT(heads_in_grid(2), ElementsAre(7, 5, 2));
    EXPECT_THAT(mastered(), ElementsAre(2, 4, 5, 6, 7));
    Heads levels;
    // Heads 1 and 3 have left both groups and read -1. Heads 4 and 6 are in group 1 but not in
    // group 4 and play 128; the others get 255 from group 4.
    for (int channel = 1; channel <= 8; ++channel)
        levels.push_back(played(cue_table[1], channel));
    EXPECT_THAT(levels, ElementsAre(-1, 255, -1, 128, 255, 128, 255, 255));

    ASSERT_TRUE(group_select_derived(2, 0));
    EXPECT_EQ(first_selected_group, 1);
    EXPECT_TRUE(sel_takes_part(&head_table[5]));
    EXPECT_FALSE(sel_takes_part(&head_table[6]));
}

TEST_F(GroupRecording, AMasterOfElementsHoldsTheirVirtualDimmers)
{
    build_show();
    const int bar = patch("LED Bar_8 cells 26ch")[0];
    const int dimmers = patch(pers_load_file(qPrintable(data.path("show/heads/generic_vdim_8ele.hed"))))[0];
    // The shared head number ties the virtual dimmers to the bar. The flag has to be set before
    // the rebuild for the links to be made anew.
    head_set_number(dimmers, int(head_table[bar].head_number), 1);
    vdim_links_changed = true;
    rebuildDmxMap();
    ASSERT_TRUE(head_has_vdim_record(dimmers));
    // The index is the element number, and what isn't 0 is picked: elements 2 and 4, whose dimmers
    // are at offsets 1 and 3. The group is changed directly here, so group_changed() has to pass
    // it on to the master.
    group_set_element_selection(*record_group(1, {bar}), std::vector<uint32_t>{0, 0, 1, 0, 2});
    group_changed(1);
    EXPECT_THAT(mastered(), ElementsAre(dimmers + 1, dimmers + 3));
}

TEST_F(GroupRecording, MovingGroupsChangesNothingThatIsPlayed)
{
    build_show();
    grid_resize(1, 1, 1);
    grid_set_cell(grid_table[1], 0, 1, 0, 0, 0, CELL_GROUP);
    const auto before = played(cue_table[1]);
    const int master_cue = master->steps[0].cue;
    // The groups move one at a time, so references to a moved group have to be rewritten with its
    // move, or group 14 would lose members.
    for (int id = 1; id <= 4; ++id)
        ASSERT_TRUE(group_move(id, id + 10));

    EXPECT_EQ(played(cue_table[1]), before);
    EXPECT_FALSE(group_table[1] || grid_table[USER_GRIDS + 1]);
    EXPECT_THAT(members(14), ElementsAre(1, 3, 8));
    EXPECT_THAT(heads_in_grid(11), ElementsAre(1, 2, 3, 4));
    ASSERT_EQ(master->step_count, 1);
    EXPECT_EQ(master->steps[0].cue, master_cue);
    EXPECT_EQ(grid_table[1]->cells[0].value, 11u);

    // The links must still work under the new numbers: group 12 is the odd part of 5 6, head 5,
    // and group 14 adds head 8 until group 13 is deleted. Without group 11 its master has nothing
    // left to play.
    record_group(11, {5, 6});
    EXPECT_THAT(members(14), ElementsAre(5, 8));
    EXPECT_THAT(mastered(), ElementsAre(5, 6));
    ASSERT_TRUE(group_delete(13));
    EXPECT_THAT(members(14), ElementsAre(5));
    ASSERT_TRUE(group_delete(11));
    EXPECT_THAT(mastered(), IsEmpty());
}

TEST_F(GroupRecording, NamesComeFromTheLineOrTheSubSelection)
{
    record_group(1, {1, 2, 3, 4, 5, 6}, "All Wash");
    // The first two rows take the second head out of two and out of three, the fourth takes the
    // third block of two heads, and the last takes the first of two halves. Typed text replaces
    // the name made from the source and is cut after 15 characters.
    const struct {
        SubSelection picked;
        const char *typed;
        const char *name;
        Heads heads;
    } cases[] = {
        {{1, 2, 2, 0, 0, 0, 0, 0, 0, 0}, "", "Wash Even", {2, 4, 6}},
        {{1, 2, 3, 0, 0, 0, 0, 0, 0, 0}, "", "Wash #2", {2, 5}},
        {{1, 0, 0, 2, 0, 0, 0, 0, 0, 0}, "", "Wash #P2", {2, 5}},
        {{1, 3, 0, 0, 2, 0, 0, 0, 0, 0}, "", "Wash #S3", {5, 6}},
        {{1, 1, 0, 0, 0, 2, 0, 0, 0, 0}, "Downstage left side", "Downstage left ", {1, 2, 3}},
    };
    int id = 1;
    for (const auto &test : cases) {
        sel_select_group(1);
        sub_selection = test.picked;
        sel_subselect_step();
        cmd_set_text(test.typed);
        ASSERT_TRUE(group_record(++id));
        EXPECT_STREQ(group_table[id]->name, test.name);
        EXPECT_EQ(members(id), test.heads);
        EXPECT_TRUE(group_rebuild_derived(id));
        EXPECT_EQ(members(id), test.heads) << test.name;
    }
}

TEST_F(GroupRecording, MergesRemovesAndCopies)
{
    record_group(1, {3, 1, 2}, "One");
    record_mode = RECORD_MERGE;
    // A head that is recorded again moves to the end, so 3 follows 5. The removal below passes
    // over head 7, which isn't in the group.
    record_group(1, {5, 3});
    EXPECT_THAT(members(1), ElementsAre(1, 2, 5, 3));
    record_mode = RECORD_REMOVE;
    record_group(1, {2, 7});
    EXPECT_THAT(members(1), ElementsAre(1, 5, 3));
    record_mode = RECORD_NEW;

    record_group(2, {8, 3}, "Two");
    // The merged group is in channel order, while copying over takes the order of the source and
    // keeps the name of the target.
    ASSERT_TRUE(group_merge(2, 1));
    EXPECT_THAT(members(2), ElementsAre(1, 3, 5, 8));
    ASSERT_TRUE(group_copy_over(1, 2));
    EXPECT_THAT(members(2), ElementsAre(1, 5, 3));
    EXPECT_STREQ(group_table[2]->name, "Two");

    ASSERT_TRUE(group_to_cue(1, 1));
    option_group_cues = GROUP_CUES_PREFER;
    ASSERT_TRUE(group_to_cue(1, 2));
    EXPECT_EQ(cue_table[1]->channel_count, 3u);
    EXPECT_EQ(cue_table[2]->group_count, 1);
    EXPECT_EQ(played(cue_table[1]), played(cue_table[2]));
    for (int cue : {1, 0, -1, CUE_MAX + 1})
        EXPECT_FALSE(group_to_cue(1, cue));
}

TEST_F(GroupRecording, RefusalsSayWhyAndChangeNothing)
{
    record_group(1, {1, 2});
    record_group(2, {3});
    const struct {
        int (*operation)(int, int);
        int from, to;
        const char *message;
    } cases[] = {
        {group_copy, 1, GROUP_MAX + 1, "Invalid group"},
        {group_move, -7, 3, "Invalid group"},
        {group_copy_over, 1, 0, "Invalid group"},
        {group_move, 1, 1, "Can't copy to same group"},
        {group_move, 1, 2, "Destination group already programmed"},
        {group_copy, 9, 3, "Source group not programmed"},
        {group_copy_over, 1, 3, "Destination group not programmed"},
    };
    for (const auto &test : cases) {
        EXPECT_FALSE(test.operation(test.from, test.to));
        EXPECT_THAT(take_messages(), ElementsAre(test.message));
    }
    user_table[1].group = 2;
    user_select(1);
    select({3});
    // A call that succeeded would end the chain at once, so five messages show that all five calls
    // ran and were refused.
    EXPECT_FALSE(group_record(1) || group_move(1, 5) || group_delete(1) || group_merge(2, 1) ||
                 group_copy_over(2, 1));
    EXPECT_EQ(take_messages(), std::vector<std::string>(5, "Not allowed by current User"));
    EXPECT_THAT(members(1), ElementsAre(1, 2));
    EXPECT_THAT(members(2), ElementsAre(3));
}

TEST_F(GroupRecording, GroupsInARingDoNotGrow)
{
    for (int id = 1; id <= 3; ++id)
        record_group(id, {id});
    // Groups 1 and 2 list each other, and both list group 3. However often group 3 changes, the
    // updates have to come to an end, and heads 1 and 2 give way to head 3, which comes from
    // outside the ring.
    group_set_sub_groups(*group_table[1], std::vector<uint32_t>{2, 2, 3});
    group_set_sub_groups(*group_table[2], std::vector<uint32_t>{1, 1, 3});
    group_table[1]->flags = group_table[2]->flags = GROUP_OF_GROUPS;
    for (int round = 0; round < 40; ++round)
        group_changed(3);
    EXPECT_THAT(members(1), ElementsAre(3));
    EXPECT_THAT(members(2), ElementsAre(3));
}

TEST_F(GroupRecording, AFullTableTakesNoFurtherGroup)
{
    // Even an empty group takes its number. With every number up to GROUP_MAX in use, the
    // functions that make a named group return 0.
    for (int id = 1; id <= GROUP_MAX; ++id)
        group_table[id] = alloc_group(id, 0);
    select({1});
    EXPECT_EQ(group_record_named("New"), 0);
    EXPECT_EQ(group_record_from_filter("New"), 0);
    EXPECT_FALSE(group_make_person_group(personalities, "New", 0, 0));
    EXPECT_FALSE(group_record(GROUP_MAX + 1));
    EXPECT_EQ(group_id_named("New"), 0);
}

TEST_F(GroupRecording, AutomaticGroups)
{
    // Eight dimmers and 16 spots of 31 channels fill channels 1 to 504. The 17th spot doesn't fit
    // into the rest of the 512 and goes to universe 2.
    const Heads spots = patch("Moving Spot_31ch", 17);
    const Heads battens = patch("Pixel Batten_10 cells 42ch", 2);
    const auto describe = [](int head, const char *label, const char *gel) {
        snprintf(head_table[head].label, HEAD_NAME_SIZE, "%s", label);
        head_table[head].gel = gel_code_parse(gel);
    };
    gel_catalogue_build();
    describe(1, "Front", "L201");
    describe(2, "front", "R80");
    describe(3, "Back", "L201");
    describe(4, "Back", "L201");
    describe(spots[0], "Upstage", "");
    head_table[5].colour = head_table[spots[1]].colour = 0xFF;
    head_table[6].colour = 0xFF00;
    record_group(1, {8});

    ASSERT_TRUE(group_make_auto_groups(0x3F));
    const int groups = group_highest_id();
    // Gels and labels form groups side by side, and labels match whatever their case. Both heads
    // labelled "Back" have the same gel, so there is no "Back L201", while the two gels at the
    // front give groups of their own.
    EXPECT_THAT(named("Dim L201"), ElementsAre(1, 3, 4));
    EXPECT_THAT(named("Front"), ElementsAre(1, 2));
    EXPECT_THAT(named("Front R80"), ElementsAre(2));
    EXPECT_THAT(named("Back L201"), IsEmpty());
    EXPECT_THAT(named("Moving  Upstage"), ElementsAre(spots[0]));
    EXPECT_EQ(named("Moving Spot"), spots);
    EXPECT_THAT(named("Col tag 1"), ElementsAre(5, spots[1]));
    EXPECT_THAT(named("Col tag 2"), ElementsAre(6));
    EXPECT_THAT(named("U2 Moving Spot"), ElementsAre(spots[16]));
    EXPECT_THAT(members(1), ElementsAre(8)) << "heads without a label name no group";

    ASSERT_TRUE(group_make_auto_groups(0x3F));
    EXPECT_EQ(group_highest_id(), groups);
}

TEST_F(GroupRecording, AChangedHeadJoinsTheGroupOfItsNewType)
{
    constexpr int groups = 0x2;
    const Heads pars = patch("LED Par_RGB 3ch", 2);
    const int changed = patch("Dimmer")[0];
    const auto morph = [&] {
        chosen_personality = head_table[pars[0]].personality;
        ASSERT_TRUE(patch_morph_heads(changed, MOVE_REFUSE));
        sync_end_edit();
    };
    auto_palette_mode = groups;
    show_data_sync_ip = 1;
    morph();
    EXPECT_THAT(named("LED Par"), IsEmpty()) << "who only watches makes nothing";
    show_data_sync_ip = 0;
    // The morph isn't repeated: its change is still waiting, so ending the edit makes the group
    // once this console no longer just watches.
    sync_end_edit();
    EXPECT_THAT(named("LED Par"), ElementsAre(pars[0], pars[1], changed));
}

TEST_F(GroupRecording, AutomaticGroupsOfElements)
{
    Personality *cell = make_personality("Acme", "Cell", {{ATTRIB_INTENSITY}});
    Personality *bar = make_personality("Acme", "Bar", {{ATTRIB_SHUT}}, HEAD_OPTIONS_BEFORE);
    bar->element_person = cell;
    bar->element_count = 3;
    bar->element_channels = 1;
    const Heads bars = patch(bar, 2);
    const int first = head_elements_start(bars[0]);
    const int second = head_elements_start(bars[1]);
    ASSERT_TRUE(group_make_auto_groups(AUTO_GROUPS_MULTI_HEADS | AUTO_GROUPS_ELEMENTS));
    // Group 2 holds the three elements of the second bar. The named groups run across both bars:
    // "Bar 3" takes the third element of each, "Bar 1>2" the first two.
    EXPECT_THAT(members(2), ElementsAre(second, second + 1, second + 2));
    EXPECT_THAT(named("Bar 3"), ElementsAre(first + 2, second + 2));
    EXPECT_THAT(named("Bar 1>2"), ElementsAre(first, first + 1, second, second + 1));
}
