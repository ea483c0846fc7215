/*
 * Talks to one interface in passes of about 25 ms, each run by serve(): set the mode if needed,
 * ask for the status when due, send a frame or a message, then listen. Incoming reports are sorted
 * by their id into levels, which takeInput() picks up, and pieces of a message, which go to the
 * notifier once complete. A message that expects a reply holds back further output until the reply
 * or its time-out. Levels cross threads under frameMutex and the state flags are atomic, while the
 * rest belongs to the interface's thread.
 */
#include "media/src/base/dravik/dravik_link.h"

#include "engine/foundation/host/host.h"
#include "media/src/base/dravik/dravik.h"
#include "media/src/base/dravik/dravik_notifier.h"
#include "media/src/base/dravik/usb_transport.h"

#include <QLoggingCategory>
#include <cerrno>

static Q_LOGGING_CATEGORY(dravik_output, "ardova.dravik.output");

// These times are in milliseconds.
static constexpr int TRANSFER_TIMEOUT = 100;
static constexpr int FRAME_PERIOD = 25; // 512 levels take 23 ms on the DMX line
static constexpr int STATUS_PERIOD = 1000;
static constexpr int REPLY_TIMEOUT = 100;

void DravikLink::setFrame(const uint8_t *levels)
{
    const QMutexLocker lock(&frameMutex);
    std::copy_n(levels, outputFrame.size(), outputFrame.begin());
}

bool DravikLink::takeInput(uint8_t *levels)
{
    const QMutexLocker lock(&frameMutex);
    // Without new input, `levels` stays untouched. The flag is cleared under the same lock as the
    // copy, so a chunk that arrives just afterwards still counts as new.
    if (inputCame)
        std::ranges::copy(inputFrame, levels);
    return std::exchange(inputCame, false);
}

// ---- The device ------------------------------------------------------------------------------------------

void DravikLink::reset(DravikNotifier *queues)
{
    notifier = queues;
    notifier->clear();
    blackout = messagesSupported = replyPending = false;
}

bool DravikLink::findDravikDevice()
{
    if (!transport || !transport->find())
        return false;
    host_log_debug("Dravik: Is connected");
    // The device may be another one than before, so nothing is known of it.
    messagesSupported = ready = false;
    version.reset();
    deviceMode.reset();
    partialMessage.clear();
    // Already expired, so the first serve() asks for version and status at once.
    statusDue.setRemainingTime(0);
    // Set this last: other threads go by it, and must not see an open device while `ready` still
    // describes the former one.
    deviceOpen = true;
    return true;
}

void DravikLink::closeDravikDevice(bool release)
{
    // The exchange lets one call through to the transport, and a second one does nothing.
    if (deviceOpen.exchange(false))
        transport->close(release);
}

int DravikLink::dravikWrite(std::span<const uint8_t> report)
{
    return deviceOpen ? transport->write(report.data(), int(report.size()), TRANSFER_TIMEOUT) : -1;
}

int DravikLink::dravikRead(std::span<uint8_t> report, int timeout)
{
    if (!deviceOpen)
        return -1;
    const int result = transport->read(report.data(), int(report.size()), timeout);
    // A time-out is normal and counts as an empty read. Any other error closes the device, which
    // sends the service loop back to searching.
    if (result >= 0 || result == -ETIMEDOUT)
        return std::max(result, 0);
    closeDravikDevice(false);
    return -1;
}

bool DravikLink::dravikGetReport(std::span<uint8_t> report, int id)
{
    const int length = int(report.size());
    return deviceOpen && transport->getReport(report.data(), length, TRANSFER_TIMEOUT, id) >= length;
}

bool DravikLink::queryDravikVersion()
{
    uint8_t report[DRAVIK_VERSION_SIZE] = {};
    if (!dravikGetReport(report, DRAVIK_VERSION))
        return false;
    version = dravikReadVersion(report);
    messagesSupported = version->carriesMessages();
    return true;
}

bool DravikLink::queryDravikStatus()
{
    uint8_t report[DRAVIK_STATUS_SIZE] = {};
    if (!dravikGetReport(report, DRAVIK_STATUS))
        return false;
    // `version` must be set by now, as the layout depends on its generation. serve() sees to that
    // by asking for the version first.
    status = dravikReadStatus(report, version->generation);
    ready = status.readyForMessages();
    return true;
}

bool DravikLink::setDravikMode(int mode)
{
    const auto report = dravikModeReport(mode, endsWithColours);
    const int written = dravikWrite(report);
    qCDebug(dravik_output) << "Setting dravik mode to " << mode << written;
    // A mode report that didn't go out whole gives false. serve() then leaves deviceMode as it was
    // and tries again in the next pass.
    return written >= int(report.size());
}

