#pragma once

namespace ScreenCapture
{

enum OutputType : int { OUTPUT_ARTNET, OUTPUT_SACN, OUTPUT_DRAVIK };

constexpr int UNIVERSE_LIMIT = 64; // universes from this number on are never sent
constexpr int MAX_PIXELS_ACROSS = 1000;
constexpr int MAX_SPACING = 50;

struct UniverseRange {
    int first;
    int last;
};

// The universes at which an output may start.
constexpr UniverseRange startUniverses(OutputType type)
{
    return {type == OUTPUT_ARTNET ? 0 : 1, type == OUTPUT_DRAVIK ? 1 : UNIVERSE_LIMIT};
}

struct DmxSettings {
    OutputType outputType = OUTPUT_ARTNET;
    int startUniverse = 0;
    bool advanced = false; // the pixels are a grid of a show, and the next four fields don't count
    int width = 0;
    int height = 0;
    int startAddress = 0; // from 1; 0 until it is set
    int spacing = 0;      // channels from the start of one pixel to the start of the next
};

} // namespace ScreenCapture
