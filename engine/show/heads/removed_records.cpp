// Removes single records for other consoles and undo, which name records one by one.
#include "engine/foundation/host/host.h"
#include "engine/show/edits/lamps_back.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// Unlinks the colours of a virtual dimmer whose record is removed: its fixture may stay.
static void release_colours(const HeadRecord &dimmer)
{
    if (dimmer.state & STATE_VDIM_RECORD)
        for (HeadRecord &colour : head_all_records(dimmer.mirror_of))
            if (colour.vdim_channel == dimmer.index)
                colour.vdim_channel = 0;
}

int patch_remove_record(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    if (sync_applying)
        lamp_noted(index);
    else
        undo_forget_channels(index, 1);
    lamp_numbers_go(index, 1);
    if (record->state & STATE_SELECTED)
        sel_remove_head(index);
    release_colours(*record);
    head_list_remove(index);
    head_record_clear(index);
    host_heads_removed(index, 1);
    return 1;
}
