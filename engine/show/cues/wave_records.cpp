// Waves: a table of cells by head, attribute and step.
#include <algorithm>

#include "engine/foundation/tables/block.h"
#include "engine/show/cues/fx.h"

// Head of a list linked through next; wave_drop searches it by id from the front.
Wave *wave_list;

namespace
{

// Three sizes of 16 bits can't overflow 64 bits.
uint64_t cell_count(uint64_t heads, uint64_t attributes, uint64_t steps)
{
    return heads * attributes * steps;
}

// The record stores each size in 16 bits, so 65535 passes and 65536 would be cut to 0.
bool sizes_fit(uint32_t heads, uint32_t attributes, uint32_t steps)
{
    return std::max({heads, attributes, steps}) <= UINT16_MAX;
}

// The steps of one attribute lie together, then the attributes of one head. With 3 attributes and
// 4 steps, head 1, attribute 2, step 3 is cell (1 * 3 + 2) * 4 + 3 = 23.
const uint16_t *cell(const Wave *wave, uint32_t head, uint32_t attribute, uint32_t step)
{
    return wave->cells + (size_t(head) * wave->attribute_count + attribute) * wave->step_count + step;
}

// The value that a cell has right after a resize.
uint16_t carried_value(const Wave *old, uint32_t head, uint32_t attribute, uint32_t step, uint32_t new_steps)
{
    if (attribute >= old->attribute_count)
        return 0;
    if (head < old->head_count && step < old->step_count)
        return *cell(old, head, attribute, step);
    // A single head's row serves every added head, but only while the step count stays. Going from
    // 1 to 4 heads copies it to heads 1 to 3; if the steps change too, they get 0.
    const bool one_for_all = old->head_count == 1 && old->step_count == new_steps;
    return one_for_all ? *cell(old, 0, attribute, step) : 0;
}

} // namespace

Wave *alloc_wave(int id, uint32_t heads, uint32_t attributes, uint32_t steps)
{
    if (!sizes_fit(heads, attributes, steps))
        return nullptr;
    const uint64_t cells = cell_count(heads, attributes, steps);
    auto *wave = new_record<Wave>("wave", array_bytes<uint16_t>(cells));
    if (!wave)
        return nullptr;
    wave->id = uint16_t(id);
    wave->head_count = uint16_t(heads);
    wave->attribute_count = uint16_t(attributes);
    wave->step_count = uint16_t(steps);
    wave->cells = BlockArrays(wave).take<uint16_t>(cells);
    wave->change_count = 1;
    return wave;
}

void free_wave(Wave *wave)
{
    if (!wave)
        return;
    // The cells share the record's block until resize_wave gives them an array of their own.
    if (wave->cells_apart)
        free(wave->cells);
    free(wave);
}

// On failure it returns 0 and leaves the wave untouched.
int resize_wave(uint32_t heads, uint32_t attributes, uint32_t steps, Wave *wave)
{
    if (heads == wave->head_count && attributes == wave->attribute_count && steps == wave->step_count)
        return 1;
    if (!sizes_fit(heads, attributes, steps))
        return 0;
    auto *cells = new_array<uint16_t>(cell_count(heads, attributes, steps), "wave");
    if (!cells)
        return 0;
    // Filled in the order in which cell() reads.
    uint16_t *next = cells;
    for (uint32_t head = 0; head < heads; ++head)
        for (uint32_t attribute = 0; attribute < attributes; ++attribute)
            for (uint32_t step = 0; step < steps; ++step)
                *next++ = carried_value(wave, head, attribute, step, steps);

    // Not earlier, because carried_value reads the old cells.
    if (wave->cells_apart)
        free(wave->cells);
    wave->cells = cells;
    wave->cells_apart = true;
    wave->head_count = uint16_t(heads);
    wave->attribute_count = uint16_t(attributes);
    wave->step_count = uint16_t(steps);
    return 1;
}
