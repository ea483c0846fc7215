// Filling and editing grids, and their files.
#include <QProcess>
#include <QRegularExpression>
#include <cmath>
#include <gmock/gmock.h>

#include "engine/palettes/grids/grid_editing.h"
#include "engine/palettes/grids/grid_files.h"
#include "engine/palettes/grids/grid_filling.h"
#include "engine/palettes/grids/grid_rows.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/universes.h"
#include "tests/engine/palettes/grids/grid_text.h"
#include "tests/support/messages.h"
#include "tests/support/rig.h"

using testing::ElementsAre;

namespace
{

// The fixture gives each test a patch and a data folder. Tests build grids with make(), or from
// text with read() and import(), and then compare the whole layout as one string from text_of().
class GridWork : public testing::Test, public Rig
{
protected:
    GridWork() { uni_setup_flags[0] = UF_ARTNET_OUT; }

    // Starts from an empty grid even if the id was in use, because the old one is deleted first.
    // The flags are added to those that grid_resize() has set. The pointer belongs to grid_table
    // and is fetched after the resize.
    static Grid *make(int id, int width, int height, uint32_t flags = 0)
    {
        grid_delete(id);
        EXPECT_TRUE(grid_resize(id, width, height));
        grid_table[id]->flags |= flags;
        return grid_table[id];
    }

    // Goes through a real file, so the reader's handling of bytes, line ends and quotes is tested
    // too. The result is nonzero on success.
    int read(int id, const QByteArray &csv) const
    {
        data.write("grid.csv", csv);
        return grid_read_csv(id, qPrintable(data.path("grid.csv")));
    }

    int import(int id, const QByteArray &project) const
    {
        data.write("project.lmp", project);
        return grid_import_lmp(id, qPrintable(data.path("project.lmp")));
    }

    // Eight cells in two rows, wired there and back, and turned upright beside a par.
    void lay_out_batten()
    {
        // The par is patched first and becomes head 1, and the batten becomes head 2. The par
        // fills channels 1 to 5, so the batten starts at 6, which the mapper test looks for.
        patch("LED Par_RGB 5ch");
        const int batten = patch("LED Bar_8 cells 26ch")[0];
        Personality *type = head_table[batten].personality;
        // The shape is set on the personality before the insertion, which reads it to place the
        // cells.
        type->matrix_width = 4;
        type->matrix_height = 2;
        type->matrix_layout = LED_ORDER_TL2RS;
        Grid *grid = make(1, 5, 5, GRID_ELEMENTS);
        // The par already holds the first cell, so the batten, inserted from cell 0, begins in the
        // cell beside it.
        grid_put_head_number(grid, 1, 0, 0);
        select({batten});
        ASSERT_TRUE(grid_insert_selection(grid, 0, 0, 90));
    }
    // Before the turn the elements lie as 1 2 3 4 above 8 7 6 5. Turned by 90 degrees clockwise,
    // each column becomes a row read from the bottom up: 8 1, then 7 2, 6 3 and 5 4.
    static constexpr const char *batten_cells =
        "1 2.8 2.1 . ./. 2.7 2.2 . ./. 2.6 2.3 . ./. 2.5 2.4 . ./. . . . .";

    static Heads named(const char *name) { return members(group_id_named(name)); }
};

} // namespace

TEST_F(GridWork, ATurnedSnakeBattenSurvivesTheCsv)
{
    lay_out_batten();
    EXPECT_EQ(text_of(grid_table[1]), batten_cells);
    ASSERT_TRUE(grid_write_csv(1, qPrintable(data.path("show/grid2.csv"))));
    EXPECT_TRUE(data.read("show/grid2.csv").startsWith("1,2.8,2.1,0,0\n0,2.7,"));
    // With no path given, the reader takes the file that belongs to grid 2, which is the one just
    // written under that name.
    ASSERT_TRUE(grid_read_csv(2, nullptr));
    grid_update_all();
    EXPECT_EQ(text_of(grid_table[2]), batten_cells);

    // Each cell in the file already names its element, as 2.8 does, so reading it with this flag
    // has to give the same layout and not lay out the batten anew from each cell.
    grid_table[1]->flags |= GRID_CSV_ELEMENTS;
    ASSERT_TRUE(read(1, data.read("show/grid2.csv")));
    grid_update_all();
    EXPECT_EQ(text_of(grid_table[1]), batten_cells) << "no element spreads a second time";
}

