// Messages that wait for their turn on a status line. Only expire takes them out, after they were there for a
// while.
#pragma once

#include <QDateTime>
#include <QString>
#include <list>

enum class StatusKind : int32_t {
    Timed,      // the message's time counts from its arrival
    Untimed,    // the message's time counts from when it is first shown
    InProgress, // the message stays until the next one takes its place
};

struct StatusMessage {
    QString text;
    QDateTime time;
    StatusKind kind = StatusKind::Timed;
};

struct ProgressMessage {
    size_t done = 0;
    size_t total = 0;
    QString text;
    float speed = 0;
    QDateTime time;
    StatusKind kind = StatusKind::Timed;
};

template <typename Message> struct MessageList {
    void add(Message message)
    {
        if (message.kind == StatusKind::Timed)
            message.time = QDateTime::currentDateTime();
        if (capacity > 0 && items.size() >= capacity)
            items.pop_front();
        items.push_back(std::move(message));
    }

    // The message to show, or an empty one.
    Message take()
    {
        if (items.empty())
            return {};
        if (!items.front().time.isValid())
            items.front().time = QDateTime::currentDateTime();
        return items.front();
    }

    void expire(const QDateTime &now)
    {
        const auto over = [&] {
            const Message &oldest = items.front();
            if (oldest.kind == StatusKind::InProgress || !oldest.time.isValid())
                return false;
            const qint64 age = oldest.time.secsTo(now);
            return age < 0 || // The age is negative when the clock was set back.
                   age > (items.size() == 1 ? lastHoldSeconds : holdSeconds);
        };
        while (!items.empty() && over())
            items.pop_front();
    }

    size_t capacity = 0; // 0: any number
    StatusKind insertKind = StatusKind::Timed;
    int holdSeconds = 1; // for a message while others wait
    int lastHoldSeconds = 3;
    std::list<Message> items; // the oldest first
};
