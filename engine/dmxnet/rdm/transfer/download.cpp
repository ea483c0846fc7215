// Fetches one file from one device, block by block.

#include <algorithm>
#include <cstring>

#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/transfer/session.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"

namespace
{
enum DownloadStep {
    DOWN_SAVE = 1,
    DOWN_AWAIT_CRC = 2,
    DOWN_BEFORE_CRC = 3,
    DOWN_AWAIT_BLOCK = 4,
    DOWN_ASK_BLOCK = 5,
    DOWN_BEFORE_FIRST_BLOCK = 6,
    DOWN_PREPARE = 7,
    DOWN_AWAIT_KEY = 11,
};

constexpr size_t DOWNLOAD_MAX = 1999999;
constexpr size_t UNANNOUNCED_MAX = 1000000;

void end_download(const char *message, int is_error)
{
    cmd_report(message, is_error);
    ftc_cancel_and_abort();
}

void request_download()
{
    ftc_request(FTC_STEP_AWAIT_INITIATE, [](uint8_t transaction, bool) {
        rdm_ftc_initiate_upload(&ftc.target, transaction, ftc.id, ftc.file_id, FTC_DIRECTION_DOWNLOAD,
                                ftc.key, false);
    });
}

void request_from_device(DownloadStep step, FtcDownloadCommand command)
{
    ftc_request(step, [command](uint8_t transaction, bool) {
        rdm_ftc_transfer_download(&ftc.target, transaction, ftc.id, command);
    });
}

void await_download_reply(const char *otherwise)
{
    if (ftc_unanswered())
        end_download(otherwise, 0);
}

void save_download()
{
    // The name may be made of what the device says of itself.
    const QString name = fs_safe_name(QString::fromUtf8(ftc.name));
    if (ftc.file.empty())
        return ftc_cancel_and_abort();
    if (name.isEmpty())
        return end_download("Cannot open download file", 1);
    ReplaceFile file(fs_join2(datadir_file_path("rdm"), name));
    if (!file.stream())
        return end_download("Cannot open download file", 1);
    fwrite(ftc.file.data(), 1, ftc.file.size(), file.stream());
    if (!file.finish())
        return end_download("Unable to write download file", 1);
    cmd_messagef2(0, "Saved download %s", qUtf8Printable(name));
    ftc_cancel_and_abort();
}

void take_download_initiate(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware download initiate NAK reason code %i %s"))
        return rdm_proc_abort();
    ftc.params = ftc_read_params(reply.data);
    if (ftc_was_carried_out(reply)) {
        rdm_ftc_cancel(&ftc.target, ftc.id);
        request_download();
    } else if (ftc.params.status == FTC_KEY_WANTED) {
        rdm_proc_go_to(DOWN_AWAIT_KEY);
        host_rdm_firmware_download_started();
    } else if (ftc.params.status != FTC_OK && ftc.params.status != FTC_DOWNLOAD_OK) {
        ftc_report_status(reply, "Firmware download initiate failed %s, data %08x");
        ftc_log_status(reply, "Firmware download initiate failed %s, data 0x%08x");
        ftc_cancel_and_abort();
    } else if (ftc_needs_file_list(ftc.params)) {
        cmd_report("Retrieving file list", 0);
        ftc_request_file_list();
    } else {
        rdm_proc_go_to(DOWN_PREPARE);
    }
}

// Checks a block's CRC. When it is wrong, the block is requested again, or the download ends.
bool block_is_sound(const RdmMessage &reply, std::span<const uint8_t> block)
{
    constexpr int DAMAGED_MAX = 3;
    const int checked = reply.size - FTC_CRC_SIZE;
    const uint16_t sent = reply.word(checked), own = rdm_crc16(reply.data, size_t(checked));
    // Some devices compute the CRC of the block alone, without the bytes before it.
    if (!(ftc.params.flags & FTC_DOWNLOAD_PACKET_CRC) || sent == own ||
        sent == rdm_crc16(block.data(), block.size()))
        return true;
    if (++ftc.damaged_blocks < DAMAGED_MAX) {
        request_from_device(DOWN_AWAIT_BLOCK, FTC_SAME_BLOCK);
    } else {
        RDM_LOG("FTC Download Bad Pkt CRC rcvd %04X, calc %04X", sent, own);
        end_download("Bad packet CRC, retry failed, exiting download", 0);
    }
    return false;
}

void take_downloaded_block(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware download transfer NAK reason code %i %s"))
        return ftc_cancel_and_abort();
    const uint8_t status = reply.data[0];
    if (status != FTC_OK && status != FTC_COMPLETE) {
        ftc_report_status(reply, "Firmware download transfer failed %s, code %i");
        return ftc_cancel_and_abort();
    }
    if (reply.size < FTC_DOWNLOAD_OVERHEAD)
        return;
    const std::span block(reply.data + FTC_DOWNLOAD_AT_BLOCK, size_t(reply.size - FTC_DOWNLOAD_OVERHEAD));
    if (ftc.file.size() + block.size() > DOWNLOAD_MAX)
        return end_download("Download file too big", 1);
    if (!block_is_sound(reply, block))
        return;
    if (ftc.file.size() + block.size() > ftc.capacity) {
        RDM_LOG("Too much data, exiting download");
        return end_download("Too much data, exiting download", 0);
    }
    ftc.file.insert(ftc.file.end(), block.begin(), block.end());
    ftc.done = int(ftc.file.size());
    ftc.damaged_blocks = 0;
    if (status != FTC_COMPLETE)
        return rdm_proc_go_to(DOWN_ASK_BLOCK);
    // A device that takes a repeated request for a new one skips a block.
    if (ftc.file.size() < ftc.params.file_size)
        return end_download("Data missing, exiting download", 1);
    rdm_proc_go_to(ftc.params.flags & FTC_DOWNLOAD_FILE_CRC ? DOWN_BEFORE_CRC : DOWN_SAVE);
}

void take_file_crc(const RdmMessage &reply)
{
    if (ftc_refused(reply, "Firmware download NAK reason code %i %s"))
        return ftc_cancel_and_abort();
    if (reply.data[0] != FTC_OK && reply.data[0] != FTC_VALIDATED)
        return;
    const auto sent = uint16_t(reply.dword(FTC_AT_STATUS_DATA)),
               own = rdm_crc16(ftc.file.data(), ftc.file.size());
    if (sent == own)
        return rdm_proc_go_to(DOWN_SAVE);
    RDM_LOG("FTC Download Bad File CRC rcvd %04X, calc %04X", sent, own);
    end_download("Bad File CRC, exiting download", 0);
}
} // namespace

