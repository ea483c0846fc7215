/*
 * Puts off the rebuild of the DMX map while a PatchBatch is open. Batches nest by a depth count,
 * and requests made meanwhile leave one flag, which the end of the outermost batch turns into a
 * single rebuild.
 */
#include "engine/patch/edit/batch.h"

#include <utility>

#include "engine/palettes/generated_palettes.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/settings/settings.h"

static int batch_depth;
static bool rebuild_waits;

PatchBatch::PatchBatch()
{
    ++batch_depth;
}

PatchBatch::~PatchBatch()
{
    // Members are destroyed after this body, so the rebuild still runs inside their edits. The
    // flag is cleared first, for requests during the rebuild.
    if (--batch_depth == 0 && std::exchange(rebuild_waits, false))
        rebuildDmxMap();
}

bool patch_batch_open()
{
    return batch_depth != 0;
}

void patch_rebuild_soon()
{
    if (batch_depth)
        rebuild_waits = true;
    else
        rebuildDmxMap();
}

void patch_note_new_head(int start)
{
    for (const HeadRecord &record : head_all_records(start)) {
        // A number that is already indexed keeps its record.
        if (record.personality && record.head_offset == 0 && !head_number_index[record.head_number])
            head_number_index[record.head_number] = record.index;
        HeadRecord *dimmer = head_patched_record(record.vdim_channel);
        if (!dimmer || (dimmer->state & STATE_VDIM_RECORD))
            continue;
        vdim_mark(head_records(int(dimmer->head_start)));
        if (patch_end_hint)
            patch_end_hint = int(dimmer->index);
    }
    patch_rebuild_soon();
}

void patch_auto_palettes(int start)
{
    if (auto_palette_mode)
        pal_create_defaults_for_head(start, auto_palette_mode);
}

bool patch_makes_groups()
{
    constexpr uint32_t makes_groups = 0x3;
    return auto_palette_mode & makes_groups;
}
