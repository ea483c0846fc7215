/*
 * Plays the device's side of a file transfer, in both directions. rdmresp_answer_transfer answers
 * repeated requests from a stored reply and passes new ones on by PID. Initiate opens a session;
 * an upload then goes through blocks, a wait and a commit, a download through blocks and, if the
 * flags ask for it, a check of the file. State, offset, timer and file are kept in the
 * RdmResponderDevice, and each step tests the state that the one before it left. Delays aren't
 * waited out here: a request that comes too early is told how long is left, or gets no reply.
 * rdmresp_end_transfer brings the device back to idle.
 */
#include "engine/dmxnet/rdm/responder/file_transfer.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
// Steps of the change to the bootloader, within which the transfer state is still idle. SWITCHED
// lasts until the transfer ends, so one upload changes over once.
enum BootState : uint16_t { BOOT_NONE = 0, BOOT_SWITCHING = 1, BOOT_SWITCHED = 2 };

// The status and its data, with which every reply starts.
struct Status {
    // Zero means success, so callers test `code` alone to see whether to go on. What `data` holds
    // depends on the code: milliseconds left, two checksums, a size or a session.
    FtcStatus code = FTC_OK;
    uint32_t data = 0;

    RdmAnswer answer() const { return RdmAnswer().byte(code).dword(data); }
    RdmAnswer logged(const char *format) const
    {
        RDMRESP_LOG(format, rdm_ftc_status_text(code), data);
        return answer();
    }
};

uint16_t crc_of(const QByteArray &bytes)
{
    return rdm_crc16(reinterpret_cast<const uint8_t *>(bytes.constData()), size_t(bytes.size()));
}

// On a mismatch both checksums go into the data, the received one in the upper half: 0x1234
// received and 0xABCD computed give 0x1234ABCD.
Status crc_status(FtcStatus error, uint16_t received, uint16_t own)
{
    return received == own ? Status() : Status{error, uint32_t(received) << 16 | own};
}

Status packet_crc_status(const RdmResponderDevice &device, const RdmMessage &request)
{
    // The checksum stands in the last bytes and covers what comes before it. The lower bound keeps
    // the index from going negative for a request shorter than a checksum.
    const int checked = std::max(request.size - FTC_CRC_SIZE, 0);
    if (!(device.ftc_flags & FTC_UPLOAD_PACKET_CRC))
        return {};
    return crc_status(FTC_PACKET_CRC_ERROR, request.word(checked), rdm_crc16(request.data, size_t(checked)));
}

Status session_status(const RdmResponderDevice &device, const RdmMessage &request)
{
    // An idle device has no session to compare with and accepts any number; the callers' tests of
    // the state deal with that case.
    const bool other = device.ftc_state != FTC_IDLE && request.data[0] != device.ftc_transfer_id;
    return other ? Status{FTC_SESSION_MISMATCH, request.data[0]} : Status();
}

// FTC_OK once `milliseconds` have passed since the last step.
Status wait_status(const RdmResponderDevice &device, uint32_t milliseconds)
{
    // The data tell the controller how many milliseconds to wait before it asks again.
    const uint32_t left = rdmresp_remaining_ms(device.ftc_timer, milliseconds);
    return {left ? FTC_IN_PROGRESS : FTC_OK, left};
}

// Milliseconds of silence after which the controller counts as gone. It may be silent for as long as the
// device asked it to wait.
uint32_t longest_silence(const RdmResponderDevice &device)
{
    constexpr uint32_t SILENCE = 30000;
    // Twice the delays, to leave a margin: a start delay of 20000 gives 40000, one of 5000 stays
    // at 30000.
    return std::max(
        {SILENCE, 2 * device.ftc_start_delay, 2u * device.ftc_sector_time, 2u * device.ftc_commit_time});
}

void enter_state(RdmResponderDevice &device, FtcResponderState state)
{
    device.ftc_state = state;
    // Starts the clock for the delay that the new state asks for. Where a state is set without
    // this function, the old start time goes on counting.
    device.ftc_timer = engine_tick;
}

void discard_file(RdmResponderDevice &device)
{
    device.ftc_data.clear();
    device.ftc_file_size = 0;
}

// ---- Initiate ----

