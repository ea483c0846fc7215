// New addresses and modes for devices. What a device reports tells whether it took them, and its head
// follows.
#pragma once

#include <cstdint>

struct RdmDevice;
struct RdmRequest;

// These three do nothing for any other parameter.
void rdm_note_sent(const RdmRequest &request, uint8_t transaction);
// The device took or refused the new value, or stayed silent: it is asked what it has now.
void rdm_edit_answered(uint64_t uid, int pid);
void rdm_report_lost(uint64_t uid, int pid); // which is asked for again

// What a device reports. The console's own edits count also with Rig Lock, which sends any other change back.
// A late reply may be older than an edit, which its transaction tells.
void rdm_take_personality(RdmDevice *device, int personality, uint8_t transaction);
void rdm_take_address(RdmDevice *device, int address, uint8_t transaction);
void rdm_finish_edits(RdmDevice *device); // after those two
