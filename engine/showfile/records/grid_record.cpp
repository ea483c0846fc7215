/*
 * Reads and writes grids as 'R' records: a header, the cells row by row, then closing fields that
 * depend on the version of the file. Templates shared by reader and writer keep the field order
 * the same in both directions. Reading checks the header, collects the cells, allocates the grid
 * for the rows that really arrived, adapts old files and reads the closing fields. The grid enters
 * the table last. Heads and groups must be loaded before, since channels and group grids are
 * checked against them.
 */
#include "engine/showfile/records/grid_record.h"

#include <vector>

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/palettes/grids/grid_rows.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/heads/heads.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/show/settings/settings.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr int extra_colours_in_cells_until = 109; // from FV_KESTO_EXTRA_GRID_COLOURS on
constexpr uint32_t has_media_file = 0x20000;      // in Grid::change_flags

// ---- Cells ----

template <typename Fields, typename Channel> void channel_field(Fields &fields, Channel &channel)
{
    fields.shortest_hex(channel);
    if constexpr (Fields::reading)
        if (!chan_valid(channel))
            channel = 0;
}

template <typename Fields, typename Cell> void extra_colour_fields(Fields &fields, Cell &cell)
{
    channel_field(fields, cell.amber);
    channel_field(fields, cell.white);
    channel_field(fields, cell.uv);
    channel_field(fields, cell.spare);
}

template <typename Fields, typename Cell> void cell_fields(Fields &fields, Cell &cell)
{
    fields.shortest_hex(cell.value);
    channel_field(fields, cell.red);
    channel_field(fields, cell.green);
    channel_field(fields, cell.blue);
    channel_field(fields, cell.intensity);
    fields.shortest_hex(cell.flags);
    // Only files in this range of versions have the extra colours in the cell's line. The writer
    // puts them behind all cells instead, in closing_fields.
    if constexpr (Fields::reading)
        if (fields.since(FV_KESTO_EXTRA_GRID_COLOURS) && show_file_version <= extra_colours_in_cells_until)
            extra_colour_fields(fields, cell);
    fields.line_end();
}

uint32_t largest_value(uint32_t kind)
{
    // The largest numbers in cells that hold no head. Group cells are used; the other three kinds are only
    // kept in the file.
    constexpr struct {
        uint32_t kind, largest;
    } limits[] = {{CELL_GROUP, GROUP_MAX}, {0x100, 500}, {0x400, 1000}, {0x200, UINT32_MAX}};
    // The first match wins, so a cell with both CELL_GROUP and 0x100 is limited to GROUP_MAX.
    // UINT32_MAX leaves the value as it is.
    for (const auto &limit : limits)
        if (kind & limit.kind)
            return limit.largest;
    return HEAD_NUMBER_MAX;
}

// Goes through the cells row by row, the order in which they are stored: with width 5, row 2 and
// column 3 give cell 13.
template <typename Fields, typename AnyGrid, typename Each>
void each_cell(Fields &fields, AnyGrid &grid, Each each)
{
    for (int row = 0; row < grid.height && fields.more(); ++row) {
        for (int column = 0; column < grid.width && fields.more(); ++column)
            each(grid.cells[row * grid.width + column]);
        fields.line_end();
    }
}

// ---- Positions ----

template <typename Fields, typename Position> void position_fields(Fields &fields, Position &position)
{
    fields.hex(position.reserved);
    fields.number(position.x);
    fields.number(position.y);
    fields.number(position.size);
    fields.number(position.rotation);
    fields.line_end();
}

// A grid has a position for every cell or none at all; without positions only the count 0 is
// written.
void positions_field(FieldWriter &fields, const Grid &grid)
{
    const uint32_t count = grid.positions ? uint32_t(grid.width) * grid.height : 0;
    fields.hex(count, count ? 8 : 1);
    if (count)
        fields.line_end();
    for (uint32_t i = 0; i < count; ++i)
        position_fields(fields, grid.positions[i]);
}

// The array is sized by the grid's cells, not by the count in the file. A 4 by 3 grid with 14
// positions keeps 12 and reads two into `dropped`. The same happens to all of them when no array
// could be had, so the fields behind them are still found.
void positions_field(FieldReader &fields, Grid &grid)
{
    const uint32_t cells = uint32_t(grid.width) * grid.height;
    uint32_t count = 0;
    fields.hex(count);
    if (count)
        grid.positions = alloc_grid_positions(cells);
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        GridPos dropped = {};
        position_fields(fields, grid.positions && i < cells ? grid.positions[i] : dropped);
    }
}

// ---- What follows the cells ----

template <typename Fields, typename AnyGrid> void closing_fields(Fields &fields, AnyGrid &grid)
{
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(grid.stored_value);
    fields.line_end();
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(grid.change_count);
    fields.line_end();
    if (fields.since(FV_KESTO_GRID_DIR))
        each_cell(fields, grid, [&](auto &cell) { fields.hex(cell.rotation); });
    if (fields.since(FV_KESTO_GRID_DEPTH))
        for (auto &setting : grid.settings)
            fields.hex(setting);
    if (fields.since(FV_KESTO_VENDREL_PIXELMAP)) {
        fields.hex(grid.media_setting);
        for (auto &value : grid.media_values)
            fields.number(value);
    }
    fields.line_end();
    if (fields.since(FV_KESTO_PERSON_ELEMENTS)) {
        for (auto &value : grid.area)
            fields.number(value);
        positions_field(fields, grid);
    }
    if (fields.since(FV_KESTO_PF_PARAMS))
        fields.text(grid.media_file, rf_field_size - 1);
    // The writer stores this 1 as it is, while the reader replaces it with the file's value. Older
    // files have neither the field nor the block of colours.
    uint32_t has_extra_colours = 1;
    if (fields.since(FV_KESTO_OUTPUT_GRID_DATA_FIX))
        fields.shortest_hex(has_extra_colours);
    else
        has_extra_colours = 0;
    if (has_extra_colours)
        each_cell(fields, grid, [&](auto &cell) {
            extra_colour_fields(fields, cell);
            fields.line_end();
        });
}

