// A Dravik interface that keeps what it is sent, in place of the real one.
#pragma once

#include "media/src/base/dravik/dravik.h"
#include "media/src/base/dravik/dravik_reports.h"
#include "media/src/base/dravik/usb_transport.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <deque>
#include <mutex>
#include <vector>

// Records written reports and answers reads from a queue that the test fills with send. The mutex
// guards both containers and the switches are atomic, so the test may use them while another
// thread does the transfers.
class RecordingUsb : public UsbTransport
{
public:
    static std::shared_ptr<RecordingUsb> install()
    {
        const auto usb = std::make_shared<RecordingUsb>();
        // The caller and the transport setting share one object, so the test sees what is written
        // through the latter.
        setDravikTransport(usb);
        return usb;
    }

    std::vector<QByteArray> reports() const
    {
        // The copy is made under the lock, so the caller can walk through it while more reports
        // arrive.
        const std::lock_guard lock(mutex);
        return written;
    }
    // The levels of every complete frame.
    std::vector<QByteArray> frames() const
    {
        std::vector<QByteArray> found;
        QByteArray frame;
        for (const QByteArray &report : reports()) {
            if (report[0] != DRAVIK_DATA)
                continue;
            // Bytes 1 to 57 hold levels, byte 58 their count and bytes 59 and 60 the offset.
            // Offset 0 starts a new frame, others append. In full chunks, 512 levels take eight
            // reports of 57 and one of 56.
            frame = (report[59] || report[60] ? frame : QByteArray()) + report.mid(1, report[58]);
            if (frame.size() == 512)
                found.push_back(frame);
        }
        return found;
    }
    bool lastFrameIs(const QByteArray &levels) const
    {
        const auto all = frames();
        return !all.empty() && all.back() == levels;
    }
    void send(char id, int offset, const QByteArray &chunk)
    {
        const std::lock_guard lock(mutex);
        // Builds the 61 bytes that frames also expects, with the high byte of the offset first:
        // 456 becomes 1 and 200. A chunk may have at most 57 bytes, as padding doesn't shorten a
        // longer one.
        waiting.push_back(id + chunk.leftJustified(57, 0) + char(chunk.size()) + char(offset >> 8) +
                          char(offset));
    }

    std::atomic<bool> plugged = true;
    std::atomic<uint8_t> generation = 10;
    std::atomic<int> releases = 0;

private:
    bool find() override { return plugged; }
    void close(bool release) override { releases += release; }
    int write(const uint8_t *report, int length, int) override
    {
        const std::lock_guard lock(mutex);
        written.emplace_back(reinterpret_cast<const char *>(report), length);
        return length;
    }
    int read(uint8_t *report, int, int) override
    {
        // Sleeps before taking the lock, so a polling reader neither spins nor keeps send waiting.
        QThread::msleep(1);
        const std::lock_guard lock(mutex);
        // Unplugged comes before the queue: reports still waiting are kept and can be read once it
        // is plugged in again.
        if (!plugged || waiting.empty())
            return plugged ? -ETIMEDOUT : -ENODEV;
        const QByteArray next = waiting.front();
        waiting.pop_front();
        // Copies the whole report whatever length was asked for, so the buffer needs room for all
        // of it.
        std::ranges::copy(next, report);
        return next.size();
    }
    int getReport(uint8_t *report, int length, int, int id) override
    {
        // Only the byte that carries the answer is set; the rest of the buffer stays as the caller
        // left it.
        report[id == DRAVIK_VERSION ? 4 : 1] = id == DRAVIK_VERSION ? generation.load() : 1;
        return length;
    }

    mutable std::mutex mutex;
    std::vector<QByteArray> written;
    std::deque<QByteArray> waiting;
};

// Runs the event loop until the condition holds. False when it hasn't within a minute.
template <class Condition> bool comesTrue(Condition holds)
{
    // Events are handled before each look, because the condition may depend on signals or timers
    // that need the event loop.
    for (const QDeadlineTimer end(60000); !end.hasExpired(); QThread::msleep(5)) {
        QCoreApplication::processEvents();
        if (holds())
            return true;
    }
    return false;
}
