// Writing a grid as a project of the LED mapper.

#include <QString>
#include <cstdio>
#include <map>
#include <set>

#include "engine/console/exchange/led_fixture.h"
#include "engine/palettes/grids/grid_files.h"
#include "engine/palettes/grids/mapper_writer.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// Gives null for a cell with any bit of CELL_KINDS set, without looking its content up as a head.
// The callers take null as a cell to pass over.
const HeadRecord *head_in_cell(const GridCell &cell)
{
    return cell.flags & CELL_KINDS ? nullptr : head_patched_record(grid_cell_first_head(&cell));
}

// Gives the types that the mapper can show.
std::set<const Personality *> write_fixture_library(FILE *file, const Grid &grid)
{
    std::set<const Personality *> types;
    // The types are gathered in a set first, so each is written once, however many cells hold
    // heads of it.
    for (const GridCell &cell : grid_cells(&grid))
        if (const HeadRecord *head = head_in_cell(cell))
            types.insert(head->personality);
    fputs("<LEDFixtureLibrary>\n", file);
    // Goes through the list of types rather than the set, so the library keeps the order of the
    // list. A type that can't be exported leaves the set, and write_mapping then passes over its
    // heads: no head names a type that the library lacks.
    for (Personality *type = personalities; type; type = type->next)
        if (types.count(type) && !pers_export_led_fixture(file, type, nullptr))
            types.erase(type);
    fputs("</LEDFixtureLibrary>\n", file);
    return types;
}

// Gives the place and size as fractions of the grid, with x and y at the centre. In a grid 10 wide
// and 5 high, cell 23 is column 3 of row 2, so its corner is 0.3, 0.4. A head of one element is
// 0.1 by 0.2 in size there, and its centre is 0.35, 0.5.
VideoArea video_area(const Grid &grid, int cell, const Personality &type)
{
    const ElementMatrix matrix =
        type.options & HEAD_OPTIONS_DUP ? grid_person_matrix(&type) : ElementMatrix();
    VideoArea area = {double(cell % grid.width) / grid.width, double(cell / grid.width) / grid.height,
                      double(std::max(matrix.width, 1)) / grid.width,
                      double(std::max(matrix.height, 1)) / grid.height, double(grid.cells[cell].rotation)};
    // Stored positions replace the place and rotation from the cell, and scale its size. The shift
    // to the centre comes after this, as it needs the scaled size.
    if ((grid.flags & GRID_MAPPER_POSITIONS) && grid.positions) {
        const GridPos &position = grid.positions[cell];
        area = {position.x, position.y, area.width * position.size, area.height * position.size,
                position.rotation};
    }
    area.x += area.width / 2;
    area.y += area.height / 2;
    return area;
}

// The mapper places a head as a whole, so the cell of its lowest element stands for all that it has.
std::map<uint32_t, int> lowest_elements(const Grid &grid)
{
    std::map<uint32_t, int> lowest;
    for (const GridCell &cell : grid_cells(&grid))
        if (const HeadRecord *head = cell.flags & CELL_SPREAD ? nullptr : head_in_cell(cell)) {
            // All elements of a head share the key head_start. The first cell sets the value and
            // later ones can only lower it: elements 3, 1, 2 give 3, 1, 1.
            int &element = lowest.try_emplace(head->head_start, cell.element).first->second;
            element = std::min<int>(element, cell.element);
        }
    return lowest;
}

void write_mapping(FILE *file, const Grid &grid, const std::set<const Personality *> &types)
{
    mapper_begin_mapping(file);
    const std::map<uint32_t, int> lowest = lowest_elements(grid);
    for (int i = 0; i < int(grid_cells(&grid).size()); ++i) {
        const GridCell &cell = grid.cells[i];
        const HeadRecord *head = cell.flags & CELL_SPREAD ? nullptr : head_in_cell(cell);
        // The call of at() finds an entry for every head that gets here, because lowest_elements
        // chooses its cells by the same test. Keep the two tests alike.
        if (head && types.count(head->personality) && cell.element == lowest.at(head->head_start))
            mapper_write_head(file, *head,
                              QString("%1 %2").arg(head->personality->short_name, head->personality->mode),
                              video_area(grid, i, *head->personality));
    }
    fputs("</Mapping>\n", file);
}

} // namespace

int grid_export_lmp(int id)
{
    const Grid *grid = grid_by_id(id);
    if (!grid || grid_cells(grid).empty())
        return 0;
    const QString path = datadir_show_file(QString("grid%1.lmp").arg(id));
    // The library is written while the arguments are evaluated, so it stands before the mapping in
    // the file, and write_mapping gets the finished set of types.
    return mapper_write_project(
        path, [grid](FILE *file) { write_mapping(file, *grid, write_fixture_library(file, *grid)); });
}
