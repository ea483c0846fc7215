/*
 * Checks which number is offered for something new, in two ways of choosing: the first gap, or the
 * one after the last in use. The fixture starts from an empty patch and fills table ranges with
 * one shared scene. Results depend on option_use_first_free and is_slave, which the tests set
 * themselves. The last test covers values and sync marks from another console.
 */
#include "engine/show/edits/free_ids.h"

#include <gtest/gtest.h>

#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"
#include "tests/support/patch.h"

namespace
{

class FreeIds : public testing::Test
{
protected:
    EmptyPatch patch;
    Scene *cue = alloc_scene(1, 0, 0);

    // Both ends are included. The entries all point to the same scene, so none of them may be
    // freed on its own.
    void use_cues(int from, int to) { std::fill(cue_table + from, cue_table + to + 1, cue); }
};

TEST_F(FreeIds, FirstFreeFromTheStart)
{
    option_use_first_free = 1;
    use_cues(1, 3);
    EXPECT_EQ(cue_next_free_id(0), 4);
    // A wanted number that is free is taken as it is.
    EXPECT_EQ(cue_next_free_id(50), 50);
    is_slave = 1; // the master takes 4 meanwhile
    EXPECT_EQ(cue_next_free_id(0), 5);
    use_cues(5, 5);
    // With 5 in use as well, 4 is offered after all rather than 6.
    EXPECT_EQ(cue_next_free_id(0), 4);
    is_slave = 0;
    use_cues(50, CUE_MAX);
    // Nothing is free from 60 up, so the search turns back and finds 49. A full table gives 0.
    EXPECT_EQ(cue_next_free_id(60), 49);
    EXPECT_EQ(cue_last_free_id(), 49);
    use_cues(1, CUE_MAX);
    EXPECT_EQ(cue_next_free_id(0), 0);
}

TEST_F(FreeIds, GoesOnAfterTheLastOne)
{
    option_use_first_free = 0;
    EXPECT_EQ(cue_next_free_id(50), 1) << "an empty show begins with cue 1";
    use_cues(1, 20);
    cue_table[5] = nullptr;
    // The table was changed directly, so the remembered state has to be brought up to date first.
    free_ids_resync();
    EXPECT_EQ(cue_next_free_id(3), 21);
    use_cues(21, CUE_MAX);
    // The last number is in use now, so the gap at 5 is filled after all.
    EXPECT_EQ(cue_next_free_id(0), 5);
}

TEST_F(FreeIds, OtherTables)
{
    is_slave = 1;
    std::fill(stack_table, stack_table + STACK_MAX, alloc_stack(1));
    // Only the last number is free, so even a slave gets it.
    EXPECT_EQ(cue_stack_next_free_id(1), STACK_MAX);
    std::fill(grid_table, grid_table + 101, alloc_grid(1, 1, 1, 0));
    EXPECT_EQ(grid_next_free_id(0), 0) << "those above belong to groups";
    EXPECT_EQ(group_next_free_id(5001), 0);
    EXPECT_EQ(text_next_free_id(1000), 1000);
    // One playback in use makes a page count as taken; only page 7 has none.
    for (int page = 1; page <= PAGE_MAX; ++page)
        page_table[page].playbacks[201].stack = page != 7;
    EXPECT_EQ(page_next_free(20), 7);
    EXPECT_EQ(page_next_free(9999), 7);
}

TEST_F(FreeIds, AnotherConsolesValueShowsWhereNothingDrivesTheChannel)
{
    channel_output[1] = 0x123400FF;
    channel_output[2] = 0x12340000;
    // Channels 0 and 1u << 31 lie outside the table and must be skipped.
    const RemoteChannelValue values[] = {{0, 5}, {1, 0xABCD5500}, {2, 0xABCD5500}, {1u << 31, 5}};
    chan_set_remote_values(values, 4);
    // The low byte tells the source: FF lets the other console's value through, marked FE, while
    // 00 on channel 2 keeps its own.
    EXPECT_EQ(chan_value(1), 0xABCD55FEu);
    EXPECT_EQ(chan_value(2), 0x12340000u);
    chan_clear_remote_values();
    EXPECT_EQ(chan_value(1), 0x123400FFu);
    chan_mark_sync(2);
    EXPECT_TRUE(sync_values_changed && (head_table[2].sync_flags & SYNC_VALUE));
}

} // namespace
