// Decodes one of a layer's clips, on a thread of its own.
#pragma once

#include "media/src/playback/decode/media_decoder.h"

#include <QThread>
#include <atomic>
#include <functional>
#include <memory>

class QDeadlineTimer;

class Deck
{
public:
    explicit Deck(const LayerContext &layer) : decoder(layer) {}

    void start(const QString &name);
    // Waits until the deck's work is done. A deck that still waits for its disk then is left alone, and does
    // no harm.
    static void end(std::shared_ptr<Deck> deck, const QDeadlineTimer &longest);

    void post(std::function<void()> job); // runs after all jobs that were posted before. From any thread
    void close();
    bool isFree() const { return jobs == 0; } // a busy deck may be held up by a disk, or a large picture

    QThread thread;
    MediaDecoder decoder;

private:
    std::atomic<int> jobs = 0;
};
