/*
 * Looks for a missing file again and again, from a single-shot timer. choose() starts the timer
 * only for a valid index whose file isn't there, and while it runs it also marks the file as
 * missing, which look() relies on.
 */
#include "media/src/playback/dmx/cue_file.h"

#include "media/src/base/read_ahead.h"

CueFile::CueFile(const MediaLibrary *library, Report report) : library(library), report(std::move(report))
{
    next.setSingleShot(true);
    connect(&next, &QTimer::timeout, this, [this] {
        // A single-shot timer is inactive once it fires, and look() would return at once, so it is
        // started again first.
        next.start(pause.next());
        look();
    });
}

QString CueFile::choose(int folder, int file)
{
    id = {uint32_t(folder), uint32_t(file)};
    const QString chosen = path();
    pause.reset();
    if (MediaLibrary::isValidIndex(id.library, id.element) && !QFileInfo::exists(chosen))
        next.start(pause.next());
    else
        next.stop();
    return chosen;
}

void CueFile::look()
{
    const QString chosen = path();
    if (!next.isActive() || looking || chosen.isEmpty())
        return;
    looking = true;
    readAhead(chosen, this, [this, chosen](bool isThere) {
        looking = false;
        const bool has_come = isThere && next.isActive() && chosen == path(); // another cue may have come
        if (has_come)
            next.stop();
        report(has_come);
    });
}
