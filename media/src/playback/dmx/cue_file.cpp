#include "media/src/playback/dmx/cue_file.h"

#include <utility>

QString CueFile::choose(int folder, int file)
{
    id = {uint32_t(folder), uint32_t(file)};
    known = pathOnDisk();
    return path();
}

bool CueFile::hasCome()
{
    const QString now = pathOnDisk();
    return std::exchange(known, now) != now && !now.isEmpty();
}
