// How the quick mode brings a layer in, or takes it out. Times are milliseconds of any clock.
#pragma once

#include <QtGlobal>
#include <optional>

class LayerTransition
{
public:
    // The transition's effect on the layer. Offsets are in sizes of the layer.
    struct Effect {
        std::optional<float> intensity;
        std::optional<float> offsetX;
        std::optional<float> offsetY;
        float volume;
    };

    // Both setters make the transition ready for the next run.
    void setType(int number);
    void setSeconds(float length);

    // Begins the transition, or takes up one that was interrupted. One that is over stays over.
    Effect tick(qint64 now);
    void interrupt();
    void finish();

    float progress() const { return percent; } // 100 when none runs

    bool in = false; // the layer comes in; false: it goes out

private:
    void begin(qint64 now);
    Effect effect(float done) const;

    int type = 0;
    float seconds = 0;
    bool isOver = false;
    float percent = 100;
    qint64 start = 0;
    qint64 end = 0; // 0: none runs
};
