// An upload to all chosen devices at once. Each is asked, started and committed by itself; the blocks go to
// their maker's broadcast address, at the pace of the slowest, and nobody answers them.

#include <algorithm>
#include <cstdio>

#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/show/programmer/command_line.h"

namespace
{
enum BroadcastStep {
    ALL_CHECK_VERSION = 1,
    ALL_AWAIT_RESTART = 2,
    ALL_AWAIT_COMMIT = 3,
    ALL_COMMIT = 4,
    ALL_BEFORE_COMMIT = 5,
    ALL_BEFORE_BLOCK = 6,
    ALL_BEFORE_FIRST_BLOCK = 7,
    ALL_INITIATE = 11,
    ALL_AWAIT_PARAMS = 12,
    ALL_ASK_PARAMS = 13,
};

void begin_round(BroadcastStep step)
{
    rdm_proc_go_to(step);
    if (!rdm_ftc_first_chosen())
        rdm_proc_abort();
}

// Begins the same step for the next device or, after the last device, the next step for the first.
void go_round(BroadcastStep same, BroadcastStep next)
{
    if (rdm_ftc_next_chosen())
        rdm_proc_step = same;
    else
        begin_round(next);
}

void drop_target(bool cancel)
{
    if (cancel)
        rdm_ftc_cancel(&ftc.target, ftc.id);
    ftc_mark_device(ftc.target.uid, false);
}

void end_broadcast()
{
    rdm_ftc_cancel_chosen();
    rdm_proc_step = 0; // else rdm_proc_abort would send the cancels again
    rdm_proc_abort();
}

// True when the target has left its last request unanswered, and was dropped.
bool target_stayed_silent(const char *message, bool cancel)
{
    if (!ftc_unanswered())
        return false;
    cmd_report(message, 0);
    drop_target(cancel);
    return true;
}

template <typename Value> void take_least_given(Value &merged, Value own)
{
    if (own && (!merged || own < merged))
        merged = own;
}

void merge_params(const FtcParams &own)
{
    take_least_given(ftc.params.limit, own.limit);
    take_least_given(ftc.params.block_size, own.block_size);
    take_least_given(ftc.params.pause_bytes, own.pause_bytes);
    ftc.params.start_delay = std::max(ftc.params.start_delay, own.start_delay);
    for (auto delay :
         {&FtcParams::block_delay, &FtcParams::pause, &FtcParams::commit_delay, &FtcParams::broadcast_delay})
        ftc.params.*delay = std::max(ftc.params.*delay, own.*delay);
    ftc.params.flags |= own.flags;
}

void broadcast_block()
{
    if (!ftc.params.block_size) {
        cmd_report("Transfer Blocksize is zero", 1);
        return end_broadcast();
    }
    rdm_ftc_transfer_upload(&ftc.target, rdm_new_transaction(), ftc.id, uint32_t(ftc.done),
                            ftc_block_at_done(), true, false);
    rdm_proc_go_to(ftc_block_delivered() ? ALL_BEFORE_COMMIT : ALL_BEFORE_BLOCK);
}

// True when a file has to be chosen: the device's list was requested, or the transfer had to end.
bool wants_file_choice(const FtcParams &own)
{
    if (!ftc_needs_file_list(own))
        return false;
    if (ftc.params.flags) {
        cmd_report("Responders support different File IDs - unable to continue", 1);
        rdm_proc_abort();
    } else {
        ftc_request_file_list();
    }
    return true;
}

void take_asked_params(const RdmMessage &reply)
{
    const FtcParams own = ftc_read_params(reply.data); // all zeros but the reason in a NACK
    if (wants_file_choice(own))
        return;
    if (!(own.flags & FTC_TAKES_BROADCASTS)) {
        cmd_report("Firmware upload Responder does not support Broadcasts", 1);
        ftc.params = {};
        return ftc_begin_upload(true);
    }
    ftc.params.flags |= own.flags;
    go_round(ALL_ASK_PARAMS, ALL_INITIATE);
}

void take_broadcast_initiate(const RdmMessage &reply)
{
    const FtcParams own = ftc_read_params(reply.data);
    if (ftc_refused(reply, "Firmware upload initiate NAK reason code %i %s")) {
        drop_target(false);
    } else if (own.status > FTC_UPLOAD_OK) {
        ftc_report_status(reply, "Firmware upload initiate failed %s, data 0x%08x");
        drop_target(true);
    } else if (wants_file_choice(own)) {
        return;
    } else {
        merge_params(own);
        ftc_mark_device(ftc.target.uid, true);
    }
    go_round(ALL_INITIATE, ALL_BEFORE_FIRST_BLOCK);
}

void take_broadcast_commit(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware commit NAK reason code %i %s")) {
        drop_target(true);
    } else if (reply.data[0] != FTC_OK && !ftc_was_carried_out(reply)) {
        ftc_report_status(reply, "Firmware commit failed %s, code %i");
        ftc_log_status(reply, "Firmware commit failed %s, data 0x%08x");
        drop_target(true);
    } else {
        ftc_note_commit(reply);
    }
    go_round(ALL_COMMIT, ALL_AWAIT_RESTART);
}

