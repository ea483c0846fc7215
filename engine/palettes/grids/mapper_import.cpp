// A grid from a project of the LED mapper.

#include <QFile>
#include <QtMath>
#include <algorithm>
#include <cmath>
#include <map>

#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/grid_files.h"
#include "engine/palettes/grids/grid_rows.h"
#include "engine/palettes/grids/mapper_project.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"

namespace
{

// ---- Finding the patched heads ----

struct MappedHead {
    // Points into the project's list of elements, so the project has to outlive the matches.
    const MapperElement *element;
    const HeadRecord *record;
};

// A show can bring along types that the fixture library doesn't know.
const Personality *loaded_type_of(const MapperFixture &fixture)
{
    // Tries the index of fixture files first and takes its answer only when that type is also
    // loaded. Otherwise it compares the names of the loaded types, ignoring case, and gives null
    // when none fits.
    const HeadIndexEntry *entry = headidx_find_by_names(
        qUtf8Printable(fixture.manufacturer), qUtf8Printable(fixture.product), qUtf8Printable(fixture.mode));
    if (const Personality *type = entry ? pers_find_by_stem(entry->file_stem) : nullptr)
        return type;
    const auto same = [](const QString &a, const char *b) { return !a.compare(b, Qt::CaseInsensitive); };
    const Personality *type = personalities;
    while (type && !(same(fixture.manufacturer, type->manufacturer) &&
                     same(fixture.product, type->short_name) && same(fixture.mode, type->mode)))
        type = type->next;
    return type;
}

// Turns an Art-Net address back into a channel of the show. With 512 slots in a universe, channel
// 5 on the address that universe index 2 sends to is channel 2 * 512 + 5 = 1029.
const HeadRecord *record_at_address(const MapperElement &element)
{
    // A channel outside the universe would otherwise land on a head of a neighbouring one.
    if (element.channel < 1 || element.channel > UNIVERSE_SLOTS)
        return nullptr;
    // The first universe that sends to the address decides, even when it has no head on that
    // channel.
    for (int universe = 0; universe < universes_in_use(); ++universe)
        if ((uni_setup_flags[universe] & UF_ARTNET_OUT) && univ_out_address(universe) == element.universe)
            return head_patched_record(universe * UNIVERSE_SLOTS + element.channel);
    return nullptr;
}

std::vector<MappedHead> match_heads(const MapperProject &project)
{
    std::map<std::pair<QString, QString>, const Personality *> types; // by product and mode
    // Fixtures of unknown types are dropped here, and their elements then find no type below.
    // emplace keeps the first type when two fixtures share product and mode, which can happen
    // because the manufacturer isn't part of the key.
    for (const MapperFixture &fixture : project.fixtures)
        if (const Personality *type = loaded_type_of(fixture))
            types.emplace(std::pair(fixture.product, fixture.mode), type);
    std::vector<MappedHead> heads;
    for (const MapperElement &element : project.elements) {
        const auto type = types.find({element.fixture, element.mode});
        const HeadRecord *record = type != types.end() ? record_at_address(element) : nullptr;
        // An address alone isn't enough: the show may have another type patched there, and its
        // head must not take the element's place.
        if (record && record->personality == type->second)
            heads.push_back({&element, record});
    }
    return heads;
}

// ---- Filling the grid ----

class MapperFilling
{
public:
    // Fills the cells in the order of the heads, one cell for each used element of a matrix or one
    // for a whole head. The grid needs its positions beforehand, because add_cell writes them.
    MapperFilling(Grid &grid, const std::vector<MappedHead> &heads) : grid(grid)
    {
        // Has to come first, since add_cell measures positions from the corner found here.
        set_area(heads);
        grid.flags |= GRID_MAPPER_POSITIONS;
        for (const MappedHead &head : heads) {
            const Personality *type = head.record->personality;
            const ElementMatrix matrix =
                type->options & HEAD_OPTIONS_DUP ? grid_person_matrix(type) : ElementMatrix();
            if (matrix)
                add_elements(head, matrix);
            else
                add_cell(head, 0, head.element->x - head.element->width / 2,
                         head.element->y - head.element->height / 2, grid.width * head.element->width);
        }
    }

