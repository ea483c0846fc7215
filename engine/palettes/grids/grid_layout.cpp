#include "engine/palettes/grids/grid_layout.h"

#include <algorithm>
#include <cmath>

#include "engine/foundation/tables/show_tables.h"
#include "engine/palettes/grids/grids.h"
#include "engine/palettes/groups/groups.h"
#include "engine/patch/head_records.h"
#include "engine/personality/library/queries.h"

namespace
{

struct Size {
    int64_t width;
    int64_t height;
    bool by_columns = false; // heads stand one under the other

    bool holds(int64_t count) const
    {
        return width > 0 && height > 0 && width <= UINT16_MAX && height <= UINT16_MAX &&
               width * height >= count;
    }
};

ElementMatrix matrix_for(const Personality *personality, const Group &group)
{
    if (group.element_selection_count)
        return grid_person_matrix(personality, group.element_selection, group.element_selection_count);
    const int part =
        group.flags & GROUP_TYPE_FILTER ? pers_find_part_type(personality, group.type_filter) : 0;
    return grid_person_matrix(personality, nullptr, 0, part);
}

bool has_independent_elements(const HeadRecord &head)
{
    if (!(head.personality->options & HEAD_OPTIONS_DUP))
        return false;
    const auto records = head_records(int(head.index));
    return std::any_of(records.begin(), records.end(), [](const HeadRecord &record) {
        return record.element > 1 && (record.chan_type & CHAN_INDEPENDENT);
    });
}

// ---- Sizes ----

Size square_size(int64_t count)
{
    const auto side = int64_t(std::sqrt(double(count)));
    if (side * side >= count)
        return {side, side};
    return side * (side + 1) >= count ? Size{side, side + 1} : Size{side + 1, side + 1};
}

Size size_for_multi_element(const Personality &personality, int64_t count)
{
    const int matrix = std::max(personality.matrix_width, personality.matrix_height);
    const int64_t height = matrix < 2 ? pers_element_channels(&personality) : matrix;
    return {(count + height - 1) / height, height};
}

Size size_for_elements(const Personality &personality, const Group &group, int64_t elements)
{
    const int64_t count = group.head_count;
    const int64_t cells = int64_t(personality.matrix_width) * personality.matrix_height;
    int64_t width = personality.matrix_width;
    int64_t height = personality.matrix_height;
    if (cells < 2 || elements > cells)
        return {1, elements * count, true};
    if (group.element_selection_count || (group.flags & GROUP_TYPE_FILTER)) {
        const ElementMatrix matrix = matrix_for(&personality, group);
        if (!matrix)
            return {1, elements * count, true};
        width = matrix.width;
        height = matrix.height;
    }
    if (height < width)
        return {width, height * count, true};
    if (width * count <= GRID_MAX_WIDTH)
        return {width * count, height};
    const int64_t in_a_row = std::max<int64_t>(GRID_MAX_WIDTH / width, 1);
    return {width * in_a_row, (count / in_a_row + 1) * height};
}

// ---- Placing heads with their elements ----

class ElementPlacer
{
public:
    ElementPlacer(Grid &grid, const Group &group, bool by_columns)
        : grid(grid), group(group), by_columns(by_columns)
    {
    }

    // False when there is no room left.
    bool place(const HeadRecord &record)
    {
        const ElementMatrix matrix = matrix_for(record.personality, group);
        const int width = std::max(matrix.width, 1);
        const int height = std::max(matrix.height, 1);
        while (cursor < total() && !is_free(width, height))
            advance(1, 1);
        if (cursor >= total())
            return false;
        if (matrix)
            place_first_element(record, matrix);
        else
            grid_set_cell(&grid, cursor, record.head_number, int(record.index), 0, 0, 0);
        advance(width, height);
        return true;
    }

private:
    int total() const { return grid.width * grid.height; }

