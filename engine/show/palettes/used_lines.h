#pragma once

#include <vector>

// The rows and columns of a grid that hold something, in ascending order. `used(column, row)` tells of a
// cell.
struct UsedLines {
    std::vector<int> rows, columns;

    template <typename Used> UsedLines(int width, int height, const Used &used)
    {
        std::vector<bool> in_use(width);
        for (int row = 0; row < height; ++row) {
            bool any = false;
            for (int column = 0; column < width; ++column)
                if (used(column, row))
                    any = in_use[column] = true;
            if (any)
                rows.push_back(row);
        }
        for (int column = 0; column < width; ++column)
            if (in_use[column])
                columns.push_back(column);
    }
};
