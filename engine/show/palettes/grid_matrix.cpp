// Which element of a fixture sits where.

#include <algorithm>
#include <QString>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/used_lines.h"
#include "engine/show/heads/queries.h"
#include "engine/foundation/host/host.h"

namespace
{

constexpr int64_t largest_matrix = 1 << 20; // cells; sizes come from fixture files

constexpr uint32_t multi_element = HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER | HEAD_OPTIONS_REPEAT;

// Counted from 0 at the top left. The webs and the custom records can give cells outside the
// matrix, which grid_person_matrix deals with.
struct Cell {
    int column;
    int row;
};

// ---- The size ----

int element_count(const Personality &personality)
{
    if (personality.options & HEAD_OPTIONS_DUP)
        return pers_max_element_number(&personality);
    // The count is capped at the cells of the matrix, multiplied in 64 bits. A type without a
    // matrix size thus gets 0, and with it no matrix.
    if (personality.options & multi_element)
        return int(std::min<int64_t>(personality.element_count,
                                     int64_t(personality.matrix_width) * personality.matrix_height));
    return 0;
}

struct Layout {
    int64_t width;
    int64_t height;
    int code;
    // Sizes are kept in 64 bits so that the product can be compared before anything is allocated.
    bool fits() const { return width > 0 && height > 0 && width * height <= largest_matrix; }
};

Layout layout_of(const Personality &personality, int elements)
{
    Layout layout = {personality.matrix_width, personality.matrix_height, personality.matrix_layout};
    // Without a size the elements form one line. Odd plain codes run by columns, so 6 elements
    // give 1 by 6 with code 1, but 6 by 1 with code 0.
    if (!layout.width || !layout.height) {
        const bool column = layout.code <= LED_ORDER_BR2TS && layout.code % 2;
        layout.width = column ? 1 : elements;
        layout.height = column ? elements : 1;
    }
    if (layout.code == LED_ORDER_CUSTOM && !personality.element_record_count)
        layout.code = LED_ORDER_TL2R;
    // A custom layout is as large as its furthest record: columns 0 and 3 make a width of 4.
    // Negative places add nothing here.
    if (layout.code == LED_ORDER_CUSTOM) {
        layout.width = layout.height = 0;
        for (int i = 0; i < personality.element_record_count; ++i) {
            layout.width = std::max(layout.width, int64_t(personality.elements[i].column) + 1);
            layout.height = std::max(layout.height, int64_t(personality.elements[i].row) + 1);
        }
    }
    // The second web needs one more column, as its odd rows run out to width - 1 while it starts
    // at width - 2.
    if (layout.code == LED_ORDER_COL_WEB2)
        ++layout.width;
    // A size that is empty or too large is replaced by a single row of all elements.
    return layout.fits() ? layout : Layout{elements, 1, LED_ORDER_TL2R};
}

// ---- The way through the cells ----

// The sixteen plain orders: from a corner, by rows or columns, and perhaps back on every second line.
class CornerWalk
{
public:
    // The bits of a plain layout code. Code 0xA, for example, starts at the right and goes back on
    // every second row.
    enum CodeBit { BY_COLUMNS = 0x1, FROM_RIGHT = 0x2, FROM_BOTTOM = 0x4, SNAKING = 0x8 };

    explicit CornerWalk(const Layout &layout) : layout(layout) {}

