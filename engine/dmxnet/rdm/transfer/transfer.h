// Sends a file, such as new firmware, to devices, and fetches files from them. Each transfer is a procedure
// of the scheduler; how it ends is reported on the command line.
#pragma once

#include <cstddef>
#include <cstdint>

struct RdmDevice;
struct RdmMessage;

enum FtcMode : uint32_t {
    FTC_MODE_END_AT_COMMIT = 0x1,
    FTC_MODE_BROADCAST = 0x2, // no other bit may be set: all chosen devices get each block at once
    // The next two send a wrong CRC once, to test whether the device notices.
    FTC_MODE_BAD_BLOCK_CRC = 0x10000,
    FTC_MODE_BAD_FILE_CRC = 0x20000,
};

// Uploads a file to the target or, without one, to every device with RDM_TRANSFER_CHOSEN. 0 while a procedure
// runs.
int rdm_ftc_start_upload(const RdmDevice *target, const char *path, uint32_t mode);
void rdm_ftc_start_broadcast(); // sends the file that was read
// Downloads a file into the folder "rdm" of the data directory. Without a name, the file is named after the
// device.
int rdm_ftc_start_download(const RdmDevice *device, const char *name, uint32_t mode);

// The host's answers: which of the files in its list (0 cancels), and the key that a device wants.
int rdm_ftc_choose_file(int file_id, const char *name);
int rdm_ftc_key_from_command_line(const char *text);

// ---- For the scheduler and the parser ----

void rdm_ftc_upload_step();
void rdm_ftc_broadcast_step();
void rdm_ftc_download_step();
void rdm_ftc_upload_text(char *text, size_t size);
void rdm_ftc_broadcast_text(char *text, size_t size);
void rdm_ftc_download_text(char *text, size_t size);

void rdm_ftc_dispatch(const RdmMessage &reply); // hands the reply to the transfer that runs
int rdm_ftc_upload_completed(uint64_t uid);     // a device told its information
void rdm_ftc_cancel_running();                  // tells the devices that are in the middle of a transfer
void rdm_ftc_reset();