int rdm_ftc_start_download(const RdmDevice *device, const char *name, uint32_t mode)
{
    if (rdm_proc_state != RDM_PROC_IDLE) {
        cmd_report("Operation already in progress", 1);
        return 0;
    }
    if (!device)
        return 0;
    char device_name[128];
    snprintf(device_name, sizeof device_name, "%s_%s_%i.hex", device->manufacturer_label,
             device->model_description, device->software_version);
    ftc_new_session(name ? name : device_name, mode);
    ftc.target = *device;
    rdm_proc_start(RDM_PROC_DOWNLOAD, FTC_STEP_AWAIT_INITIATE);
    ftc_download_file_chosen();
    return 1;
}

void ftc_download_file_chosen()
{
    ftc.key = {};
    request_download();
}

int rdm_ftc_key_from_command_line(const char *text)
{
    if (rdm_proc_state != RDM_PROC_DOWNLOAD || rdm_proc_step != DOWN_AWAIT_KEY)
        return 0;
    const QByteArray key = QByteArray::fromHex(QByteArray(cmd_line).left(int(strlen(text))));
    ftc.key = {};
    std::copy_n(key.begin(), std::min(key.size(), FTC_IDENTITY_SIZE), ftc.key.begin());
    request_download();
    return 1;
}

bool ftc_download_under_way()
{
    return (rdm_proc_step >= DOWN_BEFORE_CRC && rdm_proc_step <= DOWN_PREPARE) ||
           rdm_proc_step == FTC_STEP_AWAIT_INITIATE;
}

void rdm_ftc_download_step()
{
    switch (rdm_proc_step) {
    case FTC_STEP_AWAIT_INITIATE:
        return await_download_reply("No response to Initiate, exiting download");
    case FTC_STEP_AWAIT_FILE_LIST:
        return await_download_reply("No response to Initiate, exiting upgrade");
    case DOWN_PREPARE:
        ftc.capacity = ftc.params.file_size ? ftc.params.file_size : UNANNOUNCED_MAX;
        ftc.file.clear();
        ftc.done = ftc.damaged_blocks = 0;
        rdm_proc_step = DOWN_BEFORE_FIRST_BLOCK;
        return;
    case DOWN_BEFORE_FIRST_BLOCK:
        if (ftc_waited_ms(ftc.params.start_delay))
            rdm_proc_step = DOWN_ASK_BLOCK;
        return;
    case DOWN_ASK_BLOCK:
        return request_from_device(DOWN_AWAIT_BLOCK, FTC_NEXT_BLOCK);
    case DOWN_AWAIT_BLOCK:
        return await_download_reply("No response to Transfer, exiting download");
    case DOWN_BEFORE_CRC:
        if (ftc_waited_ms(ftc.params.commit_delay))
            request_from_device(DOWN_AWAIT_CRC, FTC_FILE_CRC);
        return;
    case DOWN_AWAIT_CRC:
        return await_download_reply("No response to CRC request, exiting download");
    case DOWN_SAVE:
        return save_download();
    }
}

void rdm_ftc_download_reply(const RdmMessage &reply)
{
    if (reply.pid == PID_FTC_INITIATE && rdm_proc_step == FTC_STEP_AWAIT_INITIATE &&
        reply.command_class == RDM_SET_RESPONSE) {
        take_download_initiate(reply);
    } else if (reply.pid == PID_FTC_GET_FILELIST && rdm_proc_step == FTC_STEP_AWAIT_FILE_LIST) {
        if (ftc_refused(reply, "Firmware filelist NAK reason code %i %s"))
            ftc_cancel_and_abort();
        else if (ftc_take_file_list(reply, FTC_DOWNLOADABLE))
            ftc_download_file_chosen();
    } else if (reply.pid == PID_FTC_TRANSFER_DOWNLOAD && rdm_proc_step == DOWN_AWAIT_BLOCK) {
        take_downloaded_block(reply);
    } else if (reply.pid == PID_FTC_TRANSFER_DOWNLOAD && rdm_proc_step == DOWN_AWAIT_CRC) {
        take_file_crc(reply);
    }
}

void rdm_ftc_download_text(char *text, size_t size)
{
    const char *format = "Download";
    switch (rdm_proc_step) {
    case DOWN_AWAIT_CRC:
    case DOWN_BEFORE_CRC:
        format = "Download CRC";
        break;
    case DOWN_AWAIT_BLOCK:
    case DOWN_ASK_BLOCK:
        format = "Download Transfer %i%%";
        break;
    case DOWN_BEFORE_FIRST_BLOCK:
    case FTC_STEP_AWAIT_INITIATE:
    case DOWN_AWAIT_KEY:
        format = "Download Initiate";
        break;
    case FTC_STEP_AWAIT_FILE_LIST:
        format = "Download Filelist";
    }
    snprintf(text, size, format, ftc_percent(ftc.params.file_size));
}
