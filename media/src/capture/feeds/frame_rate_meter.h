#pragma once

#include <cstddef>
#include <deque>
#include <numeric>

namespace ScreenCapture
{

// The mean rate of the last thirty frames.
class FrameRateMeter
{
public:
    // `interval` is the time since the last frame in milliseconds, and must be above 0. The rate is rounded:
    // if it were cut off, a single late millisecond would make 5 frames a second 4.
    unsigned add(int interval)
    {
        if (intervals.size() == CAPACITY)
            intervals.pop_front();
        intervals.push_back(interval);
        const double sum = std::accumulate(intervals.begin(), intervals.end(), 0.0);
        return unsigned(1000.0 * double(intervals.size()) / sum + 0.5);
    }
    void clear() { intervals.clear(); }

private:
    static constexpr size_t CAPACITY = 30;
    std::deque<int> intervals;
};

} // namespace ScreenCapture
