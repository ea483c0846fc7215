// Inserting heads from a cursor on.

#include <algorithm>
#include <cstdio>
#include <set>

#include "engine/foundation/host/host_busy.h"
#include "engine/palettes/grids/grid_filling.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

// ---- One head ----

namespace
{

class HeadInsertion
{
public:
    // Any angle is brought into 0 to 359: -90 gives 270 and 450 gives 90.
    HeadInsertion(Grid &grid, const HeadRecord &record, uint32_t &cursor, uint32_t flags, int rotation)
        : grid(grid), record(record), cursor(cursor), flags(flags), rotation((rotation % 360 + 360) % 360),
          total(uint32_t(grid_cells(&grid).size()))
    {
    }

    // Finds the first free place from the cursor on, fills it and moves the caller's cursor past
    // it. False means that the search ran off the grid and nothing was placed.
    bool run(const uint32_t *selection, int selection_count, int part)
    {
        if (!(flags & INSERT_WHOLE_HEADS) && ((flags & INSERT_AS_MATRIX) || (grid.flags & GRID_ELEMENTS)))
            matrix = grid_person_matrix(record.personality, selection, selection_count, part);
        // The turn comes before the size is read, since a quarter turn swaps width and height.
        // Without a matrix both sizes become 1 and the head goes into a single cell.
        grid_matrix_rotate(&matrix, rotation);
        const int width = std::max(matrix.width, 1);
        const int height = std::max(matrix.height, 1);
        // The cursor is compared with total first, so is_free doesn't divide by the width of an
        // empty grid.
        while (cursor < total && !is_free(width, height))
            advance(1, 1);
        if (cursor >= total)
            return false;
        if (matrix)
            place_elements(selection && selection_count);
        else
            place_whole();
        // By rows this skips only the width. The lower rows of a tall matrix are stepped over
        // later, when is_free finds them used.
        advance(width, height);
        return true;
    }

private:
    bool numbers_elements() const { return record.personality->options & HEAD_OPTIONS_DUP; }

    bool is_free(int width, int height) const
    {
        const int left = int(cursor) % grid.width;
        const int top = int(cursor) / grid.width;
        // A matrix must not wrap round the right edge: in a grid 10 wide, cursor 9 with width 2
        // gives 11, so the search goes on.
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
        const bool by_columns = flags & INSERT_BY_COLUMNS;
        cursor += uint32_t(by_columns ? height * grid.width : width);
        // Running off the bottom continues at the top of the next column. With 4 columns and 3
        // rows, cursor 8 plus 4 is 12, the excess 0 is the old column, and the cursor becomes 1.
        // After the last column it is set to total, which ends the search.
        if (by_columns && cursor >= total) {
            const uint32_t column = cursor - total;
            cursor = column + 1 < grid.width ? column + 1 : total;
        }
    }

    void place_whole()
    {
        const bool whole = flags & INSERT_WHOLE_HEADS;
        const int element = whole && numbers_elements() ? record.element : 0;
        if (grid_set_cell(&grid, int(cursor), record.head_number, int(record.index), element, rotation, 0) &&
            whole)
            grid.cells[cursor].flags |= CELL_WHOLE_HEAD;
    }

    int cell_of(size_t entry) const
    {
        // Entry 3 of a matrix 2 wide is row 1, column 1. With the cursor at 5 in a grid 10 wide
        // that is cell 5 + 10 + 1 = 16.
        return int(cursor) + int(entry) / matrix.width * grid.width + int(entry) % matrix.width;
    }

