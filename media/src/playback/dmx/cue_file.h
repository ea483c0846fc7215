// A file that a cue names and that is loaded at once, a mask or a text. Its disk may come later than the cue.
#pragma once

#include "media/src/library/media_library.h"

class CueFile
{
public:
    explicit CueFile(const MediaLibrary *library) : library(library) {}

    QString choose(int folder, int file); // the path to load
    QString path() const { return library->filePath(id.library, id.element); }
    bool hasCome(); // since it was chosen, or this was asked

private:
    QString pathOnDisk() const { return library->entry(id)->mediaPath; }

    const MediaLibrary *const library;
    MediaLibrary::ElementId id;
    QString known; // empty while the library misses the file
};
