/*
 * Runs the thread that serves the USB interface, and passes frames, input and RDM requests between
 * it and the rest of the program through the shared `driver`. applyDravikOutput() turns
 * interfaceMode into a running or a stopped thread. The thread searches for the device and, once
 * it is open, serves it one frame's time after another. The link is reset while no thread runs,
 * because much of its state has no lock.
 */
#include "media/src/base/dravik/dravik.h"

#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "media/src/base/dravik/dravik_link.h"
#include "media/src/base/dravik/dravik_notifier.h"
#include "media/src/base/engine_setup.h"

#include <condition_variable>
#include <thread>

std::atomic<DravikMode> interfaceMode = DRAVIK_OFF;

namespace
{

constexpr std::chrono::milliseconds SEARCH_PERIOD{500};
constexpr std::chrono::milliseconds BLACKOUT_TIME{1000};

struct Driver {
    DravikLink link;
    DravikNotifier *notifier = nullptr; // lives to the end of the process
    // The mode that the thread serves: interfaceMode, but never DRAVIK_OFF, as the blackout needs frames when
    // the output was switched off.
    std::atomic<DravikMode> servedMode = DRAVIK_OFF;
    bool finalStop = false;
    // Keep this member last: members are destroyed in reverse order, so the thread is joined
    // before the link that it uses goes away.
    std::jthread thread;
} driver;

void pause_search(const std::stop_token &stop)
{
    // Nothing notifies this condition variable. The wait ends after SEARCH_PERIOD or as soon as a
    // stop is requested, so stopping doesn't have to sit out the half second.
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, SEARCH_PERIOD, [] { return false; });
}

void service_loop(const std::stop_token &stop)
{
    while (!stop.stop_requested()) {
        if (driver.link.isOpen() || driver.link.findDravikDevice())
            driver.link.serve(driver.servedMode);
        if (!driver.link.isOpen())
            pause_search(stop);
    }
}

bool universe_ends_with_colours()
{
    constexpr int colours = 3;
    for (int i = 0; i < colours; ++i) {
        // With 512 slots this looks at 510, 511 and 512, which must carry the head offsets 0, 1
        // and 2 and three successive attributes from cyan on.
        const HeadRecord *record = head_patched_record(UNIVERSE_SLOTS - colours + 1 + i);
        if (!record || record->head_offset != i || record->attribute != ATTRIB_CYAN + i)
            return false;
    }
    return true;
}

void startDravikThread()
{
    const QMutexLocker lock(&enginePassMutex);
    if (!driver.notifier) {
        driver.notifier = new DravikNotifier;
        rdm_register_port_handler(DravikNotifier::INTERFACE_ID, dravikRdmSender, 0, 0);
    }
    driver.link.reset(driver.notifier);
    driver.link.endsWithColours = universe_ends_with_colours();
    host_log_debug("Dravik thread created");
    driver.thread = std::jthread(service_loop);
}

} // namespace

void setDravikTransport(std::shared_ptr<UsbTransport> transport)
{
    driver.link.transport = std::move(transport);
}

void applyDravikOutput()
{
    if (interfaceMode == DRAVIK_OFF) {
        stopDravikThread(false);
    } else if (!driver.finalStop) {
        driver.servedMode = interfaceMode.load();
        if (!driver.thread.joinable())
            startDravikThread();
    }
}

void stopDravikThread(bool final)
{
    // Noted even when no thread is running, so that a later applyDravikOutput() can't start one.
    driver.finalStop |= final;
    if (!driver.thread.joinable())
        return;
    // servedMode still says output when interfaceMode is already off, so the thread goes on
    // sending. At 25 ms a frame, the second has room for about 40 frames of zeros.
    if (driver.link.isOpen() && driver.servedMode == DRAVIK_OUTPUT) {
        driver.link.blackout = true;
        std::this_thread::sleep_for(BLACKOUT_TIME);
    }
    driver.thread = {}; // stops the thread and waits for its end
    if (driver.link.isOpen()) {
        driver.link.setDravikMode(DRAVIK_OFF);
        driver.link.closeDravikDevice(true);
    }
    host_log_debug("Dravik thread deleted");
}

bool dravikConnected()
{
    return driver.link.isOpen();
}

void setDravikFrame(const uint8_t *levels)
{
    driver.link.setFrame(levels);
}

int dravikRdmSender(int port, const uint8_t *packet, int length, int kind)
{
    if (port != 0 || !driver.link.servesRdm())
        return 0;
    // A call without a packet queues nothing and just learns that the port serves RDM.
    if (packet && length > 0)
        driver.notifier->queueRequest({packet, size_t(length)}, uint8_t(kind));
    return 1;
}

void dravikPollInput(uint8_t *buffer)
{
    if (interfaceMode == DRAVIK_INPUT && buffer && driver.link.takeInput(buffer))
        universe_mark_received(0);
}
