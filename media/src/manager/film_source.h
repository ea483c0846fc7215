// What has become of a file in the folder "convert", and whether it is due for conversion. This code knows no
// disk, no library and no clock: ConvertFolder tells what it finds there.
//
//   state     its film                                               what ends it
//   WAITING   is to be made, as soon as file and library are there   the end of its conversion
//   MADE      is in the library                                      see below
//   FAILED    couldn't be made, was stopped, or was refused          "Convert all media"
//   REPLACED  gave way to another file's film with the same name     "Convert all media", without that file
//   AWAY      is in the library, and the file has gone               the file comes back
//
// Each state belongs to one version of the file. Another version is converted, whatever became of the first.
#pragma once

#include "media/src/library/file_stamp.h"

struct FilmSource {
    enum State { UNKNOWN, WAITING, MADE, FAILED, REPLACED, AWAY };

    bool tellsOf(const FileStamp &found) const { return version.exists() && version == found; }

    State state = UNKNOWN;
    // Empty when any version is to be converted, or when nobody knows which one the film was made of.
    FileStamp version;
};

// The file, as it is found in the folder.
struct FoundSource {
    enum Film { NO_FILM, OLDER_FILM, FILM }; // OLDER_FILM: older than the file

    FileStamp version;
    Film film = NO_FILM;     // the film that the library has under the file's name
    bool isCalled = false;   // the file's number calls its own film, not another one
    bool isWanted = false;   // the user has asked to convert all media anew
    bool isReplaced = false; // another file in the folder has made the film of this name
};

bool isDue(const FilmSource &source, const FoundSource &file);

// How strongly a new film claims its number, which may call a film that came later. With 0 that film keeps
// the number. Of several films that are made together the last one takes it, so the highest claims come last.
int claimToNumber(const FilmSource &source, const FoundSource &file);
