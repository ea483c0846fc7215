// A clip's file on its way to a deck. The first deck that has time opens the file. While any disk hangs, the
// file's own disk is asked first: else all decks of a layer would soon wait for a disk.
#pragma once

#include <QPointer>
#include <QSize>
#include <atomic>
#include <functional>
#include <memory>

class Deck;

class FileOpening : public std::enable_shared_from_this<FileOpening>
{
public:
    struct File {
        QString path;
        bool audioOnly;
        uint firstFrame;
    };
    // Called on the owner's thread, unless that has gone or wants another file.
    using Report = std::function<void(Deck *deck, bool isOpen, QSize size)>;

    FileOpening(QObject *owner, const File &file, Report report)
        : owner(owner), file(file), report(std::move(report))
    {
    }

    void start(const std::shared_ptr<Deck> &deck); // offers the file to this deck first
    void offer(Deck &deck);
    void cancel() { isWanted = false; }
    bool waitsForDeck() const { return isOffered && !isTaken; }

private:
    void openOn(Deck &deck);

    const QPointer<QObject> owner;
    const File file;
    const Report report;
    std::atomic<bool> isWanted = true;
    std::atomic<bool> isOffered = false;
    std::atomic<bool> isTaken = false;
};