    bool is_free(int width, int height) const
    {
        const int left = cursor % grid.width;
        const int top = cursor / grid.width;
        if (left + width > grid.width || top + height > grid.height)
            return false;
        for (int y = top; y < top + height; ++y)
            for (int x = left; x < left + width; ++x)
                if (grid.cells[y * grid.width + x].flags & CELL_USED)
                    return false;
        return true;
    }

    void advance(int width, int height)
    {
        cursor += by_columns ? height * grid.width : width;
        if (by_columns && cursor >= total()) {
            const int column = cursor - total();
            cursor = column < grid.width - 1 ? column + 1 : total();
        }
    }

    // The others spread around it.
    void place_first_element(const HeadRecord &record, const ElementMatrix &matrix)
    {
        size_t first = matrix.cells.size();
        for (size_t i = 0; i < matrix.cells.size(); ++i)
            if (matrix.cells[i] && (first == matrix.cells.size() || matrix.cells[i] < matrix.cells[first]))
                first = i;
        if (first == matrix.cells.size())
            return;
        const int element = matrix.cells[first] & ~MATRIX_USED;
        const int cell = cursor + int(first) / matrix.width * grid.width + int(first) % matrix.width;

        if (record.personality->options & HEAD_OPTIONS_DUP) {
            const int channel =
                int(record.index) + pers_find_element_channel(record.personality, element + 1);
            grid_set_cell(&grid, cell, record.head_number, channel, element + 1, 0, 0);
            if (group.element_selection_count)
                grid.cells[cell].flags |= CELL_ELEMENT_SELECTION;
            grid_expand_head(&grid, cell, channel, 0);
        } else if (const int start = head_elements_start(int(record.index)); head_patched_record(start)) {
            const HeadRecord *part =
                head_patched_record(start + element * head_table[start].personality->channel_count);
            if (part)
                grid_set_cell(&grid, cell, part->head_number, int(part->index), 0, 0, 0);
            if (int(record.index) == start)
                grid_expand_head(&grid, cell, head_main_index(start), start);
        }
    }

    Grid &grid;
    const Group &group;
    const bool by_columns;
    int cursor = 0;
};

} // namespace

Grid *grid_build_from_heads(const Group *group, int width, int height, uint32_t flags, const Grid *old)
{
    const HeadRecord *first = group->head_count ? head_patched_record(group->heads[0]) : nullptr;
    if (!first)
        return nullptr;
    const Personality &personality = *first->personality;
    const bool multi_element = pers_element_channels(&personality) != 0;
    if (!multi_element && !old && has_independent_elements(*first))
        flags |= GRID_ELEMENTS;
    const int elements =
        !multi_element && (flags & GRID_ELEMENTS) ? pers_max_element_number(&personality) : 0;

    Size size = {width, height};
    if (!width || !height)
        size = multi_element ? size_for_multi_element(personality, group->head_count)
               : elements    ? size_for_elements(personality, *group, elements)
                             : square_size(group->head_count);
    Grid *grid = size.holds(group->head_count) ? alloc_grid(USER_GRIDS + group->id, uint32_t(size.width),
                                                            uint32_t(size.height), uint32_t(size.height))
                                               : nullptr;
    if (!grid)
        return nullptr;
    grid->flags = flags;

    ElementPlacer placer(*grid, *group, size.by_columns);
    for (uint32_t i = 0; i < group->head_count; ++i) {
        const HeadRecord *record = head_patched_record(group->heads[i]);
        if (!record || (record->state & STATE_VDIM_RECORD))
            continue;
        if ((multi_element || elements) && (flags & GRID_ELEMENTS)) {
            if (!placer.place(*record))
                break;
            continue;
        }
        const int column_wise = int(i) % grid->height * grid->width + int(i) / grid->height;
        grid_cell_set_head(grid, multi_element || elements ? column_wise : int(i), int(record->index),
                           record->element, 0, 0);
    }
    return grid;
}
