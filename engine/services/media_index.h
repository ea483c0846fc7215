// The names and thumbnails of the media server that is being looked at: all its banks, and the images of one.
// They come from "index.csv" in its folder of thumbnails. For the engine's thread alone.
#pragma once

#include "engine/foundation/files/paths.h"
#include "engine/show/heads/personality.h"

constexpr int MEDIA_NAMES = 256;              // of banks, and of images
constexpr uint16_t MEDIA_RANGE_FLAGS = 0x100; // flags of the range that holds a name

struct MediaImageInfo {
    int32_t numbers[4]; // width, height, length and frames a second
    char text[161];
};

struct MediaIndex {
    PersonRange names[2 * MEDIA_NAMES]; // banks, then images
    char paths[2 * MEDIA_NAMES][PATH_FIELD_SIZE];
    MediaImageInfo image_info[MEDIA_NAMES];
    int bank_count;
    int image_count;
    int server; // the one whose labels were asked for last, from 1; 0 = none

    PersonRange *banks() { return names; }
    PersonRange *images() { return names + MEDIA_NAMES; }
};
extern MediaIndex media_index;

// The range of one value.
PersonRange media_label(int value, const QString &name, uint32_t icon = 0);

void media_bank_image_name();                   // numbers in place of names
int media_read_index_csv(int server, int bank); // 0 without the file
