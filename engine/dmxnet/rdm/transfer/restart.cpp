// After its commit a device restarts. Its version tells whether it took the new firmware.

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/programmer/command_line.h"

namespace
{
// The target's entry in the device table, where it may have another UID since its restart.
RdmDevice *restarted_device()
{
    RdmDevice *device = rdm_find_device(ftc.target.uid);
    const uint64_t uid = ftc_restarted_uid();
    if ((device && device->model_id) || uid == ftc.target.uid)
        return device;
    if (RdmDevice *known = rdm_find_device(uid))
        return known;
    device = rdm_add_device(ftc.target.route, ftc.target.universe, ftc.target.net_universe, uid,
                            ftc.target.node_ip, ftc.target.node_port, 0, ftc.target.interface_id);
    if (device) {
        device->gateway = ftc.target.gateway;
        device->endpoint = ftc.target.endpoint;
    }
    return device;
}

void report_version(const RdmDevice &device, uint32_t old_version)
{
    const uint32_t version = device.software_version;
    char text[16];
    snprintf(text, sizeof text, "%i.%i.%i.%i", uint8_t(version >> 24), uint8_t(version >> 16),
             uint8_t(version >> 8), uint8_t(version));
    if (version > old_version) {
        RDM_LOG("RDM UID %04X-%08X Uploaded new firmware version %s ok", RDM_UID_PARTS(device.uid), text);
        cmd_messagef2(0, "Device upgraded ok to version %s", text);
    } else if (version && version == old_version) {
        RDM_LOG("RDM UID %04X-%08X Device restarted - version number unchanged %s", RDM_UID_PARTS(device.uid),
                text);
        cmd_messagef2(0, "Device restarted - version number unchanged %s", text);
    }
}
} // namespace

void ftc_note_commit(const RdmMessage &reply)
{
    // How long to wait when the reply that tells the restart time was lost. A device that is asked too early
    // still tells its old version.
    constexpr uint32_t UNTOLD_RESTART_MS = 10000;
    const uint32_t restart_ms = reply.data[0] == FTC_OK ? reply.dword(FTC_AT_STATUS_DATA) : UNTOLD_RESTART_MS;
    ftc.commits[ftc.target.uid] = {ftc.target.software_version, restart_ms, reply.uid(FTC_COMMIT_AT_UID)};
    // The device's old values are cleared: whatever is known from now on comes from the new firmware.
    if (RdmDevice *device = rdm_find_device(ftc.target.uid)) {
        device->software_version = device->model_id = device->product_category = device->footprint = 0;
        device->start_address = device->order = device->personality = device->personality_count = 0;
    }
}

uint64_t ftc_restarted_uid()
{
    const uint64_t uid = ftc.commits[ftc.target.uid].new_uid;
    return uid ? uid : ftc.target.uid;
}

bool ftc_restart_over()
{
    uint32_t longest = 0;
    for (const auto &[uid, commit] : ftc.commits)
        longest = std::max(longest, commit.restart_ms);
    return ftc_waited_ms(longest);
}

void ftc_request_version(int step)
{
    ftc.retries = 0;
    rdm_get_device_info(&ftc.target);
    rdm_proc_go_to(step);
}

bool ftc_version_checked()
{
    constexpr int RESENDS = 20;
    const RdmDevice *device = restarted_device();
    if (device && (device->model_id || device->personality)) {
        report_version(*device, ftc.commits[ftc.target.uid].old_version);
        rdm_get_software_label(device);
    } else if (!rdm_proc_waited(TICKS_PER_SECOND)) {
        return false;
    } else if (ftc.retries++ < RESENDS) {
        rdm_get_device_info(device);
        rdm_proc_step_tick = engine_tick;
        return false;
    } else {
        RDM_LOG("RDM UID %04X-%08X Device lost, exiting upgrade", RDM_UID_PARTS(ftc.target.uid));
        cmd_report("Device lost, exiting upgrade", 0);
    }
    ftc_mark_device(ftc.target.uid, false);
    return true;
}
