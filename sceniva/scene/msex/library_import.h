#pragma once
// Fetches the names and thumbnails of a server's media into its folder of thumbnails, where the engine's
// labels find them. These calls wait for the server's answers, and no live picture comes meanwhile.

#include "sceniva/scene/msex/server_messages.h"

// The index, and the thumbnails of the entry's current bank or of all.
int msex_load_media(int slot);
int msex_write_index(int slot);
int msex_load_thumbnail_bank(int slot, int value, bool force); // of the library that this level selects
bool msex_save_thumbnail(int slot, const MsexThumbnail &thumbnail);

// Has the server record into an element. Modes 1 and 3 change it, so it is fetched anew.
int msex_send_record(int slot, int library, int element, uint32_t value, int mode, const char *text = "");

bool msex_request_libraries(int slot);
bool msex_request_elements(int slot, int library);
bool msex_request_thumbnails(int slot, int library, std::optional<uint8_t> element); // none = all

// Levels become the lowest ones that select the same library and element.
void msex_nearest_levels(int slot, int *library, int *element);
QString msex_thumbnail_name(int slot, int library, int element);