void check_next_version()
{
    if (rdm_ftc_next_chosen())
        ftc_request_version(ALL_CHECK_VERSION);
    else
        end_broadcast();
}
} // namespace

void rdm_ftc_start_broadcast()
{
    ftc.done = ftc.since_pause = ftc.file_id = 0;
    rdm_proc_start(RDM_PROC_BROADCAST_UPLOAD, ALL_ASK_PARAMS);
    begin_round(ALL_ASK_PARAMS);
}

void ftc_broadcast_file_chosen()
{
    rdm_proc_step = ALL_ASK_PARAMS;
}

bool ftc_broadcast_under_way()
{
    return (rdm_proc_step >= ALL_BEFORE_COMMIT && rdm_proc_step <= ALL_BEFORE_FIRST_BLOCK) ||
           rdm_proc_step == FTC_STEP_AWAIT_INITIATE;
}

void rdm_ftc_broadcast_step()
{
    const char *const no_initiate = "No response to Initiate, exiting upgrade";
    switch (rdm_proc_step) {
    case ALL_ASK_PARAMS:
        return ftc_request(ALL_AWAIT_PARAMS, [](uint8_t transaction, bool) {
            rdm_ftc_get_initiate(&ftc.target, transaction, ftc.file_id);
        });
    case ALL_AWAIT_PARAMS:
        if (target_stayed_silent(no_initiate, false))
            go_round(ALL_ASK_PARAMS, ALL_INITIATE);
        return;
    case ALL_INITIATE:
        return ftc_request_upload(false);
    case FTC_STEP_AWAIT_INITIATE:
        if (target_stayed_silent(no_initiate, false))
            go_round(ALL_INITIATE, ALL_BEFORE_FIRST_BLOCK);
        return;
    case FTC_STEP_AWAIT_FILE_LIST:
        if (target_stayed_silent(no_initiate, true))
            end_broadcast();
        return;
    case ALL_BEFORE_FIRST_BLOCK:
        if (ftc_waited_ms(ftc.params.start_delay))
            broadcast_block();
        return;
    case ALL_BEFORE_BLOCK:
        if (ftc_block_due(ftc.params.broadcast_delay))
            broadcast_block();
        return;
    case ALL_BEFORE_COMMIT:
        if (ftc_waited_ms(ftc.params.commit_delay))
            begin_round(ALL_COMMIT);
        return;
    case ALL_COMMIT:
        return ftc_request_commit(ALL_AWAIT_COMMIT);
    case ALL_AWAIT_COMMIT:
        if (target_stayed_silent("No response to Commit, exiting upgrade", true))
            go_round(ALL_COMMIT, ALL_AWAIT_RESTART);
        return;
    case ALL_AWAIT_RESTART:
        if (ftc_restart_over())
            ftc_request_version(ALL_CHECK_VERSION);
        return;
    case ALL_CHECK_VERSION:
        if (ftc_version_checked())
            check_next_version();
    }
}

void rdm_ftc_broadcast_reply(const RdmMessage &reply)
{
    const bool to_get = reply.command_class == RDM_GET_RESPONSE;
    if (reply.pid == PID_FTC_INITIATE && to_get && rdm_proc_step == ALL_AWAIT_PARAMS) {
        take_asked_params(reply);
    } else if (reply.pid == PID_FTC_INITIATE && !to_get && rdm_proc_step == FTC_STEP_AWAIT_INITIATE) {
        take_broadcast_initiate(reply);
    } else if (reply.pid == PID_FTC_GET_FILELIST && rdm_proc_step == FTC_STEP_AWAIT_FILE_LIST) {
        if (ftc_refused(reply, "Firmware filelist NAK reason code %i %s"))
            end_broadcast();
        else if (ftc_take_file_list(reply, FTC_UPLOADABLE))
            ftc_broadcast_file_chosen();
    } else if (reply.pid == PID_FTC_COMMIT && rdm_proc_step == ALL_AWAIT_COMMIT) {
        take_broadcast_commit(reply);
    }
}

void rdm_ftc_broadcast_text(char *text, size_t size)
{
    const char *format = "Broadcast Upload";
    switch (rdm_proc_step) {
    case ALL_AWAIT_RESTART:
    case ALL_AWAIT_COMMIT:
        format = "Broadcast Upload Commit";
        break;
    case ALL_BEFORE_COMMIT:
        format = "Broadcast Upload Validate";
        break;
    case ALL_BEFORE_BLOCK:
        format = "Broadcast Upload Transfer %i%%";
        break;
    case ALL_BEFORE_FIRST_BLOCK:
    case FTC_STEP_AWAIT_INITIATE:
    case ALL_INITIATE:
        format = "Broadcast Upload Initiate";
        break;
    case FTC_STEP_AWAIT_FILE_LIST:
        format = "Broadcast Upload Filelist";
    }
    snprintf(text, size, format, ftc_percent(ftc.file.size()));
}
