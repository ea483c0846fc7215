// The advanced set-up: the pixels are the cells of a grid in a console's show.
#pragma once

#include <QImage>
#include <span>
#include <vector>

namespace ScreenCapture
{

// A cell whose head is patched. Channels count from the start of the grid's first universe.
struct GridFixture {
    static constexpr int NONE = -1;

    int column;
    int row;
    int firstChannel;
    int red;
    int green;
    int blue;
    int level;
    std::vector<uint8_t> defaults; // the default levels of all the head's channels
};

struct ShowGrid {
    QString error; // a text for the user; with an error all the rest is empty
    int columns = 0;
    int rows = 0;
    int universes = 0;
    std::vector<GridFixture> fixtures;

    // `frame` has the grid's size. Channels outside the buffer are left out.
    void write(const QImage &frame, float intensity, std::span<uint8_t> buffer) const;
};

// Loads the show into the engine, takes the grid and clears the show again. No file is written.
// enginePassMutex is held for as long as that takes.
ShowGrid readShowGrid(const QString &showFile, int gridNumber);

} // namespace ScreenCapture