TEST_F(GridWork, ABattenFromAFileKeepsItsCellsAtAnotherAddress)
{
    lay_out_batten();
    ASSERT_TRUE(grid_write_csv(1, qPrintable(data.path("show/grid2.csv"))));
    make(2, 5, 5, GRID_ELEMENTS | GRID_CSV_ELEMENTS);
    ASSERT_TRUE(grid_read_csv(2, nullptr));
    // The grids refer to the batten by head number and element, so after the move to address 201
    // both must still read the same once the map is rebuilt and the grids are updated.
    ASSERT_TRUE(patch_move_head(head_index_of(2), 201, MOVE_ASIDE));
    rebuildDmxMap();
    grid_update_all();
    for (int id : {1, 2}) {
        EXPECT_EQ(text_of(grid_table[id]), batten_cells) << id;
        EXPECT_GT(grid_table[id]->cells[1].red, 200u);
    }
}

TEST_F(GridWork, ATurnedSnakeBattenSurvivesTheMapper)
{
    lay_out_batten();
    // The second pass exports the grid that the first one imported, so a layout has to survive two
    // trips and not just one.
    for (const int from : {1, 2}) {
        ASSERT_TRUE(grid_export_lmp(from));
        const QString file = QString("show/grid%1.lmp").arg(from);
        EXPECT_EQ(QProcess::execute("xmllint", {"--noout", data.path(file)}), 0);
        // One entry for the par and one for the batten: the eight cells are written as a single
        // element.
        EXPECT_EQ(data.read(file).count("<Element "), 2);
        EXPECT_TRUE(data.read(file).contains("channel=\"6\"")) << "the batten's own address";
        ASSERT_TRUE(import(from + 1, data.read(file)));
        grid_update_all();

        const Grid *grid = grid_table[from + 1];
        // Collects the position of each batten cell by its element. The size check below makes
        // sure that all eight are there before places[1] is used as the origin.
        std::map<int, GridPos> places;
        for (size_t i = 0; i < grid_cells(grid).size(); ++i)
            if (grid->cells[i].value == 2)
                places[grid->cells[i].element] = grid->positions[i];
        ASSERT_EQ(places.size(), 8u);
        for (const auto &[element, place] : places) {
            // One cell is a fifth of the grid's width, hence the factor 5. Elements 1 to 4 go down
            // one column, and 5 to 8 come back up the column to its left: element 5 is at x -1, y
            // 3 and element 8 at x -1, y 0.
            EXPECT_NEAR((place.x - places[1].x) * 5, element <= 4 ? 0 : -1, 1e-3) << element;
            EXPECT_NEAR((place.y - places[1].y) * 5, element <= 4 ? element - 1 : 8 - element, 1e-3)
                << element;
        }
        EXPECT_EQ(grid->cells[0].value, 1u);
        EXPECT_NEAR(grid->positions[0].x, 0, 1e-5) << "the par's corner, like that of a cell";
    }
}

