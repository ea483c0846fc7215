/*
 * Turns RDM packets and parameter values into short texts for the log, holding back the values of
 * secret parameters, and asks the host to refresh a window.
 */
#include "engine/dmxnet/rdm/log.h"

#include <algorithm>
#include <cstdio>

#include "engine/dmxnet/rdm/protocol/packet.h"

QByteArray rdm_dump_text(const uint8_t *packet, int length)
{
    constexpr int DUMP_MAX = 250;
    // The checksum would give a secret away too.
    const bool secret = length >= RDM_HEADER_SIZE && rdm_is_secret_pid(get_be16(packet + RDM_AT_PID));
    QByteArray text;
    // Stopping a secret packet right after its header drops both the value and the checksum; other
    // packets are cut at 250 bytes.
    for (int i = 0; i < std::min(length, secret ? RDM_HEADER_SIZE : DUMP_MAX); ++i) {
        if (i == RDM_AT_DESTINATION || i == RDM_AT_SOURCE || i == RDM_AT_TRANSACTION || i == RDM_AT_CLASS ||
            i == RDM_HEADER_SIZE || i == length - RDM_CHECKSUM_SIZE)
            text += ' ';
        char digits[3];
        snprintf(digits, sizeof digits, "%02X", packet[i]);
        text += digits;
    }
    return text;
}

QByteArray rdm_data_text(const RdmMessage &message)
{
    if (!message.size || rdm_is_secret_pid(message.pid))
        return {};
    char text[16];
    // Of a value longer than two bytes, at most the first four are shown.
    if (message.size <= 2)
        snprintf(text, sizeof text, " (%i)", message.size == 1 ? message.data[0] : message.word(0));
    else
        snprintf(text, sizeof text, " (%08x)", message.dword(0));
    return text;
}

void rdm_refresh_window()
{
    constexpr int RDM_WINDOW = 35;
    host_refresh_window(RDM_WINDOW);
}