bool wants_download(const RdmMessage &request)
{
    return request.word(FTC_INITIATE_AT_DIRECTION) & FTC_DIRECTION_DOWNLOAD;
}

// Without a number in the request, a device with at most one file takes file 1. With more files
// the controller is asked to choose.
uint8_t named_file(const RdmResponderDevice &device, const RdmMessage &request)
{
    if (const uint8_t file_id = request.data[FTC_INITIATE_AT_FILE_ID])
        return file_id;
    return device.ftc_file_count < 2 ? 1 : FTC_CHOOSE_FILE;
}

Status readiness(const RdmResponderDevice &device, const RdmMessage &request)
{
    const uint8_t file_id = request.data[FTC_INITIATE_AT_FILE_ID];
    // A transfer under way can't be replaced by a new Initiate; it has to end, be cancelled or
    // expire first.
    if (device.ftc_state != FTC_IDLE)
        return {FTC_MODAL_ERROR};
    // File 0 passes here, since it stands for a file that isn't named.
    return file_id > device.ftc_file_count ? Status{FTC_UNSUPPORTED_FILE, file_id} : Status();
}

void start_transfer(RdmResponderDevice &device, const RdmMessage &request, FtcResponderState state)
{
    device.ftc_offset = device.ftc_last_block = 0;
    device.ftc_file_id = named_file(device, request);
    device.ftc_transfer_id = request.data[0];
    // The whole direction word is kept. A commit has to repeat it, and answer_commit reads
    // FTC_END_AT_COMMIT from it.
    device.ftc_session = request.word(FTC_INITIATE_AT_DIRECTION);
    device.ftc_controller = request.source;
    enter_state(device, state);
}

Status start_download(RdmResponderDevice &device, const RdmMessage &request)
{
    const auto *key = reinterpret_cast<const char *>(request.data + FTC_INITIATE_AT_IDENTITY);
    // A device without an identity asks for no key. On a mismatch nothing has changed yet and the
    // device stays idle.
    if (device.ftc_file_identity[0] && strncmp(device.ftc_file_identity, key, FTC_IDENTITY_SIZE))
        return {FTC_KEY_WANTED};
    start_transfer(device, request, FTC_DOWNLOAD_INITIATED);
    return {FTC_DOWNLOAD_OK};
}

bool has_room_for(const RdmResponderDevice &device, uint64_t size)
{
    // The limit is shared by all responders. The device's own file doesn't count, because the
    // upload replaces it. Announced sizes are added, not bytes received, so that uploads running
    // side by side can't outgrow the limit together. The sum has 64 bits and doesn't wrap around.
    for (const RdmResponderDevice &other : rdmresp_devices)
        size += &other == &device ? 0 : other.ftc_file_size;
    return size <= RDM_RESPONDER_FILES_MAX;
}

// FTC_IN_PROGRESS while the bootloader starts.
Status start_upload(RdmResponderDevice &device, const RdmMessage &request)
{
    if (const Status damage = packet_crc_status(device, request); damage.code)
        return damage;
    const uint32_t size = request.dword(FTC_INITIATE_AT_SIZE);
    if (!has_room_for(device, size))
        return {FTC_FILE_SIZE_ERROR, size};
    // The first request only starts the change and tells how long it takes. Requests during that
    // time give FTC_IN_PROGRESS, and the first one after it opens the transfer.
    if (device.ftc_flags & FTC_NEEDS_BOOTLOADER && device.ftc_boot_state == BOOT_NONE) {
        device.ftc_boot_state = BOOT_SWITCHING;
        device.ftc_timer = engine_tick;
        return {FTC_SWITCH_TO_BOOTLOADER, device.ftc_boot_time};
    }
    if (device.ftc_boot_state == BOOT_SWITCHING) {
        if (const Status wait = wait_status(device, device.ftc_boot_time); wait.code)
            return wait;
        device.ftc_boot_state = BOOT_SWITCHED;
    }
    // The former file goes only now that the upload is accepted; a refusal above leaves it in
    // place.
    device.ftc_data.clear();
    device.ftc_file_size = size;
    device.ftc_expected_crc = request.word(FTC_INITIATE_AT_FILE_CRC);
    start_transfer(device, request, FTC_UPLOAD_INITIATED);
    return {FTC_UPLOAD_OK};
}

