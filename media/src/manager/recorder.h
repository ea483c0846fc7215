// Adds what consoles record, pictures of the output and texts, to the media. A recording waits until a
// console says where it belongs. The requests may come from any thread; the work is done on the library's.
#pragma once

#include <QElapsedTimer>
#include <QMutex>
#include <QObject>
#include <QSize>
#include <deque>
#include <functional>

class IndexKeeper;
class MediaLibrary;

class Recorder : public QObject
{
    Q_OBJECT

public:
    Recorder(MediaLibrary &library, IndexKeeper &index, QObject *parent);

    void snapshotOutput();
    void recordText(const QByteArray &text);
    void assignRecording(uint32_t library, uint32_t element);

    // The size of the window that saves the picture; empty without a window.
    void setPictureSize(const QSize &size);

signals:
    // Asks for the next output picture and its thumbnail, under these names in the data directory.
    void pictureWanted(const QString &image, const QString &thumbnail);

private:
    enum class Recording { SNAPSHOT, TEXT, NONE };

    void ask(std::function<void()> command);
    void nextCommand();
    void takeSnapshot();
    void keepText(const QByteArray &text);
    void fileRecording(uint32_t library, uint32_t element);
    bool fileSnapshot(uint32_t library, uint32_t element);
    bool fileText(uint32_t library, uint32_t element);
    QString folderFor(uint32_t library) const;
    bool snapshotIsComing() const;

    MediaLibrary &library;
    IndexKeeper &index;
    Recording recording = Recording::NONE;
    QElapsedTimer snapshotAge;
    bool hasAnswer = false; // the window has called setPictureSize
    QSize pictureSize;
    QMutex mutex;
    std::deque<std::function<void()>> commands; // the first command is being worked on
};
