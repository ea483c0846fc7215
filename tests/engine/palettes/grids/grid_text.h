/*
 * Writes a grid as one line of text, so that a test can check a whole layout with one comparison.
 */
#pragma once

#include <string>

#include "engine/show/palettes/grids.h"

// Head numbers with their elements, row by row: "1 2.3 . / ".
inline std::string text_of(const Grid *grid)
{
    std::string text;
    // A null grid gives an empty string.
    for (int i = 0; grid && i < grid->width * grid->height; ++i) {
        const GridCell &cell = grid->cells[i];
        text += i == 0 ? "" : i % grid->width ? " " : "/";
        text += cell.flags & CELL_USED ? std::to_string(cell.value) : ".";
        if (cell.element)
            text += "." + std::to_string(cell.element);
    }
    return text;
}
