// The exchange with one Dravik interface: finding it, frames, messages and what comes back.
#pragma once

#include "engine/show/settings/universes.h"
#include "media/src/base/dravik/dravik_reports.h"

#include <QDeadlineTimer>
#include <QMutex>
#include <atomic>
#include <memory>
#include <vector>

class DravikNotifier;
class UsbTransport;
struct DravikMessage;

class DravikLink
{
public:
    // ---- For any thread ----
    bool isOpen() const { return deviceOpen; }
    bool servesRdm() const { return deviceOpen && messagesSupported && ready; }
    void setFrame(const uint8_t *levels);
    bool takeInput(uint8_t *levels); // false when nothing has come since the last call

    std::atomic<bool> blackout = false;        // frames carry zeros
    std::atomic<bool> endsWithColours = false; // see dravikModeReport

    // ---- For the interface's thread, or while there is none ----
    void reset(DravikNotifier *queues);
    bool findDravikDevice();
    void closeDravikDevice(bool release);
    bool setDravikMode(int mode);
    // Takes one frame's time: in output mode a frame is sent, and the rest of the time goes into listening.
    void serve(int mode);

    std::shared_ptr<UsbTransport> transport; // null: no device is ever found

private:
    int dravikWrite(std::span<const uint8_t> report);
    int dravikRead(std::span<uint8_t> report, int timeout); // gives 0 after the time-out
    bool dravikGetReport(std::span<uint8_t> report, int id);
    bool queryDravikVersion();
    bool queryDravikStatus();

    void sendDravikFrame();
    bool sendMessage(const DravikMessage &message);
    void sendChunks(std::span<const uint8_t> whole);
    void listen(const QDeadlineTimer &end);
    void receive(std::span<const uint8_t> report);
    bool receiveLevels(const DravikChunk &chunk);
    bool receiveMessage(const DravikChunk &chunk);
    void queueDravikReceived(std::span<const uint8_t> bytes);

    using Frame = std::array<uint8_t, UNIVERSE_SLOTS>;
    QMutex frameMutex; // guards the next three fields
    Frame outputFrame = {};
    Frame inputFrame = {};
    bool inputCame = false;

    std::atomic<bool> deviceOpen = false;
    std::atomic<bool> messagesSupported = false;
    std::atomic<bool> ready = false;
    DravikNotifier *notifier = nullptr;
    std::optional<DravikVersion> version;
    DravikStatus status = {};
    QDeadlineTimer statusDue;
    std::optional<int> deviceMode; // the mode that the device has taken
    bool firstFrame = true;
    bool replyPending = false;
    QDeadlineTimer replyDue;
    std::vector<uint8_t> partialMessage;
};
