/*
 * Reads a grid from a CSV file and writes one to it. Reading goes in two steps: the whole file is
 * first parsed into a CsvGrid, and only when that succeeds is the grid emptied and filled cell by
 * cell, so a bad file leaves the old grid alone. Writing goes through a ReplaceFile, whose finish
 * gives the result.
 */
#include <QFile>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/text.h"
#include "engine/palettes/grids/grid_files.h"
#include "engine/palettes/grids/grid_rows.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// Allows 16 bytes for a cell on average, and is checked before the file is read into memory.
constexpr qint64 largest_csv = 16 * GRID_MAX_CELLS; // bytes

struct CsvCell {
    int column;
    int row;
    uint32_t number;
    int element;
};

// The width is that of the longest row. The height counts the rows read so far, so during reading
// it is also the index of the current row.
struct CsvGrid {
    int width = 0;
    int height = 0;
    std::vector<CsvCell> cells; // the fields that hold a number
};

// In decimal, also with zeros in front: the export of the patch writes head 10 as "0010".
void read_csv_field(const QString &cell, int column, CsvGrid &grid)
{
    const QByteArray field = cell.toUtf8();
    char *end = nullptr;
    const long number = strtol(field.constData(), &end, 10);
    if (end == field.constData())
        return;
    const long element = *end == '.' ? strtol(end + 1, nullptr, 10) : 0;
    // A number or element out of range turns the field into 0, which leaves its cell empty. Such a
    // field is still kept, so a file of zeros is a valid grid, while one without any number is
    // refused.
    const bool usable = number >= 1 && number <= HEAD_NUMBER_MAX && element >= 0 && element <= UINT16_MAX;
    grid.cells.push_back({column, grid.height, usable ? uint32_t(number) : 0, usable ? int(element) : 0});
}

bool read_csv_grid(QFile &file, CsvGrid &grid)
{
    if (file.size() > largest_csv)
        return false;
    QString text = text_decode(file.readAll());
    // The replacement below works on line ends, so the last line needs one too.
    if (!text.endsWith('\n'))
        text += '\n';
    // An empty last cell counts as a column, but not the one behind a separator at the very end.
    text.replace(';', ',').replace("\n", ",\n");
    for (const CsvRecord &row : csv_read(text, ',')) {
        grid.width = std::max(grid.width, int(row.cells.size()));
        if (!grid_size_valid(grid.width, grid.height + 1))
            return false;
        int column = 0;
        for (const QString &cell : row.cells)
            read_csv_field(cell, column++, grid);
        ++grid.height;
    }
    return !grid.cells.empty();
}

void set_csv_cell(Grid &grid, const CsvCell &field)
{
    const int index = field.row * grid.width + field.column;
    if (!field.number || !grid_set_cell(&grid, index, field.number, 0, field.element, 0, 0))
        return;
    // In such a grid "12" and "12.1" both lose the flag, while "12.2" keeps what grid_set_cell
    // gave it.
    if ((grid.flags & GRID_ELEMENTS) && !(grid.flags & GRID_CSV_ELEMENTS) && field.element < 2)
        grid.cells[index].flags &= ~CELL_ELEMENT;
}

} // namespace

int grid_read_csv(int id, const char *path)
{
    QFile file(path ? QString::fromUtf8(path) : datadir_show_file(QString("grid%1.csv").arg(id)));
    if (!grid_id_valid(id) || !file.open(QIODevice::ReadOnly))
        return 0;
    CsvGrid read;
    if (!read_csv_grid(file, read)) {
        host_log_debug("%s holds no grid, or one that is too large", qUtf8Printable(file.fileName()));
        return 0;
    }
    Grid *grid = grid_emptied(id, read.width, read.height);
    if (!grid)
        return 0;
    // The fields name heads by number only, so the map of numbers must be up to date before the
    // cells are set.
    patch_build_head_number_map();
    for (const CsvCell &field : read.cells)
        set_csv_cell(*grid, field);
    grid_store_from_file(grid);
    return 1;
}

int grid_write_csv(int id, const char *path)
{
    const Grid *grid = grid_by_id(id);
    if (!grid || !path || grid_cells(grid).empty())
        return 0;
    ReplaceFile file(QString::fromUtf8(path));
    if (!file.stream())
        return 0;
    int written = 0;
    for (const GridCell &cell : grid_cells(grid)) {
        fprintf(file.stream(), "%u", cell.value);
        const HeadRecord *record = head_patched_record(cell.red ? cell.red : cell.intensity);
        if (record && record->element)
            fprintf(file.stream(), ".%i", record->element);
        // With a width of 3, cells 1 and 2 are followed by a comma and cell 3 by a line end.
        fputc(++written % grid->width ? ',' : '\n', file.stream());
    }
    return file.finish();
}
