/*
 * Estimates how fast a value changes from its last few settings, and extrapolates it to a later
 * time. set records value and time, then adds a sample or drops the history; at continues from the
 * last value with the average rate. While there is no rate, at returns the value as it was set.
 */
#include "media/src/render/motion/smoothed_value.h"

#include "media/src/base/time_source.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace
{

class StoppedClock : public TimeSource
{
public:
    TimeMs time() override { return 0; }
};

StoppedClock stoppedClock;

void push(float (&ring)[5], float sample)
{
    std::copy_backward(ring, std::end(ring) - 1, std::end(ring));
    ring[0] = sample;
}

double sum(const float (&ring)[5])
{
    return std::accumulate(std::begin(ring), std::end(ring), 0.0);
}

} // namespace

TimeSource *const nullTimeSource = &stoppedClock;

SmoothedValue::SmoothedValue(TimeSource *source, float initial)
    : ValueCell<float>(initial), timeSource(source)
{
}

const float *SmoothedValue::set(const float *input)
{
    // The old time and value have to be saved before they are overwritten, as addSample needs both
    // pairs.
    previousTime = lastTime;
    previousValue = value;
    lastTime = timeSource->time();
    ValueCell<float>::set(input);

    if (lastTime == -1 || previousTime == -1 || previousTime >= lastTime)
        clearHistory();
    else if (averageValue != 0 && std::abs(std::abs(double(value) / averageValue) - 1) > 0.1)
        startHistory(value); // a jump, no movement
    else
        addSample();
    return &value;
}

float SmoothedValue::at(qint64 time) const
{
    return averageRate == 0 ? value : float(value + double(time - lastTime) * averageRate);
}

void SmoothedValue::resetTiming()
{
    lastTime = previousTime = -1;
    clearHistory(); // the rate was measured with the old times
}

void SmoothedValue::clearHistory()
{
    std::fill(std::begin(rateRing), std::end(rateRing), 0.0f);
    std::fill(std::begin(valueRing), std::end(valueRing), 0.0f);
    count = 0;
    averageRate = averageValue = 0;
}

void SmoothedValue::startHistory(float firstValue)
{
    clearHistory();
    valueRing[0] = firstValue;
    count = 1;
}

void SmoothedValue::addSample()
{
    push(rateRing, float(double(value - previousValue) / double(lastTime - previousTime)));
    push(valueRing, value);
    count = std::min(count + 1, SAMPLES);
    if (count > 1) {
        averageRate = sum(rateRing) / count;
        averageValue = sum(valueRing) / count;
    }
}
