/*
 * Checks how the elements of a personality are laid out in a matrix: by layout code and size, by
 * part or selection, by positions of their own, and after a turn. The tests change fields of a
 * personality from bar() and compare text_of() of the result with a short drawing.
 */
#include <gtest/gtest.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/palettes/grids.h"
#include "tests/support/patch.h"

namespace
{

// Elements from 1, a dot for an empty cell, a slash between rows.
std::string text_of(const ElementMatrix &matrix)
{
    std::string text;
    for (int i = 0; i < matrix.width * matrix.height; ++i) {
        if (i && i % matrix.width == 0)
            text += "/";
        const uint16_t cell = matrix.cells[size_t(i)];
        // A used cell holds the element's index from 0 together with MATRIX_USED, which tells
        // element 1 from an empty cell.
        text += cell ? std::to_string((cell & ~MATRIX_USED) + 1) : ".";
    }
    return text;
}

Personality *bar(int elements)
{
    std::vector<TestChannel> channels;
    // Elements 7 and up go to a second part, which PartsAndSelections asks for as part 2.
    for (int i = 1; i <= elements; ++i)
        channels.push_back({ATTRIB_CYAN, uint16_t(i), 0, i > 6 ? 1u : 0u});
    return make_personality("Acme", "Bar", channels, HEAD_OPTIONS_DUP);
}

} // namespace

TEST(ElementMatrix, Layouts)
{
    // The low bits of the code add up: 1 fills columns before rows, 2 runs from the right, 4 from
    // the bottom, and 8 turns back at the end of each line. So 9 on 4 by 2 goes down, right and
    // up: "1458/2367". Without a size the elements make one line; in 3 by 2 cells, elements 7 and
    // 8 drop out.
    const struct {
        int code;
        int width;
        int height;
        const char *expected;
    } cases[] = {
        {0, 4, 2, "1234/5678"},           {1, 4, 2, "1357/2468"},  {2, 4, 2, "4321/8765"},
        {3, 4, 2, "7531/8642"},           {4, 4, 2, "5678/1234"},  {5, 4, 2, "2468/1357"},
        {6, 4, 2, "8765/4321"},           {7, 4, 2, "8642/7531"},  {8, 4, 2, "1234/8765"},
        {9, 4, 2, "1458/2367"},           {10, 4, 2, "4321/5678"}, {11, 4, 2, "8541/7632"},
        {12, 4, 2, "8765/1234"},          {13, 4, 2, "2367/1458"}, {14, 4, 2, "5678/4321"},
        {15, 4, 2, "7632/8541"},          {0, 0, 0, "12345678"},   {1, 0, 0, "1/2/3/4/5/6/7/8"},
        {0x8002, 4, 3, ".23./.6.4/.15."}, {0, 3, 2, "123/456"},    {77, 4, 2, "8.../...."},
        {0, 65535, 65535, "12345678"}, // a size that no fixture has
    };
    Personality *personality = bar(8);
    for (const auto &row : cases) {
        personality->matrix_layout = uint16_t(row.code);
        personality->matrix_width = uint16_t(row.width);
        personality->matrix_height = uint16_t(row.height);
        EXPECT_EQ(text_of(grid_person_matrix(personality)), row.expected) << "layout " << row.code;
    }
    for (int web : {0x8000, 0x8001}) {
        personality->matrix_layout = uint16_t(web);
        EXPECT_TRUE(grid_person_matrix(personality));
    }
}

TEST(ElementMatrix, PartsAndSelections)
{
    Personality *personality = bar(8);
    personality->matrix_width = 4;
    personality->matrix_height = 2;
    // The index is the element number and entry 0 is no element, so this picks elements 2 and 3.
    // With a count of 1 no element is reached, and the matrix is empty.
    uint32_t selection[] = {0, 0, 1, 1};
    EXPECT_EQ(text_of(grid_person_matrix(personality, selection, 4)), "23");
    EXPECT_EQ(text_of(grid_person_matrix(personality, nullptr, 0, 2)), "78");
    EXPECT_FALSE(grid_person_matrix(personality, nullptr, 0, 3));
    EXPECT_FALSE(grid_person_matrix(personality, selection, 1));
    EXPECT_FALSE(grid_person_matrix(make_personality("Acme", "Spot", {{ATTRIB_PAN}})));
}

TEST(ElementMatrix, PositionsOfTheFixture)
{
    Personality *personality = bar(3);
    personality->matrix_layout = LED_ORDER_CUSTOM;
    personality->elements = alloc_person_elements(3);
    personality->element_record_count = 3;
    // Element 1 stands at column 2 of row 0, element 2 at column 0 of row 1, and the negative
    // column leaves element 3 out. A row as far off as INT32_MAX makes the layout fall back to one
    // line.
    personality->elements[0].column = 2;
    personality->elements[1].row = 1;
    personality->elements[2].column = -1;
    EXPECT_EQ(text_of(grid_person_matrix(personality)), "..1/2..");
    personality->elements[2].row = INT32_MAX;
    EXPECT_EQ(text_of(grid_person_matrix(personality)), "123");
}

TEST(ElementMatrix, Turning)
{
    const struct {
        int degrees;
        const char *expected;
    } cases[] = {{0, "123"},   {90, "1/2/3"},       {180, "321"},   {270, "3/2/1"},
                 {350, "123"}, {45, "1../.2./..3"}, {30, "12./..3"}};
    for (const auto &row : cases) {
        // The turn changes the matrix in place, so each angle starts from a new one. Places end up
        // in whole cells: at 350 degrees the outer elements shift by sin 10, about 0.17 of a row,
        // and stay in line.
        ElementMatrix matrix = grid_person_matrix(bar(3));
        grid_matrix_rotate(&matrix, row.degrees);
        EXPECT_EQ(text_of(matrix), row.expected) << row.degrees;
    }
}
