#include "media/src/playback/layer/file_opening.h"

#include "media/src/base/ask_disk.h"
#include "media/src/playback/layer/deck.h"

#include <QFile>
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

// A photo is decoded to its end, also when nobody wants it any more. Large ones that are called one after the
// other would fill the memory, so no more than these are decoded at once.
static QSemaphore &photo_places()
{
    static auto *const places = new QSemaphore(MEDIA_LAYER_COUNT); // a deck may outlive the program's end
    return *places;
}

// False when nobody wants the photo any more. A disk that hangs isn't to keep a place: first the system gets
// the whole file into its memory.
bool FileOpening::takePhotoPlace() const
{
    QFile photo(file.path);
    photo.open(QFile::ReadOnly | QFile::Unbuffered);
    while (isWanted && !photo.read(1 << 20).isEmpty())
        continue;
    while (isWanted) {
        if (photo_places().tryAcquire(1, 10))
            return true;
    }
    return false;
}

// Folder and file often change in two DMX frames, sooner than a file opens.
void FileOpening::openOn(Deck &deck)
{
    if (!isWanted || isTaken.exchange(true))
        return;
    deck.decoder.open(file.path, false, file.audioOnly);
    const bool has_place = deck.decoder.info().frameCount == 1 && takePhotoPlace();
    const QSize size = isWanted ? deck.decoder.prepare(file.firstFrame) : QSize();
    if (has_place)
        photo_places().release();
    if (!isWanted)
        deck.decoder.close();
    callBack(owner, [self = shared_from_this(), &deck, is_open = deck.decoder.isOpen(), size] {
        if (self->isWanted)
            self->report(&deck, is_open, size);
    });
}