// ---- Reading ----

// Reads the cells. A damaged record ends early, and its grid with it, however large it says it is.
std::vector<GridCell> read_cells(FieldReader &fields, int width, int height)
{
    std::vector<GridCell> cells;
    for (int64_t i = 0; i < int64_t(width) * height && fields.more(); ++i) {
        GridCell cell = {};
        cell_fields(fields, cell);
        // The limit depends on the flags, so it can be applied only once the whole cell has been
        // read.
        cell.value = std::min(cell.value, largest_value(cell.flags));
        cells.push_back(cell);
    }
    return cells;
}

// Adapts flags and values of older versions. It needs the file's flags in the grid already, and
// show_grid_mode as it should apply to this show, because that picks one of the two flags.
void mend_old_grid(Grid &grid)
{
    constexpr uint32_t unused_before_pixel_maps = 0x8;
    if (show_file_version < FV_KESTO_GRID_COLOUR_GRADE)
        grid.flags |= show_grid_mode == 1 ? 0x8000 : 0x10000;
    if (show_file_version >= FV_KESTO_VENDREL_PIXELMAP)
        return;
    grid.flags &= ~unused_before_pixel_maps;
    std::fill(std::begin(grid.media_values) + 2, std::end(grid.media_values), 1.0f);
}

// Finds a cell's element from the head's channels, as the record doesn't have it.
void find_element(GridCell &cell)
{
    constexpr uint32_t element_cell = CELL_USED | CELL_ELEMENT;
    // Goes on only when both element_cell bits are set, no other bit of CELL_KINDS is, and the
    // element isn't known yet.
    if ((cell.flags & (element_cell | CELL_KINDS)) != element_cell || cell.element)
        return;
    if (const int channel = grid_cell_first_head(&cell))
        cell.element = head_table[channel].element;
}

} // namespace

int show_read_grid(FILE *file, int keep_ids, int replace)
{
    FieldReader fields(file);
    uint16_t id = 0, width = 0, height = 0;
    char name[sizeof Grid::name];
    uint32_t flags = 0;
    fields.hex(id);
    fields.text(name);
    fields.hex(flags);
    fields.hex(width);
    fields.hex(height);
    if (id > GRID_MAX) {
        rf_report_error("Grid ID out of range");
        return 0;
    }
    // Grids above USER_GRIDS belong to groups: USER_GRIDS + 7 is the grid of group 7. Without its
    // group the grid is skipped, which isn't an error.
    if (id > USER_GRIDS && !group_table[id - USER_GRIDS])
        return 1;
    if (grid_table[id] && keep_ids && !replace) {
        rf_report_error("Grid already allocated");
        return 0;
    }
    // The product is made in 64 bits, as two 16-bit sizes can overflow an int.
    if (int64_t(width) * height > GRID_MAX_CELLS) {
        rf_report_error("Grid size too big");
        return 0;
    }
    snprintf(load_progress_text, sizeof load_progress_text, "Loaded Grid G%i", id);

    const std::vector<GridCell> cells = read_cells(fields, width, height);
    // Keeps only the rows that arrived, rounded up: 25 cells at width 10 give (25 + 9) / 10 = 3
    // rows. The height can't grow, as at most width * height cells are read. Width 0 is left out
    // because of the division.
    if (width)
        height = uint16_t((cells.size() + width - 1) / width);
    Grid *grid = alloc_grid(id, width, height, height);
    if (!grid)
        return 0;
    std::copy(cells.begin(), cells.end(), grid->cells);
    std::copy(std::begin(name), std::end(name), grid->name);
    grid->flags = flags;
    mend_old_grid(*grid);
    closing_fields(fields, *grid);
    grid->change_count = std::max(grid->change_count, 1u);
    // Runs after closing_fields, when channels that stand behind the cells have been read too.
    for (size_t i = 0; i < cells.size(); ++i)
        find_element(grid->cells[i]);
    if (grid->media_file[0])
        grid->change_flags |= has_media_file;
    // From here on other code can find the grid through the table, so this comes after everything
    // else is filled in.
    grid_store(id, grid);
    return 1;
}

// ---- Writing ----

int show_write_grid(FILE *file, int id)
{
    const Grid *grid = id >= 0 && id <= GRID_MAX ? grid_table[id] : nullptr;
    // Here 0 means that nothing was written, because the grid is missing or has no cells.
    if (!grid || !grid->width || !grid->height)
        return 0;
    FieldWriter fields(file);
    fields.put("R,");
    fields.hex(uint16_t(id));
    fields.text(grid->name);
    fields.hex(grid->flags);
    fields.hex(grid->width);
    fields.hex(grid->height);
    fields.line_end();
    for (int i = 0; i < grid->width * grid->height; ++i)
        cell_fields(fields, grid->cells[i]);
    closing_fields(fields, *grid);
    fields.end_record();
    return 1;
}

int show_write_grids(FILE *file)
{
    // Runs past USER_GRIDS up to GRID_MAX, so the grids of groups are written as well.
    for (int id = 0; id <= GRID_MAX; ++id)
        show_write_grid(file, id);
    return 1;
}
