// The harmless least of calls between consoles that aren't built yet.

#include "engine/comms/citp_link.h"
#include "engine/comms/comms.h"
#include "engine/patch/heads.h"

// Zero at the start, like the other variables here that have no initial value.
uint32_t ms_state;
uint32_t comms_target_ip;
uint32_t vis_view_flags;
uint32_t vis_projection;
uint16_t vis_source;
uint32_t comms_state_flags;
// Starts at 1, so a remembered count that begins at 0 already differs from it.
uint32_t patch_change_count = 1;
uint16_t net_tx_inhibit;

int sync_item_changed(StageItem *)
{
    return 0;
}

int sync_item_removed(StageItem *)
{
    return 0;
}

// Starts at 0, so sync_may_edit allows edits until something sets it.
uint16_t is_slave;
uint16_t master_active;
uint16_t multi_console_mode;
uint32_t external_vis_mode;

void ms_apply_state() {}

// Refuses edits only while is_slave and show_data_sync_ip are both set: with is_slave at 1 and an
// address of 0 the result is 1, with both non-zero it is 0.
int sync_may_edit()
{
    return !(is_slave && show_data_sync_ip);
}

// Reads none of its arguments, the two texts included, and answers 0 whatever the command.
int comms_forward_command(int, int, int, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t, const char *,
                          const char *, int32_t)
{
    return 0;
}

// The index must be a valid place in head_table, as nothing here checks it.
void sync_mark_head_changed(int index)
{
    // The OR leaves the head's other sync flags as they are, and marking a head twice changes
    // nothing more.
    head_table[index].sync_flags |= SYNC_CHANGED;
}

void sync_patch_edited() {}

void citp_send_patch(int) {}

void citp_send_unpatch(int) {}

int citp_is_open()
{
    return 0;
}

int citp_request_snapshot(uint32_t)
{
    return 0;
}

int sync_personality_changed(Personality *)
{
    return 0;
}

int sync_personality_removed(int)
{
    return 0;
}

uint16_t net_sync_stopped;
bool sync_applying;
bool sync_values_changed;

int sync_cue_changed(Scene *)
{
    return 0;
}

int sync_cue_removed(Scene *)
{
    return 0;
}

int sync_cue_stack_changed(CueStack *)
{
    return 0;
}

int sync_palette_changed(Palette *)
{
    return 0;
}

int sync_wave_changed(int)
{
    return 0;
}

int sync_group_changed(Group *)
{
    return 0;
}

int sync_page_changed(int)
{
    return 0;
}

void sync_programmer_changed() {}

void sync_head_programmer_changed(int) {}

int comms_send_head_select_all(int, int)
{
    return 0;
}

// ---- No console is found and none is linked ----

int comms_send_item_move_all(uint32_t, int, int, int, float, float, float)
{
    return 0;
}

int comms_send_file_changed_all(uint32_t)
{
    return 0;
}

int comms_send_view_state()
{
    return 0;
}

int comms_send_type44_all(uint32_t, uint16_t, float, float, float, float, float, float)
{
    return 0;
}

int sync_view_changed(View *)
{
    return 0;
}

int sync_view_removed(View *)
{
    return 0;
}

int sync_settings_changed()
{
    return 0;
}
