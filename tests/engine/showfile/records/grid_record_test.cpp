/*
 * Writes grids as text records, reads them back and compares the result both as memory and as
 * text. The fixture patches ten heads and builds grids whose cells point into that patch, because
 * the reader checks cell values and channels against it. Further tests feed handwritten records
 * with values out of range, the layouts of older versions and damaged text. Grids land in
 * grid_table, so a test looks there for the outcome and uses the return value only for success.
 */
#include "engine/showfile/records/grid_record.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/patch/patching.h"
#include "engine/show/palettes/grids.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

using testing::HasSubstr;

namespace
{

class GridRecord : public testing::Test
{
protected:
    GridRecord()
    {
        Personality *bar =
            make_personality("Acme", "Bar", {{ATTRIB_INTENSITY, 1}, {ATTRIB_CYAN, 2}}, HEAD_OPTIONS_DUP);
        for (int i = 0; i < 10; ++i)
            patch_place_head(1 + i * 2, bar, 1 + i);
        // The channel map depends on the placed heads, so it is rebuilt after the last of them.
        rebuildDmxMap();
    }

    static Grid *add_grid(int id)
    {
        Grid *grid = alloc_grid(id, 3, 2, 2);
        for (uint32_t i = 0; i < 6; ++i) {
            // The slots run 1, 4, 7 up to 16, and with slot + 1 the highest is 17. That stays
            // within the 20 patched channels, so the reader has no cause to clear one and the grid
            // can come back unchanged.
            const uint32_t slot = 1 + i * 3;
            grid->cells[i] = {
                i + 1, slot, slot + 1, 0, slot, 0, slot, 2, 3, CELL_USED | CELL_RGB, uint16_t(i * 60), 0};
        }
        grid->positions = alloc_grid_positions(6);
        for (uint32_t i = 0; i < 6; ++i)
            grid->positions[i] = {i, 0.5f * float(i), -1.5f, 2, 45};
        grid->flags = 0x80040002;
        grid->settings[0] = 11;
        grid->settings[1] = 12;
        for (int i = 0; i < 4; ++i)
            grid->area[i] = float(i) / 4;
        grid->stored_value = 0xF0000013;
        grid->change_count = 14;
        strcpy(grid->name, "Back wall, left");
        strcpy(grid->media_file, "clips/a, b; c.mov");
        grid->media_setting = 15;
        for (int i = 0; i < 8; ++i)
            grid->media_values[i] = float(i) * 1.25f;
        grid->change_flags = 0x20000; // has a media file
        grid_table[id] = grid;
        return grid;
    }

    // Cells and positions are compared by content: their pointers differ after a read, so they are
    // cleared in the copy and the arrays appended. A grid without positions gives a shorter
    // string, so losing them is noticed too.
    static std::string bytes(const Grid &grid)
    {
        Grid plain = grid;
        plain.cells = nullptr;
        plain.positions = nullptr;
        const size_t cells = size_t(grid.width) * grid.height;
        std::string bytes(reinterpret_cast<char *>(&plain), sizeof plain);
        bytes.append(reinterpret_cast<char *>(grid.cells), cells * sizeof(GridCell));
        if (grid.positions)
            bytes.append(reinterpret_cast<char *>(grid.positions), cells * sizeof(GridPos));
        return bytes;
    }

    static int read(const std::string &record, int version = rf_format_version)
    {
        begin_record(record, version);
        return show_read_grid(nullptr, 0, 1);
    }

    EmptyPatch patch;
};

} // namespace

TEST_F(GridRecord, KeepsEverything)
{
    const std::string before = bytes(*add_grid(100));
    const std::string record = written(show_write_grids);
    ASSERT_EQ(read(record), 1);
    EXPECT_EQ(bytes(*grid_table[100]), before) << record;
    EXPECT_EQ(written(show_write_grids), record);
}

// Checks that a record of 1920 cells is neither cut short nor refused for its width. The mark sits
// in the last cell, which is the first to go missing.
TEST_F(GridRecord, AsWideAsAPicture)
{
    constexpr int width = 1920;
    ASSERT_TRUE(grid_resize(1, width, 1));
    grid_table[1]->cells[width - 1].red = 7;
    ASSERT_EQ(read(written(show_write_grids)), 1) << rf_last_error;
    ASSERT_EQ(grid_table[1]->width, width);
    EXPECT_EQ(grid_table[1]->cells[width - 1].red, 7u);
}

