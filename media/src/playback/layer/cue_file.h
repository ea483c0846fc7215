// A file that a cue names and that is read whole, a mask or a text. It is read beside the thread that draws,
// since its disk may be asleep. The mask or text before it stays until then. While the file is missing it is
// looked for, as a film is: its disk may come later than the cue, or be away for a moment.
#pragma once

#include "media/src/playback/layer/growing_pause.h"

#include <QObject>
#include <QString>
#include <QTimer>
#include <functional>

class CueFile : public QObject
{
public:
    using Use = std::function<void()>; // uses what was read, on this object's thread
    // Reads on another thread, also when the file is missing.
    using Read = std::function<Use(const QString &path)>;

    explicit CueFile(Read read);

    void choose(const QString &path);  // the next cue's file. An empty path is used at once
    void follow(const QString &path);  // takes the library's newest path, but only while the file is missing
    void lookAgain();                  // looks for a missing file at once
    bool isAwaited(int longest) const; // the file is being read, but not for longer than these milliseconds

private:
    void read();
    void onRead(bool isThere, const Use &use);

    const Read reader;
    QString path;
    int reading = 0;     // number of the last reading
    QElapsedTimer asked; // runs from the choice of a file until one is read
    bool isMissing = false;
    QTimer next; // fires when a missing file is looked for again
    GrowingPause pause;
};
