// What has become of a file in the folder "convert", and what is due. It knows no disk, no library and no
// clock: ConvertFolder tells what it finds there.
//
//   state     its film                                               what ends it
//   WAITING   is to be made, as soon as the file is there            the end of its conversion
//   MADE      is in the library                                      see below
//   FAILED    couldn't be made, was stopped, or was refused          "Convert all media"
//   REPLACED  gave way to another show's, with the same name         "Convert all media", without that one
//   AWAY      is in the library, and the file has gone               the file comes back
//
// Each tells of one version of the file. Another version is converted, whatever became of that one.
#pragma once

#include "media/src/library/file_stamp.h"

struct FilmSource {
    enum State { UNKNOWN, WAITING, MADE, FAILED, REPLACED, AWAY };

    bool tellsOf(const FileStamp &found) const { return version.exists() && version == found; }

    State state = UNKNOWN;
    FileStamp version; // none when any is to be converted, or when nobody knows of which the film was made
};

// The file, as it is found in the folder.
struct FoundSource {
    enum Film { NO_FILM, OLDER_FILM, FILM }; // than the file

    FileStamp version;
    Film film = NO_FILM;     // that the library has by its name
    bool isCalled = false;   // by its number, and no other film
    bool isWanted = false;   // by the user, who has all converted anew
    bool isReplaced = false; // by a film whose file is here, too
};

bool isDue(const FilmSource &source, const FoundSource &file);

// Making a film is one thing, and taking the number another: it may call a film that came later. With 0 the
// film leaves it there. Of several films that are made together the last one takes it, so the highest claims
// come last.
int claimToNumber(const FilmSource &source, const FoundSource &file);
