/*
 * Gives heads to the listed devices in four passes. The UID in `stand_in` ties the first pass to
 * the last: take_over_head notes in a silent device who has its head now, and take_back_head
 * follows that note once the device is listed again. Both skip a device that already has a head.
 */
#include "engine/dmxnet/rdm/patching/spares.h"

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/patch/heads.h"
#include "engine/programmer/command_line.h"

namespace
{
bool is_same_model(const RdmDevice &one, const RdmDevice &other)
{
    return rdm_maker(one.uid) == rdm_maker(other.uid) && one.model_id == other.model_id &&
           one.footprint == other.footprint;
}

// The head that its spare has now, which itself may have been replaced since.
int head_of_stand_in(const RdmDevice &device)
{
    const RdmDevice *last = &device;
    while (const RdmDevice *next = rdm_find_device(last->stand_in))
        last = next;
    return last == &device ? 0 : rdm_device_head(last);
}

// It was only switched off.
void take_back_head(RdmDevice *device)
{
    const int head = head_of_stand_in(*device);
    if (!head || rdm_device_head(device))
        return;
    rdm_give_head(&head_table[head], *device);
    device->stand_in = 0;
    cmd_messagef2(0, "RDM fixture %04X-%08X is back and has Hd %i again", RDM_UID_PARTS(device->uid),
                  int(head_table[head].head_number));
}

void take_over_head(RdmDevice *device)
{
    HeadRecord *head = rdm_head_starting_at(rdm_device_channel(device));
    RdmDevice *silent = head ? rdm_find_device(head->rdm_uid) : nullptr;
    if (!silent || rdm_is_heard(*silent) || !is_same_model(*device, *silent) || rdm_device_head(device))
        return;
    // The user has taken the broken fixture out of the show, and its head must stay dark.
    if (head->chan_type & CHAN_UNPATCHED) {
        cmd_messagef2(0, "RDM fixture %04X-%08X gets a new head: Hd %i at its address is unpatched",
                      RDM_UID_PARTS(device->uid), int(head->head_number));
        return;
    }
    rdm_give_head(head, *device);
    silent->stand_in = device->uid;
    device->stand_in = 0;
    cmd_messagef2(0, "RDM fixture %04X-%08X takes over Hd %i of %04X-%08X, which doesn't answer",
                  RDM_UID_PARTS(device->uid), int(head->head_number), RDM_UID_PARTS(silent->uid));
}
} // namespace

void rdm_find_heads_of(const std::vector<RdmDevice *> &devices)
{
    // What is certain comes first.
    for (RdmDevice *device : devices)
        take_back_head(device);
    for (const RdmDevice *device : devices)
        rdm_link_head(device);
    for (const RdmDevice *device : devices)
        rdm_link_head_by_place(device);
    // Takes heads away from other devices, so it comes last.
    for (RdmDevice *device : devices)
        take_over_head(device);
}
