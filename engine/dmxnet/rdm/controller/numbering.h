// Whether a device's replies bear the numbers of the console's requests. Art-Net nodes may number the
// requests on their lines themselves, and hand replies on as they come.
#pragma once

#include <cstdint>

struct RdmDevice;
struct RdmMessage;

void rdm_note_number_sent(uint64_t uid, const RdmMessage &request);
void rdm_note_number_heard(RdmDevice *device, const RdmMessage &reply);

// True when the reply answers a request from before number `request`. Numbers that aren't ours tell nothing.
bool rdm_answers_earlier_request(const RdmDevice *device, uint8_t request, uint8_t reply);
