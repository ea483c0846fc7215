/*
 * Checks grids whose cells stand for heads, elements or groups, from setting single cells to
 * building whole grids from groups. The spots and bars of the fixture have three channels and are
 * patched back to back from channel 1, so head n starts at channel 3n - 2. Groups and head_table
 * name a head by that first channel, while cells are set by head number. Group g has its grid at
 * 100 + g in grid_table.
 */
#include "engine/palettes/grids/wheel_colour.h"
#include "engine/show/palettes/grids.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/palettes/groups.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "tests/support/fixture.h"
#include "tests/support/patch.h"
#include "tests/engine/palettes/grids/grid_text.h"

namespace
{

class Grids : public testing::Test
{
protected:
    Grids()
    {
        spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_CYAN}, {ATTRIB_MAGENTA}});
        bar = make_personality(
            "Acme", "Bar",
            {{ATTRIB_CYAN, 1}, {ATTRIB_CYAN, 2, CHAN_INDEPENDENT}, {ATTRIB_CYAN, 3, CHAN_INDEPENDENT}},
            HEAD_OPTIONS_DUP | HEAD_OPTIONS_RGB);
        bar->matrix_width = 3;
        bar->matrix_height = 1;
    }

    static void place(Personality *type, int heads, int start = 1, int number = 1)
    {
        for (int i = 0; i < heads; ++i)
            patch_place_head(start + i * type->channel_count, type, number + i);
        rebuildDmxMap();
    }

    static Group *add_group(int id, int heads, int start = 1)
    {
        Group *group = group_table[id] = alloc_group(id, uint32_t(heads));
        // The step of 3 is the channel count of both spot and bar; heads of another size would
        // need other numbers.
        for (int i = 0; i < heads; ++i)
            group->heads[i] = uint32_t(start + i * 3);
        return group;
    }

    static Grid *add_grid(int id, int width, int height, uint32_t flags = 0)
    {
        Grid *grid = grid_table[id] = alloc_grid(id, uint32_t(width), uint32_t(height), uint32_t(height));
        grid->flags |= flags;
        return grid;
    }

    EmptyPatch patch;
    Personality *spot;
    Personality *bar;
};

} // namespace

TEST_F(Grids, CellsFindTheChannelsOfTheirHead)
{
    place(spot, 2);
    place(make_personality("Acme", "Scroller", {{ATTRIB_COL1}, {ATTRIB_PAN}}), 1, 101, 50);
    place(make_personality("Acme", "Mover", {{ATTRIB_PAN}}), 1, 111, 51);
    Grid *grid = add_grid(1, 2, 2);
    // Head 2 starts at channel 4, so its intensity is 4 and its cyan, kept as red, is 5.
    EXPECT_TRUE(grid_set_cell(grid, 0, 2, 0, 0, 90, 0));
    EXPECT_EQ(grid->cells[0].intensity, 4u);
    EXPECT_EQ(grid->cells[0].red, 5u);
    EXPECT_EQ(grid->cells[0].rotation, 90);
    // A head without mixed colours gives the channel of its colour wheel as red, marked by
    // CELL_WHEEL. One without intensity gives its own first channel, marked by
    // CELL_INTENSITY_FROM_NUMBER.
    EXPECT_TRUE(grid_set_cell(grid, 1, 50, 0, 0, 0, 0));
    EXPECT_EQ(grid->cells[1].red, 101u);
    EXPECT_TRUE(grid->cells[1].flags & CELL_WHEEL);
    EXPECT_TRUE(grid_set_cell(grid, 2, 51, 0, 0, 0, 0));
    EXPECT_EQ(grid->cells[2].intensity, 111u);
    EXPECT_TRUE(grid->cells[2].flags & CELL_INTENSITY_FROM_NUMBER);

    EXPECT_FALSE(grid_set_cell(grid, 3, 99, 0, 0, 0, 0)) << "no such head";
    EXPECT_FALSE(grid_set_cell(grid, 3, UINT32_MAX, 0, 0, 0, 0));
    EXPECT_FALSE(grid_set_cell(grid, 4, 2, 0, 0, 0, 0));
    EXPECT_FALSE(grid_set_cell(grid, 3, 5001, 0, 0, 0, CELL_GROUP));
    add_group(1, 1);
    // Grid 101 belongs to group 1, which holds just the head at channel 1, so the one at channel 4
    // is turned away.
    EXPECT_FALSE(grid_cell_set_head(add_grid(101, 1, 1), 0, 4, 0, 0, 0));
    EXPECT_STREQ(engine_message_text, "Channel 4 not in group 1");
}