    // To be asked after construction. When false, some heads found no cell and the grid is
    // incomplete.
    bool all_fit() const { return !overflowed; }

private:
    void set_area(const std::vector<MappedHead> &heads)
    {
        float *area = grid.area;
        // Starting at the infinities lets the first head set all four sides. Without a head they
        // would stay infinite, so the list must not be empty; grid_import_lmp refuses that case
        // beforehand.
        area[0] = area[1] = INFINITY;
        area[2] = area[3] = -INFINITY;
        for (const MappedHead &head : heads) {
            const MapperElement &element = *head.element;
            area[0] = std::min(area[0], element.x - element.width / 2);
            area[1] = std::min(area[1], element.y - element.height / 2);
            area[2] = std::max(area[2], element.x + element.width / 2);
            area[3] = std::max(area[3], element.y + element.height / 2);
        }
    }

    // The elements of a turned head turn about the first corner of the head's area.
    void add_elements(const MappedHead &head, const ElementMatrix &matrix)
    {
        grid.flags |= GRID_ELEMENTS;
        const MapperElement &area = *head.element;
        // The size counts in grid columns. A head 0.2 wide with a matrix 4 wide, in a grid of 100
        // columns, gets size 5, and each step across is then 5 / 100 = 0.05 of the mapping's
        // width.
        const float size = area.width * grid.width / float(matrix.width);
        const float cosine = std::cos(qDegreesToRadians(area.rotation));
        const float sine = std::sin(qDegreesToRadians(area.rotation));
        for (int i = 0; i < int(matrix.cells.size()); ++i) {
            // A zero marks a place in the matrix without an element. It takes no cell, but the
            // index still counts it, so the others keep their places.
            if (!matrix.cells[size_t(i)])
                continue;
            const float across = size / grid.width * float(i % matrix.width);
            const float down = size / grid.height * float(i / matrix.width);
            // Element numbers start at 1 here, because 0 stands for the whole head in the other
            // call of add_cell. The sums turn the step by the head's angle: at 90 degrees, a step
            // across moves the cell along y only.
            add_cell(head, (matrix.cells[size_t(i)] & ~MATRIX_USED) + 1,
                     area.x - area.width / 2 + across * cosine - down * sine,
                     area.y - area.height / 2 + across * sine + down * cosine, size);
        }
    }

    void add_cell(const MappedHead &head, int element, float x, float y, float size)
    {
        // Once set it stays set, so a single head too many is enough to refuse the grid.
        overflowed |= size_t(next_cell) >= grid_cells(&grid).size();
        // next_cell moves on only when the cell took the head, so a failure leaves no gap and
        // cells and positions stay in step.
        if (grid_cell_set_head(&grid, next_cell, int(head.record->index), element, 0,
                               head.record->head_number))
            grid.positions[next_cell++] = {0, x - grid.area[0], y - grid.area[1], size,
                                           head.element->rotation};
    }

    Grid &grid;
    int next_cell = 0;
    bool overflowed = false;
};

int refuse_import(const char *reason)
{
    host_error_message("%s", reason);
    return 0;
}

} // namespace

int grid_import_lmp(int id, const char *path)
{
    QFile file(QString::fromUtf8(path));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        cmd_report("Cannot read file", 1);
        return 0;
    }
    const std::optional<MapperProject> project = mapper_project_read(file);
    // Without fixtures no element could be given a type, and without elements there would be
    // nothing to place.
    if (!project || project->elements.empty() || project->fixtures.empty())
        return refuse_import("Unable to read lmp file");
    const std::vector<MappedHead> heads = match_heads(*project);
    if (heads.empty())
        return refuse_import("Unable to match to any patched Heads");

    patch_build_head_number_map();
    Grid *grid = grid_emptied(id, project->columns, project->rows);
    // The order matters: the filling writes into the cells and positions that the first two tests
    // make sure of. The temporary object does its work in the constructor and is then asked
    // whether everything fitted.
    if (!grid || !grid_ensure_positions(grid) || !MapperFilling(*grid, heads).all_fit()) {
        free_grid(grid);
        return refuse_import("Unable to create Grid");
    }
    // The grid isn't freed after this, as it now belongs to the table of grids.
    grid_store_from_file(grid);
    host_info_message("Created Grid");
    return 1;
}
