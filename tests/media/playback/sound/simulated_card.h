// A sound card whose time the test moves on by hand, so that a busy computer can't change what is heard. It
// takes the place of Qt's sound plugins: make it before anything asks for sound devices.
#pragma once

#include <cstdint>
#include <vector>

class SimulatedCard
{
public:
    static constexpr int RATE = 48000;

    SimulatedCard();

    void play(int milliseconds);
    // The left side since the last call, with zeros for the time when there was nothing to play.
    std::vector<int16_t> takeHeard();
    int timesRunDry() const;
};