    bool cell(int n, Cell *cell) const
    {
        const bool by_columns = layout.code & BY_COLUMNS;
        const auto length = int(by_columns ? layout.height : layout.width);
        const int line = n / length;
        int position = n % length;
        if ((layout.code & SNAKING) && line % 2)
            position = length - 1 - position;
        *cell = by_columns ? Cell{line, position} : Cell{position, line};
        // Tested before the mirroring, which would turn a line beyond the end into a negative
        // place that passes the same test.
        const bool inside = cell->column < layout.width && cell->row < layout.height;
        if (layout.code & FROM_RIGHT)
            cell->column = int(layout.width) - 1 - cell->column;
        if (layout.code & FROM_BOTTOM)
            cell->row = int(layout.height) - 1 - cell->row;
        return inside;
    }

private:
    // Only a reference, so the layout has to outlive the walk.
    const Layout &layout;
};

// Steps to the next cell of a web of strings. Both webs run beyond their edges into the cells beside them.
Cell next_in_web(const Layout &layout, Cell cell)
{
    const int width = int(layout.width);
    const bool upper_half = cell.row < layout.height / 2;
    const bool even = cell.row % 2 == 0;
    // The first web goes right on even rows and left on odd ones. With 4 by 4 cells its rows take
    // 5, 5, 3 and 3 steps, 16 in all.
    if (layout.code == LED_ORDER_COL_WEB1) {
        if (!even)
            return cell.column > 0 ? Cell{cell.column - 1, cell.row} : Cell{0, cell.row + 1};
        const int turn = upper_half ? width : width - 2;
        return cell.column < turn ? Cell{cell.column + 1, cell.row} : Cell{turn, cell.row + 1};
    }
    // The second web is the mirror of this: left on even rows, right on odd ones. In the lower
    // half it goes on to column -1.
    if (!even)
        return cell.column < width - 1 ? Cell{cell.column + 1, cell.row} : Cell{width - 1, cell.row + 1};
    const int turn = upper_half ? 1 : -1;
    return cell.column > turn ? Cell{cell.column - 1, cell.row} : Cell{turn, cell.row + 1};
}

std::vector<Cell> cells_of_elements(const Personality &personality, const Layout &layout, int elements)
{
    // Entry n is the cell of element n + 1. The list can be shorter than the number of elements,
    // and those without an entry get no cell.
    std::vector<Cell> cells;
    if (layout.code == LED_ORDER_CUSTOM) {
        for (int i = 0; i < personality.element_record_count; ++i)
            cells.push_back({personality.elements[i].column, personality.elements[i].row});
    } else if (layout.code == LED_ORDER_BB7) {
        // The fixed places of six elements. Further ones are left out.
        cells = {{1, 2}, {1, 0}, {2, 0}, {3, 1}, {2, 2}, {1, 1}};
        cells.resize(size_t(std::min(elements, 6)));
    } else if (layout.code == LED_ORDER_COL_WEB1 || layout.code == LED_ORDER_COL_WEB2) {
        Cell cell = {layout.code == LED_ORDER_COL_WEB1 ? 0 : int(layout.width) - 2, 0};
        for (int n = 0; n < elements; ++n, cell = next_in_web(layout, cell))
            cells.push_back(cell);
    } else if (layout.code <= LED_ORDER_BR2TS) {
        const CornerWalk walk(layout);
        Cell cell;
        for (int n = 0; n < elements && walk.cell(n, &cell); ++n)
            cells.push_back(cell);
    } else {
        cells.assign(size_t(elements), {0, 0});
    }
    return cells;
}

// ---- Afterwards ----

void remove_empty_lines(ElementMatrix *matrix)
{
    // Takes out empty rows and columns in the middle as well, so the remaining elements close up.
    // Element 0 still counts as used because its entry carries MATRIX_USED.
    const auto [rows, columns] = UsedLines(matrix->width, matrix->height, [&](int column, int row) {
        return matrix->cells[size_t(row) * matrix->width + column] != 0;
    });
    ElementMatrix smaller = {int(columns.size()), int(rows.size()), {}};
    for (int row : rows)
        for (int column : columns)
            smaller.cells.push_back(matrix->cells[size_t(row) * matrix->width + column]);
    *matrix = std::move(smaller);
}

} // namespace

// Lays out the elements of a type, or only those of one part or selection. Part 0 means all parts.
// The selection is indexed by element number from 1, and selection_count is its length, slot 0
// included. The entries hold the element from 0 together with MATRIX_USED. The matrix is empty for
// a null type, an unknown part or a type without elements.
ElementMatrix grid_person_matrix(const Personality *personality, const uint32_t *selection,
                                 int selection_count, int part)
{
    if (!personality || part > pers_part_count(personality))
        return {};
    const int elements = element_count(*personality);
    if (!elements)
        return {};

    const Layout layout = layout_of(*personality, elements);
    ElementMatrix matrix = {int(layout.width), int(layout.height), {}};
    matrix.cells.resize(size_t(layout.width * layout.height));
    const std::vector<Cell> cells = cells_of_elements(*personality, layout, elements);
    for (int n = 0; n < int(cells.size()); ++n) {
        const int element = n + 1;
        if (part && pers_element_part_code(personality, element) != part)
            continue;
        if (selection && (element >= selection_count || !selection[element]))
            continue;
        const Cell cell = cells[size_t(n)];
        if (layout.code == LED_ORDER_CUSTOM && (cell.column < 0 || cell.row < 0))
            continue;
        // A web cell beyond the edge runs over into the next or previous row: column 4 of row 0
        // with width 4 is index 4, the start of row 1. The clamp keeps the index inside the
        // vector.
        const int64_t index = cell.row * layout.width + cell.column;
        matrix.cells[size_t(std::clamp<int64_t>(index, 0, int64_t(matrix.cells.size()) - 1))] =
            uint16_t(MATRIX_USED | n);
    }
    // Only a filtered matrix is closed up. A full one keeps the gaps of its layout.
    if (part || selection)
        remove_empty_lines(&matrix);
    return matrix;
}

