#pragma once

#include <cstdint>

class QString;

// Whether a file is there, after getting it from the console that this system follows, if any. Only pictures
// and models of the show and the data directory are fetched; the name may come from outside. Blocks.
bool vis_fetch_file(const QString &path);

// The same at once: when the console has another file than the one that is here, the room is built again.
bool vis_request_file(const QString &path);

// Gets the picture of an icon, too, as soon as a console is followed. Any thread; returns at once.
void vis_want_icon(uint32_t id);

void vis_fetch_from_followed_console(); // each tick, on the engine's thread