// Each case spoils one detail of a good file. The import must fail with exactly one message and
// leave the old cells as they were.
TEST_F(GridWork, ABadProjectLeavesTheGridAlone)
{
    lay_out_batten();
    ASSERT_TRUE(grid_export_lmp(1));
    const QString good = data.read("show/grid1.lmp");
    // The first pattern lets the dot match line ends, so it cuts off everything after the first
    // element, closing tags included, and the XML is no longer complete.
    const struct {
        const char *pattern, *replacement, *message;
    } cases[] = {
        {"(?s)</Element>\\s*<Element.*", "</Element>", "Unable to read lmp file"},
        {"<center>[^,]*", "<center>nan", "Unable to read lmp file"},
        {"channel=\"\\d+\"", "channel=\"99999999\"", "Unable to match to any patched Heads"},
        {" universe=\"0\"", " universe=\"1\"", "Unable to match to any patched Heads"},
        {"manufacturer=\"", "manufacturer=\"No", "Unable to match to any patched Heads"},
        {"100,100", "0,0", "Unable to create Grid"},
        {"100,100", "65535,65535", "Unable to create Grid"},
        {"100,100", "2,2", "Unable to create Grid"},
    };
    for (const auto &test : cases) {
        EXPECT_FALSE(
            import(1, QString(good).replace(QRegularExpression(test.pattern), test.replacement).toUtf8()));
        EXPECT_THAT(take_messages(), ElementsAre(test.message)) << test.pattern;
        EXPECT_EQ(text_of(grid_table[1]), batten_cells);
    }
    // The second call runs only because the first returns false, so the two messages come in this
    // order.
    EXPECT_FALSE(import(GRID_MAX + 1, good.toUtf8()) || grid_import_lmp(1, "/none"));
    EXPECT_THAT(take_messages(), ElementsAre("Unable to create Grid", "Cannot read file"));
}

TEST_F(GridWork, FieldsOfACsv)
{
    patch("Dimmer", 10);
    // Semicolons separate like commas, and leading zeros are dropped. Text, a negative number, one
    // too large for an integer and 11, which is not patched, all become empty cells. Short rows
    // are filled up to the widest, here three.
    ASSERT_TRUE(read(1, "0010;0008,x\r\n-1,99999999999999999999,11\n2"));
    EXPECT_EQ(text_of(grid_table[1]), "10 8 ./. . ./2 . .");
    // The byte order mark is skipped, a comma inside quotes does not split the field, and the
    // trailing comma makes a fourth column.
    ASSERT_TRUE(read(2, "\xEF\xBB\xBF\"1\",\"Key, left\",\"3\",\r\n\"4\",\r\n"))
        << "as spreadsheets write it";
    EXPECT_EQ(text_of(grid_table[2]), "1 . 3 ./4 . . .");
    for (const QByteArray &bad :
         {QByteArray(), QByteArray("head,name\n"), QByteArray("1") + QByteArray(70000, ',')})
        EXPECT_FALSE(read(1, bad));
    EXPECT_FALSE(read(0, "1") || read(GRID_MAX + 1, "1"));
    // The failed reads have left the contents of the first good one in place.
    EXPECT_EQ(text_of(grid_table[1]), "10 8 ./. . ./2 . .");
}

TEST_F(GridWork, InsertsFromACursor)
{
    patch("Dimmer", 3);
    // By columns, heads 1 and 2 fill the left column and head 3 starts the right one.
    EXPECT_TRUE(grid_insert_selection(make(1, 2, 2), 0, INSERT_BY_COLUMNS, 0));
    EXPECT_EQ(text_of(grid_table[1]), "1 3/2 .");
    // From cell 2 there is room for two heads only. The call reports failure for the third but
    // keeps the two that fitted.
    EXPECT_FALSE(grid_insert_selection(make(1, 2, 2), 2, 0, 0));
    EXPECT_EQ(text_of(grid_table[1]), ". ./1 2");

    const Heads bars = patch("LED Bar_8 cells 26ch", 2);
    uint32_t cursor = 0;
    EXPECT_FALSE(grid_insert_head(make(1, 7, 2), &head_table[bars[0]], &cursor, INSERT_AS_MATRIX, 0));
    // The bar finds no place, and the cursor ends at 7 * 2 = 14, just behind the last cell.
    EXPECT_EQ(cursor, 14u);

    select(bars);
    // Grid 2 must exist before the insertion, since what does not fit in grid 1 continues there:
    // first elements in grid 1, second elements in grid 2.
    make(2, 2, 1);
    EXPECT_TRUE(grid_insert_selection(make(1, 2, 1), 0, INSERT_WHOLE_HEADS, 0));
    EXPECT_EQ(text_of(grid_table[1]) + "|" + text_of(grid_table[2]), "4.1 5.1|4.2 5.2");
    record_group(GROUP_MAX, bars);
    EXPECT_TRUE(grid_insert_selection(make(GRID_MAX, 2, 1), 0, INSERT_WHOLE_HEADS, 0))
        << "no grid follows the last";
}

