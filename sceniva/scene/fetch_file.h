#pragma once

#include <cstdint>

class QString;

// Fetches pictures and models from the console that is followed. A file from its data directory is stored
// here among the show's own files: engine/show/settings/own_files.h. Other files are never fetched, since
// names may come from outside.

bool vis_fetch_file(const QString &path); // waits for the file; false when the console has none

// Returns at once, with true when the file is here already. When the console has a different one, that is
// fetched and the room is built again.
bool vis_request_file(const QString &path);

// Fetches an icon's picture as soon as a console is followed. For any thread; returns at once.
void vis_want_icon(uint32_t id);

void vis_fetch_from_followed_console(); // each tick, on the engine's thread