TEST_F(Grids, CellsFollowTheirHeads)
{
    place(spot, 3);
    Grid *grid = add_grid(1, 3, 1);
    for (int i = 0; i < 3; ++i)
        grid_set_cell(grid, i, uint32_t(1 + i), 0, 0, 0, 0);
    // Head 2 moves, head 3 goes and head 1 becomes 77, and the cells have to follow without being
    // set again. With head 2 at channel 201, its cyan is at 202.
    ASSERT_TRUE(patch_move_head(4, 201, MOVE_ASIDE));
    patch_unpatch_head(7, 1);
    head_set_number(1, 77, 1);
    rebuildDmxMap();
    EXPECT_EQ(text_of(grid), "77 2 .");
    EXPECT_EQ(grid->cells[1].red, 202u);
}

TEST_F(Grids, ElementsSpreadAroundTheirAnchor)
{
    place(bar, 2);
    Grid *grid = add_grid(1, 4, 3, GRID_ELEMENTS);
    // Cell 5 is column 1 of the middle row and gets element 2 of head 1, so elements 1 and 3 go to
    // its left and right. Cell 11 is the last corner: element 1 of head 2 stays there, and its
    // other elements would fall outside the grid.
    grid_set_cell(grid, 5, 1, 2, 2, 0, 0);
    grid_set_cell(grid, 11, 2, 4, 1, 90, 0);
    grid_refresh(grid);
    EXPECT_EQ(text_of(grid), ". . . ./1.1 1.2 1.3 ./. . . 2.1") << "what doesn't fit is left out";
    EXPECT_EQ(grid->matrix_width, 3);
    grid_refresh(grid);
    EXPECT_EQ(text_of(grid), ". . . ./1.1 1.2 1.3 ./. . . 2.1") << "the same again";
    // Collapsing leaves the first element of a head where it stood, which is column 0 for head 1
    // and not the cell that was set.
    grid_collapse_elements(grid);
    EXPECT_EQ(text_of(grid), ". . . ./1.1 . . ./. . . 2.1");
}

TEST_F(Grids, GroupsHaveGridsOfTheirHeads)
{
    place(spot, 12);
    // The sizes fit a width of the rounded square root and as many rows as the heads then need: 7
    // heads have a root of 2.65, so 3 columns and 3 rows; 10 have 3.16, so 3 columns and 4 rows.
    const struct {
        int heads;
        int width;
        int height;
    } cases[] = {{1, 1, 1}, {4, 2, 2}, {5, 2, 3}, {7, 3, 3}, {10, 3, 4}, {12, 3, 4}};
    for (const auto &row : cases) {
        add_group(1, row.heads);
        EXPECT_TRUE(group_grid_build(1, GROUP_GRID_REBUILD));
        EXPECT_EQ(grid_table[101]->width, row.width) << row.heads;
        EXPECT_EQ(grid_table[101]->height, row.height) << row.heads;
    }
    add_group(1, 0);
    EXPECT_FALSE(group_grid_build(1, GROUP_GRID_REBUILD));
    EXPECT_FALSE(group_grid_build(5001, GROUP_GRID_BUILD));
    group_grids_build_all(0);
    EXPECT_FALSE(grid_table[102]);
}

