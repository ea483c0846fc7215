#include "engine/dmxnet/rdm/transfer/session.h"

#include <QRandomGenerator>
#include <optional>
#include <utility>

#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/programmer/command_line.h"

RdmDevice ftc_target;
std::vector<uint8_t> ftc_file;
int ftc_done;
int ftc_since_pause;
QByteArray ftc_name;
uint8_t ftc_session;
uint8_t ftc_file_id;
uint32_t ftc_mode;
int ftc_retries;
FtcParams ftc_params;

namespace
{
std::function<void(bool again)> last_request;
uint8_t last_transaction;
std::optional<uint8_t> repeated_transaction; // its request went out twice, so two replies may come

struct ListedFile {
    uint8_t id;
    uint32_t flags;
    QByteArray name, extension;
};
QByteArray ftc_file_list; // as it came, perhaps in several replies

ListedFile listed_file(int at)
{
    const QByteArray entry = ftc_file_list.mid(at, FTC_ENTRY_SIZE);
    const auto *bytes = reinterpret_cast<const uint8_t *>(entry.constData());
    return {bytes[0], get_be32(bytes + FTC_ENTRY_AT_FLAGS),
            entry.mid(FTC_ENTRY_AT_NAME, FTC_ENTRY_AT_EXTENSION - FTC_ENTRY_AT_NAME).constData(),
            entry.mid(FTC_ENTRY_AT_EXTENSION).constData()};
}

// Puts them into the host's list and gives their number.
int offer_files(FtcFlags kind)
{
    host_list_clear();
    int offered = 0;
    for (int at = 0; at + FTC_ENTRY_SIZE <= ftc_file_list.size(); at += FTC_ENTRY_SIZE) {
        const ListedFile file = listed_file(at);
        RDM_LOG("FTC Filelist Id %i Name %s %s %08lx", file.id, file.name.constData(),
                file.extension.constData(), static_cast<unsigned long>(file.flags));
        if (!(file.flags & kind) || !file.id)
            continue;
        host_list_add(QByteArray(file.name + '.' + file.extension).constData(), file.id, 0);
        if (!offered++)
            ftc_file_id = file.id;
    }
    return offered;
}

void ask_for_file_list()
{
    ftc_request(FTC_STEP_AWAIT_FILE_LIST, [](bool) { rdm_ftc_get_filelist(&ftc_target); });
}
} // namespace

void ftc_new_session(const QByteArray &name, uint32_t mode)
{
    constexpr int LAST_SESSION = 254;
    if (!ftc_session)
        ftc_session = uint8_t(QRandomGenerator::global()->bounded(LAST_SESSION - 1));
    ftc_session = ftc_session % LAST_SESSION + 1;
    ftc_name = name;
    ftc_mode = mode;
    ftc_params = {};
    ftc_done = ftc_since_pause = ftc_retries = ftc_file_id = 0;
    repeated_transaction.reset();
    ftc_forget_commits();
    rdm_queue_clear();
}

bool ftc_waited_ms(double milliseconds)
{
    return rdm_proc_waited(milliseconds * TICKS_PER_SECOND / 1000);
}

int ftc_percent(size_t file_size)
{
    return file_size ? int(size_t(ftc_done) * 100 / file_size) : 0;
}

void ftc_cancel_and_abort()
{
    rdm_ftc_cancel(&ftc_target, ftc_session);
    rdm_proc_step = 0; // or the abort would cancel once more
    rdm_proc_abort();
}

void ftc_request(int step, std::function<void(bool again)> send)
{
    ftc_retries = 0;
    rdm_proc_go_to(step);
    last_transaction = rdm_transaction;
    last_request = std::move(send);
    last_request(false);
}

bool ftc_unanswered()
{
    constexpr int RESENDS = 3;
    if (!rdm_proc_waited(TICKS_PER_SECOND))
        return false;
    if (ftc_retries++ >= RESENDS)
        return true;
    rdm_proc_step_tick = engine_tick;
    // Only the same transaction number tells a device that its reply was lost, and not our request: "the next
    // block" has no offset.
    const uint8_t next = std::exchange(rdm_transaction, last_transaction);
    repeated_transaction = last_transaction;
    last_request(true);
    rdm_transaction = next;
    return false;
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
    return params.file_id == FTC_CHOOSE_FILE && !ftc_file_id;
}

void ftc_request_file_list()
{
    ftc_file_list.clear();
    ask_for_file_list();
}

bool ftc_take_file_list(const RdmMessage &reply, FtcFlags kind)
{
    constexpr int LIST_MAX = UINT8_MAX * FTC_ENTRY_SIZE; // a file's id is one byte
    ftc_file_list.append(reinterpret_cast<const char *>(reply.data), reply.size);
    if (reply.response_type == RDM_ACK_OVERFLOW && reply.size && ftc_file_list.size() < LIST_MAX) {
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
    ftc_file_id = uint8_t(file_id);
    if (name && *name && !download)
        ftc_name = name;
    (download ? ftc_download_file_chosen : broadcast ? ftc_broadcast_file_chosen : ftc_upload_file_chosen)();
    return 1;
}

void rdm_ftc_dispatch(const RdmMessage &reply)
{
    // Without its status, a reply would read as one of success.
    const bool has_status = reply.response_type != RDM_NACK && reply.pid != PID_FTC_GET_FILELIST;
    if (reply.source != ftc_target.uid || (has_status && !reply.size))
        return;
    // The second reply to an earlier request would pass for the next block.
    if (reply.transaction == repeated_transaction && reply.transaction != last_transaction)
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
        rdm_ftc_cancel(&ftc_target, ftc_session);
    else if (rdm_proc_state == RDM_PROC_BROADCAST_UPLOAD && ftc_broadcast_under_way())
        rdm_ftc_cancel_chosen();
}

void rdm_ftc_reset()
{
    ftc_file = std::vector<uint8_t>();
    ftc_file_list.clear();
    for (RdmDevice &device : rdm_devices())
        device.transfer_flags &= ~(RDM_TRANSFER_CHOSEN | RDM_TRANSFER_HOST_MARK | RDM_TRANSFER_STARTED);
}
