/*
 * Holds the RDM messages that wait between the controller and the interface's thread, in one queue
 * for each direction. Requests are fetched by the interface's thread when it is ready to send.
 * Answers raise flush_rdm, and drain() hands them to the controller on the notifier's own thread.
 */
#include "media/src/base/dravik/dravik_notifier.h"

#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "media/src/base/engine_setup.h"

static constexpr size_t MOST_WAITING_MESSAGES = 10;

// `first` must not exceed the packet's length, so queueRequest() turns empty packets away before
// it skips a byte.
static std::vector<uint8_t> packet_from(std::span<const uint8_t> packet, size_t first)
{
    const std::span kept =
        packet.first(std::min(packet.size(), DravikNotifier::LONGEST_PACKET)).subspan(first);
    return {kept.begin(), kept.end()};
}

DravikNotifier::DravikNotifier()
{
    // The queued connection matters: queueAnswer() emits while it holds the mutex, and a direct
    // call of drain() would lock it again.
    connect(this, &DravikNotifier::flush_rdm, this, &DravikNotifier::drain, Qt::QueuedConnection);
}

void DravikNotifier::queueRequest(std::span<const uint8_t> packet, uint8_t kind)
{
    const QMutexLocker lock(&mutex);
    if (!packet.empty() && outgoing.size() < MOST_WAITING_MESSAGES)
        outgoing.push_back({kind, packet_from(packet, 1)});
}

void DravikNotifier::queueAnswer(std::span<const uint8_t> bytes)
{
    const QMutexLocker lock(&mutex);
    if (incoming.size() >= MOST_WAITING_MESSAGES)
        return;
    incoming.push_back(packet_from(bytes, 0));
    emit flush_rdm();
}

std::optional<DravikMessage> DravikNotifier::takeRequest()
{
    const QMutexLocker lock(&mutex);
    if (outgoing.empty())
        return {};
    DravikMessage message = std::move(outgoing.front());
    outgoing.pop_front();
    return message;
}

void DravikNotifier::clear()
{
    const QMutexLocker lock(&mutex);
    outgoing.clear();
    incoming.clear();
}

void DravikNotifier::drain()
{
    QMutexLocker lock(&mutex);
    // Takes all the answers at once, so a further flush_rdm may find nothing left.
    const auto answers = std::exchange(incoming, {});
    lock.unlock(); // unlock first: the controller replies to an answer with its next request

    const QMutexLocker engine(&enginePassMutex);
    for (const std::vector<uint8_t> &answer : answers)
        rdm_direct_discovery(INTERFACE_ID, 0, answer.empty() ? nullptr : answer.data(), int(answer.size()));
}
