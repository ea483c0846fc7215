#pragma once

#include <atomic>
#include <chrono>
#include <fstream>
#include <thread>

// Tells a computer that is too busy from code that is too slow, by signs that the code under test can't
// cause: a thread that only sleeps wakes late, or more threads want to run than there are processors.
class StallWatch
{
public:
    bool sawAStall() const { return stalled; }

private:
    static unsigned threadsThatWantToRun()
    {
        double average;
        unsigned running = 0;
        std::ifstream("/proc/loadavg") >> average >> average >> average >> running;
        return running;
    }

    void watch(const std::stop_token &stop)
    {
        using namespace std::chrono;
        while (!stop.stop_requested()) {
            const auto before = steady_clock::now();
            std::this_thread::sleep_for(5ms);
            if (steady_clock::now() - before > 20ms ||
                threadsThatWantToRun() > 2 * std::thread::hardware_concurrency())
                stalled = true;
        }
    }

    std::atomic<bool> stalled = false;
    std::jthread thread{[this](const std::stop_token &stop) { watch(stop); }};
};
