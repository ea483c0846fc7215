// File transfer over RDM ("FTC"): what both the controller and the responders know of its messages.
// Every request starts with the session id; every reply with a status and four bytes of status data.
#pragma once

#include <cstdint>

#include "engine/dmxnet/rdm/protocol/packet.h"

enum FtcStatus : uint8_t {
    FTC_OK = 0,
    FTC_UPLOAD_OK = 1,
    FTC_DOWNLOAD_OK = 2,
    FTC_IN_PROGRESS = 3, // the data are the milliseconds to wait
    FTC_COMPLETE = 4,
    FTC_MODAL_ERROR = 5,
    FTC_SWITCH_TO_BOOTLOADER = 6,
    FTC_SESSION_MISMATCH = 7,
    FTC_UNSUPPORTED_FILE = 8,
    FTC_PACKET_CRC_ERROR = 11,
    FTC_FILE_CRC_ERROR = 12,
    FTC_FILE_SIZE_ERROR = 21,
    FTC_NO_VALIDATION = 23,
    FTC_KEY_WANTED = 24,
    FTC_VALIDATED = 25,
};

// What a device says of itself, and of each file in its list.
enum FtcFlags : uint32_t {
    FTC_UPLOAD_FILE_CRC = 0x4,
    FTC_UPLOAD_PACKET_CRC = 0x8,
    FTC_DOWNLOAD_FILE_CRC = 0x10,
    FTC_DOWNLOAD_PACKET_CRC = 0x20,
    FTC_NEEDS_BOOTLOADER = 0x80,
    FTC_EXCLUSIVE = 0x400, // answers nothing else during a transfer
    FTC_TAKES_BROADCASTS = 0x00800000,
    FTC_UPLOADABLE = 0x01000000,
    FTC_DOWNLOADABLE = 0x02000000,
};

// The direction word of an initiate request, which the commit repeats.
constexpr uint16_t FTC_END_AT_COMMIT = 0x1;
constexpr uint16_t FTC_DIRECTION_DOWNLOAD = 0x2;

constexpr int FTC_STATUS_SIZE = 5;
constexpr int FTC_AT_STATUS_DATA = 1;
constexpr int FTC_CRC_SIZE = 2;
constexpr int FTC_IDENTITY_SIZE = 16;     // the first bytes of a file, or the key to one
constexpr uint8_t FTC_CHOOSE_FILE = 0xFF; // in place of a file id: there are several
constexpr uint8_t FTC_ANY_SESSION = 0xFF;

enum FtcInitiateRequest {
    FTC_INITIATE_AT_FILE_ID = 1,
    FTC_INITIATE_AT_VERSION = 2,
    FTC_INITIATE_AT_DIRECTION = 4,
    FTC_INITIATE_AT_SIZE = 6,
    FTC_INITIATE_AT_IDENTITY = 10,
    FTC_INITIATE_AT_FILE_CRC = 26,
    FTC_INITIATE_SIZE = 30,
};

// An upload request: session, offset, block, CRC of all that. Its reply ends in the bytes received so far.
constexpr int FTC_UPLOAD_AT_OFFSET = 1;
constexpr int FTC_UPLOAD_AT_BLOCK = 5;
constexpr int FTC_UPLOAD_OVERHEAD = FTC_UPLOAD_AT_BLOCK + FTC_CRC_SIZE;
constexpr int FTC_UPLOAD_BLOCK_MAX = RDM_DATA_MAX - FTC_UPLOAD_OVERHEAD;
constexpr int FTC_UPLOAD_AT_RECEIVED = 5;

enum FtcCommitReply {
    FTC_COMMIT_AT_DIRECTION = 5,
    FTC_COMMIT_AT_FILE_CRC = 7,
    FTC_COMMIT_AT_UID = 9, // after the device's restart
    FTC_COMMIT_REPLY_SIZE = 15,
};

// A download reply: status, status data, session, block, CRC of all that.
enum FtcDownloadCommand : uint8_t { FTC_NEXT_BLOCK = 1, FTC_SAME_BLOCK = 2, FTC_FILE_CRC = 3 };
constexpr int FTC_DOWNLOAD_AT_SESSION = 5;
constexpr int FTC_DOWNLOAD_AT_BLOCK = 6;
constexpr int FTC_DOWNLOAD_OVERHEAD = FTC_DOWNLOAD_AT_BLOCK + FTC_CRC_SIZE;
constexpr int FTC_DOWNLOAD_BLOCK_MAX = RDM_DATA_MAX - FTC_DOWNLOAD_OVERHEAD;

// An entry of the file list starts with the file's id.
enum FtcListEntry {
    FTC_ENTRY_AT_FLAGS = 1,
    FTC_ENTRY_AT_NAME = 5,
    FTC_ENTRY_AT_EXTENSION = 37,
    FTC_ENTRY_SIZE = 43,
};

// The reply to an initiate request. Times are in ms.
struct FtcParams {
    uint8_t status;
    uint32_t data;
    uint8_t file_id; // or FTC_CHOOSE_FILE
    uint16_t limit;  // kept, but its meaning is the device's
    uint32_t file_size;
    uint32_t flags; // FtcFlags
    uint8_t block_size;
    uint32_t start_delay;
    uint16_t block_delay;
    uint32_t pause_bytes; // number of bytes after which a long pause follows; 0 = no pause
    uint16_t pause;
    uint16_t commit_delay;
    uint16_t broadcast_delay; // between blocks that nobody answers
};
constexpr int FTC_PARAMS_SIZE = 38;

// Both take FTC_PARAMS_SIZE bytes.
FtcParams ftc_read_params(const uint8_t *data);
void ftc_write_params(const FtcParams &params, uint8_t *data);