TEST_F(GridWork, AMultiElementHeadGoesInOnceAndBecomesAGroup)
{
    // The bar has a shutter of its own and three cells, each a head of its own with one intensity
    // channel.
    Personality *cell = make_personality("Acme", "Cell", {{ATTRIB_INTENSITY}});
    Personality *bar = make_personality("Acme", "Bar", {{ATTRIB_SHUT}}, HEAD_OPTIONS_BEFORE);
    bar->element_person = cell;
    bar->element_count = bar->matrix_width = 3;
    bar->element_channels = bar->matrix_height = 1;
    const Heads bars = patch(bar, 2);
    ASSERT_TRUE(grid_insert_selection(make(1, 3, 2, GRID_ELEMENTS), 0, 0, 180));
    const int first = head_elements_start(bars[1]);
    // The half turn reverses each bar, so the first cell of the second row holds the last element
    // of the second bar. The group made from it still lists the elements in ascending order.
    EXPECT_EQ(grid_cell_first_head(&grid_table[1]->cells[3]), first + 2);
    ASSERT_TRUE(grid_make_multi_head_groups(grid_table[1]));
    EXPECT_EQ(group_highest_id(), 2);
    EXPECT_THAT(members(2), ElementsAre(first, first + 1, first + 2));
}

TEST_F(GridWork, AWideWallOfPixelsGetsFurtherRows)
{
    Personality *pixel = make_personality("Acme", "Pixel", {{ATTRIB_INTENSITY}}, HEAD_OPTIONS_REPEAT);
    const Heads pixels = patch(pixel, GRID_MAX_WIDTH + 1);
    record_group(1, pixels);
    ASSERT_TRUE(group_grid_build(1, 0));
    const Grid *grid = grid_table[USER_GRIDS + 1];
    EXPECT_EQ(grid->width, 513);
    EXPECT_EQ(grid->height, 2);
    // The last pixel stands at the end of the first row, although the grid has 513 * 2 = 1026
    // cells and therefore a second row below it.
    EXPECT_EQ(grid_cell_first_head(&grid->cells[512]), pixels.back());
}

