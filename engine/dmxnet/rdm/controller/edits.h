// New addresses and modes for devices. What a device reports tells whether it took them, and its head
// follows.
#pragma once

#include <cstdint>

struct RdmDevice;

// The device took or refused the new value, or stayed silent: it is asked what it has now. Nothing happens
// for any other parameter.
void rdm_edit_answered(uint64_t uid, int pid);

// What a device reports. The console's own edits count also with Rig Lock, which sends any other change back.
void rdm_take_personality(RdmDevice *device, int personality);
void rdm_take_address(RdmDevice *device, int address);
void rdm_finish_edits(RdmDevice *device); // after those two
