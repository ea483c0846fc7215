// A file that a cue names and that is loaded at once, a mask or a text. While it isn't there it is looked
// for, as a film is: its disk may come later than the cue, or be away for a moment.
#pragma once

#include "media/src/library/media_library.h"
#include "media/src/playback/layer/growing_pause.h"

#include <QTimer>

class CueFile : public QObject
{
public:
    // Called after each look. When the file has come, loading it doesn't wait for its disk.
    using Report = std::function<void(bool hasCome)>;

    CueFile(const MediaLibrary *library, Report report);

    QString choose(int folder, int file); // the path to load
    QString path() const { return library->filePath(id.library, id.element); }
    void look(); // if it is missing: now, too
    bool isLooking() const { return looking; }

private:
    const MediaLibrary *const library;
    const Report report;
    MediaLibrary::ElementId id;
    QTimer next; // look. Runs while the file is missing
    GrowingPause pause;
    bool looking = false;
};
