/*
 * Loads a show, takes one grid out of it as a list of fixtures with channel offsets, and writes a
 * picture's pixels to those channels. readShowGrid() goes through take_grid() and grid_fixtures()
 * to a ShowGrid that holds copies, so the show can be cleared before it returns. A failure comes
 * back as a grid with an error text. Afterwards ShowGrid::write() needs just the picture, the
 * intensity and a buffer that starts at the universe of the lowest head.
 */
#include "media/src/capture/output/show_grid.h"

#include "engine/foundation/host/host.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "media/src/base/engine_setup.h"
#include "media/src/capture/output/dmx_settings.h"
#include "media/src/capture/output/pixel_run.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <algorithm>
#include <unordered_map>

namespace ScreenCapture
{
namespace
{

ShowGrid failed_grid(const char *text)
{
    ShowGrid grid;
    grid.error = QCoreApplication::translate("ScreenCapture::DMXOutputEngine", text);
    return grid;
}

int channel_offset(uint32_t channel)
{
    return chan_valid(channel) ? int(channel) - 1 : GridFixture::NONE;
}

GridFixture cell_fixture(const GridCell &cell, int column, int row, const HeadRecord &head)
{
    // A level that shares its channel with a colour is left out, since write_cell() writes the
    // level last and would overwrite the colour.
    const bool levelIsColour =
        cell.intensity == cell.red || cell.intensity == cell.green || cell.intensity == cell.blue;
    std::vector<uint8_t> defaults;
    for (const PersonChannel &channel :
         std::span(head.personality->channels, head.personality->channel_count))
        defaults.push_back(uint8_t(channel.default_value));
    return {column,
            row,
            channel_offset(head.index),
            channel_offset(cell.red),
            channel_offset(cell.green),
            channel_offset(cell.blue),
            levelIsColour ? GridFixture::NONE : channel_offset(cell.intensity),
            defaults};
}

std::vector<GridFixture> grid_fixtures(const Grid &grid)
{
    std::unordered_map<uint32_t, const HeadRecord *> heads; // the first record of each head, by head number
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        if (record->head_number && !(record->state & STATE_VDIM_RECORD))
            heads.emplace(record->head_number, record);
    }
    std::vector<GridFixture> fixtures;
    // Cells run row by row: in a grid 10 wide, cell 13 is at column 3 of row 1.
    for (int i = 0; grid.cells && i < grid.width * grid.height; ++i) {
        const GridCell &cell = grid.cells[i];
        const auto head = heads.find(cell.value);
        if (head != heads.end() && !(cell.flags & CELL_KINDS))
            fixtures.push_back(cell_fixture(cell, i % grid.width, i / grid.width, *head->second));
    }
    return fixtures;
}

ShowGrid take_grid(int number)
{
    if (number < 0 || number > GRID_MAX)
        return failed_grid("Grid number out of range");
    const Grid *grid = grid_table[number];
    if (!grid)
        return failed_grid("Grid does not exist in show file");
    std::vector<GridFixture> fixtures = grid_fixtures(*grid);
    if (fixtures.empty())
        return failed_grid("Grid has no patched heads");

    // With 512 slots, heads at offsets 600 and 1100 lie in universes 1 and 2, counted from 0, so
    // `first` is 1 and 2 universes are needed. Just the first channels count here; write() leaves
    // out a head that runs past the buffer.
    const auto [lowest, highest] = std::ranges::minmax_element(fixtures, {}, &GridFixture::firstChannel);
    const int first = lowest->firstChannel / UNIVERSE_SLOTS;
    const int universes = highest->firstChannel / UNIVERSE_SLOTS - first + 1;
    // Offsets become relative to the first universe, as in 600 - 512 = 88. A missing channel would
    // fall below NONE, so the maximum brings it back.
    for (GridFixture &fixture : fixtures) {
        for (int *channel :
             {&fixture.firstChannel, &fixture.red, &fixture.green, &fixture.blue, &fixture.level})
            *channel = std::max(*channel - first * UNIVERSE_SLOTS, GridFixture::NONE);
    }
    return {{}, grid->width, grid->height, universes, std::move(fixtures)};
}

void write_cell(const GridFixture &fixture, PixelLevels levels, std::span<uint8_t> buffer)
{
    // The colour channels come from the cell, not from the head's range that write() checks, so
    // each is checked by itself.
    const auto put = [buffer](int channel, uint8_t value) {
        if (channel >= 0 && size_t(channel) < buffer.size())
            buffer[size_t(channel)] = value;
    };
    const bool hasColour = std::max({fixture.red, fixture.green, fixture.blue}) != GridFixture::NONE;
    put(fixture.red, levels.red);
    put(fixture.green, levels.green);
    put(fixture.blue, levels.blue);
    put(fixture.level, hasColour ? UINT8_MAX : levels.mean());
}

} // namespace

ShowGrid readShowGrid(const QString &showFile, int gridNumber)
{
    // Held for the whole load, as the show lives in the engine's global tables. Sending to the
    // network takes the same mutex and waits meanwhile.
    const QMutexLocker lock(&enginePassMutex);
    // Loading and clearing a show would note it in the status files, which belong to the console and the
    // visualiser.
    const QScopedValueRollback<uint16_t> readOnly(file_writes_off, 1);
    if (!head_table) {
        engine_set_universes(UNIVERSE_LIMIT);
        prog_memory_init();
    }
    show_new(0);
    const bool loaded = QFileInfo(showFile).isFile() && show_load_file(showFile.toUtf8(), 0);
    // Must come before the show is cleared, since take_grid() reads the tables of the loaded show.
    ShowGrid grid = loaded ? take_grid(gridNumber) : failed_grid("Could not load show file");
    show_new(0);
    host_grid_loaded();
    engine_refresh_flags = 0;
    return grid;
}

void ShowGrid::write(const QImage &frame, float intensity, std::span<uint8_t> buffer) const
{
    const auto fits = [buffer](const GridFixture &fixture) {
        return size_t(fixture.firstChannel) + fixture.defaults.size() <= buffer.size();
    };
    // All defaults are written before the first colour: the cells of one head share its defaults, which would
    // wipe out each other's colours.
    for (const GridFixture &fixture : fixtures) {
        if (fits(fixture))
            std::ranges::copy(fixture.defaults, buffer.data() + fixture.firstChannel);
    }
    for (const GridFixture &fixture : fixtures) {
        // The frame must have the size of the grid, which outputStep() checks before it samples.
        if (fits(fixture))
            write_cell(fixture, {frame.pixel(fixture.column, fixture.row), intensity}, buffer);
    }
}

} // namespace ScreenCapture
