// Keeps the desktop from darkening its screens and from covering them. Both the display and the desktop may
// take long to answer, so a thread asks them, and every call returns at once.
#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

class AwakeScreen
{
public:
    void keepAwake(bool on);

private:
    void run(const std::stop_token &end);
    void hold(const std::stop_token &end); // keeps the screens awake until `wanted` is false

    std::mutex mutex;
    std::condition_variable_any changed;
    bool wanted = false;
    std::jthread thread{
        [this](const std::stop_token &end) { run(end); }}; // the last member: it uses the others
};