TEST_F(GridRecord, CellsKeepToTheirTables)
{
    // The last field holds the flags, which choose the limit for the value. 1770 is 6000: flags 81
    // bring it down to 5000, 101 to 500 and 401 to 1000, while 201 leaves it. Channel 401 is 1025,
    // which becomes 0, but channel 5 stays.
    const struct {
        const char *cell;
        uint32_t value;
        uint32_t red;
    } cases[] = {
        {"493e0,401,0,0,0,1", 204801, 0}, // head number, and a channel beyond the patch
        {"1770,5,0,0,0,81", 5000, 5},     // group
        {"1770,0,0,0,0,101", 500, 0},     {"1770,0,0,0,0,401", 1000, 0}, {"1770,0,0,0,0,201", 6000, 0},
    };
    for (const auto &row : cases) {
        ASSERT_EQ(read("R,1,\"\",0,1,1," + std::string(row.cell) + ",;"), 1);
        EXPECT_EQ(grid_table[1]->cells[0].value, row.value) << row.cell;
        EXPECT_EQ(grid_table[1]->cells[0].red, row.red) << row.cell;
    }
    // Channel 2 is the second channel of the first Bar, the cyan one, which was made with element
    // 2. The cell takes its element from there, as the record doesn't give one.
    ASSERT_EQ(read("R,1,\"\",0,1,1,1,2,0,0,0,41,;"), 1);
    EXPECT_EQ(grid_table[1]->cells[0].element, 2) << "as its channel";
}

TEST_F(GridRecord, BadRecords)
{
    EXPECT_EQ(read("R,69,\"\",0,1,1,1,;"), 1) << "the grid of a group that isn't there is passed over";
    EXPECT_FALSE(grid_table[0x69]);
    EXPECT_EQ(read("R,13ed,\"\",0,1,1;"), 0);
    EXPECT_THAT(rf_last_error, HasSubstr("Grid ID out of range"));
    EXPECT_EQ(read("R,1,\"\",0,ffff,ffff;"), 0);
    EXPECT_THAT(rf_last_error, HasSubstr("Grid size too big"));
    // Ten by 65535 is accepted as a size, but the record has a single cell. The height follows the
    // cells that were found and ends at 1.
    ASSERT_EQ(read("R,1,\"\",0,a,ffff,1,1,0,0,0,1,;"), 1);
    EXPECT_EQ(grid_table[1]->height, 1) << "no further than the record";
    begin_record("R,1,\"\",0,1,1;");
    EXPECT_EQ(show_read_grid(nullptr, 1, 0), 0);
    EXPECT_THAT(rf_last_error, HasSubstr("Grid already allocated"));
}

TEST_F(GridRecord, OlderFiles)
{
    const std::string cell = "1,1,2,3,4,1,";
    // In a version 73 record flag 8 has to arrive as 0x10000. The media values aren't in such a
    // record, so they take their defaults, such as 1 for the third.
    ASSERT_EQ(read("R,1,\"\",8,1,1," + cell + "9,9,;", 73), 1);
    EXPECT_EQ(grid_table[1]->flags, 0x10000u);
    EXPECT_EQ(grid_table[1]->media_values[1], 0);
    EXPECT_EQ(grid_table[1]->media_values[2], 1);
    // Version 107 has four more values in the cell, here 5 to 8, from amber to spare. Were they
    // taken for fields behind the cell, the 2 would not end up in change_count.
    ASSERT_EQ(read("R,1,\"\",0,1,1," + cell + "5,6,7,8,9,2,;", 107), 1) << "more colours inside the cell";
    EXPECT_EQ(grid_table[1]->cells[0].amber, 5u);
    EXPECT_EQ(grid_table[1]->cells[0].spare, 8u);
    EXPECT_EQ(grid_table[1]->change_count, 2u);
}

TEST_F(GridRecord, DamagedRecordsLeaveGridsThatCanBeUsed)
{
    add_grid(1);
    const std::string record = written(show_write_grids);
    // Each grid that survives is put through the functions that follow its cells into the patch,
    // since a bad channel or size would only do harm there.
    for (const std::string &damaged : damaged_records(record)) {
        read(damaged);
        grid_update_all();
        grid_mark_changed();
        grids_follow_patch();
    }
}
