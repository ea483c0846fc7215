#include "engine/dmxnet/rdm/transfer/session.h"

#include <QRandomGenerator>

#include "engine/dmxnet/rdm/controller/numbering.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/programmer/command_line.h"

FtcSession ftc;

namespace
{
struct ListedFile {
    uint8_t id;
    uint32_t flags;
    QByteArray name, extension;
};

ListedFile listed_file(int at)
{
    const QByteArray entry = ftc.file_list.mid(at, FTC_ENTRY_SIZE);
    const auto *bytes = reinterpret_cast<const uint8_t *>(entry.constData());
    return {bytes[0], get_be32(bytes + FTC_ENTRY_AT_FLAGS),
            entry.mid(FTC_ENTRY_AT_NAME, FTC_ENTRY_AT_EXTENSION - FTC_ENTRY_AT_NAME).constData(),
            entry.mid(FTC_ENTRY_AT_EXTENSION).constData()};
}

// Puts the device's files of this kind into the host's list, and gives their number.
int offer_files(FtcFlags kind)
{
    host_list_clear();
    int offered = 0;
    for (int at = 0; at + FTC_ENTRY_SIZE <= ftc.file_list.size(); at += FTC_ENTRY_SIZE) {
        const ListedFile file = listed_file(at);
        RDM_LOG("FTC Filelist Id %i Name %s %s %08lx", file.id, file.name.constData(),
                file.extension.constData(), static_cast<unsigned long>(file.flags));
        if (!(file.flags & kind) || !file.id)
            continue;
        host_list_add(QByteArray(file.name + '.' + file.extension).constData(), file.id, 0);
        if (!offered++)
            ftc.file_id = file.id;
    }
    return offered;
}

void ask_for_file_list()
{
    ftc_request(FTC_STEP_AWAIT_FILE_LIST,
                [](uint8_t transaction, bool) { rdm_ftc_get_filelist(&ftc.target, transaction); });
}
} // namespace

void ftc_new_session(const QByteArray &name, uint32_t mode)
{
    constexpr int LAST_SESSION = 254;
    const int last = ftc.id ? ftc.id : QRandomGenerator::global()->bounded(LAST_SESSION - 1);
    ftc = {.id = uint8_t(last % LAST_SESSION + 1), .name = name, .mode = mode};
    rdm_queue_clear();
}

bool ftc_waited_ms(double milliseconds)
{
    return rdm_proc_waited(milliseconds * TICKS_PER_SECOND / 1000);
}

int ftc_percent(size_t file_size)
{
    return file_size ? int(size_t(ftc.done) * 100 / file_size) : 0;
}

void ftc_cancel_and_abort()
{
    rdm_ftc_cancel(&ftc.target, ftc.id);
    rdm_proc_step = 0; // else rdm_proc_abort would send the cancel again
    rdm_proc_abort();
}

void ftc_request(int step, std::function<void(uint8_t transaction, bool again)> send)
{
    ftc.retries = 0;
    rdm_proc_go_to(step);
    ftc.transaction = rdm_new_transaction();
    ftc.request = send;
    send(ftc.transaction, false);
}

bool ftc_unanswered()
{
    constexpr int RESENDS = 3, RESENDS_TO_SLOW = 10; // a slow device's answer takes 4 packets, not 2
    if (rdm_has_ack_timer(ftc.target.uid)) {
        ftc.target_is_slow = true;
        rdm_proc_step_tick = engine_tick;
    }
    if (!rdm_proc_waited(TICKS_PER_SECOND))
        return false;
    if (ftc.retries++ >= (ftc.target_is_slow ? RESENDS_TO_SLOW : RESENDS))
        return true;
    rdm_proc_step_tick = engine_tick;
    const auto send = ftc.request;
    send(ftc.transaction, true);
    return false;
}

bool ftc_was_carried_out(const RdmMessage &reply)
{
    return ftc.retries && reply.data[0] == FTC_MODAL_ERROR;
}

bool ftc_refused(const RdmMessage &reply, const char *format)
{
    if (reply.response_type == RDM_NACK)
        cmd_messagef2(1, format, reply.word(0), rdm_nack_text(reply.word(0)));
    return reply.response_type == RDM_NACK;
}

