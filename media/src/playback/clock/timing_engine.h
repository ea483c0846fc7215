// The frame clock with its time and its thread.
#pragma once

#include "media/src/playback/clock/engine.h"
#include "media/src/base/worker_object.h"

class TimingEngine
{
public:
    TimingEngine() = default;
    ~TimingEngine() { stop(); }

    void start(); // a clock that ticks already only begins its frames anew
    void stop();  // no tick runs any more when it returns
    Engine *engine() { return &clock; }

private:
    ElapsedTimeSource source;
    Engine clock{&source, 10000, 50};
    WorkerObject worker{&clock, "timing_engine"};
    bool ticks = false;
};
