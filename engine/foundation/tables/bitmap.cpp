/*
 * Makes and frees bitmaps, each a record with a pixel array of its own. The caller enters them in
 * bitmap_table and takes them out, as neither function touches it.
 */
#include "engine/foundation/tables/bitmap.h"

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/block.h"

Bitmap *bitmap_table[BITMAP_MAX + 1];

Bitmap *alloc_bitmap(int id, uint32_t width, uint32_t height, uint32_t depth)
{
    // The record keeps these sizes in 16 bits. The limit also keeps the 64-bit product below from
    // overflowing.
    if (width > UINT16_MAX || height > UINT16_MAX || depth > UINT16_MAX)
        return nullptr;
    auto *bitmap = new_record<Bitmap>("bitmap");
    if (!bitmap)
        return nullptr;
    // A depth of 0 gets room for one picture but is stored as 0.
    const uint64_t pixels = uint64_t(width) * height * (depth ? depth : 1);
    bitmap->pixels = new_array<uint32_t>(pixels, "bitmap");
    if (!bitmap->pixels) {
        host_error_message("Out of memory for bitmap data size %i", int(pixels * sizeof(uint32_t)));
        free(bitmap);
        return nullptr;
    }
    bitmap->id = uint16_t(id);
    bitmap->width = uint16_t(width);
    bitmap->height = uint16_t(height);
    bitmap->depth = uint16_t(depth);
    return bitmap;
}

void free_bitmap(Bitmap *bitmap)
{
    if (!bitmap)
        return;
    free(bitmap->pixels);
    free(bitmap);
}
