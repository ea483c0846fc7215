// An upload to one device, which answers each block; or to the chosen devices, one after the other.

#include <cstdio>

#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/show/programmer/command_line.h"

namespace
{
enum UploadStep {
    UP_CHECK_VERSION = 1,
    UP_AWAIT_RESTART = 2,
    UP_AWAIT_COMMIT = 3,
    UP_BEFORE_COMMIT = 4,
    UP_BEFORE_BLOCK = 5,
    UP_AWAIT_BLOCK = 6,
    UP_BEFORE_FIRST_BLOCK = 7,
    UP_INITIATE = 11,
    UP_NEXT_DEVICE = 12,
    UP_AWAIT_BOOTLOADER = 13,
};

void give_up_device(bool cancel)
{
    if (cancel)
        rdm_ftc_cancel(&ftc.target, ftc.id);
    rdm_proc_step = UP_NEXT_DEVICE;
}

void await_upload_reply(const char *otherwise, bool cancel)
{
    if (!ftc_unanswered())
        return;
    cmd_report(otherwise, 0);
    give_up_device(cancel);
}

void request_upload_block(bool negate)
{
    ftc_request(UP_AWAIT_BLOCK, [negate](uint8_t transaction, bool again) {
        rdm_ftc_transfer_upload(&ftc.target, transaction, ftc.id, uint32_t(ftc.done), ftc_block_at_done(),
                                false, negate && !again);
    });
}

void upload_to_next_device()
{
    ftc_mark_device(ftc.target.uid, false);
    ftc.commits.clear();
    if (ftc.to_each_chosen && rdm_ftc_next_chosen())
        rdm_proc_step = UP_INITIATE;
    else
        rdm_proc_abort();
}

void take_upload_initiate(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware upload initiate NAK reason code %i %s"))
        return give_up_device(false);
    ftc.params = ftc_read_params(reply.data);
    if (ftc_was_carried_out(reply)) {
        rdm_ftc_cancel(&ftc.target, ftc.id);
        rdm_proc_go_to(UP_INITIATE);
    } else if (ftc.params.status == FTC_SWITCH_TO_BOOTLOADER) {
        cmd_messagef2(1, "Firmware upload switch to bootloader, data 0x%08x", ftc.params.data);
        rdm_proc_go_to(UP_AWAIT_BOOTLOADER);
    } else if (ftc.params.status > FTC_UPLOAD_OK) {
        ftc_report_status(reply, "Firmware upload initiate failed %s, data 0x%08x");
        give_up_device(true);
    } else if (ftc_needs_file_list(ftc.params)) {
        ftc_request_file_list();
    } else if (!ftc.params.block_size) {
        cmd_report("Transfer Blocksize is zero", 1);
        give_up_device(true);
    } else {
        ftc_mark_device(ftc.target.uid, true);
        ftc.done = ftc.since_pause = ftc.busy_replies = 0;
        rdm_proc_go_to(UP_BEFORE_FIRST_BLOCK);
    }
}

void take_busy_reply()
{
    constexpr int RESENDS = 3;
    if (ftc.busy_replies++ >= RESENDS) {
        cmd_messagef2(1, "Firmware upload Status In Progress %i, aborting after retries", ftc.busy_ms);
        return give_up_device(true);
    }
    cmd_messagef2(1, "Firmware upload Status In Progress %i, resending", ftc.busy_ms);
    rdm_proc_go_to(UP_BEFORE_BLOCK);
}

void take_upload_block_reply(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware upload transfer NAK reason code %i %s"))
        return give_up_device(true);
    const uint8_t status = reply.data[0];
    const bool busy = status == FTC_IN_PROGRESS;
    const bool stored = reply.dword(FTC_UPLOAD_AT_RECEIVED) > uint32_t(ftc.done);
    ftc.busy_ms = busy ? reply.dword(FTC_AT_STATUS_DATA) : 0;
    if (busy && !stored)
        return take_busy_reply();
    // A device that has the whole file refuses the repeat of its last block.
    if (!busy && status != FTC_OK && status != FTC_COMPLETE && !(stored && ftc_was_carried_out(reply))) {
        ftc_report_status(reply, "Firmware upload transfer failed %s, data %i");
        ftc_log_status(reply, "Firmware upload transfer failed %s, data 0x%08x");
        return give_up_device(true);
    }
    ftc.busy_replies = 0;
    rdm_proc_go_to(ftc_block_delivered() ? UP_BEFORE_COMMIT : UP_BEFORE_BLOCK);
}

void take_upload_commit(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware commit NAK reason code %i %s"))
        return give_up_device(true);
    if (reply.data[0] != FTC_OK && !ftc_was_carried_out(reply)) {
        ftc_report_status(reply, "Firmware commit failed %s, data 0x%08x");
        ftc_log_status(reply, "Firmware commit failed %s, data 0x%08x");
        return give_up_device(true);
    }
    ftc_note_commit(reply);
    rdm_proc_go_to(UP_AWAIT_RESTART);
}
} // namespace

