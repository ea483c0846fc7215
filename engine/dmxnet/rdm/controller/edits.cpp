#include "engine/dmxnet/rdm/controller/edits.h"

#include <cstdio>
#include <utility>

#include "engine/dmxnet/rdm/controller/numbering.h"
#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/patching/repatch.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/programmer/command_line.h"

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

bool is_older_than(const RdmEdit &edit, const RdmDevice &device, uint8_t transaction)
{
    constexpr auto LATEST_REPLY_TICKS = uint64_t(TICKS_PER_SECOND);
    if (!edit.asked_at)
        return edit.wanted;
    return engine_tick - edit.asked_at < LATEST_REPLY_TICKS &&
           rdm_answers_earlier_request(&device, edit.asked_with, transaction);
}

Report compare_with_edit(RdmEdit &edit, const RdmDevice &device, int reported, uint8_t transaction)
{
    const bool taken = edit.wanted && edit.wanted == reported && !edit.unsent;
    if (!taken && is_older_than(edit, device, transaction))
        return Report::too_old;
    const bool ours = std::exchange(edit.wanted, 0);
    return taken ? Report::accepted : ours ? Report::refused : Report::not_ours;
}

// Calls `visit` for each of the device's edits that this parameter sets or, with `report`, tells.
template <typename Visit> void for_edits_of(uint64_t uid, int pid, bool report, Visit visit)
{
    RdmDevice *device = rdm_find_device(uid);
    if (!device)
        return;
    const bool both = report && pid == PID_DEVICE_INFO;
    if (both || pid == PID_DMX_START_ADDRESS)
        visit(device->address_edit);
    if (both || pid == PID_DMX_PERSONALITY)
        visit(device->personality_edit);
}

// A new mode is read back by DEVICE_INFO, which also tells the footprint that comes with it.
int report_of(int pid)
{
    return pid == PID_DMX_PERSONALITY ? PID_DEVICE_INFO : pid;
}
} // namespace

void rdm_note_sent(const RdmRequest &request, uint8_t transaction)
{
    const bool report = request.command_class == RDM_GET;
    for_edits_of(request.uid, request.pid, report, [report, transaction](RdmEdit &edit) {
        if (!report) {
            edit.unsent -= edit.unsent > 0;
        } else if (edit.wanted && !edit.unsent && !edit.asked_at) {
            edit.asked_at = engine_tick;
            edit.asked_with = transaction;
        }
    });
}

void rdm_edit_answered(uint64_t uid, int pid)
{
    for_edits_of(uid, pid, false, [uid, pid](const RdmEdit &edit) {
        // When the device answers late, rdm_finish_edits may have cleared this flag already.
        rdm_find_device(uid)->flags |= RDM_READDRESS_PENDING;
        // Replies that nobody asked for only get free places in the queue, so that no sender can flood it.
        const auto queue = edit.wanted && !edit.asked_at ? rdm_queue_surely : rdm_queue_request;
        queue(uid, RDM_GET, report_of(pid));
    });
}

void rdm_report_lost(uint64_t uid, int pid)
{
    constexpr int LOST_MAX = 5;
    bool missing = false;
    for_edits_of(uid, pid, true, [&missing](RdmEdit &edit) {
        missing |= edit.wanted && edit.asked_at && edit.unheard++ < LOST_MAX;
    });
    if (missing)
        rdm_queue_surely(uid, RDM_GET, pid);
}

void rdm_take_personality(RdmDevice *device, int personality, uint8_t transaction)
{
    const Report report = compare_with_edit(device->personality_edit, *device, personality, transaction);
    if (report == Report::too_old)
        return;
    if (report == Report::refused)
        cmd_messagef2(1, "RDM fixture %04X-%08X stays in mode %i", RDM_UID_PARTS(device->uid), personality);
    if (report != Report::not_ours || personality == device->personality || !rig_locked(*device))
        return enter_personality(device, personality);
    RDM_LOG("Rig Lock - Forcing RDM mode for UID %04X-%08X to mode %i", RDM_UID_PARTS(device->uid),
            device->personality);
    rdm_restore_personality(device);
}

void rdm_take_address(RdmDevice *device, int address, uint8_t transaction)
{
    const Report report = compare_with_edit(device->address_edit, *device, address, transaction);
    if (report == Report::too_old)
        return;
    if (report == Report::refused)
        cmd_messagef2(1, "RDM fixture %04X-%08X stays at address %i", RDM_UID_PARTS(device->uid), address);
    if (report != Report::not_ours || address == device->start_address || !rig_locked(*device)) {
        if (report == Report::accepted)
            device->flags |= RDM_SENT_THERE;
        else if (address != device->start_address)
            device->flags &= ~RDM_SENT_THERE;
        device->start_address = uint16_t(address);
        return;
    }
    RDM_LOG("Rig Lock - Forcing RDM address for UID %04X-%08X to address %i", RDM_UID_PARTS(device->uid),
            device->start_address);
    rdm_restore_dmx_address(device);
}

void rdm_finish_edits(RdmDevice *device)
{
    if (!(device->flags & RDM_READDRESS_PENDING) || device->address_edit.wanted ||
        device->personality_edit.wanted)
        return;
    device->flags &= ~RDM_READDRESS_PENDING;
    rdm_repatch_device_head(device, 0);
}
