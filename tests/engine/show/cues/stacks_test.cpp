/*
 * Checks cue stacks as they grow, shrink and sit on playbacks. make_stack creates a stack in
 * stack_table and appends its cues one at a time, so even the setup runs through the numbering and
 * the default options. The tests then edit through the stack functions and read the steps back,
 * since links, texts, offsets and the current step all have to follow when steps move. Command
 * line, default options and page tables are global; the tests set those they depend on.
 */
#include <gmock/gmock.h>

#include "engine/foundation/tables/block.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// The command line should be empty here, because stack_add_cue would take a text in it as the step
// number.
CueStack *make_stack(int id, const std::vector<int> &cues)
{
    stack_create(id);
    for (int cue : cues)
        stack_add_cue(id, cue, 0);
    return stack_table[id];
}

std::vector<int> cues_of(const CueStack &stack)
{
    std::vector<int> cues;
    for (int i = 0; i < stack.step_count; ++i)
        cues.push_back(stack.steps[i].cue);
    return cues;
}

} // namespace

TEST(CueStacks, StepsCarryTheirTextsAndLinksAlong)
{
    const EmptyPatch patch;
    CueStack *stack = make_stack(1, {10, 20, 30});
    stack->steps[1].texts[0] = alloc_text("H1");
    stack->steps[2].links[0] = 1; // goes back to cue 20
    // The serial belongs to the step, while its index is only its place; after the insertion the
    // first must be the same and the second one higher.
    const uint64_t serial = stack->steps[1].serial;

    ASSERT_TRUE(stack_insert_step(stack, 15, 1));
    EXPECT_THAT(cues_of(*stack), ElementsAre(10, 15, 20, 30));
    EXPECT_STREQ(stack->steps[2].texts[0], "H1");
    EXPECT_EQ(stack->steps[2].serial, serial);
    EXPECT_EQ(stack->steps[2].index, 2u);
    // Links hold step indexes. Cue 20 moved from 1 to 2, so the link to it has to move too, and
    // back again when step 0 goes.
    EXPECT_EQ(stack->steps[3].links[0], 2);

    stack->current_step = 3;
    ASSERT_TRUE(stack_delete_step(stack, 0, 0));
    EXPECT_THAT(cues_of(*stack), ElementsAre(15, 20, 30));
    EXPECT_EQ(stack->steps[2].links[0], 1);
    // The current step was cue 30 at index 3 and stays on that cue, now at index 2.
    EXPECT_EQ(stack->current_step, 2);
    // Three steps are left, so index 3 is just past the end.
    EXPECT_FALSE(stack_delete_step(stack, 3, 0));
    while (stack->step_count)
        ASSERT_TRUE(stack_delete_step(stack, 0, 0));
    EXPECT_EQ(stack->current_step, 0);
    EXPECT_TRUE(stack_drop(1));
}

TEST(CueStacks, NumbersComeFromTheCommandLine)
{
    const EmptyPatch patch;
    CueStack *stack = make_stack(2, {1});
    cmd_set_text("4.5");
    ASSERT_TRUE(stack_add_cue(2, 2, 0));
    // 4.50 is the same number as 4.5. The text is used up even when the step is refused, so it
    // must be typed again below.
    cmd_set_text("4.50");
    EXPECT_FALSE(stack_add_cue(2, 3, 0)); // taken
    EXPECT_STREQ(cmd_line, "");
    cmd_set_text("4.50");
    // With the last argument set, cue 3 takes the place of cue 2 in step 4.5 instead of being
    // refused.
    EXPECT_TRUE(stack_add_cue(2, 3, 1));
    cmd_clear();
    ASSERT_TRUE(stack_add_cue(2, 4, 0));
    EXPECT_THAT(cues_of(*stack), ElementsAre(1, 3, 4));
    // Without a typed number the next whole one after 4.5 is taken.
    EXPECT_EQ(stack->steps[2].number, 5);
    EXPECT_EQ(stack->current_step, 2);
    EXPECT_FALSE(stack_add_cue(STACK_MAX + 1, 1, 0));
}

