// What one of the console's responders answers to a request.
#pragma once

#include <QByteArray>
#include <cstdint>

#include "engine/dmxnet/rdm/protocol/packet.h"

struct RdmResponderDevice;

struct RdmAnswer {
    bool silent = false;
    RdmResponseType type = RDM_ACK;
    uint16_t pid = 0; // 0 = that of the request
    QByteArray data = {};

    static RdmAnswer nack(RdmNackReason reason) { return RdmAnswer{.type = RDM_NACK}.word(reason); }

    // Each of these appends to `data`.
    RdmAnswer &byte(int value);
    RdmAnswer &word(int value);
    RdmAnswer &dword(uint32_t value);
    RdmAnswer &text(const char *text, int field_size = RDM_LABEL_MAX); // filled up with zeros
};

// Carries out a request that is meant for the device.
RdmAnswer rdmresp_answer(RdmResponderDevice *device, const RdmMessage &request);