    // A grid that spreads elements gets the first one only; the others follow from it at every refresh.
    void place_elements(bool selected)
    {
        if (!grid_spreads_elements(&grid)) {
            for (size_t i = 0; i < matrix.cells.size(); ++i)
                if (matrix.cells[i])
                    place_element(i, selected);
            return;
        }
        // Gaps count as INT32_MAX so that they can't win. If the matrix holds nothing but gaps,
        // the entry found is still 0 and no element is placed.
        const auto lowest = std::ranges::min_element(
            matrix.cells, {}, [](uint16_t entry) { return entry ? entry : INT32_MAX; });
        const auto first = size_t(lowest - matrix.cells.begin());
        const int channel = *lowest ? place_element(first, selected) : 0;
        if (numbers_elements())
            grid_expand_head(&grid, cell_of(first), channel, 0);
        else if (channel)
            grid_expand_head(&grid, cell_of(first), head_main_index(channel), head_elements_start(channel));
    }

    // Gives the element's first channel, 0 when it isn't patched.
    int place_element(size_t entry, bool selected)
    {
        // Without its MATRIX_USED bit the entry counts from 0, while numbered elements count from
        // 1, hence the + 1 below.
        const int element = matrix.cells[entry] & ~MATRIX_USED;
        const int cell = cell_of(entry);
        if (numbers_elements()) {
            const int channel =
                int(record.head_start) + pers_find_element_channel(record.personality, element + 1);
            if (grid_set_cell(&grid, cell, record.head_number, channel, element + 1, rotation, 0) && selected)
                grid.cells[cell].flags |= CELL_ELEMENT_SELECTION;
            return channel;
        }
        const HeadRecord *start = head_patched_record(head_elements_start(int(record.index)));
        // Here each element is a head of its own, and the parts are taken to follow one another at
        // the channel count of the first. A start at index 100 with 5 channels puts element 2 at
        // 110.
        const HeadRecord *part =
            start ? head_patched_record(start->index + element * start->personality->channel_count) : nullptr;
        if (part)
            grid_set_cell(&grid, cell, part->head_number, int(part->index), 0, rotation, 0);
        return part ? int(part->index) : 0;
    }

    Grid &grid;
    const HeadRecord &record;
    uint32_t &cursor;
    const uint32_t flags;
    const int rotation;
    const uint32_t total;
    ElementMatrix matrix;
};

} // namespace

// Calls in a row with the same cursor fill the grid one head after another. The cursor must not be
// null. A missing grid, record or personality gives 0 and leaves everything as it was.
int grid_insert_head(Grid *grid, const HeadRecord *record, uint32_t *cursor, uint32_t flags, int rotation,
                     const uint32_t *selection, int selection_count, int part)
{
    if (!grid || !record || !record->personality)
        return 0;
    const bool placed =
        HeadInsertion(*grid, *record, *cursor, flags, rotation).run(selection, selection_count, part);
    grid->flags &= ~GRID_AUTOMATIC;
    if (!placed)
        snprintf(engine_message_text, sizeof engine_message_text, "No space for some heads");
    return placed;
}

// ---- Many heads ----

namespace
{

// Keeps one cursor across many heads, so that each is looked for a place behind the one before.
// Call announce after the insertion, when the set of changed grids is complete.
class SelectionInsertion
{
public:
    SelectionInsertion(Grid &grid, uint32_t cursor, uint32_t flags, int rotation)
        : grid(grid), cursor(cursor), head_cursor(cursor), flags(flags), rotation(rotation)
    {
    }

    bool insert_selected()
    {
        // Stops at the first head without room; the heads placed before it stay in the grid.
        for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
            if (is_head(*record) && !(record->state & STATE_SUBSELECT_OUT) &&
                !(flags & INSERT_WHOLE_HEADS ? insert_over_grids(*record) : insert_chosen_elements(*record)))
                return false;
        return true;
    }

    bool insert_all()
    {
        for (int i = 0; i < head_start_count; ++i)
            if (const HeadRecord &record = head_table[head_start_order[i]];
                is_head(record) && !is_placed_with_its_head(record) && !insert(grid, record))
                return false;
        return true;
    }

    void announce()
    {
        // The main grid is refreshed even when nothing went in, and the set keeps a grid that got
        // many heads from being refreshed more than once.
        grids.insert(&grid);
        for (Grid *changed : grids) {
            grid_refresh(changed);
            sync_grid_changed(changed);
        }
    }

private:
    static bool is_head(const HeadRecord &record)
    {
        return record.head_offset == 0 && !(record.state & STATE_VIRTUAL);
    }

