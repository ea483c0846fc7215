#include "engine/dmxnet/rdm/controller/edits.h"

#include <cstdio>

#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/patching/repatch.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/programmer/command_line.h"

namespace
{
bool rig_locked(const RdmDevice &device)
{
    return rdm_option(RDM_OPTION_RIG_LOCK) && device.start_address;
}

// The mode's name changes with it at once: the head's new type may be looked up by that name.
void enter_personality(RdmDevice *device, int personality)
{
    if (personality == device->personality)
        return;
    const RdmPersonalityDesc *desc = rdm_find_personality_desc(device, personality);
    snprintf(device->personality_description, sizeof device->personality_description, "%s",
             desc ? desc->description : "");
    device->personality = uint8_t(personality);
}

enum class Report { accepted, too_old, refused, not_ours };

Report compare_with_edit(RdmEdit &edit, int reported)
{
    if (!edit.wanted)
        return Report::not_ours;
    if (edit.wanted != reported && edit.unanswered)
        return Report::too_old;
    const bool taken = edit.wanted == reported;
    edit = {};
    return taken ? Report::accepted : Report::refused;
}
} // namespace

void rdm_edit_answered(uint64_t uid, int pid)
{
    RdmDevice *device = rdm_find_device(uid);
    if (!device || (pid != PID_DMX_START_ADDRESS && pid != PID_DMX_PERSONALITY))
        return;
    RdmEdit &edit = pid == PID_DMX_START_ADDRESS ? device->address_edit : device->personality_edit;
    // Nobody can fill the queue with answers that weren't asked for.
    const auto queue = edit.unanswered ? rdm_queue_surely : rdm_queue_request;
    edit.unanswered -= edit.unanswered > 0;
    if (pid == PID_DMX_START_ADDRESS)
        device->flags |= RDM_READDRESS_PENDING; // also when a late answer comes after all
    queue(uid, RDM_GET, pid == PID_DMX_PERSONALITY ? PID_DEVICE_INFO : pid);
}

void rdm_take_personality(RdmDevice *device, int personality)
{
    const Report report = compare_with_edit(device->personality_edit, personality);
    if (report == Report::too_old)
        return;
    if (report == Report::refused)
        cmd_messagef2(1, "RDM fixture %04X-%08X stays in mode %i", RDM_UID_PARTS(device->uid), personality);
    if (report != Report::not_ours || personality == device->personality || !rig_locked(*device))
        return enter_personality(device, personality);
    RDM_LOG("Rig Lock - Forcing RDM mode for UID %04X-%08X to mode %i", RDM_UID_PARTS(device->uid),
            device->personality);
    rdm_set_personality(device, device->personality, 1);
}

void rdm_take_address(RdmDevice *device, int address)
{
    const Report report = compare_with_edit(device->address_edit, address);
    if (report == Report::too_old)
        return;
    if (report == Report::refused)
        cmd_messagef2(1, "RDM fixture %04X-%08X stays at address %i", RDM_UID_PARTS(device->uid), address);
    if (report != Report::not_ours || address == device->start_address || !rig_locked(*device)) {
        device->start_address = uint16_t(address);
        return;
    }
    RDM_LOG("Rig Lock - Forcing RDM address for UID %04X-%08X to address %i", RDM_UID_PARTS(device->uid),
            device->start_address);
    rdm_set_dmx_address(device, device->start_address);
}

void rdm_finish_edits(RdmDevice *device)
{
    if (!(device->flags & RDM_READDRESS_PENDING) || device->address_edit.wanted ||
        device->personality_edit.wanted)
        return;
    device->flags &= ~RDM_READDRESS_PENDING;
    rdm_repatch_device_head(device, 0);
}
