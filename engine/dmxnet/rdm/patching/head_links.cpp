#include "engine/dmxnet/rdm/patching/head_links.h"

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/universes.h"
#include "engine/patch/head_records.h"
#include "engine/personality/library/queries.h"

namespace
{
bool has_own_ids(const Personality &type)
{
    return type.esta_id || type.rdm_model;
}

bool is_type_of(const Personality &type, const RdmDevice &device)
{
    // Any dimmer would pass for a one-channel type without ids.
    const bool maker_fits = type.esta_id ? type.esta_id == rdm_maker(device.uid) : device.footprint != 1;
    return maker_fits && pers_channel_count(&type) == device.footprint &&
           (device.model_id == type.rdm_model || device.model_id == type.rdm_model_2) &&
           (device.personality == type.rdm_personality || device.personality == type.rdm_personality_2);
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

RdmDevice *rdm_heard_device_of(const HeadRecord &head)
{
    RdmDevice *device = rdm_find_device(head.rdm_uid);
    return device && device->flags & RDM_RESPONDING ? device : nullptr;
}

int rdm_link_head(const RdmDevice *device)
{
    HeadRecord *head = rdm_head_starting_at(rdm_device_channel(device));
    if (!head || rdm_is_splitter(*device) || !is_type_of(*head->personality, *device))
        return 0;
    RdmDevice *linked = rdm_find_device(head->rdm_uid);
    // One that was only switched off gets its head back.
    const bool returns = linked && device->stand_in == linked->uid;
    // A spare fixture takes over the head of the broken one.
    if (head->rdm_uid && (!(device->flags & RDM_RESPONDING) || head->chan_type & CHAN_UNPATCHED ||
                          (rdm_heard_device_of(*head) && !returns) || rdm_device_head(device)))
        return 0;
    if (linked)
        linked->stand_in = returns ? 0 : device->uid;
    head->rdm_uid = device->uid;
    return 1;
}

void rdm_reset_head_links()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        record->rdm_uid = 0;
    for (const RdmDevice &device : rdm_devices()) {
        HeadRecord *head = rdm_head_starting_at(rdm_device_channel(&device));
        // Where the type has no ids to compare, its place tells.
        if (!rdm_link_head(&device) && head && !head->rdm_uid && !rdm_is_splitter(device) &&
            !has_own_ids(*head->personality) && pers_channel_count(head->personality) == device.footprint)
            head->rdm_uid = device.uid;
    }
}

void rdm_unlink_moved_heads()
{
    for (HeadRecord *head = patched_channels; head; head = head->next_patched) {
        if (head->head_offset || !head->rdm_uid)
            continue;
        // A device that is on its way to a new address still has the old one in the table, and one in
        // conflict will want its head back.
        const RdmDevice *device = rdm_find_device(head->rdm_uid);
        if (device && (device->flags & (RDM_READDRESS_PENDING | RDM_HEAD_SILENCED) ||
                       rdm_device_channel(device) == int(head->index)))
            continue;
        for (HeadRecord &record : head_records(int(head->index)))
            record.rdm_uid = 0;
    }
}