Status initiate(RdmResponderDevice &device, const RdmMessage &request)
{
    const Status ready = readiness(device, request);
    // A GET asks whether a transfer could start, and starts none.
    if (request.command_class == RDM_GET)
        return ready;
    // 0 is what a device without a session holds, and FTC_ANY_SESSION in a cancel ends whichever
    // session is open, so neither can name a session.
    if (!request.data[0] || request.data[0] == FTC_ANY_SESSION)
        return {FTC_MODAL_ERROR};
    // With several files and none named the status is still FTC_OK, but nothing starts: the reply
    // carries FTC_CHOOSE_FILE as its file id.
    if (ready.code || named_file(device, request) == FTC_CHOOSE_FILE)
        return ready;
    return wants_download(request) ? start_download(device, request) : start_upload(device, request);
}

RdmAnswer answer_initiate(RdmResponderDevice &device, const RdmMessage &request)
{
    constexpr uint16_t LIMIT = 0x0400;
    const Status status = initiate(device, request);
    // No reply while the bootloader starts; rdmresp_answer_transfer doesn't store such an answer,
    // so a repeat is looked at again.
    if (status.code == FTC_IN_PROGRESS)
        return {.silent = true};
    // For a download the size is also told to a query that could go ahead. For an upload it is the
    // size just announced, so it is told only once that was accepted.
    const bool size_told = wants_download(request) ? status.code == FTC_OK || status.code == FTC_DOWNLOAD_OK
                                                   : status.code == FTC_UPLOAD_OK;
    RdmAnswer answer = status.logged("FTC Initiate Response %s data %08x");
    // logged() left five bytes, the status and its data. The buffer must have its full size before
    // the parameters are written through the raw pointer.
    answer.data.resize(FTC_PARAMS_SIZE);
    ftc_write_params({.status = status.code,
                      .data = status.data,
                      .file_id = named_file(device, request),
                      .limit = LIMIT,
                      .file_size = size_told ? device.ftc_file_size : 0,
                      .flags = device.ftc_flags,
                      .block_size = device.ftc_block_size,
                      .start_delay = device.ftc_start_delay,
                      .block_delay = device.ftc_block_time,
                      .pause_bytes = device.ftc_sector_size,
                      .pause = device.ftc_sector_time,
                      .commit_delay = device.ftc_commit_time,
                      .broadcast_delay = device.ftc_aux_time},
                     reinterpret_cast<uint8_t *>(answer.data.data()));
    return answer;
}

// ---- Upload ----

// FTC_OK when a block of this size can be taken now.
Status upload_readiness(RdmResponderDevice &device, uint32_t size)
{
    if (device.ftc_state == FTC_UPLOAD_INITIATED) {
        const Status wait = wait_status(device, device.ftc_start_delay);
        // The timer isn't restarted, and the first block has only the start delay to wait for.
        if (!wait.code)
            device.ftc_state = FTC_UPLOADING;
        return wait;
    }
    if (device.ftc_state != FTC_UPLOADING)
        return {FTC_MODAL_ERROR};
    const uint32_t sector = device.ftc_sector_size;
    // A block that reaches into another sector waits for the sector time as well. With sectors of
    // 4096, 200 bytes at offset 4000 end at 4200: 4200 / 4096 is 1 and 4000 / 4096 is 0. A query
    // has size 0 and so never adds it.
    const bool new_sector = sector && (device.ftc_offset + size) / sector != device.ftc_offset / sector;
    return wait_status(device, device.ftc_block_time + (new_sector ? device.ftc_sector_time : 0u));
}

