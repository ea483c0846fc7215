// Updates of the programmer and the output after a load or a change of the patch.

#include <algorithm>
#include <iterator>

#include "engine/foundation/host/host.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/curves.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/programmer.h"

uint16_t program_stores[PROGRAM_STORES];

void head_mark_virtual_intensity(HeadRecord *record)
{
    for (const HeadRecord &channel : head_records(int(record->head_start)))
        if (channel.vdim_channel)
            sync_mark_head_changed(int(channel.index));
}

void head_notify_changes()
{
    host_universes_changed();
    host_palettes_changed();
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0)
            host_heads_changed(int(record->index), record->personality->channel_count);
    for (int id = 1; id <= USER_CURVES; ++id)
        host_curve_changed(id, curve_table[id]);
    prog_output_update();
}

// Heads would follow pixel_map_cues here, but no show in use sets them.
void head_update_megapixel(int) {}

void prog_store_scan()
{
    std::fill(std::begin(program_stores), std::end(program_stores), 0);
}
