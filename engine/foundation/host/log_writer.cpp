#include "engine/foundation/host/log_writer.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <thread>
#include <unistd.h>
#include <utility>

static constexpr int LONGEST_WAIT_MS = 5000;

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
    unwritten += line.size() + 1;
    waiting += line;
    waiting += '\n';
    changed.notify_one();
}

uint64_t LogWriter::takeMissing()
{
    const std::lock_guard lock(mutex);
    return waiting.size() > MOST_WAITING / 2 ? 0 : std::exchange(missing, 0);
}

bool LogWriter::settle() const
{
    constexpr timespec millisecond = {0, 1'000'000};
    if (gettid() == threadId)
        return false;
    for (int waited = 0; unwritten; ++waited) {
        if (waited == LONGEST_WAIT_MS)
            return false;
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
        unwritten -= text.size();
        text.clear();
        lock.lock();
    }
}

// What a full disk doesn't take is missing, too.
void LogWriter::write(std::string_view text)
{
    while (!text.empty()) {
        const ssize_t length = ::write(file, text.data(), text.size());
        if (length >= 0) {
            text.remove_prefix(size_t(length));
        } else if (errno != EINTR) {
            const std::lock_guard lock(mutex);
            missing += uint64_t(std::count(text.begin(), text.end(), '\n'));
            return;
        }
    }
}
