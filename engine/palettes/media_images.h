#pragma once
// The pictures behind icon codes that name media: bitmaps and movies of the show, and what media servers
// show.

#include <cstdint>

// The engine_tick at which pictures of media were last asked for. They are looked up for ten seconds after
// it.
extern uint64_t media_preview_stamp;

// A file name, empty when there is none. Valid until this thread's next call.
const char *media_image_path(uint32_t code);

void media_bitmap_path(char *path, int folder, int file); // PATH_FIELD_SIZE characters
