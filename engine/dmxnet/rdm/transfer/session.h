// What the three kinds of transfer share. One runs at a time.
#pragma once

#include <QByteArray>
#include <array>
#include <functional>
#include <map>
#include <vector>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/transfer/messages.h"

struct FtcCommit {
    uint32_t old_version;
    uint32_t restart_ms;
    uint64_t new_uid; // 0 = as before
};

struct FtcSession {
    uint8_t id = 0;        // 1 to 254
    RdmDevice target = {}; // a copy, since the table changes
    QByteArray name = {};  // path of an upload, file name of a download
    uint32_t mode = 0;     // FtcMode
    FtcParams params = {};
    uint8_t file_id = 0;       // 0 = none chosen
    QByteArray file_list = {}; // as it came, perhaps in several replies
    std::vector<uint8_t> file = {};
    int done = 0; // bytes sent or received

    // The request whose reply is awaited. Repeated, it keeps its number: only that tells a device that its
    // reply was lost, and not our request, since "the next block" has no offset.
    std::function<void(uint8_t transaction, bool again)> request = {};
    uint8_t transaction = 0;
    int retries = 0;
    bool target_is_slow = false; // the target has asked for time

    // Uploads
    std::vector<uint64_t> chosen = {};          // devices that follow the target, the last one first
    bool to_each_chosen = false;                // the upload goes to one chosen device after the other
    int since_pause = 0;                        // bytes sent since the last long pause
    uint32_t busy_ms = 0;                       // pause that the device asked for with its last reply
    int busy_replies = 0;                       // "in progress" replies to the current block
    std::map<uint64_t, FtcCommit> commits = {}; // by the UID before the restart

    // Downloads
    std::array<uint8_t, FTC_IDENTITY_SIZE> key = {};
    size_t capacity = 0;
    int damaged_blocks = 0; // in a row
};
extern FtcSession ftc;

// Steps that have one number in all three.
constexpr int FTC_STEP_CHOOSE_FILE = 8;
constexpr int FTC_STEP_AWAIT_FILE_LIST = 9;
constexpr int FTC_STEP_AWAIT_INITIATE = 10;

void ftc_new_session(const QByteArray &name, uint32_t mode);
bool ftc_waited_ms(double milliseconds); // since the step began
int ftc_percent(size_t file_size);
void ftc_cancel_and_abort(); // at the target

// ---- A request and its reply ----

// Sends a request and moves to the step that awaits the reply.
void ftc_request(int step, std::function<void(uint8_t transaction, bool again)> send);
// Called in the step that awaits the reply: repeats the request each second, unless the device asked for
// time. True when the last repeat went unanswered, too.
bool ftc_unanswered();
// True when the device has carried out the request already, and its reply was lost.
bool ftc_was_carried_out(const RdmMessage &reply);
// Reports a NACK as an error; `format` takes its reason and the text of that.
bool ftc_refused(const RdmMessage &reply, const char *format);
// `format` takes the status text and the status data.
void ftc_report_status(const RdmMessage &reply, const char *format);
void ftc_log_status(const RdmMessage &reply, const char *format);

// ---- The device's files ----

bool ftc_needs_file_list(const FtcParams &params);
void ftc_request_file_list();
// True when there is just one file of this kind (FTC_UPLOADABLE or FTC_DOWNLOADABLE), which is then chosen.
// Else the rest of the list was requested, the user was asked, or the transfer has ended.
bool ftc_take_file_list(const RdmMessage &reply, FtcFlags kind);

// ---- Uploads ----

// The next device with RDM_TRANSFER_CHOSEN becomes the target.
int rdm_ftc_first_chosen();
int rdm_ftc_next_chosen();
void rdm_ftc_cancel_chosen();
// With `started` false, the device is neither started nor chosen any more.
void ftc_mark_device(uint64_t uid, bool started);

void ftc_request_upload(bool negate);
std::span<const uint8_t> ftc_block_at_done();
bool ftc_block_delivered();          // true after the last block
bool ftc_block_due(double delay_ms); // true after this delay and, when one is due, the long pause
void ftc_request_commit(int step);

// After its commit a device restarts, perhaps under another UID, and is asked for its version.
void ftc_note_commit(const RdmMessage &reply);
bool ftc_restart_over();
void ftc_request_version(int step);
// Called in the step that ftc_request_version began: true when the version was reported, or the device given
// up.
bool ftc_version_checked();
uint64_t ftc_restarted_uid();

// ---- Each kind's own ----

void ftc_begin_upload(bool to_all_chosen);
// The three ..._under_way are true while devices know of the transfer, and must be told when it is aborted.
bool ftc_upload_under_way();
bool ftc_broadcast_under_way();
bool ftc_download_under_way();
void ftc_upload_file_chosen();
void ftc_broadcast_file_chosen();
void ftc_download_file_chosen();
void rdm_ftc_upload_reply(const RdmMessage &reply);
void rdm_ftc_broadcast_reply(const RdmMessage &reply);
void rdm_ftc_download_reply(const RdmMessage &reply);
