#include "media/src/playback/layer/file_opening.h"

#include "media/src/base/ask_disk.h"
#include "media/src/playback/layer/deck.h"

#include <QDeadlineTimer>
#include <QSemaphore>

void FileOpening::start(const std::shared_ptr<Deck> &deck)
{
    if (allDisksAnswer())
        offer(*deck);
    askDisk(file.path, owner, [self = shared_from_this(), last = std::weak_ptr(deck)](bool) {
        if (const auto there = last.lock(); there && !self->isOffered)
            self->offer(*there);
    });
}

void FileOpening::offer(Deck &deck)
{
    deck.post([self = shared_from_this(), &deck] { self->openOn(deck); });
    isOffered = true;
}

// The file may be unwanted by now: folder and file often change in two DMX frames, sooner than a file opens.
void FileOpening::openOn(Deck &deck)
{
    if (!isWanted || isTaken.exchange(true))
        return;
    deck.decoder.open(file.path, false, file.audioOnly);
    // A photo is decoded to its end, also when nobody wants it any more, and many large ones would fill the
    // memory. Those whose disk hangs don't hold up the others for longer than this.
    static auto *const places = new QSemaphore(MEDIA_LAYER_COUNT); // a deck may outlive the program's end
    const QDeadlineTimer longest(500);
    bool has_place = false;
    while (isWanted && deck.decoder.info().frameCount == 1 && !has_place && !longest.hasExpired())
        has_place = places->tryAcquire(1, 10);
    const QSize size = isWanted ? deck.decoder.prepare(file.firstFrame) : QSize();
    if (has_place)
        places->release();
    if (!isWanted)
        deck.decoder.close();
    callBack(owner, [self = shared_from_this(), &deck, is_open = deck.decoder.isOpen(), size] {
        if (self->isWanted)
            self->report(&deck, is_open, size);
    });
}
