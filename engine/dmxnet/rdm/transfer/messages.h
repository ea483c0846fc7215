// The requests of a file transfer. They go out at once, past the ring. Each gives 0 when nothing was sent.
#pragma once

#include <cstdint>
#include <span>

#include "engine/dmxnet/rdm/protocol/ftc.h"

struct RdmDevice;

int rdm_ftc_get_filelist(const RdmDevice *device, uint8_t transaction);
// Asks for the parameters of a transfer, and starts none.
int rdm_ftc_get_initiate(const RdmDevice *device, uint8_t transaction, int file_id);
int rdm_ftc_cancel(const RdmDevice *device, int session);
int rdm_ftc_commit(const RdmDevice *device, uint8_t transaction, int session, int direction);
int rdm_ftc_transfer_download(const RdmDevice *device, uint8_t transaction, int session,
                              FtcDownloadCommand command);

// `negate` spoils the CRC on purpose. A download has its key, or nothing, in place of the file.
int rdm_ftc_initiate_upload(const RdmDevice *device, uint8_t transaction, int session, int file_id,
                            int direction, std::span<const uint8_t> file, bool negate);
int rdm_ftc_transfer_upload(const RdmDevice *device, uint8_t transaction, int session, uint32_t offset,
                            std::span<const uint8_t> block, bool broadcast, bool negate);