void ftc_report_status(const RdmMessage &reply, const char *format)
{
    cmd_messagef2(1, format, rdm_ftc_status_text(reply.data[0]), reply.dword(FTC_AT_STATUS_DATA));
}

void ftc_log_status(const RdmMessage &reply, const char *format)
{
    RDM_LOG(format, rdm_ftc_status_text(reply.data[0]), reply.dword(FTC_AT_STATUS_DATA));
}

bool ftc_needs_file_list(const FtcParams &params)
{
    return params.file_id == FTC_CHOOSE_FILE && !ftc.file_id;
}

void ftc_request_file_list()
{
    ftc.file_list.clear();
    ask_for_file_list();
}

bool ftc_take_file_list(const RdmMessage &reply, FtcFlags kind)
{
    constexpr int LIST_MAX = UINT8_MAX * FTC_ENTRY_SIZE; // a file's id is one byte
    ftc.file_list.append(reinterpret_cast<const char *>(reply.data), reply.size);
    if (reply.response_type == RDM_ACK_OVERFLOW && reply.size && ftc.file_list.size() < LIST_MAX) {
        if (!rdm_sends_all_parts(ftc.target))
            ask_for_file_list();
        return false;
    }
    const bool upload = kind == FTC_UPLOADABLE;
    const int offered = offer_files(kind);
    if (!offered) {
        cmd_report(upload ? "FTC Upload no files uploadable" : "FTC Download no files downloadable", 1);
        rdm_proc_abort();
    } else if (offered > 1) {
        rdm_proc_go_to(FTC_STEP_CHOOSE_FILE);
        (upload ? host_rdm_discovery_started : host_rdm_file_download_started)();
    }
    return offered == 1;
}

int rdm_ftc_choose_file(int file_id, const char *name)
{
    const bool download = rdm_proc_state == RDM_PROC_DOWNLOAD;
    const bool broadcast = rdm_proc_state == RDM_PROC_BROADCAST_UPLOAD;
    if (rdm_proc_step != FTC_STEP_CHOOSE_FILE ||
        !(download || broadcast || rdm_proc_state == RDM_PROC_UPLOAD))
        return 0;
    if (!file_id) {
        cmd_report("Cancelled", 1);
        if (broadcast)
            rdm_ftc_cancel_chosen();
        rdm_proc_abort();
        return 1;
    }
    ftc.file_id = uint8_t(file_id);
    if (name && *name && !download)
        ftc.name = name;
    (download ? ftc_download_file_chosen : broadcast ? ftc_broadcast_file_chosen : ftc_upload_file_chosen)();
    return 1;
}

void rdm_ftc_dispatch(const RdmMessage &reply)
{
    // A reply without a status is ignored: the missing byte would read as success.
    const bool has_status = reply.response_type != RDM_NACK && reply.pid != PID_FTC_GET_FILELIST;
    if (reply.source != ftc.target.uid || (has_status && !reply.size))
        return;
    // A second reply to an earlier request is ignored: it would pass for the next block. A reply that the
    // device needed time for bears the number of the request that fetched it.
    if (rdm_answers_earlier_request(rdm_find_device(reply.source), ftc.transaction, reply.transaction))
        return;
    if (rdm_proc_state == RDM_PROC_UPLOAD)
        rdm_ftc_upload_reply(reply);
    else if (rdm_proc_state == RDM_PROC_BROADCAST_UPLOAD)
        rdm_ftc_broadcast_reply(reply);
    else if (rdm_proc_state == RDM_PROC_DOWNLOAD)
        rdm_ftc_download_reply(reply);
}

void rdm_ftc_cancel_running()
{
    if ((rdm_proc_state == RDM_PROC_UPLOAD && ftc_upload_under_way()) ||
        (rdm_proc_state == RDM_PROC_DOWNLOAD && ftc_download_under_way()))
        rdm_ftc_cancel(&ftc.target, ftc.id);
    else if (rdm_proc_state == RDM_PROC_BROADCAST_UPLOAD && ftc_broadcast_under_way())
        rdm_ftc_cancel_chosen();
}

void rdm_ftc_reset()
{
    ftc = {.id = ftc.id};
    for (RdmDevice &device : rdm_devices())
        device.transfer_flags &= ~(RDM_TRANSFER_CHOSEN | RDM_TRANSFER_HOST_MARK | RDM_TRANSFER_STARTED);
}
