#pragma once
// What a window of Sceniva shows.

enum WindowMode : int {
    MODE_3D = 0,
    MODE_LIVE_PREVIEW = 1, // the console's output beside what it prepares
    MODE_3D_PLOT = 2,
    MODE_QUAD_TRAINING = 3,  // four consoles that load the same show, each with universes of its own
    MODE_SPLIT_CONSOLES = 4, // consoles that light one stage together
    MODE_TRI_CONSOLES = 5,   // two, and what comes of both
    MODE_QUAD_CONSOLES = 6,
    MODE_PLOT = 7,
    MODE_LIVE = 8,
};

constexpr bool shows_several_consoles(int mode)
{
    return mode >= MODE_QUAD_TRAINING && mode <= MODE_QUAD_CONSOLES;
}

// Those that follow consoles which feed the visualiser at the same time.
constexpr bool shows_linked_consoles(int mode)
{
    return mode >= MODE_SPLIT_CONSOLES && mode <= MODE_QUAD_CONSOLES;
}
