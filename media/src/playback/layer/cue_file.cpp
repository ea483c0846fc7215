#include "media/src/playback/layer/cue_file.h"

#include "media/src/base/ask_disk.h"

CueFile::CueFile(Read read) : reader(std::move(read))
{
    next.setSingleShot(true);
    connect(&next, &QTimer::timeout, this, &CueFile::read);
}

void CueFile::choose(const QString &newPath)
{
    path = newPath;
    pause.reset();
    next.stop();
    reading++; // a file that is still being read isn't wanted any more
    isMissing = path.isEmpty();
    if (path.isEmpty()) {
        asked.invalidate();
        reader(path)();
        return;
    }
    // A crossfade can name new files faster than they are read. Callers of isAwaited mustn't wait for ever,
    // so the time runs on from the first of these files.
    constexpr int a_while = 1000; // ms
    if (!asked.isValid() || asked.hasExpired(a_while))
        asked.start();
    read();
}

void CueFile::follow(const QString &newPath)
{
    if (isMissing && path != newPath)
        path = newPath;
    lookAgain();
}

void CueFile::lookAgain()
{
    if (!isMissing || path.isEmpty())
        return;
    if (!asked.isValid())
        asked.start();
    read();
}

bool CueFile::isAwaited(int longest) const
{
    return asked.isValid() && !asked.hasExpired(longest);
}

void CueFile::read()
{
    const bool is_first = !isMissing;
    askDisk(path, this,
            [=, this, self = QPointer<QObject>(this), reader = reader, path = path,
             number = ++reading](bool isThere) {
                if (!self) // the program may be at its end, where no image can be read any more
                    return;
                const Use use = isThere || is_first ? reader(path) : Use();
                callBack(self, [=, this] {
                    if (number == reading)
                        onRead(isThere, use);
                });
            });
}

void CueFile::onRead(bool isThere, const Use &use)
{
    asked.invalidate();
    isMissing = !isThere;
    if (isMissing)
        next.start(pause.next());
    else
        next.stop();
    if (use)
        use();
}