TEST_F(GridWork, PanelsMissingHeadsAndGroupsInFiveOrders)
{
    patch("Dimmer", 128);
    grid_fill_blocks(make(1, 8, 16));
    const GridCell *cells = grid_table[1]->cells;
    // The cells are the two ends of row 0, the end of row 7, the start of row 8 and the last cell.
    // Head 65 is at the right end of row 0, so the numbers do not simply run along the rows.
    EXPECT_THAT(
        std::vector({cells[0].value, cells[7].value, cells[63].value, cells[64].value, cells[127].value}),
        ElementsAre(1, 65, 96, 33, 128));

    ASSERT_TRUE(read(2, "1,2,3\n4,5,6\n7,8,9\n"));
    // Head 9 is in the grid already, so only 10 and 11 are added, in cells 9 and 10.
    select({9, 10, 11});
    ASSERT_TRUE(grid_add_missing(2));
    EXPECT_EQ(grid_table[2]->capacity, 4);
    EXPECT_EQ(grid_table[2]->cells[10].value, 11u);

    // Making the groups twice still leaves five, so the second call reuses the first ones.
    ASSERT_TRUE(grid_make_groups(grid_table[2]) && grid_make_groups(grid_table[2]));
    EXPECT_EQ(group_highest_id(), 5);
    // The groups hold the nine heads of the 3 by 3 square without the added 10 and 11. This one
    // goes column by column, and the centre group runs round the edge to the middle. The edge
    // groups take both outer columns or rows first.
    EXPECT_THAT(named("Grid2 horiz"), ElementsAre(1, 4, 7, 2, 5, 8, 3, 6, 9));
    EXPECT_THAT(named("Grid2 vert"), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
    EXPECT_THAT(named("Grid2 centre"), ElementsAre(1, 2, 3, 6, 9, 8, 7, 4, 5));
    EXPECT_THAT(named("Grid2 h edges"), ElementsAre(1, 3, 4, 6, 7, 9, 2, 5, 8));
    EXPECT_THAT(named("Grid2 v edges"), ElementsAre(1, 7, 2, 8, 3, 9, 4, 5, 6));
}

TEST_F(GridWork, WholeGridsAreEditedOrLeftAlone)
{
    patch("Dimmer", 4);
    ASSERT_TRUE(read(1, "0,0,0,0\n0,1,0,2\n0,0,0,0\n0,3,0,4\n"));
    ASSERT_TRUE(grid_copy_to(1, 2));
    // Drops only the empty row and column at the border. The gaps inside stay until empty lines
    // are compacted too, and a second call has nothing to do and returns false.
    EXPECT_TRUE(grid_compact_and_sync(2, COMPACT_TO_RECTANGLE));
    EXPECT_EQ(text_of(grid_table[2]), "1 . 2/. . ./3 . 4");
    EXPECT_FALSE(grid_compact_and_sync(2, COMPACT_TO_RECTANGLE));
    EXPECT_TRUE(grid_compact_and_sync(2, COMPACT_EMPTY_LINES));
    ASSERT_TRUE(grid_resize(2, 3, 1));

    // Every call has to refuse its arguments. The chain goes on only while the results are false,
    // so the first one that succeeds fails the test.
    EXPECT_FALSE(grid_move(9, 2) || grid_move(2, 2) || grid_move(2, GRID_MAX + 1) || grid_copy_to(2, -1) ||
                 grid_resize(2, 70000, 1) || grid_resize(2, 0, 5) || grid_resize(GRID_MAX + 1, 1, 1) ||
                 grid_reserve_cells(2, INT32_MAX) || grid_set_area(2, 0, 0, NAN, 1) ||
                 grid_set_position(2, 3, 0, 0, 0, 0) || grid_set_position(2, 0, NAN, 0, 0, 0));
    ASSERT_TRUE(grid_move(2, 1));
    EXPECT_EQ(text_of(grid_table[1]), "1 2 .");
    EXPECT_FALSE(grid_table[2]);
    // Zero by zero deletes the grid, whereas zero by five was refused above.
    EXPECT_TRUE(grid_resize(1, 0, 0));
    EXPECT_FALSE(grid_table[1]);
}

TEST_F(GridWork, CellsAreSortedByTheirPositions)
{
    patch("Dimmer", 3);
    for (const auto &[fit, sorted] : {std::pair(0, "2 3/1 ."), {1, ". 2/3 1"}}) {
        ASSERT_TRUE(read(1, "1,2\n3,0\n") && grid_spread_positions(1));
        EXPECT_EQ(grid_table[1]->positions[2].y, 0.5f);
        // Head 1 moves from the first cell to the place of the empty fourth one. In reading order
        // the heads are now 2, 3, 1: without fit they are packed from the start, with fit they
        // stay where their positions put them.
        grid_set_position(1, 0, 0.5f, 0.5f, 0, 0);
        ASSERT_TRUE(grid_sort_by_position(1, fit));
        EXPECT_EQ(text_of(grid_table[1]), sorted);
    }
}

TEST_F(GridWork, ADerivedGroupsGridFollowsAnEditOfItsSources)
{
    record_group(1, patch("Dimmer", 4));
    sel_select_group(1);
    sub_selection.part = 1;
    // Every second head from the first gives heads 1 and 3 for group 2.
    sub_selection.step = 2;
    sel_subselect_step();
    group_record(2);
    EXPECT_EQ(text_of(grid_table[USER_GRIDS + 2]), "1/3");
    ASSERT_TRUE(read(USER_GRIDS + 1, "4,3,2,1"));
    group_grids_propagate();
    // Group 2 keeps its heads but takes their order and shape from the new grid of group 1, where
    // 3 comes before 1.
    EXPECT_EQ(text_of(grid_table[USER_GRIDS + 2]), "3 1");
}
