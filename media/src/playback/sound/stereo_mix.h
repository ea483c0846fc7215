// Makes the 16-bit stereo that sound devices get out of decoded sound. Of more than two channels it takes the
// first two.
#pragma once

#include <cstdint>
#include <deque>

class Frame;

class StereoMix
{
public:
    static constexpr int BYTES = 4; // of a sample on both sides
    static constexpr int SPARE = 1;

    // Pan goes from 0, all on the left, to 1. Sound that plays gets there within some milliseconds, without a
    // click. False when nothing changes.
    bool set(float gain, float pan);
    void settle();            // other sound begins
    void goBack(int samples); // the last samples weren't heard, and are made once more

    // Converts from the frame's next sample on, and moves the frame on. Returns how many samples it made.
    int convert(Frame &frame, int16_t *out, int room);
    // Like convert, with a line in the log. Makes up to SPARE samples more than `room` if these are the
    // frame's last.
    int convertLogged(Frame &frame, int16_t *out, int room, char tag);

    struct Levels {
        bool operator==(const Levels &) const = default;

        float ll = 0; // from the left channel to the left side
        float lr = 0;
        float rl = 0;
        float rr = 0;
    };
    const Levels &levels() const { return wanted; }

private:
    struct Stretch {
        Levels levels;
        int samples;
    };

    int mixFrame(const Levels &levels, Frame &frame, int16_t *out, int room);

    Levels wanted;
    Levels before;
    int stepsLeft = 0; // of STEPS from `before` to `wanted`
    std::deque<Stretch> made;
};

struct StereoLevel {
    float left = -1; // no sound
    float right = -1;
};
StereoLevel peakLevel(const int16_t *samples, int count);
