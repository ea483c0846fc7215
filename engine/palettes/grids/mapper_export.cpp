// Writing a grid as a project of the LED mapper.

#include <QString>
#include <cstdio>
#include <map>
#include <set>

#include "engine/dmxnet/universes.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/grid_files.h"
#include "engine/palettes/grids/grids.h"
#include "engine/patch/head_records.h"
#include "engine/personality/exchange/led_fixture.h"
#include "engine/showfile/data_dir.h"

namespace
{

// In fractions of the mapping's area.
struct VideoArea {
    double x, y; // of the centre
    double width, height;
    double rotation;
};

// Gives null for a cell with a bit of CELL_KINDS set and otherwise whatever head_patched_record
// finds, so callers test the result before they use it.
const HeadRecord *head_in_cell(const GridCell &cell)
{
    return cell.flags & CELL_KINDS ? nullptr : head_patched_record(grid_cell_first_head(&cell));
}

// Gives the types that the mapper can show.
std::set<const Personality *> write_fixture_library(FILE *file, const Grid &grid)
{
    // A set, because many cells can show heads of the same type and the library needs one entry
    // for each type.
    std::set<const Personality *> types;
    for (const GridCell &cell : grid_cells(&grid))
        if (const HeadRecord *head = head_in_cell(cell))
            types.insert(head->personality);
    fputs("<LEDFixtureLibrary>\n", file);
    // The walk goes over the list of loaded types and not over the set, so erasing from the set
    // can't upset a running iterator. A type that can't be exported leaves the set, and
    // write_mapping then passes over its heads, which would otherwise name a fixture that the
    // library lacks.
    for (Personality *type = personalities; type; type = type->next)
        if (types.count(type) && !pers_export_led_fixture(file, type, nullptr))
            types.erase(type);
    fputs("</LEDFixtureLibrary>\n", file);
    return types;
}

// Works out the first corner and the size, then moves from the corner to the centre. In a grid of
// 10 by 5 cells, cell 23 lies in column 3 and row 2. A head of one cell there has its corner at
// 0.3, 0.4 and a size of 0.1 by 0.2, so its centre is 0.35, 0.5.
VideoArea video_area(const Grid &grid, int cell, const Personality &type)
{
    const ElementMatrix matrix =
        type.options & HEAD_OPTIONS_DUP ? grid_person_matrix(&type) : ElementMatrix();
    // A matrix without a size still has to cover one cell, or the head would get an area of no
    // width.
    VideoArea area = {double(cell % grid.width) / grid.width, double(cell / grid.width) / grid.height,
                      double(std::max(matrix.width, 1)) / grid.width,
                      double(std::max(matrix.height, 1)) / grid.height, double(grid.cells[cell].rotation)};
    // Stored positions win over the place in the grid. They are corners too, already in fractions,
    // and their size multiplies that of the cells: size 4 for a single cell in 100 columns gives a
    // width of 0.04.
    if ((grid.flags & GRID_MAPPER_POSITIONS) && grid.positions) {
        const GridPos &position = grid.positions[cell];
        area = {position.x, position.y, area.width * position.size, area.height * position.size,
                position.rotation};
    }
    // Both cases above leave the first corner in x and y, while the file wants the centre.
    area.x += area.width / 2;
    area.y += area.height / 2;
    return area;
}

void write_mapped_head(FILE *file, const HeadRecord &head, const VideoArea &area)
{
    // Names go into XML attributes, so quotes, ampersands and angle brackets have to be escaped.
    const QByteArray name = QString::fromUtf8(head.personality->short_name).toHtmlEscaped().toUtf8();
    const QByteArray mode = QString::fromUtf8(head.personality->mode).toHtmlEscaped().toUtf8();
    // The mapper counts the channels of the pixels from the address of the whole head.
    const int slot = int(head.head_start) - 1;
    // head_start counts from 1 and slot from 0. With 512 slots in a universe, head_start 513 gives
    // slot 512, which is universe index 1 and, with the 1 added again below, channel 1.
    const int address = univ_out_address(slot / UNIVERSE_SLOTS);
    fprintf(file, "    <Element description=\"%s %s\" fixture=\"%s\" mode=\"%s\">\n", name.data(),
            mode.data(), name.data(), mode.data());
    fprintf(file,
            "        <VideoMapping>\n"
            "             <center>%f,%f</center>\n"
            "             <size>%f,%f</size>\n"
            "             <rotation>%f</rotation>\n"
            "             <horizontalflip>false</horizontalflip>\n"
            "             <verticalflip>false</verticalflip>\n"
            "             <filtermode>bilinear</filtermode>\n"
            "        </VideoMapping>\n",
            area.x, area.y, area.width, area.height, area.rotation);
    fprintf(file,
            "        <DMXMapping type=\"%s\">\n"
            "            <ArtNetMapping subnet=\"%i\" universe=\"%i\" channel=\"%i\" ipconf=\"Auto\" "
            "ipName=\"\"/>\n"
            "        </DMXMapping>\n"
            "    </Element>\n",
            "ArtNet", address / MAPPER_UNIVERSES_IN_SUBNET, address % MAPPER_UNIVERSES_IN_SUBNET,
            slot % UNIVERSE_SLOTS + 1);
}

// The mapper places a head as a whole, so the cell of its lowest element stands for all that it has.
std::map<uint32_t, int> lowest_elements(const Grid &grid)
{
    std::map<uint32_t, int> lowest;
    for (const GridCell &cell : grid_cells(&grid))
        if (const HeadRecord *head = cell.flags & CELL_SPREAD ? nullptr : head_in_cell(cell)) {
            // try_emplace adds the element only for a head that isn't in the map yet, and gives
            // the entry in both cases. The minimum then works for the first cell and for later
            // ones, in whatever order they come.
            int &element = lowest.try_emplace(head->head_start, cell.element).first->second;
            element = std::min<int>(element, cell.element);
        }
    return lowest;
}

// Needs the types that write_fixture_library gave. The resolution it writes is fixed and doesn't
// follow the size of the grid.
void write_mapping(FILE *file, const Grid &grid, const std::set<const Personality *> &types)
{
    fputs(
        "<UniverseMerging Enabled=\"false\" FromStartSubnet=\"0\" FromStartUniverse=\"0\" "
        "ConsecutiveUniverses=\"1\" ToStartSubnet=\"0\" ToStartUniverse=\"0\" MergerDMXSource=\"LEDMapper\" "
        "FromStartACNUniverse=\"1\" ConsecutiveACNUniverses=\"1\" ToStartACNUniverse=\"2\" sACNPrio=\"100\" "
        "ArtNetOut=\"0\" sACNOut=\"0\" MergerSourceProtocol=\"ArtNet\"/>\n"
        "<ManualNetworkNodes/>\n"
        "<Mapping name=\"Untitled\" version=\"1.0\" resolution=\"100,100\" autoUnicast=\"false\" "
        "network=\"10.0.0.70\" sACNnetwork=\"\" sACNprio=\"1\">\n",
        file);
    const std::map<uint32_t, int> lowest = lowest_elements(grid);
    for (int i = 0; i < int(grid_cells(&grid).size()); ++i) {
        const GridCell &cell = grid.cells[i];
        const HeadRecord *head = cell.flags & CELL_SPREAD ? nullptr : head_in_cell(cell);
        // lowest.at() finds its entry because lowest_elements leaves out the same cells as the
        // line above. Two cells with the same lowest element of a head are both written.
        if (head && types.count(head->personality) && cell.element == lowest.at(head->head_start))
            write_mapped_head(file, *head, video_area(grid, i, *head->personality));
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
    ReplaceFile file(path);
    if (file.stream()) {
        fputs("<LEDMapperProject>\n", file.stream());
        // The library is written while the arguments are worked out, so it stands before the
        // mapping in the file. The call's result is also what tells write_mapping which heads to
        // leave out.
        write_mapping(file.stream(), *grid, write_fixture_library(file.stream(), *grid));
        fputs("</LEDMapperProject>\n", file.stream());
    }
    // finish() is reached only with an open stream. Its failure counts like a file that couldn't
    // be opened, so success is reported only after both.
    if (!file.stream() || !file.finish()) {
        host_error_message("Unable to open %s", qUtf8Printable(path));
        return 0;
    }
    host_info_message("Exported to %s", qUtf8Printable(path));
    return 1;
}
