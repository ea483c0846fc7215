/*
 * Builds zero-filled working buffers, those with a record as one block with the arrays behind it,
 * so a single free releases the whole. In those, the bytes requested must match what BlockArrays
 * later hands out, for nothing checks a take against the block's size.
 */
#include "engine/foundation/tables/console_records.h"

#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"

FxParts *alloc_fx_parts(uint32_t width, uint32_t height, uint32_t grid, uint32_t start, int three_planes)
{
    // The sides are kept in 16 bits. The bound also keeps the product within cell_count: 65535 x
    // 65535 is 4294836225, which still fits 32 bits.
    if (width > UINT16_MAX || height > UINT16_MAX)
        return nullptr;
    const uint64_t cells = uint64_t(width) * height;
    const int plane_count = three_planes ? 3 : 2;
    auto *parts = new_record<FxParts>("grid control", array_bytes<uint32_t>(cells) * size_t(plane_count));
    if (!parts)
        return nullptr;
    BlockArrays arrays(parts);
    // Without three_planes the third pointer stays null from the zero fill.
    for (int i = 0; i < plane_count; ++i)
        parts->planes[i] = arrays.take<uint32_t>(cells);
    parts->width = parts->grid_width = uint16_t(width);
    parts->height = parts->grid_height = uint16_t(height);
    parts->grid = grid;
    parts->start = start;
    parts->cell_count = uint32_t(cells);
    return parts;
}

void free_fx_parts(FxParts *parts)
{
    free(parts);
}

HeadMode *alloc_head_mode(uint32_t count)
{
    auto *mode = new_record<HeadMode>("head mode", array_bytes<uint32_t>(count));
    if (!mode)
        return nullptr;
    mode->count = count;
    mode->modes = BlockArrays(mode).take<uint32_t>(count);
    return mode;
}

LogFileRecord *alloc_log_file(uint32_t count)
{
    auto *record = new_record<LogFileRecord>("log file", array_bytes<uint32_t>(count));
    if (!record)
        return nullptr;
    record->count = count;
    record->entries = BlockArrays(record).take<uint32_t>(count);
    return record;
}

uint32_t *alloc_option(uint32_t count, int extended)
{
    // Widened before doubling, or a large count would wrap at 32 bits and give too small a block.
    return new_array<uint32_t>(uint64_t(count) * (extended ? 2 : 1), "option");
}

uint32_t *alloc_backtrack()
{
    return new_array<uint32_t>(uint64_t(channel_count), "backtrack");
}
