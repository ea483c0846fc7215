// New addresses and modes for devices. What a device reports tells whether it took them, and its head
// follows.
#pragma once

#include <cstdint>

struct RdmDevice;
struct RdmRequest;

// The next three functions only do something for parameters that set or tell an address or a mode.
void rdm_note_sent(const RdmRequest &request, uint8_t transaction);
// Call this when a device took or refused a new value, or stayed silent: the device is asked what it has now.
void rdm_edit_answered(uint64_t uid, int pid);
void rdm_report_lost(uint64_t uid, int pid); // the value is asked for again

// The next two take the mode and address that a device reports. Rig Lock undoes changes that the console
// hasn't made. A late reply may be older than an edit, which its transaction tells.
void rdm_take_personality(RdmDevice *device, int personality, uint8_t transaction);
void rdm_take_address(RdmDevice *device, int address, uint8_t transaction);
void rdm_finish_edits(RdmDevice *device); // after rdm_take_personality and rdm_take_address