Status take_block(RdmResponderDevice &device, const RdmMessage &request)
{
    const bool query = request.command_class == RDM_GET;
    // A SET has at least FTC_UPLOAD_OVERHEAD bytes, as answer_upload has checked; fewer would wrap
    // around to a huge size.
    const uint32_t size = query ? 0 : uint32_t(request.size - FTC_UPLOAD_OVERHEAD);
    // A block from another controller doesn't belong in this file.
    if (const Status session = session_status(device, request); session.code)
        return session;
    // A query ends here, before the file is touched.
    if (const Status ready = upload_readiness(device, size); ready.code || query)
        return ready;
    RDMRESP_LOG("FTC Transfer Upload %i bytes", size);
    if (const Status damage = packet_crc_status(device, request); damage.code)
        return damage;
    // A block for another place is dropped without an error. The reply tells the offset where the
    // device stands, and the controller can go on from there.
    if (request.dword(FTC_UPLOAD_AT_OFFSET) != device.ftc_offset)
        return {};
    // Bytes beyond the announced size are cut off, so the offset can't pass the file size and the
    // test for completeness can use equality.
    device.ftc_data.append(reinterpret_cast<const char *>(request.data + FTC_UPLOAD_AT_BLOCK),
                           int(std::min(size, device.ftc_file_size - device.ftc_offset)));
    device.ftc_offset = uint32_t(device.ftc_data.size());
    const bool complete = device.ftc_offset == device.ftc_file_size;
    // Restarts the timer, from which the delay before the next block, or before the commit, is
    // counted.
    enter_state(device, complete ? FTC_UPLOADED : FTC_UPLOADING);
    return {complete ? FTC_COMPLETE : FTC_OK};
}

RdmAnswer answer_upload(RdmResponderDevice &device, const RdmMessage &request)
{
    constexpr int QUERY_PADDING = 10;
    if (request.command_class == RDM_SET && request.size < FTC_UPLOAD_OVERHEAD)
        return {.silent = true};
    RdmAnswer answer = take_block(device, request).logged("FTC Transfer Upload Response %s data %08x");
    // A SET gets 5 + 4 = 9 bytes, the last four being the offset after the block. A query gets 5 +
    // 10 zeros.
    return request.command_class == RDM_SET ? answer.dword(device.ftc_offset)
                                            : answer.text("", QUERY_PADDING);
}

Status commit(RdmResponderDevice &device, const RdmMessage &request)
{
    const bool checked = device.ftc_flags & FTC_UPLOAD_FILE_CRC;
    const Status wait =
        device.ftc_state == FTC_UPLOADED ? wait_status(device, device.ftc_commit_time) : Status();
    // The first commit request after the delay computes the checksum, once. Later ones find the
    // state already moved on and use the stored value.
    if (device.ftc_state == FTC_UPLOADED && !wait.code) {
        device.ftc_state = FTC_UPLOAD_VALIDATED;
        device.ftc_file_crc = checked ? crc_of(device.ftc_data) : 0;
    }
    if (const Status session = session_status(device, request); session.code)
        return session;
    if (wait.code)
        return wait;
    // Out of turn, or with another direction word than the one that opened the transfer.
    if (device.ftc_state != FTC_UPLOAD_VALIDATED || request.word(1) != device.ftc_session)
        return {FTC_MODAL_ERROR};
    if (checked && device.ftc_file_crc != device.ftc_expected_crc) {
        discard_file(device);
        return crc_status(FTC_FILE_CRC_ERROR, device.ftc_expected_crc, device.ftc_file_crc);
    }
    // From here the timer counts towards ftc_expiry, which the reply gives as its data.
    enter_state(device, FTC_COMMITTED);
    return {FTC_OK, device.ftc_expiry};
}

RdmAnswer answer_commit(RdmResponderDevice &device, const RdmMessage &request)
{
    RdmAnswer answer = commit(device, request).logged("FTC Commit Response %s data %08x");
    answer.word(request.word(1))
        .word(device.ftc_file_crc)
        .word(rdm_maker(device.uid))
        .dword(uint32_t(device.uid));
    // Must follow the building of the reply, as ending the transfer sets ftc_file_crc to 0. The
    // file stays, because the state is FTC_COMMITTED by now.
    if (device.ftc_state == FTC_COMMITTED && device.ftc_session & FTC_END_AT_COMMIT)
        rdmresp_end_transfer(&device);
    return answer;
}

// A controller that was started again doesn't know its session any more.
RdmAnswer answer_cancel(RdmResponderDevice &device, const RdmMessage &request)
{
    // The controller that opened the transfer is known by its UID and may end it under any session
    // number. Others need the right number or FTC_ANY_SESSION.
    const bool may_end_any = request.data[0] == FTC_ANY_SESSION || request.source == device.ftc_controller;
    const Status status = may_end_any ? Status() : session_status(device, request);
    if (!status.code)
        rdmresp_end_transfer(&device);
    return status.logged("FTC Cancel Response %s data %08x");
}

