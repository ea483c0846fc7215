/*
 * Turns the heads of a group into a new grid, which is handed to the caller and not stored here.
 * The group's first head settles the layout for all of them: a plain square, columns of
 * multi-element heads, or a block of elements per head. If the caller left a side open, one of the
 * size functions picks both, and the result must hold the number of heads before a grid is
 * allocated. The heads then go in by group order, either to a cell worked out from their index or
 * through grid_insert_head, which moves a shared cursor on.
 */
#include "engine/palettes/grids/grid_layout.h"

#include <algorithm>
#include <cmath>

#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/palettes/grids/grid_filling.h"

namespace
{

// The 64-bit sides keep products such as elements times heads in range until holds has checked the
// size.
struct Size {
    int64_t width;
    int64_t height;
    bool by_columns = false; // heads stand one under the other

    bool holds(int64_t count) const { return grid_size_valid(width, height) && width * height >= count; }
};

const uint32_t *chosen_elements_of(const Group &group)
{
    return group.element_selection_count ? group.element_selection : nullptr;
}

int chosen_part_of(const Group &group, const Personality *personality)
{
    // Chosen elements outrank the type filter, so the part is looked up only when none are chosen.
    const bool by_part = !group.element_selection_count && (group.flags & GROUP_TYPE_FILTER);
    return by_part ? pers_find_part_type(personality, group.type_filter) : 0;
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
    // 16 heads give 4 by 4, 6 give 2 by 3, and 7 give 3 by 3.
    const auto side = int64_t(std::sqrt(double(count)));
    if (side * side >= count)
        return {side, side};
    return side * (side + 1) >= count ? Size{side, side + 1} : Size{side + 1, side + 1};
}

Size size_for_multi_element(const Personality &personality, int64_t count)
{
    const int matrix = std::max(personality.matrix_width, personality.matrix_height);
    const int64_t height = matrix < 2 ? pers_element_channels(&personality) : matrix;
    // The divisions round up: 50 heads at height 8 fit one band and need (50 + 7) / 8 = 7 columns.
    // Another band is added only when the heads exceed height times GRID_MAX_WIDTH.
    const int64_t bands = (count + height * GRID_MAX_WIDTH - 1) / (height * GRID_MAX_WIDTH);
    const int64_t rows = height * std::max<int64_t>(bands, 1);
    return {(count + rows - 1) / rows, rows};
}

Size size_for_elements(const Personality &personality, const Group &group, int64_t elements)
{
    const int64_t count = group.head_count;
    const int64_t cells = int64_t(personality.matrix_width) * personality.matrix_height;
    int64_t width = personality.matrix_width;
    int64_t height = personality.matrix_height;
    // Without a matrix that can hold the elements they all go into one column: 5 heads of 4
    // elements give 1 by 20.
    if (cells < 2 || elements > cells)
        return {1, elements * count, true};
    if (group.element_selection_count || (group.flags & GROUP_TYPE_FILTER)) {
        const ElementMatrix matrix =
            grid_person_matrix(&personality, chosen_elements_of(group), group.element_selection_count,
                               chosen_part_of(group, &personality));
        if (!matrix)
            return {1, elements * count, true};
        width = matrix.width;
        height = matrix.height;
    }
    // Wide matrices are stacked: 10 heads of 8 by 1 give 8 by 10.
    if (height < width)
        return {width, height * count, true};
    if (width * count <= GRID_MAX_WIDTH)
        return {width * count, height};
    const int64_t in_a_row = std::max<int64_t>(GRID_MAX_WIDTH / width, 1);
    // The + 1 makes room for a last, partly filled band: 25 heads at 10 in a row need 3. An exact
    // division leaves one band empty.
    return {width * in_a_row, (count / in_a_row + 1) * height};
}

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
    // Has to be set before the loop, since grid_insert_head reads GRID_ELEMENTS from the grid.
    // That call also clears GRID_AUTOMATIC.
    grid->flags = flags;

    uint32_t cursor = 0;
    for (uint32_t i = 0; i < group->head_count; ++i) {
        const HeadRecord *record = head_patched_record(group->heads[i]);
        // In the plain layout the index still counts on, so a skipped head leaves an empty cell.
        // The cursor of the element layout leaves no gap.
        if (!record || (record->state & STATE_VIRTUAL))
            continue;
        if ((multi_element || elements) && (flags & GRID_ELEMENTS)) {
            if (!grid_insert_head(grid, record, &cursor, size.by_columns ? uint32_t(INSERT_BY_COLUMNS) : 0, 0,
                                  chosen_elements_of(*group), group->element_selection_count,
                                  chosen_part_of(*group, record->personality)))
                break;
            continue;
        }
        // With height 4 and width 5, index 6 goes to 6 % 4 * 5 + 6 / 4 = 11, which is row 2 of
        // column 1.
        const int column_wise = int(i) % grid->height * grid->width + int(i) / grid->height;
        grid_cell_set_head(grid, multi_element || elements ? column_wise : int(i), int(record->index),
                           record->element, 0, 0);
    }
    return grid;
}
