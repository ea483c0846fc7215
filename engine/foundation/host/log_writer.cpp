/*
 * Takes lines into a string in memory, which a detached thread writes to the file. The thread
 * swaps the whole string out under the mutex and writes without it, so add() never waits for the
 * disk. settle() compares the bytes added with the bytes done and needs no mutex. Lines that found
 * no room or that the disk refused go into one count, which missingToTell() gives out.
 */
#include "engine/foundation/host/log_writer.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <thread>
#include <unistd.h>

static constexpr time_t LONGEST_WAIT = 5; // seconds

LogWriter::LogWriter(int file) : file(file)
{
    std::thread(&LogWriter::run, this).detach();
}

void LogWriter::add(std::string_view line)
{
    const std::lock_guard lock(mutex);
    if (waiting.size() + line.size() + 1 > MOST_WAITING) {
        ++missing;
        return;
    }
    added += line.size() + 1;
    waiting += line;
    waiting += '\n';
    changed.notify_one();
}

uint64_t LogWriter::missingToTell()
{
    const std::lock_guard lock(mutex);
    // Half of the room must be free, so that the report itself isn't lost. The number is the total
    // since the start, not the increase.
    if (isFull || waiting.size() > MOST_WAITING / 2 || told == missing)
        return 0;
    return told = missing;
}

bool LogWriter::settle()
{
    // The writer's own thread, when it crashes, would wait for itself.
    if (gettid() == threadId)
        return false;
    constexpr timespec millisecond = {0, 1'000'000};
    const uint64_t all = added; // other threads may go on
    timespec start, now;
    clock_gettime(CLOCK_MONOTONIC, &start);
    while (done < all) {
        clock_gettime(CLOCK_MONOTONIC, &now);
        // Whole seconds are compared: a wait from 10.9 ends at 16.0, after 5.1 seconds, and one
        // from 10.0 after 6.
        if (now.tv_sec - start.tv_sec > LONGEST_WAIT)
            hangs = true;
        if (hangs)
            return false;
        // A condition variable would need the mutex, which the thread that a signal interrupted
        // may hold.
        nanosleep(&millisecond, nullptr);
    }
    return true;
}

void LogWriter::run()
{
    threadId = gettid();
    std::string text;
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return !waiting.empty(); });
        text.swap(waiting);
        lock.unlock();
        write(text);
        // Refused bytes count as done, too, or settle() would wait for them in vain.
        done += text.size();
        hangs = false;
        text.clear();
        lock.lock();
    }
}

// Lines that a full disk doesn't take count as missing, too. When there is room again, a line that was cut
// off is ended first.
void LogWriter::write(std::string_view text)
{
    std::string_view rest = text;
    if (!isCut || writeSome("\n").empty()) {
        rest = writeSome(text);
        // If 4 bytes of "ab\ncd\n" were taken, the last one is the 'c', so the line is cut. Its
        // newline is in the rest, which makes it one missing line.
        isCut = rest.size() < text.size() && text[text.size() - rest.size() - 1] != '\n';
    }
    const std::lock_guard lock(mutex);
    isFull = !rest.empty();
    missing += uint64_t(std::count(rest.begin(), rest.end(), '\n'));
}

// Returns what the disk didn't take.
std::string_view LogWriter::writeSome(std::string_view text)
{
    while (!text.empty()) {
        const ssize_t length = ::write(file, text.data(), text.size());
        if (length >= 0)
            text.remove_prefix(size_t(length));
        else if (errno != EINTR)
            break;
    }
    return text;
}
