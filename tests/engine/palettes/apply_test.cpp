// A list of positions from another console goes to the selected heads.
#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// Five heads of two channels, pan and cyan, stand at 1, 3, 5, 7 and 9, so head i of the tests has
// its pan at 1 + i * 2 and its cyan right after it. The palette has an entry for each of these
// channels, with pan levels from 10 to 14. The heads are selected in the order of their addresses,
// which is the order in which times spread over them.
class ApplyRecord : public testing::Test
{
protected:
    static constexpr int heads = 5;

    ApplyRecord()
    {
        Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_PAN}, {ATTRIB_CYAN}});
        palette = alloc_palette(heads * 2);
        for (int i = 0; i < heads; ++i) {
            patch_place_head(1 + i * 2, spot, 1 + i);
            palette->entries[i * 2] = {uint32_t(1 + i * 2), uint8_t(10 + i), 0, 0};
            palette->entries[i * 2 + 1] = {uint32_t(2 + i * 2), 200, 0, 0};
        }
        rebuildDmxMap();
        for (int i = 0; i < heads; ++i)
            sel_add_head(1 + i * 2);
    }
    ~ApplyRecord() override { free_palette(palette); }

    void apply(const char *times)
    {
        // The jump keeps this call from counting as the same key pressed again, which a call 5
        // ticks later does.
        engine_tick += 10000;
        cmd_set_text(times);
        EXPECT_EQ(pal_apply_record(palette), 1);
    }

    // In tenths of a second.
    static std::vector<int> times(uint16_t HeadRecord::*time)
    {
        // A unit is 30 ms or 0.3 tenths, and the 5 rounds: 4 s are 133 units, (399 + 5) / 10 = 40.
        std::vector<int> times;
        for (int i = 0; i < heads; ++i)
            times.push_back((head_table[1 + i * 2].*time * 3 + 5) / 10);
        return times;
    }

    EmptyPatch patch;
    Palette *palette;
};

} // namespace

TEST_F(ApplyRecord, SetsPositionsOnly)
{
    apply("");
    EXPECT_EQ(head_table[9].prog_level, 14);
    EXPECT_TRUE(head_table[9].state & STATE_IN_PROGRAMMER);
    EXPECT_FALSE(head_table[9].state & STATE_TIMED);
    // Channel 10 is the cyan of the last head. The palette has a level for it, but it must not
    // reach the programmer.
    EXPECT_FALSE(head_table[10].state & STATE_IN_PROGRAMMER) << "a colour";
}

TEST_F(ApplyRecord, TypedTimesSpreadOverTheHeads)
{
    // A range spreads evenly over the five heads, in steps of 1 s for 0>4. A number before the
    // slash is the delay. With the star the delays spread and each fade is 1 s.
    const struct {
        const char *typed;
        std::vector<int> fades;
        std::vector<int> delays;
    } cases[] = {
        {"4", {40, 40, 40, 40, 40}, {0, 0, 0, 0, 0}},
        {"0>4", {0, 10, 20, 30, 40}, {0, 0, 0, 0, 0}},
        {"4>0", {40, 30, 20, 10, 0}, {0, 0, 0, 0, 0}},
        {"1/0>4", {0, 10, 20, 30, 40}, {10, 10, 10, 10, 10}},
        {"5*", {10, 10, 10, 10, 10}, {0, 10, 20, 30, 40}},
    };
    for (const auto &row : cases) {
        // Delays left by the row before must not show up in this one.
        for (int i = 0; i < heads; ++i)
            head_table[1 + i * 2].prog_delay_time = 0;
        apply(row.typed);
        EXPECT_EQ(times(&HeadRecord::prog_fade_time), row.fades) << row.typed;
        EXPECT_EQ(times(&HeadRecord::prog_delay_time), row.delays) << row.typed;
        EXPECT_EQ(head_table[1].prog_change_tick, engine_tick);
    }
    // The range now starts anew after every two heads.
    fan_repeat = 1;
    apply("0>4");
    EXPECT_THAT(times(&HeadRecord::prog_fade_time), ElementsAre(0, 40, 0, 40, 0));
}

TEST_F(ApplyRecord, TheSameKeyAgainKeepsTheTimes)
{
    apply("4");
    engine_tick += 5;
    head_table[1].prog_level = 99;
    // The first repeat reports success but leaves the level changed by hand; the second one writes
    // the palette's level again.
    EXPECT_EQ(pal_apply_record(palette), 1);
    EXPECT_EQ(head_table[1].prog_level, 99);
    engine_tick += 5;
    pal_apply_record(palette);
    EXPECT_EQ(head_table[1].prog_level, 10);
}

TEST_F(ApplyRecord, ByTheColumnsOfAGrid)
{
    Group *group = group_table[1] = alloc_group(1, heads);
    for (uint32_t i = 0; i < heads; ++i)
        group->heads[i] = 1 + i * 2;
    Grid *grid = grid_table[101] = alloc_grid(101, 3, 2, 2);
    // The cells fill row by row: three heads in the first row, two in the second. Heads of one
    // column therefore share a time, as do heads of one row in the cases for rows.
    for (int i = 0; i < heads; ++i)
        grid_cell_set_head(grid, i, 1 + i * 2, 0, 0, 0);
    group_select_subgroups(1, 1);
    // Three columns make steps of 2 s. Counted from both edges the middle column is one step in
    // and gets 2 s, not 4.
    const struct {
        const char *typed;
        std::vector<int> fades;
    } cases[] = {
        {"0>4..", {0, 20, 40, 0, 20}},  // columns from the left,
        {"0>4//", {40, 20, 0, 40, 20}}, // from the right,
        {"0>4++", {0, 20, 0, 0, 20}},   // from both edges
        {"0>4--", {20, 0, 20, 20, 0}},  // and from the middle
        {"0>4-+", {40, 0, 40, 40, 0}},  // rings
        {"0>4...", {0, 0, 0, 40, 40}},  // rows
        {"0>4///", {40, 40, 40, 0, 0}},
    };
    for (const auto &row : cases) {
        apply(row.typed);
        EXPECT_EQ(times(&HeadRecord::prog_fade_time), row.fades) << row.typed;
    }
}
