/*
 * Takes channels out of the programmer's FX; a record loses its FX link and state bit only after
 * fxi_remove_channel succeeded, and prog_fx_remove_head repeats this for the head's records.
 */
#include "engine/patch/edit/programmer_fx.h"

#include "engine/cues/fx.h"
#include "engine/patch/heads.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"

int prog_fx_remove_channel(int channel)
{
    HeadRecord *record = head_patched_record(channel);
    if (!record || !fxi_remove_channel(prog_scene, channel))
        return 0;
    record->prog_fx = nullptr;
    record->state &= ~STATE_PROG_FX;
    return 1;
}

void prog_fx_remove_head(int channel)
{
    for (const HeadRecord *record : sel_records_of_head(channel))
        prog_fx_remove_channel(int(record->index));
    prog_changed();
}