TEST(CueStacks, GrowOutOfTheDefaultsOfASingleStep)
{
    const EmptyPatch patch;
    single_step_defaults = {0x6000, 0xA01F, 1, 2};
    multi_step_defaults = {0x1100, 0x801F, 3, 4};
    CueStack *stack = make_stack(1, {1});
    EXPECT_EQ(stack->options, 0xA01Fu);
    // The second step brings the defaults for several steps, but only for fields that still hold
    // the single-step value: options and more_options change, 99 stays.
    stack->extra_options = 99; // somebody's choice stays
    stack_add_cue(1, 2, 0);
    EXPECT_EQ(stack->options, 0x801Fu);
    EXPECT_EQ(stack->extra_options, 99u);
    EXPECT_EQ(stack->more_options, 4u);
    EXPECT_EQ(stack->steps[0].settings, 0x1100u);
    EXPECT_EQ(stack->steps[1].settings, 0x1100u);

    stack = make_stack(2, {2});
    // The old step is now at index 1 and must still change from 0x6000 to 0x1100.
    stack_insert_step(stack, 1, 0);
    EXPECT_EQ(stack->steps[1].settings, 0x1100u) << "also when the new step comes first";
}

TEST(CueStacks, ChaseStepsFollowThePeriod)
{
    const EmptyPatch patch;
    CueStack *stack = make_stack(1, {1, 2, 3});
    stack_set_chase(stack, 0, 0);
    stack->steps[0].chase_time = 33;
    stack->steps[1].settings |= STACK_STEP_SETTINGS_TIMECODE;
    stack_update_flags(stack);
    stack_step_offsets(stack);
    EXPECT_TRUE(stack->steps[0].settings & STACK_STEP_SETTINGS_HALT);
    EXPECT_TRUE(stack->flags & CHANGE_TIMECODE);
    // Without a chase each step's own time counts: 33 becomes 991. The timecode step adds nothing,
    // so step 2 starts at 991 as well.
    EXPECT_EQ(stack->steps[1].start_offset, 991u);
    EXPECT_EQ(stack->steps[2].start_offset, 991u);

    stack_set_chase(stack, 1, 33);
    EXPECT_EQ(stack->chase.period, 991u);
    // In a chase all steps are one period apart, whatever their own times, so step 2 starts at
    // 1982.
    EXPECT_EQ(stack->steps[2].start_offset, 2 * 991u);
    EXPECT_FALSE(stack->steps[0].settings & STACK_STEP_SETTINGS_HALT);
}

TEST(Playbacks, HoldStacksByPage)
{
    const EmptyPatch patch;
    CueStack *stack = make_stack(4, {1});
    ASSERT_TRUE(pb_assign_stack(1, 9, 4));
    ASSERT_TRUE(pb_assign_stack(2, 201, 4));
    EXPECT_EQ(pb_stack(9), stack);
    EXPECT_EQ(pb_stack(201), nullptr); // the last wing shows page 1
    wing_pages[pb_wing_of(201)] = 2;
    EXPECT_EQ(pb_stack(201), stack);
    EXPECT_FALSE(pb_assign_stack(PAGE_MAX + 1, 0, 4));
    EXPECT_FALSE(pb_assign_stack(1, PLAYBACK_COUNT, 4));
    EXPECT_FALSE(pb_assign_stack(1, 0, 5));

    // Pretends the playback is running, to show that unassigning lets go of the running stack as
    // well.
    playback_run[9].stack = stack;
    playback_run[9].page = 1;
    EXPECT_TRUE(pb_unassign_checked(1, 9, 0));
    EXPECT_EQ(playback_run[9].stack, nullptr);
    EXPECT_TRUE(stack->on_playback); // on page 2

    EXPECT_TRUE(stack_drop(4));
    EXPECT_EQ(pb_stack(201), nullptr);
    // Dropping a stack also clears its number from the pages, so no page points at a stack that is
    // gone.
    EXPECT_EQ(page_table[2].playbacks[201].stack, 0);
}
