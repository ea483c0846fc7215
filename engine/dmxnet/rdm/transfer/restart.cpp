// After its commit a device restarts. Its version tells whether it took the new firmware.

#include <map>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/programmer/command_line.h"

namespace
{
struct Commit {
    uint32_t old_version;
    uint32_t restart_ms;
    uint64_t new_uid; // 0 = as before
};
std::map<uint64_t, Commit> commits; // by the UID before

// The target in the table, or what it became.
RdmDevice *restarted_device()
{
    RdmDevice *device = rdm_find_device(ftc_target.uid);
    const uint64_t uid = ftc_restarted_uid();
    if ((device && device->model_id) || uid == ftc_target.uid)
        return device;
    if (RdmDevice *known = rdm_find_device(uid))
        return known;
    device = rdm_add_device(ftc_target.route, ftc_target.universe, ftc_target.net_universe, uid,
                            ftc_target.node_ip, ftc_target.node_port, 0, ftc_target.interface_id);
    if (device) {
        device->gateway = ftc_target.gateway;
        device->endpoint = ftc_target.endpoint;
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
    commits[ftc_target.uid] = {ftc_target.software_version, reply.dword(FTC_AT_STATUS_DATA),
                               reply.uid(FTC_COMMIT_AT_UID)};
    // What it tells from now on comes from the new firmware.
    if (RdmDevice *device = rdm_find_device(ftc_target.uid)) {
        device->software_version = device->model_id = device->product_category = device->footprint = 0;
        device->start_address = device->order = device->personality = device->personality_count = 0;
    }
}

void ftc_forget_commits()
{
    commits.clear();
}

uint64_t ftc_restarted_uid()
{
    const uint64_t uid = commits[ftc_target.uid].new_uid;
    return uid ? uid : ftc_target.uid;
}

bool ftc_restart_over()
{
    uint32_t longest = 0;
    for (const auto &[uid, commit] : commits)
        longest = std::max(longest, commit.restart_ms);
    return ftc_waited_ms(longest);
}

void ftc_request_version(int step)
{
    ftc_retries = 0;
    rdm_get_device_info(&ftc_target);
    rdm_proc_go_to(step);
}

bool ftc_version_checked()
{
    constexpr int RESENDS = 20;
    const RdmDevice *device = restarted_device();
    if (device && (device->model_id || device->personality)) {
        report_version(*device, commits[ftc_target.uid].old_version);
        rdm_get_software_label(device);
    } else if (!rdm_proc_waited(TICKS_PER_SECOND)) {
        return false;
    } else if (ftc_retries++ < RESENDS) {
        rdm_get_device_info(device);
        rdm_proc_step_tick = engine_tick;
        return false;
    } else {
        RDM_LOG("RDM UID %04X-%08X Device lost, exiting upgrade", RDM_UID_PARTS(ftc_target.uid));
        cmd_report("Device lost, exiting upgrade", 0);
    }
    ftc_mark_device(ftc_target.uid, false);
    return true;
}
