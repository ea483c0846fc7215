#include "engine/dmxnet/rdm/patching/head_links.h"

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/universes.h"
#include "engine/patch/head_records.h"
#include "engine/personality/library/queries.h"

namespace
{
bool is_type_of(const Personality &type, const RdmDevice &device)
{
    // Any dimmer would pass for a one-channel type without ids.
    const bool maker_fits = type.esta_id ? type.esta_id == rdm_maker(device.uid) : device.footprint != 1;
    return maker_fits && pers_channel_count(&type) == device.footprint &&
           (device.model_id == type.rdm_model || device.model_id == type.rdm_model_2) &&
           (device.personality == type.rdm_personality || device.personality == type.rdm_personality_2);
}

// Null when it has a device.
HeadRecord *free_head_at(const RdmDevice *device)
{
    HeadRecord *head = rdm_head_starting_at(rdm_device_channel(device));
    return head && !rdm_is_splitter(*device) && !rdm_is_linked(*head) ? head : nullptr;
}
} // namespace

int rdm_device_channel(const RdmDevice *device)
{
    if (!device || !(device->route & RDM_UNIVERSE_KNOWN) || device->start_address < 1 ||
        device->start_address > UNIVERSE_SLOTS)
        return 0;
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

bool rdm_is_linked(const HeadRecord &head)
{
    return rdm_find_device(head.rdm_uid) != nullptr;
}

void rdm_give_head(HeadRecord *head, const RdmDevice &device)
{
    if (const int former = rdm_device_head(&device))
        head_table[former].rdm_uid = 0;
    head->rdm_uid = device.uid;
}

int rdm_link_head(const RdmDevice *device)
{
    HeadRecord *head = free_head_at(device);
    if (!head || !is_type_of(*head->personality, *device))
        return 0;
    rdm_give_head(head, *device);
    return 1;
}

int rdm_link_head_by_place(const RdmDevice *device)
{
    HeadRecord *head = free_head_at(device);
    if (!head || pers_channel_count(head->personality) != device->footprint || rdm_device_head(device))
        return 0;
    rdm_give_head(head, *device);
    return 1;
}

void rdm_reset_head_links()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        record->rdm_uid = 0;
    for (const RdmDevice &device : rdm_devices())
        if (!rdm_link_head(&device))
            rdm_link_head_by_place(&device);
}

void rdm_unlink_moved_heads(int universe)
{
    for (HeadRecord *head = patched_channels; head; head = head->next_patched) {
        if (head->head_offset || !head->rdm_uid)
            continue;
        // A device that is on its way to a new address still has the old one in the table, and one in
        // conflict will want its head back.
        const RdmDevice *device = rdm_find_device(head->rdm_uid);
        if (device && (!rdm_on_universe(*device, universe) ||
                       device->flags & (RDM_READDRESS_PENDING | RDM_HEAD_SILENCED) ||
                       rdm_device_channel(device) == int(head->index)))
            continue;
        for (HeadRecord &record : head_records(int(head->index)))
            record.rdm_uid = 0;
    }
}
