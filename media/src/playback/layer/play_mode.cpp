/*
 * Looks up a play mode's name and whether it moves in one table indexed by the enum's value, so
 * the rows must keep the order of PlayMode.
 */
#include "media/src/playback/layer/play_mode.h"

#include <iterator>

static constexpr struct {
    const char *name;
    bool moves;
} MODES[] = {
    {"Once", true},          {"Once-black", true},        {"Loop", true},          {"Bounce", true},
    {"1st frame", false},    {"Last frame", false},       {"Pause", false},        {"Next frame", false},
    {"Once Rstrt Up", true}, {"Once Blk Rstrt Up", true}, {"Loop Rstrt Up", true}, {"Bounce Rstrt Up", true},
};

const char *playModeName(PlayMode mode)
{
    return unsigned(mode) < std::size(MODES) ? MODES[unsigned(mode)].name : "<unknown mode>";
}

PlayMode playModeFromValue(unsigned value)
{
    // Only the low byte counts: 256 becomes 0 and gives ONCE, while 12 to 255 lie past the table
    // and give LOOP.
    const uint8_t mode = uint8_t(value);
    return mode < std::size(MODES) ? PlayMode(mode) : PlayMode::LOOP;
}

PlayMode quickPlayModeFromValue(unsigned value)
{
    return value == 0 ? PlayMode::ONCE : PlayMode::LOOP;
}

bool playModeMoves(PlayMode mode)
{
    return unsigned(mode) < std::size(MODES) && MODES[unsigned(mode)].moves;
}
