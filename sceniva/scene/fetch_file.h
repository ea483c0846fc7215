#pragma once

#include <cstdint>

class QString;

// What the console that this system follows has at a place in the data directory comes among the show's own
// files: engine/show/settings/own_files.h. Only pictures and models are fetched; the name may come from
// outside.

bool vis_fetch_file(const QString &path); // waits for it; false when the console has none

// At once, and whether one is here. When the console has another one, the room is built again.
bool vis_request_file(const QString &path);

// The picture of an icon, too, as soon as a console is followed. Any thread; returns at once.
void vis_want_icon(uint32_t id);

void vis_fetch_from_followed_console(); // each tick, on the engine's thread