// ---- Download ----

RdmAnswer answer_file_list(const RdmResponderDevice &device)
{
    RdmAnswer answer;
    // Lists no more files than fit whole into the data of one packet.
    for (int file = 1; file <= std::min<int>(device.ftc_file_count, RDM_DATA_MAX / FTC_ENTRY_SIZE); ++file) {
        // These fields take 1 + 4 + 32 = 37 bytes; the extension fills the rest of the entry.
        answer.byte(file).dword(device.ftc_flags).text(qPrintable(QString::asprintf("File %i", file)));
        answer.text("hex", FTC_ENTRY_SIZE - FTC_ENTRY_AT_EXTENSION);
    }
    return answer;
}

// Sends the block at the offset, or goes back to where the last one began. With blocks of 200, a
// file of 500 bytes goes out from 0, 200 and 400. Asked for the same again after that, the device
// goes back to 400 and sends the last 100 bytes once more.
RdmAnswer answer_with_block(RdmResponderDevice &device, bool same_again)
{
    if (same_again)
        device.ftc_offset = device.ftc_last_block;
    device.ftc_last_block = device.ftc_offset;
    // At least one byte, or a block size of 0 would never get to the end of the file.
    const QByteArray block = device.ftc_data.mid(
        int(device.ftc_offset), std::clamp<int>(device.ftc_block_size, 1, FTC_DOWNLOAD_BLOCK_MAX));
    device.ftc_offset += uint32_t(block.size());
    const bool complete = device.ftc_offset >= uint32_t(device.ftc_data.size());

    RdmAnswer answer = Status{complete ? FTC_COMPLETE : FTC_OK}.answer().byte(device.ftc_transfer_id);
    answer.data += block;
    // Covers all that the reply holds so far: status, session and block. Without the flag the
    // field is there but 0.
    answer.word(device.ftc_flags & FTC_DOWNLOAD_PACKET_CRC ? crc_of(answer.data) : 0);
    enter_state(device, complete ? FTC_DOWNLOADED : FTC_DOWNLOADING);
    // No check of the file will follow, so the last block ends the session. This has to come after
    // the session number was put in the reply, since it is cleared here.
    if (complete && !(device.ftc_flags & FTC_DOWNLOAD_FILE_CRC))
        rdmresp_end_transfer(&device);
    return answer;
}

Status validate_download(RdmResponderDevice &device)
{
    if (!(device.ftc_flags & FTC_DOWNLOAD_FILE_CRC))
        return {FTC_NO_VALIDATION};
    if (const Status wait = wait_status(device, device.ftc_commit_time); wait.code)
        return wait;
    // Ending a download keeps the file, so its checksum can still be computed below.
    rdmresp_end_transfer(&device);
    return {FTC_VALIDATED, crc_of(device.ftc_data)};
}

RdmAnswer answer_download(RdmResponderDevice &device, const RdmMessage &request)
{
    const uint8_t command = request.data[1];
    const bool sending = device.ftc_state == FTC_DOWNLOAD_INITIATED || device.ftc_state == FTC_DOWNLOADING;
    const bool sent = device.ftc_state == FTC_DOWNLOADED;
    if (const Status session = session_status(device, request); session.code)
        return session.answer();
    if (sent && command == FTC_FILE_CRC)
        return validate_download(device).answer();
    // The next block can be asked for until the last one was sent, the same block even after that.
    // Before the first block, the same block is the first.
    if (!(sending && command == FTC_NEXT_BLOCK) && !((sending || sent) && command == FTC_SAME_BLOCK))
        return Status{FTC_MODAL_ERROR}.answer();
    // Only the first block waits; for later ones the state is FTC_DOWNLOADING.
    if (device.ftc_state == FTC_DOWNLOAD_INITIATED)
        if (const Status wait = wait_status(device, device.ftc_start_delay); wait.code)
            return wait.answer();
    return answer_with_block(device, command == FTC_SAME_BLOCK);
}

