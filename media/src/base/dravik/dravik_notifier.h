// The RDM messages on their way between the engine's controller and the thread of the Dravik interface.
#pragma once

#include <QMutex>
#include <QObject>
#include <deque>
#include <optional>
#include <span>
#include <vector>

struct DravikMessage {
    uint8_t kind;               // not 0: it wants an answer
    std::vector<uint8_t> bytes; // without the start code
};

// Any thread may call it. Answers reach the controller on the thread that made it.
class DravikNotifier : public QObject
{
    Q_OBJECT

public:
    static constexpr int INTERFACE_ID = 1; // among the controller's direct ports
    static constexpr size_t LONGEST_PACKET = 257;

    DravikNotifier();

    // Both drop the message when ten are waiting.
    void queueRequest(std::span<const uint8_t> packet, uint8_t kind);
    void queueAnswer(std::span<const uint8_t> bytes); // empty: none came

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
