/*
 * Converts a device's universe and address into the console's single run of channel indexes, and
 * finds a device's head by the UID in the head's first record. Devices count universes from 0,
 * while the split back into universe and address counts from 1. STATE_SILENCED tells heads that
 * were silenced here from those that the user unpatched.
 */
#include "engine/dmxnet/rdm/patching/head_links.h"

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/settings/universes.h"

int rdm_device_channel(const RdmDevice *device)
{
    if (!device || !(device->route & RDM_UNIVERSE_KNOWN) || device->start_address < 1 ||
        device->start_address > UNIVERSE_SLOTS)
        return 0;
    // With 512 slots, universe 1 and address 5 give channel 517. The sum is 64 bits wide, so
    // chan_valid checks it before it is narrowed to int.
    const int64_t channel = int64_t(device->universe) * UNIVERSE_SLOTS + device->start_address;
    return chan_valid(channel) ? int(channel) : 0;
}

int rdm_channel_universe(int channel)
{
    return (channel - 1) / UNIVERSE_SLOTS + 1;
}

int rdm_channel_address(int channel)
{
    return (channel - 1) % UNIVERSE_SLOTS + 1;
}

HeadRecord *rdm_head_starting_at(int channel)
{
    HeadRecord *record = head_patched_record(channel);
    return record && record->head_offset == 0 ? record : nullptr;
}

const HeadRecord *rdm_head_sending_on(int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    return record && !(record->chan_type & CHAN_UNPATCHED) ? head_patched_record(head_start_index(channel))
                                                           : nullptr;
}

int rdm_device_head(const RdmDevice *device)
{
    const int channel = rdm_device_channel(device);
    if (!channel || !device->uid)
        return 0;
    // When several heads hold this UID, the one at the device's address wins; otherwise the first
    // in the patched list does.
    if (const HeadRecord *head = rdm_head_starting_at(channel); head && head->rdm_uid == device->uid)
        return channel;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->head_offset == 0 && record->rdm_uid == device->uid)
            return int(record->index);
    return 0;
}

bool rdm_is_at_its_head(const RdmDevice &device)
{
    const HeadRecord *head = rdm_head_starting_at(rdm_device_channel(&device));
    return head && head->rdm_uid == device.uid && device.footprint <= pers_channel_count(head->personality);
}

bool rdm_is_silenced(const HeadRecord &head)
{
    return head.chan_type & CHAN_UNPATCHED && head.state & STATE_SILENCED;
}

void rdm_silence_head(int head)
{
    head_mark_unpatched(head);
    for (HeadRecord &record : head_all_records(head))
        record.state |= STATE_SILENCED;
}

int rdm_move_head(int head, int destination, int mode)
{
    // Must be asked before the move, while the head is still at its old index. A silenced head
    // doesn't count, so it isn't marked as unpatched again.
    const bool unpatched_by_user = !rdm_head_sending_on(head) && !rdm_is_silenced(head_table[head]);
    if (patch_move_head(head, destination, mode) != 1)
        return 0;
    if (unpatched_by_user)
        head_mark_unpatched(destination);
    return 1;
}
