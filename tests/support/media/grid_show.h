// A show whose grid 1 is a wall of LED pars. The tests and the bench of the screen capture read it.
#pragma once

#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"

#include <QString>
#include <vector>

// Its channels are dimmer, red, green, blue and strobe.
constexpr char LED_PAR[] = "data/user/show/heads/Generic_LED Par_RGB 5ch.hed";

// One head at each address, row by row. It leaves the engine with 64 universes.
inline bool saveGridShow(const QString &path, const QString &fixture, const std::vector<int> &addresses,
                         uint32_t columns)
{
    if (!head_table) {
        engine_set_universes(64);
        prog_memory_init();
    }
    show_new(0);
    Personality *par = pers_load_file(fixture.toUtf8());
    const uint32_t rows = uint32_t(addresses.size()) / columns;
    for (size_t i = 0; i < addresses.size(); ++i) {
        if (!par || !patch_place_head(addresses[i], par, int(i + 1)))
            return false;
    }
    rebuildDmxMap();
    grid_table[1] = alloc_grid(1, columns, rows, rows);
    for (size_t i = 0; i < addresses.size(); ++i)
        grid_cell_set_head(grid_table[1], int(i), addresses[i], 0, 0, 0);
    return show_save_file(path.toUtf8(), 1);
}
