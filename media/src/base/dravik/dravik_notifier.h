// The RDM messages on their way between the engine's controller and the thread of the Dravik interface.
#pragma once

#include <QMutex>
#include <QObject>
#include <deque>
#include <optional>
#include <span>
#include <vector>

struct DravikMessage {
    uint8_t kind;               // not 0: the message wants an answer
    std::vector<uint8_t> bytes; // without the start code
};

// Any thread may call a DravikNotifier. Answers reach the controller on the thread that made the notifier.
class DravikNotifier : public QObject
{
    Q_OBJECT

public:
    static constexpr int INTERFACE_ID = 1; // the number of this interface among the controller's direct ports
    static constexpr size_t LONGEST_PACKET = 257;

    DravikNotifier();

    // Messages are dropped while ten are waiting.
    void queueRequest(std::span<const uint8_t> packet, uint8_t kind);
    void queueAnswer(std::span<const uint8_t> bytes); // empty: no answer came

    std::optional<DravikMessage> takeRequest();
    void clear();

signals:
    void flush_rdm();

private:
    void drain();

    QMutex mutex;
    std::deque<DravikMessage> outgoing;
    std::deque<std::vector<uint8_t>> incoming;
};