void ftc_begin_upload(bool to_all_chosen)
{
    ftc.to_each_chosen = to_all_chosen;
    rdm_proc_start(RDM_PROC_UPLOAD, UP_INITIATE);
    if (ftc.to_each_chosen)
        rdm_ftc_first_chosen();
}

void ftc_upload_file_chosen()
{
    rdm_proc_step = UP_INITIATE;
}

bool ftc_upload_under_way()
{
    return (rdm_proc_step >= UP_BEFORE_COMMIT && rdm_proc_step <= UP_BEFORE_FIRST_BLOCK) ||
           rdm_proc_step == FTC_STEP_AWAIT_INITIATE || rdm_proc_step == UP_INITIATE;
}

void rdm_ftc_upload_step()
{
    rdm_refresh_window();
    switch (rdm_proc_step) {
    case UP_INITIATE:
        return ftc_request_upload(ftc.mode & FTC_MODE_BAD_FILE_CRC);
    case FTC_STEP_AWAIT_INITIATE:
    case FTC_STEP_AWAIT_FILE_LIST:
        return await_upload_reply("No response to Initiate, exiting upgrade", false);
    case UP_AWAIT_BOOTLOADER:
        if (ftc_waited_ms(ftc.params.data))
            rdm_proc_step = UP_INITIATE;
        return;
    case UP_BEFORE_FIRST_BLOCK:
        if (ftc_waited_ms(ftc.params.start_delay))
            request_upload_block(ftc.mode & FTC_MODE_BAD_BLOCK_CRC);
        return;
    case UP_AWAIT_BLOCK:
        return await_upload_reply("No response to Transfer, exiting upgrade", true);
    case UP_BEFORE_BLOCK:
        if (ftc_block_due(double(ftc.params.block_delay) + ftc.busy_ms))
            request_upload_block(false);
        return;
    case UP_BEFORE_COMMIT:
        if (ftc_waited_ms(ftc.params.commit_delay))
            ftc_request_commit(UP_AWAIT_COMMIT);
        return;
    case UP_AWAIT_COMMIT: // never cancelled: the device may be writing its firmware
        return await_upload_reply("No response to Commit, exiting upgrade", false);
    case UP_AWAIT_RESTART:
        if (ftc_restart_over())
            ftc_request_version(UP_CHECK_VERSION);
        return;
    case UP_CHECK_VERSION:
        if (ftc_version_checked())
            rdm_proc_step = UP_NEXT_DEVICE;
        return;
    case UP_NEXT_DEVICE:
        return upload_to_next_device();
    }
}

void rdm_ftc_upload_reply(const RdmMessage &reply)
{
    if (reply.pid == PID_FTC_INITIATE && rdm_proc_step == FTC_STEP_AWAIT_INITIATE &&
        reply.command_class == RDM_SET_RESPONSE) {
        take_upload_initiate(reply);
    } else if (reply.pid == PID_FTC_GET_FILELIST && rdm_proc_step == FTC_STEP_AWAIT_FILE_LIST) {
        if (ftc_refused(reply, "Firmware filelist NAK reason code %i %s"))
            give_up_device(true);
        else if (ftc_take_file_list(reply, FTC_UPLOADABLE))
            ftc_upload_file_chosen();
    } else if (reply.pid == PID_FTC_TRANSFER_UPLOAD && rdm_proc_step == UP_AWAIT_BLOCK) {
        take_upload_block_reply(reply);
    } else if (reply.pid == PID_FTC_COMMIT && rdm_proc_step == UP_AWAIT_COMMIT) {
        take_upload_commit(reply);
    }
}

int rdm_ftc_upload_completed(uint64_t uid)
{
    if (rdm_proc_step != UP_CHECK_VERSION || uid != ftc_restarted_uid())
        return 0;
    cmd_messagef2(0, "Upload completed for %04X-%08X", RDM_UID_PARTS(uid));
    return rdm_proc_step;
}

void rdm_ftc_upload_text(char *text, size_t size)
{
    const char *format = "Upload";
    switch (rdm_proc_step) {
    case UP_AWAIT_RESTART:
    case UP_AWAIT_COMMIT:
        format = "Upload Commit";
        break;
    case UP_BEFORE_COMMIT:
        format = "Upload Validate";
        break;
    case UP_BEFORE_BLOCK:
    case UP_AWAIT_BLOCK:
        format = "Upload Transfer %i%%";
        break;
    case UP_BEFORE_FIRST_BLOCK:
    case FTC_STEP_AWAIT_INITIATE:
    case UP_INITIATE:
        format = "Upload Initiate";
        break;
    case FTC_STEP_AWAIT_FILE_LIST:
        format = "Upload Filelist";
    }
    snprintf(text, size, format, ftc_percent(ftc.file.size()));
}
