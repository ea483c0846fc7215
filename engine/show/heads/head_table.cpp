/*
 * Defines the shared head table with its lists and orders, empties single records and keeps
 * head_order in step with the selection. The orders hold channel indices, not records, and
 * head_order is derived from channel_order and the list of selected heads. Both of these have to
 * be up to date before a rebuild.
 */
#include "engine/show/heads/heads.h"

#include <algorithm>

HeadRecord *head_table;
HeadRecord *patched_channels;
HeadRecord *prog_channels;
HeadRecord *prog_channels_last;
uint32_t prog_channel_count;
HeadRecord *selected_heads;

uint32_t *channel_order;
int channel_order_count;
uint32_t *head_start_order;
int head_start_count;
uint32_t *head_order;
uint32_t *head_number_index;
uint32_t *head_number_order_map;
uint16_t *universe_in_use;

bool patch_changed;
bool morph_in_progress;

bool head_order_changed;
uint16_t head_sort_order;

// The index and the list links stay as they are, because the slot keeps its place in the table.
// The null personality is what makes head_patched_record treat it as free.
void head_record_clear(int index)
{
    HeadRecord &record = head_table[index];
    record.personality = nullptr;
    record.head_offset = 0;
    record.head_start = 0;
    record.head_number = 0;
    record.chan_type = 0;
    record.state = 0;
    record.name[0] = 0;

    record.attribute = 0;
    record.source_channel = 0;
    record.mirror_of = 0;
    record.fine_channel = 0;
    record.vdim_channel = 0;
    record.element = 0;
    record.part_type = 0;
    record.saved_word_1 = 0;
    record.saved_word_2 = 0;
    record.dimmer_curve = 0;
    record.gel = 0;
    record.media_server = 0;
    record.media_layer = 0;

    record.prog_palette = 0;
    record.prog_level = 0;
    record.saved_byte = 0;
    record.prog_fade_time = 0;
    record.prog_delay_time = 0;

    record.external_id = 0;
    record.layout_word_1 = 0;
    record.layout_word_2 = 0;
    record.layout_long = 0;
    record.rdm_uid = 0;
    record.sync_flags &= ~SYNC_PROG_MARK;
}

void head_order_rebuild(int force)
{
    if (selected_heads) {
        int count = 0;
        const auto append = [&count](uint32_t channel) {
            // Entries beyond the end are counted but not written, so the check below can notice
            // the excess without an overrun.
            if (count < channel_order_count)
                head_order[count] = channel;
            ++count;
        };
        // With 6 channels in the order and one selected channel missing from it, the count comes
        // to 7 and the plain order is restored. While anything is selected, this result replaces
        // the caller's force.
        for (const HeadRecord *head = selected_heads; head; head = head->next_selected)
            append(head->index);
        for (int i = 0; i < channel_order_count; ++i)
            if (!(head_table[channel_order[i]].state & STATE_SELECTED))
                append(channel_order[i]);
        // The counts differ when a selected channel is missing from the patch's order.
        force = count != channel_order_count;
    }
    if (force)
        std::copy(channel_order, channel_order + channel_order_count, head_order);
    head_order_changed = true;
}

// With nothing selected this leaves head_order alone and only raises head_order_changed.
void head_order_update()
{
    head_order_rebuild(0);
}