    // The elements of a multi-element head are heads too. The matrix of its main part holds them already.
    bool is_placed_with_its_head(const HeadRecord &record)
    {
        if (!(record.chan_type & CHAN_MULTI_HEAD) || (flags & INSERT_WHOLE_HEADS) ||
            !((flags & INSERT_AS_MATRIX) || (grid.flags & GRID_ELEMENTS)))
            return false;
        const int main = head_main_index(int(record.index));
        if (laid_out.count(main))
            return true;
        // Asking has an effect: the first part met is marked and gets false, so it is inserted
        // with the matrix, and the later parts get true and are skipped. A personality without a
        // matrix is not marked, so its parts go in one by one.
        if (grid_person_matrix(record.personality))
            laid_out.insert(main);
        return false;
    }

    bool insert(Grid &target, const HeadRecord &record)
    {
        grids.insert(&target);
        return grid_insert_head(&target, &record, &cursor, flags, rotation);
    }

    bool insert_chosen_elements(const HeadRecord &record)
    {
        const int part = sel_attr_type_filter.active
                             ? pers_find_part_type(record.personality, sel_attr_type_filter.type)
                             : 0;
        return is_placed_with_its_head(record) ||
               grid_insert_head(&grid, &record, &cursor, flags, rotation,
                                selection_order_on ? selection_order : nullptr,
                                selection_order_on ? SELECTION_ELEMENTS : 0, part);
    }

    // Element n goes into the n-th grid from this one on, each to the same cell.
    bool insert_element(const HeadRecord &record, int element)
    {
        // Starting from grid 7, element 3 goes into grid 9.
        Grid *target = element < 2 ? &grid : grid_by_id(grid.id + element - 1);
        if (element < 2)
            head_cursor = cursor;
        // A missing grid drops the element but doesn't count as lack of room.
        if (!target)
            return true;
        // The elements of a head all start their search at the same cell, however far the previous
        // insertion moved the cursor.
        cursor = head_cursor;
        return insert(*target, record);
    }

    bool insert_over_grids(const HeadRecord &record)
    {
        // Without numbered elements the record is itself one element, and its position in the head
        // picks the grid. Otherwise the loop looks up a channel for each element and skips those
        // that aren't patched.
        if (!(record.personality->options & HEAD_OPTIONS_DUP))
            return insert_element(record, head_element_position(int(record.index)).element);
        for (int element = 1; element <= pers_max_element_number(record.personality); ++element) {
            const int offset = pers_find_element_channel(record.personality, element);
            const HeadRecord *channel = head_patched_record(record.index + offset);
            if (channel && !insert_element(*channel, element))
                return false;
        }
        return true;
    }

    Grid &grid;
    uint32_t cursor;
    uint32_t head_cursor; // where the first element of the present head went
    const uint32_t flags;
    const int rotation;
    std::set<Grid *> grids; // grids that got a head
    std::set<int> laid_out; // multi-element heads, by their main part
};

} // namespace

int grid_insert_selection(Grid *grid, uint32_t cursor, uint32_t flags, int rotation)
{
    if (!grid)
        return 0;
    cmd_report("Inserting heads..", 0);
    const HostBusy busy;
    // Ids above USER_GRIDS belong to the grids of groups, so with nothing selected the group's own
    // heads are chosen. That can fill selected_heads, which is why it is read again below; if it
    // is still null, all heads go in.
    if (grid->id > USER_GRIDS && !selected_heads)
        sel_select_group(grid->id - USER_GRIDS);
    SelectionInsertion insertion(*grid, cursor, flags, rotation);
    const bool all_fit = selected_heads ? insertion.insert_selected() : insertion.insert_all();
    grid->flags &= ~GRID_AUTOMATIC;
    insertion.announce();
    return all_fit;
}