// ---- Turning ----

namespace
{

// Turns a cell by quarter turns. The rest of the angle becomes a skew.
Cell turned(const ElementMatrix &matrix, Cell cell, int degrees)
{
    constexpr int eighth = 45;
    // The skew lies between -45 and 44: 30 degrees give 30, 60 give -30 and 100 give 10. At 30
    // degrees a cell in column 3 moves down by 3 * 30 / 45 = 2 rows.
    const int skew = (degrees + eighth) % 90 - eighth;
    const int mirrored_column = matrix.width - 1 - cell.column;
    const int mirrored_row = matrix.height - 1 - cell.row;
    if (degrees < 45 || degrees >= 315)
        return {cell.column, cell.row + cell.column * skew / eighth};
    // A quarter turn clockwise: the top row becomes the right column.
    if (degrees < 135)
        return {mirrored_row + mirrored_column * skew / eighth, cell.column};
    if (degrees < 225)
        return {mirrored_column, mirrored_row + mirrored_column * skew / eighth};
    return {cell.row + cell.column * skew / eighth, mirrored_column};
}

} // namespace

void grid_matrix_rotate(ElementMatrix *matrix, int degrees)
{
    if (!degrees || !*matrix)
        return;
    constexpr int largest_square = 500;
    // Twice the longer side, as cells are set out from the middle of the square and the skew can
    // take them to either side of it.
    const int size = std::min(2 * std::max(matrix->width, matrix->height), largest_square);
    ElementMatrix square = {size, size, std::vector<uint16_t>(size_t(size) * size)};
    for (int row = 0; row < matrix->height; ++row)
        for (int column = 0; column < matrix->width; ++column) {
            const uint16_t element = matrix->cells[size_t(row) * matrix->width + column];
            const Cell target = turned(*matrix, {column, row}, degrees);
            const int x = size / 2 + target.column;
            const int y = size / 2 + target.row;
            // Cells that land outside the square are dropped. Where two land on one place, the
            // later one stays.
            if (element && x >= 0 && x < size && y >= 0 && y < size)
                square.cells[size_t(y) * size + x] = element;
        }

    // The matrix is cut to the rectangle that holds elements. Gaps inside stay.
    int left = size;
    int right = -1;
    int top = size;
    int bottom = -1;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            if (square.cells[size_t(y) * size + x]) {
                left = std::min(left, x);
                right = std::max(right, x);
                top = std::min(top, y);
                bottom = y;
            }
    // No element landed in the square, so the matrix stays as it was.
    if (right < 0)
        return;
    ElementMatrix result = {right + 1 - left, bottom + 1 - top, {}};
    for (int y = top; y <= bottom; ++y) {
        const auto row = square.cells.begin() + ptrdiff_t(y) * size;
        result.cells.insert(result.cells.end(), row + left, row + right + 1);
    }
    *matrix = std::move(result);
}

// The same for callers that may have no matrix. grid_matrix_rotate itself needs one unless degrees
// is 0.
void grid_matrix_rotate_opt(ElementMatrix *matrix, int degrees)
{
    if (matrix)
        grid_matrix_rotate(matrix, degrees);
}

void grid_matrix_log(const ElementMatrix &matrix)
{
    for (int row = 0; row < matrix.height; ++row) {
        QString line;
        for (uint16_t entry :
             std::span(matrix.cells).subspan(size_t(row * matrix.width), size_t(matrix.width)))
            line += QString::asprintf("%02i ", entry & ~MATRIX_USED);
        // One line of text for each row, with elements counted from 0. An empty cell prints 00,
        // just like element 0.
        host_log_debug("%s", qPrintable(line));
    }
    host_log_debug("%s", "");
}
