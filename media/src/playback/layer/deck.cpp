/*
 * Gives a decoder its own thread, queues jobs to it in order, and ends it within a deadline.
 */
#include "media/src/playback/layer/deck.h"

#include <QDeadlineTimer>
#include <vector>

void Deck::start(const QString &name)
{
    thread.setObjectName(name);
    decoder.moveToThread(&thread);
    thread.start(QThread::LowPriority);
}

void Deck::end(std::shared_ptr<Deck> deck, const QDeadlineTimer &longest)
{
    deck->thread.quit();
    if (deck->thread.wait(longest)) {
        deck->decoder.close();
        return;
    }
    // The thread may still be inside the decoder, so the deck is kept and not destroyed.
    deck->decoder.disconnect();
    static auto *const left_behind = new std::vector<std::shared_ptr<Deck>>; // until the program has ended
    left_behind->push_back(std::move(deck));
}

void Deck::post(std::function<void()> job)
{
    // Counted before queueing, so isFree() is false until the job has returned.
    jobs++;
    QMetaObject::invokeMethod(
        &decoder,
        [this, job = std::move(job)] {
            job();
            jobs--;
        },
        Qt::QueuedConnection);
}

void Deck::close()
{
    post([this] { decoder.close(); });
}