RdmAnswer answer_new_request(RdmResponderDevice &device, const RdmMessage &request)
{
    const bool set = request.command_class == RDM_SET;
    const RdmAnswer unknown = RdmAnswer::nack(RDM_NR_UNKNOWN_PID);
    switch (request.pid) {
    case PID_FTC_INITIATE:
        return answer_initiate(device, request);
    case PID_FTC_TRANSFER_UPLOAD:
        return answer_upload(device, request);
    case PID_FTC_COMMIT:
        // Reading a commit gets no reply at all, unlike the other unsupported combinations, which
        // are refused.
        return set ? answer_commit(device, request) : RdmAnswer{.silent = true};
    case PID_FTC_CANCEL:
        return set ? answer_cancel(device, request) : unknown;
    case PID_FTC_GET_FILELIST:
        return set ? unknown : answer_file_list(device);
    default:
        return set ? unknown : answer_download(device, request);
    }
}

// All fields in which a repeated request equals the first one.
QByteArray fingerprint(const RdmMessage &request)
{
    // Ten bytes and then the data, so it is never empty and can't equal the empty ftc_last_request
    // of a device that has nothing stored.
    RdmAnswer fields;
    fields.word(rdm_maker(request.source)).dword(uint32_t(request.source));
    fields.byte(request.transaction).byte(request.command_class).word(request.pid);
    return fields.data.append(reinterpret_cast<const char *>(request.data), request.size);
}
} // namespace

// A controller that missed a reply repeats its request under the same transaction number. Carried out again,
// it would skip a block of a download, or be refused as out of turn.
RdmAnswer rdmresp_answer_transfer(RdmResponderDevice *device, const RdmMessage &request)
{
    const QByteArray identity = fingerprint(request);
    // Done before the test for a repeat, so that repeated requests also show that the controller
    // is still there.
    if (device->ftc_state != FTC_IDLE && !session_status(*device, request).code)
        device->ftc_heard = engine_tick;
    if (identity == device->ftc_last_request)
        return {.data = device->ftc_last_reply};
    const RdmAnswer answer = answer_new_request(*device, request);
    // Silence, refusals and "in progress" aren't stored. The same request may succeed a moment
    // later, and a stored reply would hold the controller at the old waiting time.
    const bool carried_out =
        !answer.silent && answer.type == RDM_ACK && !answer.data.startsWith(FTC_IN_PROGRESS);
    device->ftc_last_request = carried_out ? identity : QByteArray();
    device->ftc_last_reply = answer.data;
    return answer;
}

// An upload that wasn't committed loses its file; a committed or downloaded file stays. The stored
// last reply isn't cleared, so a controller that missed the answer to its final request still gets
// it on a repeat.
void rdmresp_end_transfer(RdmResponderDevice *device)
{
    const uint16_t state = device->ftc_state;
    if (state == FTC_UPLOAD_INITIATED || state == FTC_UPLOADING || state == FTC_UPLOADED ||
        state == FTC_UPLOAD_VALIDATED)
        discard_file(*device);
    device->ftc_state = FTC_IDLE;
    device->ftc_boot_state = BOOT_NONE;
    device->ftc_timer = device->ftc_offset = device->ftc_file_crc = device->ftc_expected_crc = 0;
    device->ftc_session = device->ftc_file_id = device->ftc_transfer_id = 0;
}

void rdmresp_expire_transfer(RdmResponderDevice *device)
{
    const bool committed = device->ftc_state == FTC_COMMITTED;
    // After a commit only the time since then counts, and further requests don't extend it. Before
    // that, the later of the last step and the last request heard counts.
    const uint64_t since = committed ? device->ftc_timer : std::max(device->ftc_timer, device->ftc_heard);
    if (device->ftc_state != FTC_IDLE &&
        !rdmresp_remaining_ms(since, committed ? device->ftc_expiry : longest_silence(*device)))
        rdmresp_end_transfer(device);
}

// Rounded up, so that 0 means the time has really passed. At 40 ticks a second, a wait of 60 has
// 35 left after one tick and 0 after three. `start_tick` must not lie ahead of engine_tick: the
// unsigned difference would wrap around and the wait would seem over.
uint32_t rdmresp_remaining_ms(uint64_t start_tick, uint32_t milliseconds)
{
    const double passed = double(engine_tick - start_tick) * 1000 / TICKS_PER_SECOND;
    return passed < milliseconds ? uint32_t(std::ceil(milliseconds - passed)) : 0;
}