TEST_F(Grids, EditedGroupGridsKeepTheirLayout)
{
    place(spot, 6);
    add_group(1, 3);
    group_grid_build(1, GROUP_GRID_BUILD);
    Grid *grid = grid_table[101];
    EXPECT_EQ(text_of(grid), "1 2/3 .");
    grid_clear_cell(grid, 1);
    grid_set_cell(grid, 3, 2, 0, 0, 0, 0); // somebody moves a head
    // The group is now heads 6 2 3 4 5. A plain build keeps the edited grid and just takes out
    // head 1, which has left the group. Adding heads then appends 6, 4 and 5 in new rows and
    // leaves the gaps free.
    Group *group = add_group(1, 5);
    group->heads[0] = 16; // head 6 in place of head 1
    EXPECT_FALSE(group_grid_build(1, GROUP_GRID_BUILD));
    EXPECT_EQ(text_of(grid_table[101]), ". ./3 2");
    EXPECT_TRUE(group_grid_build(1, GROUP_GRID_ADD_HEADS));
    EXPECT_EQ(text_of(grid_table[101]), ". ./3 2/6 4/5 .");

    Group *derived = add_group(2, 1, 7);
    derived->flags = GROUP_DERIVED;
    derived->source_group = 1;
    EXPECT_TRUE(group_grid_build(2, GROUP_GRID_BUILD));
    EXPECT_EQ(text_of(grid_table[102]), "3") << "its part of the other, without the gaps";
}

TEST_F(Grids, GroupsOfBarsShowTheirElements)
{
    place(bar, 2);
    Group *group = add_group(1, 2);
    group_grid_build(1, GROUP_GRID_BUILD);
    EXPECT_EQ(text_of(grid_table[101]), "1.1 1.2 1.3/2.1 2.2 2.3");
    group->element_selection = alloc_head_elements(4);
    group->element_selection_count = 4;
    // Entry 0 is no element, so this picks elements 1 and 3. The group has a grid already, so the
    // change takes a rebuild, which closes the gap of element 2.
    group->element_selection[1] = group->element_selection[3] = 1;
    group_grid_build(1, GROUP_GRID_REBUILD);
    EXPECT_EQ(text_of(grid_table[101]), "1.1 1.3/2.1 2.3");
}

TEST_F(Grids, SelectingByCell)
{
    place(spot, 3);
    add_group(1, 2);
    Grid *grid = add_grid(1, 3, 1);
    grid_set_cell(grid, 0, 3, 0, 0, 0, 0);
    grid_set_cell(grid, 1, 1, 0, 0, 0, CELL_GROUP);
    EXPECT_TRUE(grid_cell_select(grid, 0, 0));
    EXPECT_TRUE(head_table[7].state & STATE_SELECTED);
    EXPECT_TRUE(grid_cell_select(grid, 1, 0));
    EXPECT_TRUE(head_table[4].state & STATE_SELECTED);
    EXPECT_FALSE(grid_cell_select(grid, 3, 0));
    // Head 3 was selected through this cell before; picking it once more ends with it unselected.
    EXPECT_TRUE(grid_cell_select_head(grid, 0, 0, 0));
    EXPECT_FALSE(head_table[7].state & STATE_SELECTED);
    EXPECT_FALSE(grid_cell_select_head(grid, 1, 1, 0)) << "no head";
}

TEST(GridColours, OfWheels)
{
    EmptyPatch patch;
    Fixture scroller("Acme", "Scroller");
    scroller.channel("Colour", ATTRIB_COL1)
        .range("Amber", 0, 9)
        .range("uv blue", 10, 19)
        .range("Open", 20, 29);
    patch_place_head(1, scroller, 1);
    uint8_t levels[8] = {};
    // Blue is in the high byte and red in the low one: amber, 0x008CFF, is red 255, green 140,
    // blue 0. A level outside the named ranges, such as 99, gives white.
    const struct {
        uint8_t level;
        uint32_t colour;
    } cases[] = {{5, 0x008CFF}, {15, 0x82004B}, {25, 0xFFFFFF}, {99, 0xFFFFFF}};
    for (const auto &row : cases) {
        levels[5] = row.level;
        EXPECT_EQ(grid_wheel_colour(levels, 1), row.colour) << int(row.level);
    }
}
