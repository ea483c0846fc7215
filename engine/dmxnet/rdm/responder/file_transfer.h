// A responder's end of a file transfer: it keeps one uploaded file in memory, and gives it back. It takes as
// long as its settings say, like a device with flash memory.
#pragma once

#include <cstdint>

#include "engine/dmxnet/rdm/protocol/ftc.h"
#include "engine/dmxnet/rdm/responder/answers.h"

enum FtcResponderState : uint16_t {
    FTC_IDLE = 0,
    FTC_UPLOAD_INITIATED = 1,
    FTC_DOWNLOAD_INITIATED = 2,
    FTC_UPLOADING = 3,
    FTC_DOWNLOADING = 4,
    FTC_UPLOADED = 5,
    FTC_DOWNLOADED = 6,
    FTC_UPLOAD_VALIDATED = 7,
    FTC_DOWNLOAD_VALIDATED = 8,
    FTC_COMMITTED = 9,
};

// The most bytes that all responders' files may take together: anybody on the network can upload.
constexpr uint32_t RDM_RESPONDER_FILES_MAX = 64 << 20;

RdmAnswer rdmresp_answer_transfer(RdmResponderDevice *device, const RdmMessage &request);
void rdmresp_end_transfer(RdmResponderDevice *device); // an upload is lost unless it was committed
// Ends a committed transfer when its time is over, and any transfer whose controller is gone.
void rdmresp_expire_transfer(RdmResponderDevice *device);
uint32_t rdmresp_remaining_ms(uint64_t start_tick, uint32_t milliseconds);
