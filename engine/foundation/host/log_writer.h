// Writes a log on a thread of its own, so that nobody who logs waits for the disk.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <sys/types.h>

// For the process-wide log of a program, right after its start. What was logged arrives also when the program
// crashes, but the file may be a moment behind.
void log_in_background();
void log_settle(); // waits until the file has all lines

class LogWriter // which lives until the program ends
{
public:
    static constexpr size_t MOST_WAITING = 4 << 20; // bytes

    explicit LogWriter(int file);

    // A line that finds no room is left out.
    void add(std::string_view line);
    // How many lines are missing since the start. 0 when that was told, and until there is room to tell it.
    uint64_t missingToTell();
    // Waits until all that was added before is written, but no longer than a hanging disk deserves. A signal
    // handler may call it.
    bool settle();

private:
    void run();
    void write(std::string_view text);
    std::string_view writeSome(std::string_view text);

    const int file;
    std::mutex mutex; // guards what follows
    std::condition_variable changed;
    std::string waiting;
    uint64_t missing = 0, told = 0; // lines
    bool isFull = false;            // the disk

    bool isCut = false;                        // a full disk has cut the last line
    std::atomic<uint64_t> added = 0, done = 0; // bytes
    std::atomic<bool> hangs = false;           // the disk doesn't answer: nobody waits for it until it does
    std::atomic<pid_t> threadId = 0;
};
