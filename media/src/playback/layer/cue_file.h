// A file that a cue names and that is read whole, a mask or a text. It is read beside the thread that draws,
// since its disk may be asleep. What came before it stands until then. While the file isn't there it is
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
    using Use = std::function<void()>;                    // of what was read, on this object's thread
    using Read = std::function<Use(const QString &path)>; // on another one; of a missing file, too

    explicit CueFile(Read read);

    void choose(const QString &path);  // of the next cue. An empty one is used at once
    void follow(const QString &path);  // where the library has it now. Counts while it is missing
    void lookAgain();                  // if it is missing: now
    bool isAwaited(int longest) const; // being read, but not for longer than these milliseconds

private:
    void read();
    void onRead(bool isThere, const Use &use);

    const Read reader;
    QString path;
    int reading = 0;     // counts
    QElapsedTimer asked; // for a file, and none was read yet
    bool isMissing = false;
    QTimer next; // look
    GrowingPause pause;
};
