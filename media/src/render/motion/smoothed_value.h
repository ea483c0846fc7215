// DMX comes every 30 ms, pictures are drawn more often. A smoothed value knows how fast it has been changing,
// so that it can be told for any later time.
#pragma once

#include "media/src/base/value_cell.h"

#include <QtGlobal>

class TimeSource;

// A clock that always stands at 0: values that use it aren't extrapolated.
extern TimeSource *const nullTimeSource;

class SmoothedValue : public ValueCell<float>
{
public:
    SmoothedValue(TimeSource *source, float initial);

    const float *set(const float *input) override;
    void setValue(float input) { set(&input); }
    float at(qint64 time) const; // TimeSource::TimeMs
    void resetTiming();

private:
    static constexpr int SAMPLES = 5;

    void clearHistory();
    void startHistory(float firstValue);
    void addSample();

    float rateRing[SAMPLES] = {}; // newest first
    float valueRing[SAMPLES] = {};
    int count = 0;
    TimeSource *timeSource;
    qint64 lastTime = -1; // -1: none
    qint64 previousTime = -1;
    float previousValue = 0;
    double averageRate = 0; // of change, per millisecond
    double averageValue = 0;
};