void DravikLink::serve(int mode)
{
    // The clock starts before anything is sent, so sending eats into the listening time: after 10
    // ms of sending, 15 ms are left.
    const QDeadlineTimer end(FRAME_PERIOD, Qt::PreciseTimer);
    if (deviceMode != mode && setDravikMode(mode))
        deviceMode = mode;
    if (statusDue.hasExpired()) {
        statusDue.setRemainingTime(STATUS_PERIOD);
        // The version is asked for until it is known, then no more for this device. If it fails,
        // the status is skipped and both wait for the next period.
        if (version || queryDravikVersion())
            queryDravikStatus();
    }
    // While a reply is due, the DMX line belongs to the device that was asked.
    if (mode == DRAVIK_OUTPUT && !replyPending)
        sendDravikFrame();
    listen(end);
    // The controller waits for one reply to each request, even if it is an empty one.
    if (replyPending && (replyDue.hasExpired() || !deviceOpen))
        queueDravikReceived({});
}

// ---- Sending ---------------------------------------------------------------------------------------------

void DravikLink::sendDravikFrame()
{
    // A message takes the place of this pass's levels. One that sendMessage() refuses is already
    // off the queue, so it is dropped and the levels go out after all.
    if (messagesSupported && !blackout) {
        const std::optional<DravikMessage> message = notifier->takeRequest();
        if (message && sendMessage(*message))
            return;
    }
    Frame frame = {};
    // The very first frame carries zeros. firstFrame is never set again, so a device found later
    // starts with the current levels. The lock covers just the copy, so setFrame() doesn't wait
    // for USB transfers.
    if (!std::exchange(firstFrame, false) && !blackout) {
        const QMutexLocker lock(&frameMutex);
        frame = outputFrame;
    }
    sendChunks(frame);
}

bool DravikLink::sendMessage(const DravikMessage &message)
{
    constexpr size_t shortestRequest = 25;
    // The size is counted without the first byte, which queueRequest() has taken off: a packet of
    // 26 bytes arrives here as 25 and passes, one of 25 doesn't.
    if (message.bytes.size() < shortestRequest)
        return false;
    dravikWrite(dravikMessageHeader(message.bytes.size(), message.kind));
    sendChunks(message.bytes);
    // Kind 0 expects no reply, so the next frame follows as usual. With other kinds, output pauses
    // for at most about four frame periods.
    replyPending = message.kind != 0;
    replyDue.setRemainingTime(REPLY_TIMEOUT);
    return true;
}

void DravikLink::sendChunks(std::span<const uint8_t> whole)
{
    for (size_t chunk = 0; chunk < dravikChunkCount(whole.size()); ++chunk)
        dravikWrite(dravikDataReport(whole, chunk));
}

// ---- Receiving -------------------------------------------------------------------------------------------

// Listens until `end`. Reads at least once, since only a failed read tells that the device has gone.
void DravikLink::listen(const QDeadlineTimer &end)
{
    do {
        uint8_t report[64];
        const int timeout = std::max(int(end.remainingTime()), 1); // libusb takes 0 for no time-out
        if (const int length = dravikRead(report, timeout); length > 0)
            receive({report, size_t(length)});
    } while (deviceOpen && !end.hasExpired());
}

void DravikLink::receive(std::span<const uint8_t> report)
{
    // front() needs at least one byte, which listen() ensures by passing on only reads longer than
    // 0.
    const uint8_t id = report.front();
    if (id != DRAVIK_LEVELS_IN && id != DRAVIK_MESSAGE_IN)
        return;
    const std::optional<DravikChunk> chunk = dravikReadChunk(report);
    if (!chunk || !(id == DRAVIK_LEVELS_IN ? receiveLevels(*chunk) : receiveMessage(*chunk)))
        host_log_debug("Dravik: Broken report %d", id);
}

bool DravikLink::receiveLevels(const DravikChunk &chunk)
{
    // A chunk that would run past the frame is refused whole. One that fits replaces its own part,
    // and the other levels stay from earlier chunks.
    if (chunk.offset + chunk.bytes.size() > inputFrame.size())
        return false;
    const QMutexLocker lock(&frameMutex);
    std::ranges::copy(chunk.bytes, inputFrame.data() + chunk.offset);
    inputCame = true;
    return true;
}

bool DravikLink::receiveMessage(const DravikChunk &chunk)
{
    if (!chunk.offset)
        partialMessage.clear();
    // Each chunk must start where the last one ended. If one is lost, those after it are refused
    // until offset 0 begins a new message. The second test keeps a message without an end from
    // growing on and on.
    if (chunk.offset != partialMessage.size() || chunk.offset > DravikNotifier::LONGEST_PACKET)
        return false;
    // A chunk shorter than DRAVIK_CHUNK_SIZE ends the message; after a full one, more is awaited.
    partialMessage.insert(partialMessage.end(), chunk.bytes.begin(), chunk.bytes.end());
    // A reply that comes too late is dropped: it would be taken for the reply to the next request.
    if (chunk.bytes.size() < DRAVIK_CHUNK_SIZE && replyPending)
        queueDravikReceived(partialMessage);
    return true;
}

void DravikLink::queueDravikReceived(std::span<const uint8_t> bytes)
{
    // Cleared in any case, so that output resumes even if the answer isn't passed on.
    replyPending = false;
    if (messagesSupported)
        notifier->queueAnswer(bytes);
}
